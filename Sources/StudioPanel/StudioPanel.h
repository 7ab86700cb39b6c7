#pragma once

#include "KestovanKit/Preferences/SettingsMap.h"
#include "Studio/Studio.h"

#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>
#include <QWidget>

// What a person does on the studio Mac beside the program: starts and quits Pro Tools, works in
// it, plugs drives in and out. Part of the stand-in, and looks like it.
class StudioPanel : public QWidget {
public:
    explicit StudioPanel(Studio &studio);

private:
    QPushButton *button(const QString &text, std::function<void()> press);
    void row(const QString &title, const QList<QWidget *> &widgets);
    void draw();
    void listValues();
    void changeSetting();

    Studio &m_studio;
    StudioProTools &m_proTools;
    const SettingsMap m_map;
    QVBoxLayout *m_layout;
    QLabel *m_state, *m_alertText;
    QPushButton *m_start, *m_quit, *m_open, *m_close, *m_play, *m_set;
    QComboBox *m_sessions, *m_settings, *m_values;
    QList<QPushButton *> m_answers;
    QMap<QString, QPushButton *> m_drives;
    std::vector<Subscription> m_following;
};
