/*
 * Replays a kill at each step of a load or an undo and checks what the next start makes of it.
 * Desk::moments() runs the work once and notes the disk before each call that may change it;
 * restore() puts such a state back, and startProgram() then has to settle it. Preferences and
 * EuControl's files are judged as two groups, each of which must end wholly old or wholly new. The
 * model has to be gone before a state is restored, so that the old program doesn't work on the new
 * disk.
 */
#include "App/DayDesk.h"
#include "KestovanKit/Surfaces/EuControl.h"
#include "Studio/Samples/EuControlSample.h"

#include <QDirIterator>

using Files = QMap<QString, QByteArray>;

// The program is killed while several files are loaded, or put back.
class CutShortTest : public QObject {
    Q_OBJECT

    struct Desk : DayDesk {
        Desk()
        {
            // Installed before the program starts, so that it finds EuControl from the beginning.
            installEuControl(studio);
            startProgram();
            Profile anna = profileWith("Anna", {0}, {});
            anna.files = {
                {"Keyboard Shortcuts / Custom Shortcuts", PrefsTexts::hotkeys({{"Mute", "M"}})}};
            anna.eucon = EuControl::read(studio.files, EuControl::Paths::standard(studio.places));
            // Options, soft keys and knob maps are all altered, so a load has several files to
            // replace and can be cut short between them.
            anna.eucon->options["General/MeterBallistics"] = "VU";
            anna.eucon->softKeys["Video.xml"].replace("Online", "Offline");
            anna.eucon->knobMaps["Mine.xml"] = "<KnobMap></KnobMap>";
            putProfile("Anna", {}, {});
            studio.put(file("Anna"), encode(anna));
            model->refreshFromDisk();
            pass(5s);
        }
        void load()
        {
            const auto anna = model->library.storedProfile("Anna")->ref();
            studio.await(model->loading.requestApply({.source = anna, .how = How::Now}));
            pass(5s);
        }
        void undo()
        {
            studio.await(model->loading.undoLastApply());
            pass(5s);
        }

        const QString home = "/Users/anna/Library";
        const QStringList surfaces{studio.places.preferences() + "/Euphonix",
                                   studio.euControl.softKeys(), studio.euControl.knobMaps()};
        const QStringList prefs{ProTools::prefsFolder(studio.places)};

        // All that lies there, hidden or not.
        Files in(const QStringList &folders) const
        {
            Files found;
            for (const QString &folder : folders) {
                const QString top = studio.files.real(folder);
                for (QDirIterator all(top, QDir::Files | QDir::Hidden,
                                      QDirIterator::Subdirectories);
                     all.hasNext();) {
                    QFile file(all.next());
                    // The key is the studio's path, not the real one: the part after top is
                    // appended to folder, so put() and real() accept it again. Files that can't be
                    // opened are left out.
                    if (file.open(QIODevice::ReadOnly))
                        found.insert(folder + file.fileName().mid(top.size()), file.readAll());
                }
            }
            return found;
        }
        Files disk() const { return in({home, studio.euControl.softKeys()}); }
        void restore(const Files &files)
        {
            // Files that came after the noted state have to go first; merely writing the old ones
            // back would leave, say, a later record lying there.
            for (const QString &path : disk().keys())
                if (!files.contains(path)) QFile::remove(studio.files.real(path));
            for (const auto &[path, bytes] : files.asKeyValueRange())
                studio.put(path, bytes);
        }
        // How the disk is before each step that changes it.
        QList<Files> moments(const std::function<void()> &work)
        {
            // A state is noted before a call, and only if it differs from the last one. What the
            // final call leaves behind is therefore not in the list.
            QList<Files> found;
            studio.files.onCall = [&](StudioFiles::Call call, const QString &) {
                if (call == StudioFiles::Call::Read || call == StudioFiles::Call::List) return;
                // The list has no lock, so calls from other threads are passed over.
                if (QThread::currentThread() != thread) return;
                const Files now = disk();
                if (found.isEmpty() || found.last() != now) found << now;
            };
            work();
            // The callback refers to the local list and must not outlive this method.
            studio.files.onCall = {};
            return found;
        }
        QThread *const thread = QThread::currentThread();
    };
    inline static const QString told = "The last load or undo was cut short";

private Q_SLOTS:
    void leavesAllAsBeforeOrAllNew_data()
    {
        QTest::addColumn<bool>("undone");
        QTest::addColumn<bool>("savedSince"); // where the load itself had changed nothing
        QTest::newRow("a load") << false << false;
        QTest::newRow("an undo") << true << false;
        QTest::newRow("an undo after Pro Tools has saved") << true << true;
    }
    void leavesAllAsBeforeOrAllNew()
    {
        QFETCH(bool, undone);
        QFETCH(bool, savedSince);
        Desk desk;
        if (savedSince) desk.putPrefs({0});
        if (undone) desk.load();
        if (savedSince) desk.putPrefs({0, 1});
        const auto prefs = desk.in(desk.prefs), surfaces = desk.in(desk.surfaces);
        const auto moments = desk.moments([&] { undone ? desk.undo() : desk.load(); });
        const auto prefsThen = desk.in(desk.prefs), surfacesThen = desk.in(desk.surfaces);
        // If either group came out unchanged, the checks below would hold whatever the program
        // did.
        QVERIFY(prefs != prefsThen && surfaces != surfacesThen);

        int putRight = 0;
        for (qsizetype i = 0; i < moments.size(); ++i) {
            desk.model.reset();
            desk.restore(moments[i]);
            desk.takeAsked();
            desk.startProgram();
            const auto prefsNow = desk.in(desk.prefs), surfacesNow = desk.in(desk.surfaces);
            const QByteArray where = "moment " + QByteArray::number(i) + ": " +
                                     (prefsNow.keys() + surfacesNow.keys()).join(", ").toUtf8();
            // One group may be old while the other is new; a mixture within a group is what must
            // not happen.
            QVERIFY2(prefsNow == prefs || prefsNow == prefsThen, where);
            QVERIFY2(surfacesNow == surfaces || surfacesNow == surfacesThen, where);
            putRight += int(desk.takeAsked().count(told));
        }
        // Some states need no repair, such as the one before the first change, but if none did,
        // the recovery was never put to the test.
        QVERIFY(putRight > 0);
    }

