#pragma once

#include "KestovanKit/Preferences/PrefsFile.h"

// Proves that of a descrambled session nothing but one block was changed, before it is written.
struct SessionCheck {
    QString name;             // of the file, in messages
    QString changedBlock;     // its key
    bool tellDetails = false; // of what is wrong

    // Throws PrefsError: not a sound file any more, or something else was touched.
    void operator()(const PrefsFile &before, const PrefsFile &after) const;
};
