#pragma once

#include "KestovanKit/Sessions/BounceMix.h"

// What to change in a session's Bounce Mix values; what is nothing stays as the file has it.
struct BounceEdit {
    std::optional<BounceMix::Destination> destination;
    std::optional<QString> subfolder;
    bool clearSavedFolder = false;
    std::optional<BounceMix::FileType> fileType;
    std::optional<quint8> fileFormat, bitDepth;
    std::optional<quint32> sampleRate;
    std::optional<bool> padToFrame;

    static BounceEdit cleanUp()
    {
        return {BounceMix::Destination::SessionFolder, BounceMix::defaultSubfolder, true};
    }

    // The descrambled session with this change, proven to hold no other; nothing when it is so
    // already. Throws PrefsError, in which `name` is the file's.
    std::optional<QByteArray> edited(const QByteArray &plain,
                                     const std::shared_ptr<const BlockSchema> &schema,
                                     const QString &name) const;
    bool operator==(const BounceEdit &) const = default;
};
