#pragma once

#include "KestovanKit/Surfaces/EuControlSettings.h"

// What a load of EuControl's settings would change.
namespace EuControl {

enum class Part { Options, SoftKeys, KnobMaps };
inline const QList<Part> allParts{Part::Options, Part::SoftKeys, Part::KnobMaps};
QString itemName(Part part); // among the items that a person ticks for a load

struct Change {
    Part part = Part::Options;
    QString name;                // "Section/Option", or the file's
    std::optional<QString> from; // nothing: EuControl has none
    QString to;
    bool operator==(const Change &) const = default;
};

// In the order of the parts, then of the names. A load adds and replaces, but never removes.
QList<Change> changes(const EuControlSettings &to, const std::optional<EuControlSettings> &from,
                      const QList<Part> &parts = allParts);
// Of each part, by its item's name: the same as long as it holds the same.
QMap<QString, QString> prints(const std::optional<EuControlSettings> &settings);

struct SoftKey {
    QString section;
    int bank = 1;
    QString key;
    QString label; // may be empty
    QStringList commands;
    bool operator==(const SoftKey &) const = default;
};
// Of a soft-key set's text, in its order.
QList<SoftKey> softKeys(const QString &set);

struct KnobMapSummary {
    QString name; // "?" when it has none
    int knobs = 0;
    bool operator==(const KnobMapSummary &) const = default;
};
KnobMapSummary knobMapSummary(const QString &map);

} // namespace EuControl
