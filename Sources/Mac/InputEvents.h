#pragma once

#include <QtGlobal>

class InputEvents {
public:
    enum Modifier { None = 0, Shift = 1, Control = 2, Option = 4, Command = 8 };
    virtual ~InputEvents() = default;
    // A key pressed and released in one program. False when it can't be posted.
    virtual bool pressKey(qint64 pid, int virtualKey, int modifiers) = 0;
};
