#pragma once

#include <QObject>

class Studio;

// Files dropped from the real desktop arrive as files of the studio Mac: those that lie outside it
// are copied into its Downloads first. Install it on the application.
class StudioDrops : public QObject {
public:
    explicit StudioDrops(Studio &studio) : m_studio(studio) {}

protected:
    bool eventFilter(QObject *target, QEvent *event) override;

private:
    Studio &m_studio;
    bool m_passing = false;
};
