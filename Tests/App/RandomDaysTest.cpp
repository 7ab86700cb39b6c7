#include "App/DayDesk.h"

#include <QRandomGenerator>
#include <QRegularExpression>

// Pro Tools as people see it; what is pressed while it has been playing for a while is noted.
class PressWatch : public AccessibleApp {
public:
    PressWatch(Studio &studio) : m_studio(studio), m_screen(studio.proToolsScreen) {}

    Accessibility::Answer attribute(quint64 element, const QString &name) override
    {
        return m_screen->attribute(element, name);
    }
    int set(quint64 element, const QString &name, const Accessibility::Held &value) override
    {
        return m_screen->set(element, name, value);
    }
    int perform(quint64 element, const QString &action) override
    {
        const auto since = playingSince.load();
        // Whoever looked just before it began may still finish.
        if (m_studio.proTools.isPlaying() && m_studio.clock.steady() > since + 5s) ++presses;
        return m_screen->perform(element, action);
    }

    std::atomic<Clock::Duration> playingSince = Clock::Duration(0);
    std::atomic<int> presses = 0;

private:
    Studio &m_studio;
    std::shared_ptr<StudioProToolsScreen> m_screen;
};

// One day, by its number always the same. Anna's preferences have the first toggle flipped, Ben's
// the second; what they change themselves are the others.
class RandomDay {
public:
    explicit RandomDay(quint32 seed) : m_random(seed)
    {
        m_watch = std::make_shared<PressWatch>(m_desk.studio);
        m_desk.studio.proTools.screen = m_watch;
        m_desk.putProfile("Anna", {0}, {0});
        m_desk.putProfile("Ben", {1}, {1});
        m_desk.person.replies = [this](const Question &question) { return reply(question); };
        m_desk.person.answered = [this](const Question &question, const QString &button) {
            remember(question, button);
        };
        m_desk.startProgram();
        m_desk.model->settings.loadRoomAtQuit.set(chance(2));
    }

