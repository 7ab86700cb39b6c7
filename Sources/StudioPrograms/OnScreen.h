#pragma once

#include "KestovanApp/Layout/Sheets.h"
#include "Studio/StudioSeat.h"

// A program's place on the studio Mac and on the real screen: its windows come forward together,
// and what it asks stands on them, whatever else this process shows.
class OnScreen {
public:
    OnScreen(Studio &studio, const QString &bundle);

    Mac &mac() { return m_seat.mac; }
    StudioApplication &application() { return m_seat.application; }
    void leave() { m_seat.leave(); }
    std::function<QWidgetList()> windows = [] { return QWidgetList(); }; // also hidden ones

private:
    QWidget *front() const; // none: no window is to be seen
    void focused(const QWindow *window);
    void raise();

    Sheets m_sheets;
    StudioSeat m_seat;
    QPointer<QWidget> m_last; // that had the keyboard
    QObject m_context;
};
