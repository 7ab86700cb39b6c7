#pragma once

#include "KestovanKit/Base/TextRules.h"
#include "Mac/Dialogs.h"

#include <QSet>

// When something is loaded.
enum class How { No, Now, AtQuit, Restart };
// About preferences that differ from the profile one works as.
enum class PrefsAnswer { Load, Update, ViewChanges, Restart, AtQuit, DoneByHand, NotNow };

// What the program asks about loading, following sessions, quitting and the room. Each is a
// question made from the facts, and what its answer means; an answer that nobody knows is the last,
// cancelling one.
namespace Questions {

// At most so many lines, then "…and 4 more".
QString shortList(const QStringList &lines, qsizetype most);

// True: the first button.
inline bool yes(const Answer &answer)
{
    return answer.button == 0;
}

Question saveRoomDefault(const QString &verb, bool proToolsRunning, bool loadsAtQuit);
Question quitToUndo();
// `what`: "Favorites and shortcuts". Others: they worked, too, and may have changed it.
Question saveChanged(const QString &what, const QString &profile, const QStringList &changed,
                     bool others);
Question switchWithSessionOpen(const QString &profile, const QString &session, bool restart,
                               bool loadsLive);
Question createProfile(const QString &marker, const QString &display);
Question showSkipped(const QStringList &lines);
Question setSessionPrefs(const QString &profile, const QStringList &lines, const QString &display);

struct SwitchFacts {
    QString marker, current, session;
    bool exists = true, createsByItself = true;
    int restartFor = 0; // preferences that differ
};
Question switchProfile(const SwitchFacts &facts, const QString &display);

Question prefsChanged(int count, const QString &profile, const QStringList &notes);
PrefsAnswer prefsChangedAnswer(const Answer &answer);

enum class Update { All, Ticked, Cancel };
Question updateProfile(const QString &profile, int ticked, bool proToolsRunning);
Update updateProfileAnswer(const Answer &answer, int ticked);

struct QuitFacts {
    QString profile;
    int prefs = 0, live = 0;
    QString what;                // "3 preferences and 1 live setting changed"
    std::optional<QString> room; // what the room goes back to next
    bool manualChangesDone = false;
    bool others = false; // as for saveChanged
};
struct AtQuitAnswer {
    enum What { Update, Revert, Ignore } what = Ignore;
    bool prefs = true, live = true; // what to update
    bool operator==(const AtQuitAnswer &) const = default;
};
Question quitChanges(const QuitFacts &facts);
AtQuitAnswer quitChangesAnswer(const Answer &answer, const QuitFacts &facts);

// `label`: the profile's name in quotes, or what else is loaded. `what`: "3 preferences".
Question load(const QString &label, const std::optional<QString> &what);
Question restartToLoad(const QString &label, const std::optional<QString> &what,
                       const std::optional<QString> &session);
How restartToLoadAnswer(const Answer &answer);

} // namespace Questions
