#pragma once

#include "KestovanKit/Base/Record.h"

// EuControl's settings as texts, exactly as its files hold them.
struct EuControlSettings {
    QMap<QString, QString> options; // "Section/Option": the element's inner text
    std::optional<QMap<QString, QString>> surfaces;
    QMap<QString, QString> softKeys; // file name: file text
    QMap<QString, QString> knobMaps;
    std::optional<QString> version;

    bool isEmpty() const { return options.isEmpty() && softKeys.isEmpty() && knobMaps.isEmpty(); }

    // Whether a key of `softKeys` or `knobMaps` may name a file of EuControl's: profiles come from
    // other people, and "../" would lead out of its folder.
    static bool isFileName(const QString &name);

    template <class Members>
    static void members(Members &m)
    {
        m("options", &EuControlSettings::options);
        m("surfaces", &EuControlSettings::surfaces);
        m("softKeys", &EuControlSettings::softKeys);
        m("knobMaps", &EuControlSettings::knobMaps);
        m("version", &EuControlSettings::version);
    }
    bool operator==(const EuControlSettings &) const = default;
};
