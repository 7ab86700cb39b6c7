#include "Fixtures/RandomDays.h"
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
        // Whoever looked just before it began may still finish.
        if (isInTheMiddle()) ++presses;
        return m_screen->perform(element, action);
    }
    bool isInTheMiddle() const
    {
        return m_studio.proTools.isPlaying() && !m_studio.proTools.hangs &&
               m_studio.clock.steady() > playingSince.load() + 5s;
    }

    std::atomic<Clock::Duration> playingSince = Clock::Duration(0);
    std::atomic<int> presses = 0;

private:
    Studio &m_studio;
    std::shared_ptr<StudioProToolsScreen> m_screen;
};

// One day, by its number always the same. Of the first toggles each person has flipped one, their
// own; what they change themselves are the others, and the Options menu. Chloe keeps her profile on
// a drive.
class RandomDay {
public:
    RandomDay(quint32 seed, bool faulty) : m_random(seed), m_faulty(faulty)
    {
        m_ends = m_desk.studio.proTools.changed.subscribe([this] {
            const StudioProgram::State state = m_desk.studio.proTools.state();
            const bool ends = state == StudioProgram::State::Quitting;
            if (ends && !m_quits && m_watch->isInTheMiddle()) wrong("quit while it played");
            if (!ends) m_quits = false;
            if (ends) m_heldAtQuit = m_desk.flippedIn(m_desk.studio.proTools.memoryBytes());
            if (state == StudioProgram::State::Stopped)
                for (Change &change : m_changes)
                    change.written = true;
        });
        m_watch = std::make_shared<PressWatch>(m_desk.studio);
        m_desk.studio.proTools.screen = m_watch;
        m_desk.putSession(m_chloesSong, {"kestovan: Chloe"});
        m_desk.putProfile("Anna", {0}, {0});
        m_desk.putProfile("Ben", {1}, {1});
        m_desk.putProfile("Chloe", {2}, {});
        m_desk.studio.workspace.mount("TRAVEL");
        m_desk.studio.put(m_chloes, m_desk.studio.get(m_desk.file("Chloe")));
        m_desk.studio.files.remove(m_desk.file("Chloe"));
        m_desk.person.replies = [this](const Question &question) { return reply(question); };
        m_desk.person.answered = [this](const Question &question, const QString &button) {
            remember(question, button);
        };
        m_desk.startProgram();
        m_desk.model->settings.loadRoomAtQuit.set(chance(2));
        m_desk.model->settings.autoCreateProfiles.set(false);
        m_desk.model->settings.profileOverridesSession.set(chance(3));
    }

