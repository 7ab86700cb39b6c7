#include "StudioPanel/StudioPanel.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "Studio/Samples/MainAppSample.h"

#include <QCheckBox>
#include <QHBoxLayout>

using State = StudioProgram::State;

static QStringList recentSessions(Studio &studio)
{
    try {
        return SessionFile::recentSessions(studio.files.read(ProTools::defaultPrefs(studio.places)),
                                           studio.places.startupVolume());
    } catch (const FileError &) {
        return {};
    }
}

StudioPanel::StudioPanel(Studio &studio)
    : m_studio(studio), m_proTools(studio.proTools), m_map(SettingsMap::bundled(studio.mac))
{
    setWindowTitle("The studio Mac (a stand-in)");
    setObjectName("studio");
    setStyleSheet("#studio { background: #dfe6da; } QLabel { color: #26301f; }");
    setAttribute(Qt::WA_StyledBackground);
    m_layout = new QVBoxLayout(this);

    m_state = new QLabel;
    m_state->setTextFormat(Qt::PlainText);
    m_start = button("Start", [this] { m_proTools.start(); });
    m_quit = button("Quit", [this] { m_proTools.quit(); });
    row("Pro Tools", {m_state, m_start, m_quit});

    m_sessions = new QComboBox;
    for (const QString &session : recentSessions(studio))
        m_sessions->addItem(lastComponent(session), session);
    m_open =
        button("Open", [this] { m_proTools.openSession(m_sessions->currentData().toString()); });
    m_close = button("Close", [this] { m_proTools.closeSession(); });
    m_play =
        button("Play", [this] { m_proTools.isPlaying() ? m_proTools.stop() : m_proTools.play(); });
    row("Session", {m_sessions, m_open, m_close, m_play});

    m_settings = new QComboBox;
    for (const Setting &setting : m_map.settings)
        if (setting.isMergeable() && !setting.values.isEmpty()) m_settings->addItem(setting.label);
    m_settings->setMaximumWidth(300);
    m_values = new QComboBox;
    m_set = button("Set", [this] { changeSetting(); });
    connect(m_settings, &QComboBox::currentIndexChanged, this, &StudioPanel::listValues);
    row("Preference", {m_settings, m_values, m_set});

    QList<QWidget *> buttons;
    for (const QString drive : {"TRAVEL", "SESSIONS"}) {
        m_drives[drive] = button({}, [this, drive] {
            if (m_studio.files.exists("/Volumes/" + drive))
                m_studio.workspace.eject(drive);
            else
                m_studio.workspace.mount(drive);
        });
        buttons << m_drives[drive];
    }
    row("Drives", buttons);

    auto *mainApp = new QCheckBox("is installed");
    mainApp->setChecked(m_studio.files.exists("/Applications/Kestovan.app"));
    connect(mainApp, &QCheckBox::toggled, this,
            [this](bool on) { on ? installMainApp(m_studio) : removeMainApp(m_studio); });
    row("Kestovan", {mainApp});

    m_alertText = new QLabel;
    m_alertText->setTextFormat(Qt::PlainText);
    m_alertText->setWordWrap(true);
    buttons = {m_alertText};
    for (int i = 0; i < 3; ++i) {
        auto *answer = button({}, {});
        connect(answer, &QPushButton::clicked, this,
                [this, answer] { m_proTools.answer(answer->text()); });
        m_answers << answer;
        buttons << answer;
    }
    row("It asks", buttons);
    m_layout->addStretch(1);

    m_following.push_back(m_proTools.changed.subscribe([this] { draw(); }));
    for (auto *drives : {&m_studio.workspace.mounted, &m_studio.workspace.unmounted})
        m_following.push_back(drives->subscribe([this](const QString &) { draw(); }));
    draw();
}

QPushButton *StudioPanel::button(const QString &text, std::function<void()> press)
{
    auto *button = new QPushButton(text);
    if (press) connect(button, &QPushButton::clicked, this, press);
    return button;
}

void StudioPanel::row(const QString &title, const QList<QWidget *> &widgets)
{
    auto *row = new QHBoxLayout;
    auto *label = new QLabel(title);
    label->setFixedWidth(80);
    row->addWidget(label);
    for (QWidget *widget : widgets)
        row->addWidget(widget);
    row->addStretch(1);
    m_layout->addLayout(row);
}

void StudioPanel::draw()
{
    static const QMap<State, QString> states{{State::Stopped, "closed"},
                                             {State::Starting, "starting…"},
                                             {State::Running, "open"},
                                             {State::Quitting, "quitting…"}};
    const bool running = m_proTools.isRunning(), session = !m_proTools.session().isEmpty();
    m_state->setText(states[m_proTools.state()]);
    m_start->setEnabled(m_proTools.state() == State::Stopped);
    m_quit->setEnabled(running);
    m_open->setEnabled(running);
    m_close->setEnabled(running && session);
    m_play->setEnabled(running && session);
    m_play->setText(m_proTools.isPlaying() ? "Stop" : "Play");
    m_set->setEnabled(running);
    for (auto it = m_drives.begin(); it != m_drives.end(); ++it)
        (*it)->setText((m_studio.files.exists("/Volumes/" + it.key()) ? "Eject " : "Plug in ") +
                       it.key());

    const auto alert = m_proTools.alert();
    m_alertText->setText(alert ? alert->text : "nothing");
    for (int i = 0; i < m_answers.size(); ++i) {
        m_answers[i]->setVisible(alert && i < alert->buttons.size());
        if (m_answers[i]->isVisibleTo(this)) m_answers[i]->setText(alert->buttons[i]);
    }
    listValues();
}

void StudioPanel::listValues()
{
    m_values->clear();
    const Setting *setting = m_map.setting(m_settings->currentText());
    if (!setting) return;
    m_values->addItems(setting->values.keys());
    if (!m_proTools.isRunning()) return;
    QStringList held;
    for (const SpanRef &span : setting->spans)
        held << hexText(m_proTools.held(span));
    m_values->setCurrentText(setting->valueName(held).value_or(QString()));
}

void StudioPanel::changeSetting()
{
    const Setting *setting = m_map.setting(m_settings->currentText());
    const QStringList value =
        setting ? setting->values.value(m_values->currentText()) : QStringList();
    for (qsizetype i = 0; i < value.size(); ++i)
        m_proTools.hold(setting->spans[i], bytesFromHex(value[i]).value_or(QByteArray()));
}
