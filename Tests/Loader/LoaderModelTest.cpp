/*
 * Drives the loader's model against a simulated studio: what it shows of the guests' profiles,
 * what a load changes and a revert puts back, and what it says when a load fails. Each test makes
 * its own Guests and then a model on it, so the studio has to be declared first and outlive the
 * model. Most commands finish later, so a test performs one and then runs the studio until the
 * awaited state appears. Whether something was changed or put back is mostly judged by the bytes
 * of Pro Tools' preferences.
 */
#include "KestovanLoader/LoaderModel.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/MacSettings.h"
#include "Mac/Plist.h"
#include "Studio/FurnishedStudio.h"
#include "Studio/Samples/DriveSample.h"
#include "Studio/Samples/MainAppSample.h"

#include <QUrlQuery>

using Call = StudioFiles::Call;
using Kind = FileError::Kind;
using Command = LoaderCommand;

// The loader on a drive, beside guests' profiles.
struct Guests : TestStudio {
    // The order matters: the three maps are copied out of the main application's package before
    // that package is removed. Afterwards the loader stands alone on the drive with its own maps,
    // and a test that wants the main application has to install it again.
    Guests()
    {
        furnish(*this);
        putGuestProfiles(*this, drive + "/Profiles");
        files.put(bundle + "/Contents/Info.plist",
                  writePlist(Value::Dictionary{{"CFBundleDisplayName", "Ostrelle"},
                                               {"KVMainAppName", "Kestovan"},
                                               {"KVMainBundleID", "com.kestovan.Kestovan"}}));
        for (const char *name : {"settings-map", "block-schema", "live-map"}) {
            const QString file = QString("/Contents/Resources/") + name + ".json";
            files.put(bundle + file, files.read("/Applications/Kestovan.app" + file));
        }
        files.remove("/Applications/Kestovan.app");
        application.path = bundle;
    }
    QByteArray prefs() const { return files.read(ProTools::defaultPrefs(places)); }

    // drive has to stay before bundle, whose initialiser reads it. Both are ready before the
    // constructor's body runs.
    const QString drive = "/Volumes/TRAVEL", bundle = drive + "/Ostrelle.app";
};

// Once it has looked around.
struct Loader : LoaderModel {
    // Returns once the profiles are listed, so that a test can select a row at once. Tests that
    // look at the moments before that, or wait for the plan, use LoaderModel itself.
    explicit Loader(Guests &studio) : LoaderModel(studio.mac)
    {
        studio.runUntil([&] { return state().listed; });
    }
};

// Goes by the name in the first cell and passes on the row's id. A name that no row bears selects
// nothing, and the comparison of the heading catches that.
static void select(LoaderModel &model, const QString &name)
{
    for (const auto &row : model.screen().value().rows)
        if (row.cells[0].lines[0].text == name) model.select(row.id);
    QCOMPARE(model.screen().value().heading, name);
}

// Ends at the first message, be it of success or of failure, so the caller has to check which one
// came. Between several loads the tests dismiss the old message, lest it be taken for the new one.
static void load(Guests &studio, LoaderModel &model, const QString &name)
{
    select(model, name);
    model.perform(Command::LoadAll);
    studio.runUntil([&] { return model.state().message.has_value(); });
}

class LoaderModelTest : public QObject {
    Q_OBJECT
private Q_SLOTS:
    void showsWhatALoadWouldChange()
    {
        Guests studio;
        LoaderModel model(studio.mac);
        // Nothing has run yet, so this is the screen as it stands before the first look at the
        // folder.
        QCOMPARE(model.screen().value().lines.last().text, "Looking for profiles…");
        studio.runUntil([&] { return model.state().plan.has_value(); });
        const LoaderScreen screen = model.screen().value();
        QCOMPARE(screen.rows.size(), 5);
        QCOMPARE(screen.heading, "Anna");
        QVERIFY(screen.summary[0].text.startsWith("4 preferences, 0 Options menu settings"));
        select(model, "Dana (Studio B)");
        // The refresh goes over the same profile a second time. The count of exactly 1 below would
        // show a line that was added again instead of replaced.
        studio.await(model.refresh()); // as whenever somebody comes back to it
        QCOMPARE(model.screen().value().summary.last().text.count("Halden Plate"), 1);
        // A profile that can't be read keeps its row and can be selected, but it explains itself
        // and offers no buttons.
        select(model, "Old mix room");
        QCOMPARE(model.screen().value().lines.first().text,
                 "It can't be read - it may be damaged.");
        QVERIFY(model.screen().value().buttons.isEmpty());
    }

