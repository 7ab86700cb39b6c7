#pragma once

#include "KestovanKit/Base/Markup.h"

#include <QDateTime>
#include <algorithm>
#include <array>

// The document in which a session keeps its console's data: what we know of its elements.
class S6XML : public Markup {
public:
    static constexpr qint64 none = 0xFFFFFFFF; // of layouts and entries
    // What a track's tag refers to by number, and the lookup table that holds it. A document whose
    // tables lost their names has them in this order.
    struct Lookup {
        const char *attribute, *table;
    };
    static constexpr std::array<Lookup, 5> lookups{{
        {"APPID", "AppID"},
        {"HOSTID", "HostID"},
        {"NAMEID", "NameID"},
        {"SESSIONID", "SessionID"},
        {"UID", "UID"},
    }};

    struct Strip {
        Range all;
        std::optional<Range> track, context;
    };
    using Strips = QMap<int, Strip>; // by POS

    struct Layout {
        QString name;
        int pos = 0, bank = 0;
        Element element;
    };

    explicit S6XML(QByteArray text) : Markup(std::move(text)) {}

    // In text order; their strips apart, since most of the time one layout's are wanted.
    QList<Layout> layouts() const;
    Strips strips(const Element &in) const;

    // The entries of a lookup table: "UID", "NameID", "HostID", "AppID" or "SessionID".
    QMap<qint64, QString> table(QByteArrayView type) const;
    QMap<qint64, QString> entries(const Element &table) const;
    std::optional<Element> tableElement(QByteArrayView type) const;
    static QByteArray entry(qint64 id, const QString &text);
    // All tags that stand for a track, wherever they are.
    QList<Range> trackTags() const;
    // The console lost the names of its tracks: the tables are there, but not what they are.
    bool hasBlankTables() const;
    int unnamedTracks() const; // tags that refer to no entry

    // One step of indentation.
    QByteArray unit() const;
    // What follows the opening tag of a layout with 48 empty strips.
    static QByteArray emptyLayout(const QString &app, const QDateTime &local,
                                  const QByteArray &line, const QByteArray &unit);
    static QByteArray emptyStrip(int pos);
    static QByteArray timeStamp(const QDateTime &local);

    // "{00000000-2a000000-01234567-89abcdef}" in a track's UID text names the track.
    static std::optional<QString> guidFromUid(const QString &uid);
    static QString uid(const QString &system, const QString &guid);
    // The console system that the UID texts name most often; empty when none does.
    static QString mostUsedSystem(const QMap<qint64, QString> &uids);
};

// How often each value occurs.
template <class T>
class Tally {
public:
    void count(const T &value) { ++m_counts[value]; }
    // Of equally frequent ones the lowest.
    std::optional<T> most() const
    {
        const auto most = std::max_element(m_counts.begin(), m_counts.end());
        return most == m_counts.end() ? std::nullopt : std::optional(most.key());
    }

private:
    QMap<T, int> m_counts;
};

// A whole number of an attribute, when it is one.
std::optional<qint64> numberOf(const QMap<QString, QString> &attributes, const QString &name);
