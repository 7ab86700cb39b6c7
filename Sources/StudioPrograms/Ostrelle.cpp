/*
 * Shows the loader's single window, passes the path chosen in it to the model, and terminates the
 * application when the window is closed.
 */
#include "StudioPrograms/Ostrelle.h"

Ostrelle::Ostrelle(OnScreen &place)
    : m_place(place), m_model(place.mac()),
      m_window(m_model.screen(), [this](const QString &path) { m_model.select(path); })
{
    place.windows = [this] { return QWidgetList{&m_window}; };
    m_window.closed = [&place] { place.application().terminate(); };
    m_window.setGeometry(80, 60, 720, 500);
    m_window.show();
    m_window.activateWindow();
}

Ostrelle::~Ostrelle()
{
    m_place.windows = [] { return QWidgetList(); };
}
