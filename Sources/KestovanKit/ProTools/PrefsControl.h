#pragma once

#include "KestovanKit/Base/PrefsError.h"

#include <QMap>
#include <QStringList>
#include <optional>

struct Setting;

// Whether its tab is a window of its own, which nobody drives.
bool hasWindowOfItsOwn(const Setting &setting);

// A control of Pro Tools' Preferences window, as the texts around it tell it.
struct PrefsReading {
    enum class Kind { Radio, Checkbox, Popup, TextField };

    Kind kind = Kind::Checkbox;
    QString tab;
    std::optional<QString> group; // the titled box that holds it
    QString label;                // the checkbox's own title, else the text before the control
    std::optional<QString> row;   // the text that begins its line, where labels repeat

    // Nothing for a setting whose control the window doesn't have.
    static std::optional<PrefsReading> of(const Setting &setting);
    bool operator==(const PrefsReading &) const = default;
};

// One change to make there.
struct PrefsControl {
    PrefsReading control;
    QString value; // the option's name, "on" or "off", or the text

    // What gives the setting this value, one hexadecimal text per span; nothing: the window can't.
    static std::optional<PrefsControl> of(const Setting &setting, const QStringList &hex);
    bool operator==(const PrefsControl &) const = default;
};

// Controls that the window doesn't have, or that don't take their value: why, by their place among
// the changes.
class ControlsRefused : public PrefsError {
public:
    explicit ControlsRefused(const QMap<qsizetype, QString> &reasons)
        : PrefsError(io(reasons.first())), reasons(reasons)
    {
    }
    explicit ControlsRefused(const QString &reason) : ControlsRefused({{0, reason}}) {}
    const QMap<qsizetype, QString> reasons;
};

// What a control shows, or why that can't be told.
struct PrefsShown {
    std::optional<QString> text;
    QString error;
    bool operator==(const PrefsShown &) const = default;
};
