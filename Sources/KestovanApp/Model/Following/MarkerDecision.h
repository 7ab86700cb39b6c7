#pragma once

#include <QStringList>
#include <optional>
#include <variant>

// What the markers of an opened session mean for who works here.
struct MarkerFacts {
    std::optional<QStringList> markers; // nothing: the session couldn't be read
    std::optional<QString> current;     // who works here
    std::optional<QString> chosen;      // of several, before
    std::optional<QString> approved;    // the person agreed to switch to this one
};

struct UnreadableSession {
    bool operator==(const UnreadableSession &) const = default;
};
struct NoMarker {
    bool operator==(const NoMarker &) const = default;
};
struct AskWhich { // of several
    QStringList markers;
    bool operator==(const AskWhich &) const = default;
};
struct FollowMarker {
    QString marker;
    bool switched = false; // from another profile
    bool operator==(const FollowMarker &) const = default;
};
struct WorkAsGuest {
    QString marker;
    bool operator==(const WorkAsGuest &) const = default;
};
using MarkerMeaning =
    std::variant<UnreadableSession, NoMarker, AskWhich, FollowMarker, WorkAsGuest>;

MarkerMeaning whatMarkersMean(const MarkerFacts &facts);

// What choosing another profile comes to.
enum class Choosing {
    Nothing,     // it is chosen already
    NoProfile,   // nobody works here
    SessionsOwn, // the open session carries its marker
    NotListed,
    Passive,       // only who works here; nothing is loaded
    LoadNow,       // Pro Tools is closed
    Switch,        // nothing differs, no session is open
    AskToLoad,     // some differ
    AskWithSession // a session is open
};
struct ChoosingFacts {
    std::optional<QString> name, current, marker; // of the open session, or asked about
    bool listed = false, follows = true, running = false, session = false;
    int differences = 0;
};
Choosing whatChoosingMeans(const ChoosingFacts &facts);