    // Three loads, then a revert in another run: the Mac is as it was before the first.
    void loadsAndPutsBack()
    {
        Guests studio;
        // Taken before the first load. The revert at the end has to arrive at these bytes, not at
        // those between two loads.
        const QByteArray before = studio.prefs();
        {
            Loader model(studio);
            load(studio, model, "Ben");
            QVERIFY(model.state().message->title == "Loaded “Ben”" && studio.prefs() != before);
            model.perform(Command::Dismiss);
            load(studio, model, "Chloe - Mixing");
            QVERIFY(model.state().message->body.contains("Mac setting was set."));
            model.perform(Command::Dismiss);
            load(studio, model, "Ben"); // named once
        }
        // The first model is gone with its scope, so this one can know of the loads only from what
        // was stored outside it.
        Loader again(studio);
        QCOMPARE(again.screen().value().banner->text,
                 "Loaded here: Ben, Chloe - Mixing. Revert puts this Mac back as it was before.");
        // The banner's wording depends on the clock: after this jump it no longer begins with the
        // names but with "Loaded here since".
        studio.clock.setNow({{2031, 5, 6}, {12, 0}, Qt::UTC});
        studio.await(again.refresh());
        QVERIFY(again.screen().value().banner->text.startsWith("Loaded here since "));
        // One revert undoes three loads. Going back a single step would leave Chloe's preferences
        // in place and fail the comparison of the bytes below; the message, too, names the copy
        // from before the first "Ben".
        again.screen().value().banner->actions.first().run();
        studio.pass(std::chrono::seconds(5));
        QVERIFY(again.state().message);
        QVERIFY(
            again.state().message->body.startsWith("Pro Tools' preferences (before “Ben”) and"));
        QCOMPARE(studio.prefs(), before);
        QVERIFY(!again.screen().value().banner);
    }

    void loadsOnlyProToolsAndOpensIt()
    {
        Guests studio;
        const QByteArray before = studio.prefs();
        // Read through a MacSettings of its own, so that the comparison doesn't rest on what the
        // model believes it has done.
        const auto settings = MacSettings(studio.mac).read();
        Loader model(studio);
        // This profile does bring a Mac setting, as the message in loadsAndPutsBack() shows. With
        // a profile that has none, the unchanged settings below would prove nothing.
        select(model, "Chloe - Mixing");
        model.screen().value().buttons.first().run();
        studio.runUntil([&] { return model.screen().value().alert.has_value(); });
        QVERIFY(studio.prefs() != before);
        QCOMPARE(MacSettings(studio.mac).read(), settings);
        model.screen().value().alert->buttons.first().run();
        studio.runUntil([&] { return studio.proTools.isRunning(); });
    }

    void putsBackAfterAGuestsWork()
    {
        Guests studio;
        const QByteArray before = studio.prefs();
        Loader model(studio);
        load(studio, model, "Ben");
        QVERIFY(model.screen().value().banner);
        // Reads the screen anew at each call, since the action is switched off and on as Pro Tools
        // comes and goes. There has to be a banner, which is checked just before.
        const auto canRevert = [&] { return model.screen().value().banner->actions[0].enabled; };
        model.perform(Command::OpenProTools);
        studio.runUntil([&] { return studio.proTools.isRunning(); });
        studio.pass(std::chrono::seconds(2));
        QVERIFY(!canRevert());

        // The preferences arrive six seconds after the end, so Revert is already enabled while
        // that write is still to come. The footer shows that the revert waits for it; if it went
        // ahead at once, the late write would land on top of the restored bytes.
        studio.proTools.writesAfterEnd = std::chrono::seconds(6);
        studio.proTools.quit();
        studio.runUntil(canRevert);
        model.perform(Command::Revert);
        QVERIFY(model.screen().value().footer.last().text.startsWith("Making sure that Pro Tools"));
        studio.runUntil([&] { return model.state().message.has_value(); });
        QCOMPARE(studio.prefs(), before);
    }

