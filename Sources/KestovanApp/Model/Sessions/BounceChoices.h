#pragma once

#include "KestovanKit/Sessions/BounceEdit.h"

// What a person chose for a template's bounces, to be saved into its file.
struct BounceChoices {
    BounceMix::Destination destination = BounceMix::Destination::SessionFolder;
    QString subfolder;
    bool removeSavedFolder = false;
    std::optional<BounceMix::FileType> fileType; // nothing: the file keeps its own
    quint8 fileFormat = 3;
    quint8 bitDepth = 24; // shown only; Pro Tools doesn't take it from a template
    quint32 sampleRate = 48000;
    bool padToFrame = false;

    BounceChoices() = default;
    explicit BounceChoices(const BounceMix &mix);

    // What would have to be written; nothing when the file holds it all.
    std::optional<BounceEdit> pendingEdit(const BounceMix &mix) const;

    // The format alone, as "3,3,24,48000,1": type, file format, bit depth, rate, padding.
    QString houseFormat() const;
    // Nothing unless each of the numbers is one that can be written into a file.
    bool applyHouseFormat(const QString &stored, const BounceMix &mix);
    // "WAV, Interleaved, 48 kHz, padded"
    QString formatText() const;

    bool operator==(const BounceChoices &) const = default;
};

QString rateName(quint32 rate); // "44.1 kHz"
