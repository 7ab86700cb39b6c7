#pragma once

#include <QByteArray>
#include <QStringList>
#include <optional>

// An EuCon knob map: which plug-in parameter each knob of a surface controls. Its XML is the
// truth; the fields are read from it, and every change changes the XML.
struct KnobMap {
    QByteArray xml; // the element, four blanks a level, LF
    QString name = "?";
    std::optional<QString> uid; // as written
    QStringList pids;           // of the plug-ins it is for
    QStringList layouts;        // "Map_4x8", each once
    int knobs = 0;
    std::optional<QString> function;

    bool operator==(const KnobMap &) const = default;

    // Nothing when the text holds no knob map.
    static std::optional<KnobMap> parse(const QByteArray &text);
    // The text with `unit` once a level after `base`, and LF line ends.
    static QByteArray reindent(const QByteArray &text, const QByteArray &unit,
                               const QByteArray &base);
};