    // Each row is something that goes wrong and a part of the message it has to lead to. The test
    // brings it about after the plan is made and before the load, so the load itself has to notice
    // it.
    void tellsWhatHappened_data()
    {
        QTest::addColumn<std::function<void(Guests &)>>("fault");
        QTest::addColumn<QString>("says");
        const auto row = [](const char *name, const char *says,
                            std::function<void(Guests &)> fault) {
            QTest::newRow(name) << std::move(fault) << QString(says);
        };
        row("Pro Tools started meanwhile",
            "Quit Pro Tools first - it writes its preferences when it quits. Nothing was changed.",
            [](Guests &studio) {
                studio.proTools.start();
                studio.runUntil([&] { return studio.proTools.pid() != 0; });
            });
        row("no preferences", "Nothing was changed.",
            [](Guests &studio) { studio.files.remove(ProTools::defaultPrefs(studio.places)); });
        // Half the file is still there to be opened, unlike in the row above. The bracket at the
        // start of the expected text asks for a reason in brackets before the sentence.
        row("damaged", "). Nothing was changed.", [](Guests &studio) {
            const QByteArray prefs = studio.prefs();
            studio.put(ProTools::defaultPrefs(studio.places), prefs.first(prefs.size() / 2));
        });
        row("disk full", "Nothing was changed", [](Guests &studio) {
            studio.files.fail(Call::Create, "Pro Tools Prefs", Kind::NoSpace);
        });
        // The write itself reports no error here, but the bytes come back changed. Only a load
        // that reads its own output again can tell.
        row("damaged on the way", "did not read back as written. Nothing was changed.",
            [](Guests &studio) { studio.files.damage("/Pro Tools Prefs"); });
    }
    void tellsWhatHappened()
    {
        QFETCH(std::function<void(Guests &)>, fault);
        QFETCH(QString, says);
        Guests studio;
        Loader model(studio);
        studio.runUntil([&] { return model.state().plan.has_value(); });
        fault(studio);
        // A missing file counts as no bytes, so the row without preferences can be compared as
        // well: empty before, and a load that made the file would fail the test.
        const auto prefs = [&] {
            const QString path = ProTools::defaultPrefs(studio.places);
            return studio.files.exists(path) ? studio.get(path) : QByteArray();
        };
        // Taken after the fault, because some faults change the file themselves: one removes it
        // and one cuts it in half.
        const QByteArray before = prefs();
        load(studio, model, "Ben");
        QCOMPARE(model.state().message->title, "Couldn't load “Ben”");
        QVERIFY2(model.state().message->body.contains(says),
                 qPrintable(model.state().message->body));
        QCOMPARE(prefs(), before);
    }

    // It writes them after it has gone from the running programs.
    void waitsForProToolsPreferences_data()
    {
        QTest::addColumn<bool>("opensAfterwards");
        QTest::addRow("open while Pro Tools quits") << false;
        QTest::addRow("opened just after") << true;
    }
    void waitsForProToolsPreferences()
    {
        QFETCH(bool, opensAfterwards);
        Guests studio;
        studio.proTools.start();
        studio.runUntil([&] { return studio.proTools.isRunning(); });
        studio.proTools.writesAfterEnd = std::chrono::seconds(6);
        // Optional, so that the row can decide when the model is made. In the second row it is
        // made once Pro Tools is gone; it never saw it running and still has to reckon with
        // preferences that come late.
        std::optional<Loader> model;
        if (!opensAfterwards) model.emplace(studio);
        studio.proTools.quit();
        studio.runUntil([&] { return !studio.proTools.isRunning(); });
        if (opensAfterwards) model.emplace(studio);
        select(*model, "Ben");
        model->perform(Command::LoadAll);
        QCOMPARE(model->screen().value().footer.last().text,
                 "Making sure that Pro Tools has written its preferences…");
        // Asked in the middle of the wait, the application has to stay. The request isn't lost,
        // though: the last check of this test finds it ended once the load is done.
        studio.application.askToQuit();
        QVERIFY(!studio.application.ended); // half a load would be left
        studio.runUntil([&] { return model->state().message.has_value(); });
        QCOMPARE(model->state().message->title, "Loaded “Ben”");
        const QByteArray loaded = studio.prefs();
        // The late write carried what Pro Tools held in memory, so the loaded bytes have to differ
        // from that. Ten more seconds, longer than the six of the delay, then show that nothing is
        // written over them.
        QVERIFY(loaded != studio.proTools.memoryBytes());
        studio.clock.advance(std::chrono::seconds(10));
        QCOMPARE(studio.prefs(), loaded);
        QVERIFY(studio.application.ended);
    }

