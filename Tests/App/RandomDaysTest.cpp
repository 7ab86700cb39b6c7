/*
 * Plays whole working days against a simulated studio and checks what the program under test does
 * with each person's preferences. A seeded generator picks events; after each one the simulated
 * clock moves on and look() compares profiles, status line and presses with what the day itself
 * has noted. Callbacks from Pro Tools and from the answering person feed the same notes, so
 * expectations are recorded, dropped or loosened as the events happen. In the evening all faults
 * end, Pro Tools is quit, and checkEnd() demands that nothing still waits and no kept change is
 * lost. A failed check is collected together with a readable story, and the day goes on.
 */
#include "Fixtures/RandomDays.h"
#include "App/DayDesk.h"
#include "KestovanApp/Model/Automation/ScriptReplies.h"
#include "KestovanKit/Surfaces/EuControl.h"
#include "Studio/Samples/EuControlSample.h"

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
    // The press is passed on even when it counts as wrong, so watching doesn't alter the day.
    // look() fetches and resets the count.
    int perform(quint64 element, const QString &action) override
    {
        // Whoever looked just before it began may still finish.
        if (isInTheMiddle()) ++presses;
        return m_screen->perform(element, action);
    }
    // Strictly more than five seconds: after a start at 100 s, a press at 105 s is still allowed
    // and one at 106 s is counted. While Pro Tools hangs nothing counts, because nobody can tell
    // then whether it plays.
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
// own; what they change themselves are the next, and the Options menu; the last is changed by
// another Mac only, which shares the profiles. Chloe keeps hers on a drive.
class RandomDay {
public:
    RandomDay(quint32 seed, bool faulty) : m_random(seed), m_faulty(faulty)
    {
        // Runs at every state change of Pro Tools. It reads m_watch, which is only set further
        // down, so no unasked quit may begin before that.
        m_ends = m_desk.studio.proTools.changed.subscribe([this] {
            const StudioProgram::State state = m_desk.studio.proTools.state();
            const bool ends = state == StudioProgram::State::Quitting;
            // quit() sets m_quits first, so a quit without it wasn't asked for by this day's
            // person and must not come in the middle of playing.
            if (ends && !m_quits && m_watch->isInTheMiddle()) wrong("quit while it played");
            // One permission covers one quit: as soon as another state than Quitting is seen, it
            // is used up.
            if (!ends) m_quits = false;
            // What the memory holds at this moment decides in reply() whether somebody may keep it
            // as their own.
            if (ends) m_heldAtQuit = m_desk.flippedIn(m_desk.studio.proTools.memoryBytes());
            if (state == StudioProgram::State::Stopped) m_lastQuit = m_desk.studio.clock.steady();
            if (state == StudioProgram::State::Stopped)
                for (Change &change : m_changes)
                    change.written = true;
        });
        // The watch takes over the studio's own screen and passes everything on to it, so it can
        // stand in its place from here on.
        m_watch = std::make_shared<PressWatch>(m_desk.studio);
        m_desk.studio.proTools.screen = m_watch;
        m_desk.putSession(m_chloesSong, {"kestovan: Chloe"});
        m_desk.putProfile("Anna", {0}, {0});
        m_desk.putProfile("Ben", {1}, {1});
        // Must be installed before its configuration is read into Anna's profile below; the
        // profile is then written again with it.
        installEuControl(m_desk.studio);
        Profile anna = m_desk.profile("Anna");
        anna.eucon =
            EuControl::read(m_desk.studio.files, EuControl::Paths::standard(m_desk.studio.places));
        SafeWriter writer(m_desk.mac);
        ProfileFile::write(writer, m_desk.file("Anna"), anna);
        m_desk.putProfile("Chloe", {2}, {});
        // The drive has to be there before Chloe's file is put on it. Her profile is first made in
        // the usual folder, then copied over, and the copy in the usual folder is removed so that
        // only one exists.
        m_desk.studio.workspace.mount("TRAVEL");
        m_desk.studio.put(m_chloes, m_desk.studio.get(m_desk.file("Chloe")));
        m_desk.studio.files.remove(m_desk.file("Chloe"));
        m_files = {{"Anna", m_desk.file("Anna")}, {"Ben", m_desk.file("Ben")}, {"Chloe", m_chloes}};
        // Both callbacks are set before the program starts, so that a question asked right at the
        // start is answered and noted too.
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
        // Twenty events, each followed by 1 ms to just under 25 s. Gaps are often shorter than an
        // answer, a hang or a read fault lasts, so later events fall into the middle of earlier
        // ones.
        for (int i = 0; i < 20; ++i) {
            happens();
            m_desk.pass(std::chrono::milliseconds(m_random.bounded(1, 25'000)));
            look();
        }
        m_patient = true; // evening: everything works, is answered, and comes to its end
        m_faulty = false;
        if (m_desk.studio.proTools.hangs) recover();
        // Faults go and the drive returns before putBack(), which writes the trashed files again,
        // Chloe's onto the drive.
        m_desk.studio.files.forgetFaults();
        if (!hasDrive()) plugOrUnplug();
        putBack();
        // The drive is in at this point, so the first turn ejects it and the second mounts it
        // again; an odd number of turns would leave Chloe's profile out of reach for checkEnd().
        for (int i = 0; i < 2; ++i) { // a drive without profiles isn't looked at again
            plugOrUnplug();
            m_desk.pass(2s);
        }
        // An answer takes less than 20 s, so one that is set going at the start of a round arrives
        // within its 30 s. Several rounds are needed because an answer may bring up the next
        // question or start Pro Tools again.
        for (int i = 0; i < 4; ++i) {
            m_desk.person.comesBack();
            answerProTools();
            m_desk.studio.proTools.stop();
            m_desk.pass(30s);
        }
        // Repeated because an alert can hold up a quit and an accepted restart brings Pro Tools
        // back. It ends early once Pro Tools has stopped.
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
    // True once in so many times: chance(6) is true when the draw from 0 to 5 gives 0.
    bool chance(int in) { return !m_random.bounded(in); }
    // Returns a copy, since callers pass lists that are gone after the expression. The list must
    // not be empty.
    template <class List>
    auto anyOf(const List &list)
    {
        return list[m_random.bounded(int(std::size(list)))];
    }

    using Event = std::pair<QString, std::function<void()>>;
    // Builds the events that make sense just now, of which happens() runs one at once. They
    // capture references to the current model, so none may be kept for later. On a faulty day 1 in
    // 6 draws gives a fault, 5 in 36 something from meanwhile(), 25 in 216 the third group, and
    // the rest ordinary work.
    std::vector<Event> possible()
    {
        StudioProTools &proTools = m_desk.studio.proTools;
        AppModel &model = *m_desk.model;
        const QString song =
            anyOf(QStringList{m_desk.annasSong, m_desk.bensSong, m_chloesSong, m_desk.jingle});
        const QString name = nameOf(anyOf(people + QStringList{"Room Default"}));
        // Toggles 3 to 5 only: 0 to 2 mark whose profile it is, and 6 belongs to the other Mac.
        // Options are 0 to 2.
        const int toggle = m_random.bounded(3, 6), option = m_random.bounded(3);
        if (m_faulty && chance(6))
            return {{"hangs",
                     [this, &proTools] {
                         proTools.hangs = true;
                         m_recovers = m_desk.studio.clock.after(40s, [this] { recover(); });
                     }},
                    {"crashes",
                     [this, &proTools] {
                         if (proTools.state() == StudioProgram::State::Stopped) return;
                         // Must come before forceQuit(): the handler for Stopped marks whatever is
                         // left as written, and changes that were only in memory would then be
                         // expected to survive the crash.
                         m_changes.removeIf([](const Change &change) { return !change.written; });
                         proTools.forceQuit();
                     }},
                    {"opens slowly", [&proTools] { proTools.openingTime = 30s; }},
                    {"full disk", [this] {
                         for (const char *part : {".kestovan", "Pro Tools Prefs"})
                             m_desk.studio.files.fail(StudioFiles::Call::Replace, part,
                                                      FileError::Kind::NoSpace, 2);
                     }}};
        if (chance(6)) return meanwhile();
        if (chance(6))
            return {{"a drive comes or goes", [this] { plugOrUnplug(); }},
                    {"somebody logs in", [this] { logIn(); }},
                    {"Kestovan starts again", [this] { startAgain(); }},
                    {"signs out", [&model] { model.run(model.signOut(), "Sign out"); }},
                    {"takes the load back", [&model] { model.undo(); }},
                    {"gives up waiting",
                     [this, &model] {
                         // What is cancelled needs no outcome any more, so checkRequests() and
                         // checkLoads() must not ask for it.
                         forgetRequests();
                         m_accepted.clear();
                         model.proTools.cancelTransportWaits();
                     }},
                    {"follows sessions or not", [this, &model] {
                         m_changes.clear(); // nobody is asked any more
                         model.runFollower.applyWatchMode(!model.settings.watchSessions.value());
                     }}};
        const Event chooses{"chooses " + name, [this, name] { choose(name); }};
        const Event starts{"starts with " + song, [&proTools, song] { proTools.start(song); }};
        // Listed twice, so that a stopped Pro Tools is started in two of three cases and the day
        // doesn't pass with nothing running.
        if (proTools.state() == StudioProgram::State::Stopped) return {starts, starts, chooses};
        return {chooses,
                {"quits", [this] { quit(); }},
                {"opens " + song, [&proTools, song] { proTools.start(song); }},
                {"edits", [&proTools] { proTools.edit(); }},
                {"saves", [&proTools] { proTools.saveSession(); }},
                {"plays",
                 [this, &proTools] {
                     // Set before play(): with the time of an earlier start still in place, a
                     // press in the first seconds would count as one in the middle.
                     m_watch->playingSince = m_desk.studio.clock.steady();
                     proTools.play();
                 }},
                {"stops", [&proTools] { proTools.stop(); }},
                {"changes " + QString::number(toggle),
                 [this, toggle] {
                     if (isUsable()) change(toggle, false);
                 }},
                {"changes EuControl",
                 [this] {
                     // Swaps High and Medium back and forth, so each run of this event makes a
                     // real difference to the file.
                     const QString file = m_desk.studio.euControl.configuration();
                     QByteArray bytes = m_desk.studio.files.held(file);
                     const bool isHigh = bytes.contains("High");
                     m_desk.studio.put(file, bytes.replace(isHigh ? "High" : "Medium",
                                                           isHigh ? "Medium" : "High"));
                 }},
                {"changes option " + QString::number(option), [this, option] {
                     if (isUsable()) change(option, true);
                 }}};
    }
    // What happens while somebody waits for an answer, or gives one late.
    std::vector<Event> meanwhile()
    {
        const QString who = anyOf(people);
        // Another Mac can only touch a profile that is there: Chloe's needs the drive, and a
        // trashed one has no file until putBack().
        const bool isThere = who != "Chloe" || hasDrive();
        std::vector<Event> events{
            {"somebody answers at last", [this] { m_desk.person.comesBack(); }},
            {"several want something", [this] { askForMuch(); }},
            {"something can't be read", [this] { holdOn(); }}};
        if (isThere && !m_trashed.contains(who))
            events.insert(events.end(),
                          {{"another Mac saves to " + who, [this, who] { saveElsewhere(who); }},
                           {"another Mac renames " + who, [this, who] { renameElsewhere(who); }},
                           {"another Mac trashes " + who, [this, who] { trashElsewhere(who); }}});
        return events;
    }
    void choose(const QString &name)
    {
        // Everything told so far is collected first, so that the position noted below separates
        // old messages from those that follow the choice.
        listen();
        // Choosing what is current already need not lead to any message, so an empty name is
        // noted, which checkRequests() passes over.
        const bool isThere = m_desk.model->signedIn.now().current == name;
        m_chosen = {isThere ? QString() : name, m_told.size()}; // the last word counts
        AppModel &model = *m_desk.model;
        model.run(model.sessions.selectCurrentProfile(name), "Choose");
    }
    // The start of playing is put 60 s ahead, and isInTheMiddle() adds its 5 s: after a recovery
    // at 300 s, presses count again only after 365 s.
    void recover()
    {
        m_desk.studio.proTools.hangs = false;
        // What began while it couldn't tell whether it plays may go on.
        m_watch->playingSince = m_desk.studio.clock.steady() + 60s;
    }
    void askForMuch()
    {
        StudioProTools &proTools = m_desk.studio.proTools;
        // Playing is started first so that the three requests arrive while the transport is busy
        // and meet each other in the queue.
        if (isUsable() && !proTools.isPlaying()) {
            m_watch->playingSince = m_desk.studio.clock.steady();
            proTools.play();
        }
        for (int i = 0; i < 3; ++i) {
            const QString name = nameOf(anyOf(people));
            // The empty entry stands for choosing by hand. The others end in a question mark or a
            // parameter because send() appends "&id=" to them.
            const QString command =
                anyOf(QStringList{"", "load?profile=" + name, "room?", "undo?"});
            m_story << "  " + (command.isEmpty() ? "chooses " + name : command);
            // A load may bring options to whoever is current, so all three count as touched for
            // everybody, and no earlier option change is expected to last.
            if (command.startsWith("load")) { // whoever works here has them so by their own word
                for (const QString &who : people)
                    m_touched[who] << 0 << 1 << 2;
                m_changes.removeIf([](const Change &change) { return change.isOption; });
            }
            if (command.isEmpty())
                choose(name);
            else
                send(command);
            m_desk.pass(std::chrono::milliseconds(m_random.bounded(1, 3000)));
        }
    }
    // Each request gets a new number, but only one per command is followed. If "room?" went out as
    // 4 and goes out again as 5 before an answer, only reply 4 is demanded; once 4 is there, the
    // next one takes its place. A number of 0 means that no reply is expected.
    void send(const QString &command)
    {
        ++m_lastReply;
        // One that waits already is enough.
        const auto earlier = m_replies.constFind(command);
        if (earlier == m_replies.constEnd() || (*earlier && hasReply(*earlier)))
            m_replies.insert(command, m_holds ? 0 : m_lastReply);
        m_desk.studio.application.deliverUrl("kestovan://" + command +
                                             "&id=" + QString::number(m_lastReply));
    }
    bool hasReply(int number)
    {
        return m_desk.studio.files.exists(ScriptReplies(m_desk.mac).folder() + "/reply-" +
                                          QString::number(number) + ".json");
    }
    // Makes reading fail for paths with the chosen part, for 1 to 29 s. Requests that are open now
    // or sent meanwhile are marked 0, as their replies can't be counted on.
    void holdOn()
    {
        const QString part = anyOf(QStringList{"Pro Tools Prefs", ".kestovan", ".ptx",
                                               "EuControl.cfg", "Application Support/Kestovan"});
        m_story << "  " + part;
        for (int &number : m_replies)
            number = 0; // can't be written either
        m_holds = true;
        m_desk.studio.files.fail(StudioFiles::Call::Read, part, FileError::Kind::Other, 1 << 20);
        m_lets = m_desk.studio.clock.after(std::chrono::seconds(m_random.bounded(1, 30)), [this] {
            m_story << "(can be read again)";
            m_holds = false;
            m_desk.studio.files.forgetFaults();
        });
    }
    // Turns toggle 6 into the opposite of what the profile holds and notes the result, which
    // look() then demands. If it is flipped already, it goes back to factory and false is noted.
    // The notes come after the write, so a failure on the way leaves no expectation behind.
    void saveElsewhere(const QString &who)
    {
        SafeWriter writer(m_desk.mac, "/Users/B");
        Profile profile = stored(who);
        const Setting &setting = m_desk.toggles[elsewhere];
        const bool flips = !m_desk.flippedIn(profile).contains(elsewhere);
        profile.settings[setting.label].spans = flips ? m_desk.other(setting) : setting.factory;
        ProfileFile::write(writer, profileOf(who), profile);
        m_elsewhere[who] = {flips, m_desk.studio.clock.steady()};
        m_mayChange << who;
    }
    void renameElsewhere(const QString &who)
    {
        // Goes back and forth between "Anna" and "Annax". The person's name stays inside the new
        // one, which personIn() relies on.
        const QString name = nameOf(who) == who ? who + "x" : who;
        m_files[who] = m_desk.renameElsewhere(profileOf(who), name);
    }
    void trashElsewhere(const QString &who)
    {
        m_trashed[who] = m_desk.studio.files.held(profileOf(who));
        m_desk.studio.files.remove(profileOf(who));
    }
    void putBack()
    {
        // If the library has a profile of that name again, the trashed bytes would overwrite it,
        // so they stay away. That person is then left out of look(), and their noted changes are
        // dropped.
        for (const auto &[who, bytes] : std::exchange(m_trashed, {}).asKeyValueRange())
            if (m_desk.model->library.storedProfile(nameOf(who)))
                m_anew << who; // with whatever Pro Tools held
            else
                m_desk.studio.put(profileOf(who), bytes);
        m_changes.removeIf([this](const Change &change) { return m_anew.contains(change.who); });
    }
    Profile stored(const QString &who) const
    {
        return decode<Profile>(m_desk.studio.files.held(profileOf(who)));
    }
    bool isUsable() const
    {
        const StudioProTools &proTools = m_desk.studio.proTools;
        return proTools.state() == StudioProgram::State::Running && !proTools.hangs;
    }
    void quit()
    {
        // Before the call, as the state handler may run within it and would take the quit for the
        // program's own.
        m_quits = true;
        m_desk.studio.proTools.quit();
    }

    // By somebody who works in a session of their own, and is to keep it.
    struct Change {
        QString who;
        int number = 0;
        // The value just after the change, and whether Pro Tools has stopped since. An unwritten
        // change lives only in its memory and goes with a crash.
        bool isOption = false, flipped = false, written = false;
    };
    void change(int number, bool isOption)
    {
        // Read before the flip, so that the change belongs to whoever was current and unlocked
        // when it was made.
        const Standing standing = m_desk.model->signedIn.now();
        // Only the latest value of a preference can be expected to last, whoever set the earlier
        // one. Option 2 and toggle 2 are different things, hence both comparisons.
        m_changes.removeIf([&](const Change &other) {
            return other.number == number && other.isOption == isOption;
        });
        isOption ? m_desk.flipOption(number) : m_desk.flip(number);
        // Who agreed to a restart that loads a profile gives up what is changed until then.
        const AppModel &model = *m_desk.model;
        const Waiting waiting = model.loading.waiting();
        const bool restarts =
            (waiting.load && (waiting.restart ||
                              model.proTools.transportWaits().contains("restarting Pro Tools"))) ||
            model.messages.sessionStatus().contains("restarting Pro Tools to load");
        // The current profile and the open session can belong to different people, and either may
        // be asked about the option later; a session called "Chloe's Song" counts as Chloe's.
        for (const QString &who :
             {standing.current.value_or(QString()), fileTitle(m_desk.studio.proTools.session())})
            if (isOption) m_touched[personIn(who)] << number;
        // Until a question is answered, nobody looks whose session has been opened since; what is
        // changed without one is whose comes first.
        if (isOption &&
            (!m_desk.model->messages.isQuiet() || m_desk.studio.proTools.session().isEmpty()))
            for (const QString &who : people)
                m_touched[who] << number;
        // A load of options that waits comes over what is changed until then.
        const bool loads = isOption && std::ranges::any_of(m_replies.keys(), [&](const auto &one) {
                               return one.startsWith("load") && !hasReply(m_replies[one]);
                           });
        // Noted as a change to keep only if the unlocked profile is also the current one and no
        // load or restart is about to replace it.
        const bool isTheirs =
            !loads && standing.key && standing.current == standing.key && !restarts;
        if (isTheirs)
            m_changes << Change{personIn(*standing.key), number, isOption,
                                isFlipped(number, isOption)};
    }
    bool isFlipped(int number, bool isOption) const
    {
        // Asks the memory, not the preferences file, because the change may not have been written
        // yet.
        const QByteArray memory = m_desk.studio.proTools.memoryBytes();
        return (isOption ? m_desk.liveFlippedIn(memory) : m_desk.flippedIn(memory))
            .contains(number);
    }
    // In their profile, or still in Pro Tools.
    bool isThere(const Change &change) const
    {
        const QByteArray prefs =
            m_desk.studio.files.held(ProTools::defaultPrefs(m_desk.studio.places));
        const Profile profile = stored(change.who);
        // Compares with the value after the change, so going back to factory counts too: with
        // flipped false, the change is there when its number is missing from the set. One of the
        // two places is enough.
        const auto holds = [&](const QSet<int> &flipped) {
            return flipped.contains(change.number) == change.flipped;
        };
        return change.isOption
                   ? holds(m_desk.liveFlippedIn(profile)) || holds(m_desk.liveFlippedIn(prefs))
                   : holds(m_desk.flippedIn(profile)) || holds(m_desk.flippedIn(prefs));
    }
    QString profileOf(const QString &name) const { return m_files[name]; }
    QString nameOf(const QString &who) const
    {
        return m_files.contains(who) ? fileTitle(m_files[who]) : who;
    }
    void happens()
    {
        // An event that throws a Failure, such as a save during a read fault, counts as not having
        // happened, and the day goes on.
        const Event event = anyOf(possible());
        m_story << event.first;
        try {
            event.second();
        } catch (const Failure &failure) {
            m_story << "  not now: " + failure.text(); // another Mac can't read it either
        }
        answerProTools();
    }
    void answerProTools()
    {
        // Takes the last button of an open alert. Without this a quit or an opening session could
        // stay stuck behind it.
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
        forgetRequests();
        // Collected before the new start, while the model that told it is still the current one.
        listen();
        m_accepted.clear();
        m_changes.clear(); // and whatever was still asked
        m_desk.studio.system.login = m_desk.studio.clock.now();
        m_desk.startProgram();
    }

    void forgetRequests()
    {
        m_replies.clear();
        m_chosen.first.clear();
    }

    // In the middle of anything; of what changed, only open questions go.
    void startAgain()
    {
        forgetRequests();
        listen();
        m_accepted.clear();
        // With Pro Tools stopped nothing is left in memory to be asked about. While it runs, only
        // written changes go, since their question ended with the old program; unwritten ones are
        // still in memory and come up at the next quit.
        if (m_desk.studio.proTools.state() == StudioProgram::State::Stopped) m_changes.clear();
        m_changes.removeIf([](const Change &change) { return change.written; });
        m_desk.startProgram();
    }

    // Only the person's own toggle, of the people's.
    static bool isOwn(const QString &name, QSet<int> flipped)
    {
        // For Ben, {1, 4, 6} is his own, because only 1 is left of the first three; {0, 1} is not.
        // A text without a known person gives index -1, which never matches. The set is taken by
        // value because intersect() changes it.
        return flipped.intersect({0, 1, 2}) == QSet<int>{int(people.indexOf(name))};
    }
    // Whatever they are called by now.
    static bool isSame(const QString &name, const QString &other)
    {
        return name == other || (!personIn(name).isEmpty() && personIn(name) == personIn(other));
    }
    // The first match in the order of the list wins, so a text that names both Anna and Ben counts
    // as Anna's. Empty if nobody is named.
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
        // Any button may come up, but one that would store foreign preferences or create a profile
        // is left empty, or the checks in look() would blame the program for the person's answer.
        Person::Reply reply{anyOf(question.buttons)};
        if (keeps(reply.button) && !isOwn(personIn(reply.button), m_heldAtQuit))
            reply.button.clear();
        if (reply.button.contains("Create")) reply.button.clear();
        reply.after = std::chrono::milliseconds(m_random.bounded(200, 20'000));
        // During the day one answer in four gets no time at all; in the evening each gets one, so
        // that no question stays open for lack of an answer.
        if (!m_patient && chance(4)) reply.after.reset();
        return reply;
    }
    void checkAsked(const Question &question)
    {
        const QString who = personIn(question.title);
        // Only questions about options that changed while something else went on. Each option they
        // mention must be among those noted for that person in m_touched.
        if (!question.title.contains("changed while")) return;
        for (int i = 0; i < m_desk.options.size(); ++i) {
            const QString name = m_desk.model->live.nameOf(m_desk.options[i].id);
            if (question.message.contains(name) && !m_touched[who].contains(i))
                wrong(who + " is asked about another's " + name);
        }
    }
    void remember(const Question &question, const QString &button)
    {
        checkAsked(question);
        m_story << question.title + " → " + button;
        static const QRegularExpression named("“([^”]+)”");
        const QStringList loads{"Restart", "Load When", "Switch & Restart"};
        const bool accepted = std::ranges::any_of(
            loads, [&](const QString &load) { return button.startsWith(load); });
        // Brings m_told up to the moment of the answer, so the position stored with an accepted
        // load leaves out older messages that could pass for its outcome.
        listen();
        if (accepted)
            m_accepted << std::pair(named.match(question.title + question.message).captured(1),
                                    m_told.size());
        // Keeping allows one change of the profile in look(). It also overrules another Mac's save
        // from before the quit: one made at 100 s with a quit at 200 s is no longer demanded,
        // while one made at 250 s still has to survive.
        if (keeps(button)) {
            m_mayChange << personIn(button);
            // Their word about all that was there when Pro Tools quit.
            if (m_elsewhere.contains(personIn(button)) &&
                m_elsewhere[personIn(button)].since < m_lastQuit)
                m_elsewhere.remove(personIn(button));
        }
        // Whoever declines gives up their noted changes. The name may stand only on one of the
        // buttons, so these are searched along with the title.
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
        // Recent messages come newest first. With E, D, C and C heard last, fresh becomes 2, and D
        // and then E are added. If the last one heard isn't among them, all count as new.
        while (fresh < recent.size() && !(recent[fresh] == m_heard))
            ++fresh;
        for (qsizetype i = fresh; i-- > 0;)
            m_told << recent[i].text;
        if (!recent.isEmpty()) m_heard = recent.first();
        // Notifications and questions are taken out of their lists, so that the next call doesn't
        // add them again.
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
        // Looks only at what was told after the acceptance, and searches for the person rather
        // than the profile name, because the profile may have been renamed since.
        for (const auto &[name, since] : m_accepted)
            if (!std::any_of(m_told.begin() + since, m_told.end(), [&](const QString &text) {
                    return text.contains(personIn(name).isEmpty() ? name : personIn(name)) &&
                           text.contains(fate);
                }))
                wrong("the load of " + name + " was forgotten");
    }

    // Whatever was asked for happened, or was told.
    void checkRequests()
    {
        // Any message after the choice that mentions the person will do. look() has cleared the
        // name already if the choice became current.
        const QString &name = m_chosen.first, who = personIn(name);
        if (!name.isEmpty() &&
            m_told.mid(m_chosen.second).filter(who.isEmpty() ? name : who).isEmpty())
            wrong("the choice of " + name + " was forgotten");
        for (const auto &[command, number] : m_replies.asKeyValueRange())
            if (number && !hasReply(number)) wrong(command + " has no reply");
    }

    void look()
    {
        listen();
        for (const QString &name : people) {
            // Their files are out of reach or no longer the ones that were noted, so nothing can
            // be demanded of them.
            if ((name == "Chloe" && !hasDrive()) || m_trashed.contains(name) ||
                m_anew.contains(name))
                continue;
            const QSet<int> flipped = m_desk.flippedIn(stored(name));
            if (const auto saved = m_elsewhere.constFind(name);
                saved != m_elsewhere.constEnd() && flipped.contains(elsewhere) != saved->flipped)
                wrong(name + " lost what another Mac saved");
            if (!isOwn(name, flipped)) wrong(name + " has another's preferences");
            // With no earlier value the current one is the default, so the first look never
            // complains. The permission is used up only when a change is really seen; until then
            // it stays for a later look.
            if (m_last.value(name, flipped) != flipped && !m_mayChange.remove(name))
                wrong(name + " changed without a word");
            m_last[name] = flipped;
        }
        if (m_watch->presses.exchange(0)) wrong("pressed while it played");
        const Standing standing = m_desk.model->signedIn.now();
        // An unlocked profile must be the current one; otherwise what somebody changes could end
        // up in a profile that isn't theirs.
        if (standing.key && standing.key != standing.current)
            wrong(*standing.key + " stayed unlocked");
        if (standing.current && isSame(*standing.current, m_chosen.first)) m_chosen.first.clear();
        checkStatus();
    }
    // The status line says what is so, as the tab does.
    void checkStatus()
    {
        const AppModel &model = *m_desk.model;
        const QString status = model.messages.sessionStatus();
        // Matches a status such as " → Anna: 2 preferences changed". Names of more than one word
        // don't match and aren't checked further.
        static const QRegularExpression followed(" → (\\w+): (.*)"),
            changed("(\\d+) preferences? changed");
        if (status.contains("will be loaded when") && !model.loading.waiting().load)
            wrong("nothing waits: " + status);
        const auto match = followed.match(status);
        if (!match.hasMatch() || status.contains("restarting") || status.contains("kept")) return;
        if (match.captured(1) != model.signedIn.now().current) return wrong("untrue: " + status);
        const auto stored = model.library.storedProfile(match.captured(1));
        if (!stored) return;
        // Counts what differs in either direction: with {0, 3} in the preferences and {0, 4} in
        // the profile, 3 and 4 differ, so the status must say 2. A status without a number gives 0
        // and is true only if both sets are equal.
        const QSet<int> now = m_desk.flippedInPrefs(), its = m_desk.flippedIn(stored->profile);
        if (changed.match(status).captured(1).toInt() != ((now - its) + (its - now)).size())
            wrong("untrue: " + status);
    }
    void checkEnd()
    {
        // The last messages have to be in m_told before the next two checks search it.
        listen();
        checkLoads();
        checkRequests();
        const AppModel &model = *m_desk.model;
        if (m_desk.studio.proTools.state() != StudioProgram::State::Stopped)
            wrong("Pro Tools is still there");
        if (model.loading.waiting() != Waiting()) wrong("a load still waits");
        if (!model.proTools.transportWaits().isEmpty()) wrong("something waits for the transport");
        if (const auto question = model.messages.pendingQuestion())
            wrong("still asked: " + *question);
        if (model.proTools.now().running) wrong("the quit wasn't seen");
        // What is left here was never given up, replaced or overruled, so it has to be found in
        // the profile or in the preferences.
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
    // Outside both the people's own toggles 0 to 2 and the 3 to 5 that change() flips, so a
    // difference here comes from the other Mac's save.
    static constexpr int elsewhere = 6;
    struct Elsewhere {
        bool flipped = false;
        Clock::Duration since{};
    };
    // Events, pauses and answers all draw from this one generator. One more or one fewer draw
    // anywhere changes the rest of the day for the same number.
    QRandomGenerator m_random;
    DayDesk m_desk;
    std::shared_ptr<PressWatch> m_watch;
    QStringList m_wrong, m_story;
    // Whose profile may differ once from what look() saw last.
    QSet<QString> m_mayChange;
    QSet<int> m_heldAtQuit;
    QMap<QString, QSet<int>> m_last;
    Messages::Said m_heard;
    QStringList m_told;
    // The name of an accepted load, with the length of m_told at that time.
    QList<std::pair<QString, qsizetype>> m_accepted;
    QList<Change> m_changes;
    QMap<QString, QString> m_files;       // by person
    QMap<QString, QByteArray> m_trashed;  // by person
    QMap<QString, Elsewhere> m_elsewhere; // by person: what another Mac saved
    QMap<QString, QSet<int>> m_touched;   // options that each person has changed today
    QSet<QString> m_anew;                 // whose profile was made again since
    std::pair<QString, qsizetype> m_chosen;
    // The number of the reply awaited for each command, or 0 if none is demanded.
    QMap<QString, int> m_replies; // to commands that wait
    int m_lastReply = 0;
    Clock::Duration m_lastQuit{};
    // Declared after the desk and the notes that their callbacks use, so they end first when the
    // day is destroyed.
    Subscription m_ends, m_recovers, m_lets;
    bool m_holds = false, m_faulty, m_patient = false, m_quits = false;
};

class RandomDaysTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void whateverHappens_data() { addRandomDays(8); }
    void whateverHappens()
    {
        QFETCH(int, day);
        QFETCH(bool, tells);
        // The number is the seed as well, so a failing day can be run again by its number.
        RandomDay random(day, day % 2); // on every other day things go wrong
        QStringList wrong;
        try {
            wrong = random.run();
        } catch (const Failure &failure) {
            // A Failure outside an event ends the day early. What was found wrong before is then
            // missing from this list, but still stands in the story.
            wrong << failure.text();
        }
        if (!wrong.isEmpty() || tells) qWarning().noquote() << random.story().join(u'\n');
        QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join(", ")));
    }
};

QTEST_GUILESS_MAIN(RandomDaysTest)
#include "RandomDaysTest.moc"