    // What went wrong; empty: nothing.
    QStringList run()
    {
        for (int i = 0; i < 20; ++i) {
            happens();
            m_desk.pass(std::chrono::milliseconds(m_random.bounded(1, 25'000)));
            look();
        }
        m_patient = true; // evening: everything works, is answered, and comes to its end
        m_faulty = false;
        m_desk.studio.proTools.hangs = false;
        m_desk.studio.files.forgetFaults();
        if (!hasDrive()) plugOrUnplug();
        for (int i = 0; i < 4; ++i) {
            m_desk.person.comesBack();
            answerProTools();
            m_desk.studio.proTools.stop();
            m_desk.pass(30s);
        }
        for (int i = 0; i < 6 && m_desk.studio.proTools.state() != StudioProgram::State::Stopped;
             ++i) {
            quit();
            answerProTools();
            m_desk.pass(40s);
            look();
        }
        m_desk.pass(60s); // the last answers
        checkEnd();
        return m_wrong;
    }
    QStringList story() const { return m_story; }

private:
    bool chance(int in) { return !m_random.bounded(in); }
    template <class List>
    auto anyOf(const List &list)
    {
        return list[m_random.bounded(int(std::size(list)))];
    }

    using Event = std::pair<QString, std::function<void()>>;
    std::vector<Event> possible()
    {
        StudioProTools &proTools = m_desk.studio.proTools;
        AppModel &model = *m_desk.model;
        const QString song =
            anyOf(QStringList{m_desk.annasSong, m_desk.bensSong, m_chloesSong, m_desk.jingle});
        const QString name = anyOf(people + QStringList{"Room Default"});
        const int toggle = m_random.bounded(3, 6), option = m_random.bounded(3);
        if (m_faulty && chance(6))
            return {{"hangs",
                     [this, &proTools] {
                         proTools.hangs = true;
                         m_recovers = m_desk.studio.clock.after(40s, [this, &proTools] {
                             proTools.hangs = false;
                             // What began while it couldn't tell whether it plays may go on.
                             m_watch->playingSince = m_desk.studio.clock.steady() + 60s;
                         });
                     }},
                    {"crashes",
                     [this, &proTools] {
                         if (proTools.state() == StudioProgram::State::Stopped) return;
                         m_changes.removeIf([](const Change &change) { return !change.written; });
                         proTools.forceQuit();
                     }},
                    {"opens slowly", [&proTools] { proTools.openingTime = 30s; }},
                    {"full disk", [this] {
                         for (const char *part : {".kestovan", "Pro Tools Prefs"})
                             m_desk.studio.files.fail(StudioFiles::Call::Replace, part,
                                                      FileError::Kind::NoSpace, 2);
                     }}};
        if (chance(6))
            return {{"a drive comes or goes", [this] { plugOrUnplug(); }},
                    {"somebody logs in", [this] { logIn(); }},
                    {"Kestovan starts again", [this] { startAgain(); }},
                    {"signs out", [&model] { model.run(model.signOut(), "Sign out"); }},
                    {"takes the load back", [&model] { model.undo(); }},
                    {"gives up waiting", [&model] { model.proTools.cancelTransportWaits(); }},
                    {"follows sessions or not", [this, &model] {
                         m_changes.clear(); // nobody is asked any more
                         model.runFollower.applyWatchMode(!model.settings.watchSessions.value());
                     }}};
        const Event chooses{"chooses " + name, [&model, name] {
                                model.run(model.sessions.selectCurrentProfile(name), "Choose");
                            }};
        const Event starts{"starts with " + song, [&proTools, song] { proTools.start(song); }};
        if (proTools.state() == StudioProgram::State::Stopped) return {starts, starts, chooses};
        return {chooses,
                {"quits", [this] { quit(); }},
                {"opens " + song, [&proTools, song] { proTools.start(song); }},
                {"edits", [&proTools] { proTools.edit(); }},
                {"saves", [&proTools] { proTools.saveSession(); }},
                {"plays",
                 [this, &proTools] {
                     m_watch->playingSince = m_desk.studio.clock.steady();
                     proTools.play();
                 }},
                {"stops", [&proTools] { proTools.stop(); }},
                {"changes " + QString::number(toggle),
                 [this, toggle] {
                     if (isUsable()) change(toggle, false);
                 }},
                {"changes option " + QString::number(option), [this, option] {
                     if (isUsable()) change(option, true);
                 }}};
    }
    bool isUsable() const
    {
        const StudioProTools &proTools = m_desk.studio.proTools;
        return proTools.state() == StudioProgram::State::Running && !proTools.hangs;
    }
    void quit()
    {
        m_quits = true;
        m_desk.studio.proTools.quit();
    }

    // By somebody who works in a session of their own, and is to keep it.
    struct Change {
        QString who;
        int number = 0;
        bool isOption = false, flipped = false, written = false;
    };
    void change(int number, bool isOption)
    {
        const Standing standing = m_desk.model->signedIn.now();
        m_changes.removeIf([&](const Change &other) {
            return other.number == number && other.isOption == isOption;
        });
        isOption ? m_desk.flipOption(number) : m_desk.flip(number);
        // Who agreed to a restart that loads a profile gives up what is changed until then.
        const AppModel &model = *m_desk.model;
        const Waiting waiting = model.loading.waiting();
        const bool restarts =
            waiting.load &&
            (waiting.restart || model.proTools.transportWaits().contains("restarting Pro Tools"));
        const bool isTheirs = standing.key && standing.current == standing.key && !restarts;
        if (isTheirs)
            m_changes << Change{*standing.key, number, isOption, isFlipped(number, isOption)};
    }
    bool isFlipped(int number, bool isOption) const
    {
        const QByteArray memory = m_desk.studio.proTools.memoryBytes();
        return (isOption ? m_desk.liveFlippedIn(memory) : m_desk.flippedIn(memory))
            .contains(number);
    }
    // In their profile, or still in Pro Tools.
    bool isThere(const Change &change) const
    {
        const QByteArray prefs = m_desk.studio.get(ProTools::defaultPrefs(m_desk.studio.places));
        const Profile profile = ProfileFile::read(m_desk.studio.files, profileOf(change.who));
        const auto holds = [&](const QSet<int> &flipped) {
            return flipped.contains(change.number) == change.flipped;
        };
        return change.isOption
                   ? holds(m_desk.liveFlippedIn(profile)) || holds(m_desk.liveFlippedIn(prefs))
                   : holds(m_desk.flippedIn(profile)) || holds(m_desk.flippedIn(prefs));
    }
    QString profileOf(const QString &name) const
    {
        return name == "Chloe" ? m_chloes : m_desk.file(name);
    }
    void happens()
    {
        const Event event = anyOf(possible());
        m_story << event.first;
        event.second();
        answerProTools();
    }
    void answerProTools()
    {
        if (const auto alert = m_desk.studio.proTools.alert())
            m_desk.studio.proTools.answer(alert->buttons.last());
    }
    bool hasDrive() const { return m_desk.studio.workspace.volumes().contains("/Volumes/TRAVEL"); }
    void plugOrUnplug()
    {
        if (hasDrive())
            m_desk.studio.workspace.eject("TRAVEL");
        else
            m_desk.studio.workspace.mount("TRAVEL");
    }
    // Everything that ran has ended before.
    void logIn()
    {
        if (m_desk.studio.proTools.state() != StudioProgram::State::Stopped) return;
        listen();
        m_accepted.clear();
        m_changes.clear(); // and whatever was still asked
        m_desk.studio.system.login = m_desk.studio.clock.now();
        m_desk.startProgram();
    }

    // In the middle of anything; of what changed, only open questions go.
    void startAgain()
    {
        listen();
        m_accepted.clear();
        if (m_desk.studio.proTools.state() == StudioProgram::State::Stopped) m_changes.clear();
        m_changes.removeIf([](const Change &change) { return change.written; });
        m_desk.startProgram();
    }

    // Only the person's own toggle, of the people's.
    static bool isOwn(const QString &name, QSet<int> flipped)
    {
        return flipped.intersect({0, 1, 2}) == QSet<int>{int(people.indexOf(name))};
    }
    static QString personIn(const QString &text)
    {
        for (const QString &name : people)
            if (text.contains(name)) return name;
        return {};
    }
    static bool keeps(const QString &button)
    {
        return button.startsWith("Update") || button.startsWith("Save to");
    }
    // Nobody keeps another's preferences as their own.
    Person::Reply reply(const Question &question)
    {
        Person::Reply reply{anyOf(question.buttons)};
        if (keeps(reply.button) && !isOwn(personIn(reply.button), m_heldAtQuit))
            reply.button.clear();
        if (reply.button.contains("Create")) reply.button.clear();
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
        if (keeps(button)) m_mayChange << personIn(button);
        const QStringList givesUp{"Don't", "Ignore", "Revert"};
        if (std::ranges::any_of(givesUp, [&](const QString &no) { return button.startsWith(no); }))
            m_changes.removeIf([&](const Change &change) {
                return change.who == personIn(question.title + question.buttons.join(' '));
            });
    }

    // All that the program told, oldest first.
    void listen()
    {
        const qsizetype before = m_told.size();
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
        for (const QString &text : m_told.mid(before))
            m_story << "    " + text;
    }
    // A load that was accepted has become of something that the person knows.
    void checkLoads()
    {
        static const QRegularExpression fate(
            "Loaded|wasn't loaded|match|cancelled|Couldn't load|instead of|Not switched|"
            "No profile named|isn't available|isn't there");
        for (const auto &[name, since] : m_accepted)
            if (!std::any_of(m_told.begin() + since, m_told.end(), [&](const QString &text) {
                    return text.contains(name) && text.contains(fate);
                }))
                wrong("the load of " + name + " was forgotten");
    }

    void look()
    {
        listen();
        for (const QString &name : people) {
            if (name == "Chloe" && !hasDrive()) continue;
            const QSet<int> flipped =
                m_desk.flippedIn(ProfileFile::read(m_desk.studio.files, profileOf(name)));
            if (!isOwn(name, flipped)) wrong(name + " has another's preferences");
            if (m_last.value(name, flipped) != flipped && !m_mayChange.remove(name))
                wrong(name + " changed without a word");
            m_last[name] = flipped;
        }
        if (m_watch->presses.exchange(0)) wrong("pressed while it played");
        const Standing standing = m_desk.model->signedIn.now();
        if (standing.key && standing.key != standing.current)
            wrong(*standing.key + " stayed unlocked");
        checkStatus();
    }
    // The status line says what is so, as the tab does.
    void checkStatus()
    {
        const AppModel &model = *m_desk.model;
        const QString status = model.messages.sessionStatus();
        static const QRegularExpression followed(" → (\\w+): (.*)"),
            changed("(\\d+) preferences? changed");
        if (status.contains("will be loaded when") && !model.loading.waiting().load)
            wrong("nothing waits: " + status);
        const auto match = followed.match(status);
        if (!match.hasMatch() || status.contains("restarting") || status.contains("kept")) return;
        if (match.captured(1) != model.signedIn.now().current) return wrong("untrue: " + status);
        const auto stored = model.library.storedProfile(match.captured(1));
        if (!stored) return;
        const QSet<int> now = m_desk.flippedInPrefs(), its = m_desk.flippedIn(stored->profile);
        if (changed.match(status).captured(1).toInt() != ((now - its) + (its - now)).size())
            wrong("untrue: " + status);
    }
    void checkEnd()
    {
        listen();
        checkLoads();
        const AppModel &model = *m_desk.model;
        if (m_desk.studio.proTools.state() != StudioProgram::State::Stopped)
            wrong("Pro Tools is still there");
        if (model.loading.waiting() != Waiting()) wrong("a load still waits");
        if (!model.proTools.transportWaits().isEmpty()) wrong("something waits for the transport");
        if (const auto question = model.messages.pendingQuestion())
            wrong("still asked: " + *question);
        if (model.proTools.now().running) wrong("the quit wasn't seen");
        for (const Change &change : m_changes)
            if (!isThere(change))
                wrong(change.who + " lost " + (change.isOption ? "option " : "preference ") +
                      QString::number(change.number));
    }
    void wrong(const QString &what)
    {
        m_wrong << what;
        m_story << "WRONG: " + what;
    }

    inline static const QStringList people{"Anna", "Ben", "Chloe"};
    const QString m_chloes = "/Volumes/TRAVEL/Profiles/Chloe.kestovan",
                  m_chloesSong = "/Users/anna/Documents/Chloe's Song.ptx";
    QRandomGenerator m_random;
    DayDesk m_desk;
    std::shared_ptr<PressWatch> m_watch;
    QStringList m_wrong, m_story;
    QSet<QString> m_mayChange;
    QSet<int> m_heldAtQuit;
    QMap<QString, QSet<int>> m_last;
    Messages::Said m_heard;
    QStringList m_told;
    QList<std::pair<QString, qsizetype>> m_accepted;
    QList<Change> m_changes;
    Subscription m_ends, m_recovers;
    bool m_faulty, m_patient = false, m_quits = false;
};

class RandomDaysTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void whateverHappens_data() { addRandomDays(8); }
    void whateverHappens()
    {
        QFETCH(int, day);
        QFETCH(bool, tells);
        RandomDay random(day, day % 2); // on every other day things go wrong
        const QStringList wrong = random.run();
        if (!wrong.isEmpty() || tells) qWarning().noquote() << random.story().join(u'\n');
        QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join(", ")));
    }
};

QTEST_GUILESS_MAIN(RandomDaysTest)
#include "RandomDaysTest.moc"