    void handsOverWhenSomebodyTakesIt()
    {
        Guests studio;
        // A name that suffers from careless escaping: a bare "&" would cut the query short, and
        // "%41" would turn into "A" if decoded once too often. The path has to come out of the
        // link exactly as it went in.
        const QString odd = studio.drive + "/Profiles/A b%41+&ä.kestovan";
        studio.files.copy(studio.drive + "/Profiles/Ben.kestovan", odd);
        installMainApp(studio);
        Loader model(studio);
        model.select(odd);
        // A copy, so that it can still be run after the application it names has gone. The action
        // has to look again when it runs, and not rely on how things were when the screen was
        // made.
        const Action hand = model.screen().value().buttons.first();
        QCOMPARE(hand.title, "Load with Kestovan");

        studio.workspace.uninstall("com.kestovan.Kestovan");
        hand.run();
        // With nobody there to take the profile, the loader stays open and says so. The same
        // action works below, once the main application is back.
        QVERIFY(!studio.application.ended && model.state().message);
        installMainApp(studio);
        hand.run();
        QVERIFY(studio.application.ended);
        const QUrl url(studio.workspace.openedUrls.last());
        QCOMPARE(url.host(), "load");
        QCOMPARE(QUrlQuery(url).queryItemValue("profile", QUrl::FullyDecoded), odd);
    }

    void livesWithWhatIsMissing()
    {
        Guests studio;
        Loader model(studio);
        load(studio, model, "Ben");
        // The model lives on while its folder vanishes. It has to notice this, and the drive's
        // return further down, without a refresh from the test.
        studio.workspace.eject("TRAVEL");
        model.perform(Command::Dismiss);
        studio.runUntil([&] { return model.screen().value().empty.has_value(); });
        QCOMPARE(model.screen().value().empty->title, "No profiles here");
        model.perform(Command::Revert); // needs nothing of the drive
        studio.runUntil([&] { return model.state().message.has_value(); });
        QCOMPARE(model.state().message->title, "This Mac is back as it was");

        studio.workspace.mount("TRAVEL");
        studio.runUntil([&] { return !model.screen().value().empty; });
        studio.files.remove(studio.bundle + "/Contents/Resources/live-map.json");
        // Made after the map was removed, so it starts without it. It names the missing file, and
        // LoadAll is passed over without even a message.
        Loader lame(studio);
        QCOMPARE(lame.screen().value().lines.first().text,
                 "The loader's settings maps are missing: live-map.json is missing from the "
                 "package resources");
        lame.perform(Command::LoadAll);
        QVERIFY(!lame.state().message);
    }

    void looksInDocumentsFromInsideTheMainApplication()
    {
        Guests studio;
        // The package has been removed from the files by now, so the path alone decides. Inside
        // the main application the loader looks in the user's documents instead of beside itself.
        studio.application.path = "/Applications/Kestovan.app/Contents/Resources/Ostrelle.app";
        QCOMPARE(Loader(studio).state().folder, "/Users/anna/Documents/Kestovan");
    }
};

QTEST_GUILESS_MAIN(LoaderModelTest)
#include "LoaderModelTest.moc"
