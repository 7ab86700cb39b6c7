#pragma once

#include "Studio/Studio.h"

// One program's place on the shared studio: what belongs to it alone, beside what all share. While
// the seat lives the program runs there, can be frontmost, and gets its URLs and files.
class StudioSeat {
public:
    StudioSeat(Studio &studio, const QString &bundle, Dialogs &dialogs);
    StudioSeat(const StudioSeat &) = delete;
    ~StudioSeat() { leave(); }
    // The program has ended, but for what it still does in the background.
    void leave();

    // `start` makes the program's seat whenever somebody opens the program while it doesn't run;
    // a slow one may be called again meanwhile.
    using Start = std::function<void(const QString &bundle)>;
    static void install(Studio &studio, const QString &bundleId, Start start);

    const QString bundleId; // of the information file; empty without one
    const QString name;
    StudioApplication application;
    StudioOwnDefaults defaults;
    StudioNotifications notifications;
    StudioLoginItem loginItem;
    Mac mac;

    qint64 pid() const { return m_pid; }
    // The real screen shows that one of its windows has the keyboard.
    void windowFocused();
    // As when a person clicks one of its notifications.
    void clickNotification(qsizetype which);

private:
    Studio &m_studio;
    const qint64 m_pid;
};