    // A record that can't be used must be told about, and no undo offered on its strength.
    void promisesNoUndoWithoutItsRecord()
    {
        Desk desk;
        const QString support = parentFolder(desk.model->writer.backupFolder());
        desk.model.reset();
        for (const char *what : {"EuControl", "preferences"})
            desk.studio.put(support + "/Unfinished " + what + ".json", "[{");
        desk.takeAsked();
        // Two failures cover one read of each record, so the first start can't read them at all.
        // The second one reads them and finds JSON that breaks off, which brings the same two
        // messages.
        desk.studio.files.fail(StudioFiles::Call::Read, "/Unfinished ", FileError::Kind::Other, 2);
        for (int start = 0; start < 2; ++start) { // what can't be read stays for the next one
            desk.startProgram();
            QCOMPARE(desk.takeAsked(), (QStringList{"Couldn't read EuControl's settings",
                                                    "Couldn't read Pro Tools' preferences"}));
        }
        QVERIFY(!desk.model->surfaces.canUndo());
        desk.takeAsked();
        desk.startProgram(); // it is told once
        QCOMPARE(desk.takeAsked(), QStringList());
    }

    void waitsForNoServer()
    {
        // This is the actual check: a warning that matches makes the test fail, and no comparison
        // follows.
        QTest::failOnWarning(QRegularExpression("stand still"));
        Desk desk;
        const QString file = "/Volumes/SERVER/Old Prefs";
        desk.studio.workspace.mount("SERVER");
        desk.studio.put(file, "old");
        const AppModel &model = *desk.model;
        // Leaves a record of an unfinished load whose file lies on the server, as a kill would.
        Unfinished(desk.mac, model.writer, "preferences")
            .begin({{file, model.writer.backup(file), "new"}});
        // Has to be kept until the start is over, as the stall is meant to last through it.
        const Subscription hangs = desk.studio.files.stall("/Volumes/SERVER");
        desk.startProgram();
    }

    // Nothing is changed beneath them; an undo brings all back.
    void leavesAloneWhatOthersUse_data()
    {
        QTest::addColumn<bool>("ofSurfaces");
        QTest::addColumn<std::function<void(Desk &)>>("others");
        const auto row = [](const char *name, bool ofSurfaces, std::function<void(Desk &)> others) {
            QTest::newRow(name) << ofSurfaces << std::move(others);
        };
        row("EuControl runs", true, [](Desk &desk) {
            desk.studio.euControl.start();
            desk.studio.runUntil([&] { return desk.studio.euControl.isRunning(); });
        });
        row("EuControl has saved since", true, [](Desk &desk) {
            const QString file = desk.studio.euControl.configuration();
            // The file no longer has the content the load gave it, so putting the old one back
            // would lose what was saved since.
            desk.studio.put(file, desk.studio.get(file).replace("VU", "K-14"));
        });
        row("Pro Tools runs", false, [](Desk &desk) {
            desk.studio.proTools.start();
            desk.studio.runUntil([&] { return desk.studio.proTools.isRunning(); });
        });
    }
    void leavesAloneWhatOthersUse()
    {
        QFETCH(bool, ofSurfaces);
        QFETCH(std::function<void(Desk &)>, others);
        Desk desk;
        const QStringList folders = ofSurfaces ? desk.surfaces : desk.prefs;
        const Files before = desk.in(folders);
        // Right after the first of the files was replaced.
        std::optional<Files> cut;
        for (const Files &moment : desk.moments([&] { desk.load(); })) {
            desk.restore(moment);
            const Files now = desk.in(folders);
            // The same number of files with other content means that one was replaced in place;
            // states with an additional file are passed over. The first match is kept.
            if (!cut && now.size() == before.size() && now != before) cut = moment;
        }
        QVERIFY(cut);
        desk.model.reset();
        // The loop went on to the last state, so the chosen one has to be put back before the
        // others act on it.
        desk.restore(*cut);
        others(desk);
        const Files left = desk.in(folders);
        desk.takeAsked();
        desk.startProgram();
        QVERIFY(desk.takeAsked().contains(told));
        QCOMPARE(desk.in(folders), left);

        // The undo may meet a running program, so questions are answered by letting it quit and
        // start again.
        desk.person.replies = [](const Question &) { return Person::Reply{"Quit & Relaunch"}; };
        desk.model->undo();
        desk.pass(60s);
        QCOMPARE(desk.in(folders), before);
    }
};

QTEST_GUILESS_MAIN(CutShortTest)
#include "CutShortTest.moc"
