#pragma once

#include "KestovanKit/ProTools/LiveMap.h"

#include <QSet>
#include <QUrl>
#include <array>
#include <optional>

// What another program asks for by opening a URL: "kestovan://load?profile=Anna&id=7".
struct ScriptCommand {
    enum class Kind { Load, Save, Ping, Plugins, Profiles, Help, Finder, Undo, Room, Status };
    static constexpr std::array words{"load", "save",   "ping", "plugins", "profiles",
                                      "help", "finder", "undo", "room",    "status"};
    enum class Part { Options, Mac, Finder }; // of what a load may be limited to

    Kind kind = Kind::Ping;
    std::optional<QString> profile, path;
    QString id; // of the reply; safe in a file's name
    bool create = false, open = false, preview = false;
    std::optional<QString> page, section;
    std::optional<QSet<Part>> only; // nothing: no limit
    bool operator==(const ScriptCommand &) const = default;

    // Nothing for a URL that is no such command. `freshId` is for one without an id of its own.
    static std::optional<ScriptCommand> parse(const QUrl &url, const QString &scheme,
                                              const QString &freshId);

    QString word() const { return words[size_t(kind)]; }
    // The profile's, as asked for.
    QString name() const;
    bool allows(Part part) const { return !only || only->contains(part); }
    // The live settings that it is limited to.
    QMap<QString, QString> liveParts(const QMap<QString, QString> &live) const;
};

// Of the new values, those that weren't so before. Which devices there are is no setting.
QStringList changedKeys(const std::optional<QMap<QString, QString>> &before,
                        const QMap<QString, QString> &now);