    // What went wrong; empty: nothing.
    QStringList run()
    {
        for (int i = 0; i < 12; ++i) {
            happens();
            m_desk.pass(std::chrono::milliseconds(m_random.bounded(1, 25'000)));
            look();
        }
        m_patient = true; // evening: everything is answered, and comes to its end
        for (int i = 0; i < 4; ++i) {
            m_desk.person.comesBack();
            answerProTools();
            m_desk.studio.proTools.stop();
            m_desk.pass(30s);
        }
        for (int i = 0; i < 6 && m_desk.studio.proTools.state() != StudioProgram::State::Stopped;
             ++i) {
            m_desk.studio.proTools.quit();
            answerProTools();
            m_desk.pass(40s);
            look();
        }
        checkEnd();
        return m_wrong;
    }
    QStringList story() const { return m_story; }

private:
    bool chance(int in) { return !m_random.bounded(in); }

    void happens()
    {
        StudioProTools &proTools = m_desk.studio.proTools;
        const QStringList songs{m_desk.annasSong, m_desk.bensSong, m_desk.jingle};
        const int what = m_random.bounded(9), which = m_random.bounded(3);
        m_story << QString::number(what) + '/' + QString::number(which);
        switch (what) {
        case 0:
        case 1:
            return proTools.start(songs[which]);
        case 2:
            proTools.quit();
            return answerProTools();
        case 3:
            if (proTools.isRunning()) proTools.openSession(songs[which]);
            return answerProTools();
        case 4:
            return proTools.saveSession();
        case 5:
            m_watch->playingSince = m_desk.studio.clock.steady();
            return proTools.play();
        case 6:
            return proTools.stop();
        case 7:
            if (proTools.isRunning()) m_desk.flip(2 + which);
            return;
        default:
            const QStringList names{"Anna", "Ben", "Room Default"};
            m_desk.model->run(m_desk.model->sessions.selectCurrentProfile(names[which]), "Choose");
        }
    }
    void answerProTools()
    {
        if (const auto alert = m_desk.studio.proTools.alert())
            m_desk.studio.proTools.answer(alert->buttons.last());
    }

    // Nobody keeps another's preferences as their own.
    Person::Reply reply(const Question &question)
    {
        Person::Reply reply;
        reply.button = question.buttons.value(m_random.bounded(int(question.buttons.size())));
        if (reply.button.startsWith("Update") || reply.button.startsWith("Save to")) {
            const QSet<int> now = m_desk.flippedInPrefs();
            const bool annas = reply.button.contains("Anna");
            if (!now.contains(annas ? 0 : 1) || now.contains(annas ? 1 : 0)) reply.button.clear();
        }
        reply.after = std::chrono::milliseconds(m_random.bounded(200, 20'000));
        if (!m_patient && chance(6)) reply.after.reset();
        return reply;
    }
    void remember(const Question &question, const QString &button)
    {
        m_story << question.title + " → " + button;
        static const QRegularExpression named("“([^”]+)”");
        const QStringList loads{"Restart", "Load When", "Switch & Restart"};
        const bool accepted = std::ranges::any_of(
            loads, [&](const QString &load) { return button.startsWith(load); });
        listen();
        if (accepted)
            m_accepted << std::pair(named.match(question.title + question.message).captured(1),
                                    m_told.size());
        for (const QString name : {"Anna", "Ben"})
            if ((button.startsWith("Update") || button.startsWith("Save to")) &&
                button.contains(name))
                m_mayChange << name;
    }

    // All that the program told, oldest first.
    void listen()
    {
        const auto recent = m_desk.model->messages.recentMessages();
        qsizetype fresh = 0;
        while (fresh < recent.size() && !(recent[fresh] == m_heard))
            ++fresh;
        for (qsizetype i = fresh; i-- > 0;)
            m_told << recent[i].text;
        if (!recent.isEmpty()) m_heard = recent.first();
        for (const auto &note : std::exchange(m_desk.studio.notifications.posted, {}))
            m_told << note.title;
        m_told << std::exchange(m_desk.person.asked, {});
    }
    // A load that was accepted has become of something that the person knows.
    void checkLoads()
    {
        static const QRegularExpression fate(
            "Loaded|wasn't loaded|match|cancelled|Couldn't load|instead of|session changed");
        for (const auto &[name, since] : m_accepted)
            if (!std::any_of(m_told.begin() + since, m_told.end(), [&](const QString &text) {
                    return text.contains(name) && text.contains(fate);
                }))
                wrong("the load of " + name + " was forgotten");
    }

    void look()
    {
        listen();
        for (const QString name : {"Anna", "Ben"}) {
            const Profile profile = m_desk.profile(name);
            const QSet<int> flipped = m_desk.flippedIn(profile);
            const bool annas = name == "Anna";
            if (!flipped.contains(annas ? 0 : 1) || flipped.contains(annas ? 1 : 0))
                wrong(name + " has another's preferences");
            if (m_last.value(name, flipped) != flipped && !m_mayChange.contains(name))
                wrong(name + " changed without a word");
            m_last[name] = flipped;
        }
        if (m_watch->presses.exchange(0)) wrong("pressed while it played");
    }
    void checkEnd()
    {
        checkLoads();
        const AppModel &model = *m_desk.model;
        if (m_desk.studio.proTools.state() != StudioProgram::State::Stopped)
            wrong("Pro Tools is still there");
        if (model.loading.waiting() != Waiting()) wrong("a load still waits");
        if (!model.proTools.transportWaits().isEmpty()) wrong("something waits for the transport");
        if (const auto question = model.messages.pendingQuestion())
            wrong("still asked: " + *question);
        if (model.proTools.now().running) wrong("the quit wasn't seen");
    }
    void wrong(const QString &what)
    {
        m_wrong << what;
        m_story << "WRONG: " + what;
    }

    QRandomGenerator m_random;
    DayDesk m_desk;
    std::shared_ptr<PressWatch> m_watch;
    QStringList m_wrong, m_story;
    QSet<QString> m_mayChange;
    QMap<QString, QSet<int>> m_last;
    Messages::Said m_heard;
    QStringList m_told;
    QList<std::pair<QString, qsizetype>> m_accepted;
    bool m_patient = false;
};

class RandomDaysTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // KESTOVAN_DAY: the first. KESTOVAN_DAYS: how many.
    void whateverHappens()
    {
        const int first = qEnvironmentVariableIntValue("KESTOVAN_DAY");
        const int days = qEnvironmentVariable("KESTOVAN_DAYS", "16").toInt();
        for (int day = first; day < first + days; ++day) {
            RandomDay random(day);
            const QStringList wrong = random.run();
            if (!wrong.isEmpty()) qWarning().noquote() << random.story().join(u'\n');
            QVERIFY2(wrong.isEmpty(),
                     qPrintable("day " + QString::number(day) + ": " + wrong.join(", ")));
        }
    }
};

QTEST_GUILESS_MAIN(RandomDaysTest)
#include "RandomDaysTest.moc"
