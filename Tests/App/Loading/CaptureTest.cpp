/*
 * Checks how the state of Pro Tools and the Mac gets into profiles: by making a new one, by
 * updating a stored one, or by saving what held() has taken down. A whole update has two steps:
 * updateProfile() takes what can be read now and leaves a note in atQuit() of what has to wait for
 * the quit, and updateAtQuit() fetches that afterwards. Updating a stored profile needs setKey()
 * for its person first; without it, the profile is locked.
 */
#include "App/Loading/LoadingDesk.h"

// From Pro Tools and the Mac into profiles.
class CaptureTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void aNewProfileHoldsWhatIsThereNow()
    {
        LoadingDesk desk;
        desk.start();
        const Saved saved = desk.studio.await(desk.model.capture.create("Ben"));
        QCOMPARE(saved.how, Saved::Done);
        const Profile ben = ProfileFile::read(desk.studio.files, saved.profile.file);
        QCOMPARE(ben.settings.value(desk.toggle.label).spans, desk.other);
        QCOMPARE(ben.proToolsVersion, std::optional<QString>("2024.10.2"));
        QCOMPARE(ben.live->value("click"), "on");
        QVERIFY(ben.live->contains("mac.naturalScrolling"));
        // Names are compared without regard to case, so "ben" is taken once "Ben" exists. "Room
        // Default" is refused as well.
        QCOMPARE(desk.studio.await(desk.model.capture.create("ben")).how, Saved::Taken);
        QVERIFY(!desk.studio.await(desk.model.capture.create("Room Default")));
    }

    void nothingIsSavedOfWhatACrashHasLeft()
    {
        LoadingDesk desk;
        // With the key set, a refusal below can't come from a locked profile.
        desk.model.signedIn.setKey("Anna");
        const QByteArray whole = desk.studio.get(desk.prefs);
        // Half a file, then an empty one. Both are cut from the copy read at the start, as the
        // file itself is already cut in the second round.
        for (const qsizetype left : {whole.size() / 2, qsizetype(0)}) {
            desk.studio.put(desk.prefs, whole.first(left));
            const Saved saved = desk.studio.await(desk.model.capture.create("Ben"));
            QVERIFY(!saved && saved.why.contains("puts back a backup"));
            desk.answer(0);
            desk.studio.await(desk.model.capture.updateProfile(desk.anna(), {}));
            QCOMPARE(desk.asked().last(), "Couldn't update “Anna”");
            QVERIFY(!desk.studio.await(
                desk.model.capture.savePrefs(desk.anna(), desk.model.capture.held())));
        }
    }

    void whatProToolsStillWritesIsWaitedFor()
    {
        LoadingDesk desk;
        // The last write comes 3 seconds after the end, and create() is called as soon as the
        // model sees Pro Tools gone, so it has to wait for that write to succeed.
        desk.studio.proTools.writesAfterEnd = 3s;
        desk.start();
        desk.studio.proTools.quit();
        desk.studio.runUntil([&] { return !desk.model.proTools.now().running; });
        QVERIFY(desk.studio.await(desk.model.capture.create("Ben")));
    }

    // Such files are hidden in the Finder, or can't be marked.
    void noProfileGetsANameThatCantBeSeen()
    {
        // " .Ben" has a space before the dot, so a look at the first character alone isn't enough.
        // A new desk for each name keeps the list of questions at one.
        for (const char *name : {".", "..", ".Ben", " .Ben", "Ben\nChloe", "Ben/Chloe"}) {
            LoadingDesk desk;
            desk.studio.await(desk.model.sessions.capture(name, false));
            QCOMPARE(desk.asked(), QStringList{"Couldn't save profile"});
            QVERIFY(desk.studio.dialogs.asked.last().message.startsWith("A name can't "));
            QCOMPARE(desk.studio.files.list(desk.rig, FileOps::Hidden::Show),
                     QStringList{"Anna.kestovan"});
        }
    }

    void anUpdateTakesWhatProToolsWritesAtItsQuitThen()
    {
        LoadingDesk desk;
        desk.start();
        Capture &capture = desk.model.capture;
        // Without the key nothing is taken: the toggle stays at wanted, though Pro Tools has
        // other.
        desk.studio.await(capture.updateProfile(desk.anna(), {}));
        QCOMPARE(desk.asked(), QStringList{"“Anna” is locked"});
        QCOMPARE(desk.anna().profile.settings[desk.toggle.label].spans, desk.wanted);

        desk.model.signedIn.setKey("Anna");
        desk.answer(0);
        desk.studio.await(capture.updateProfile(desk.anna(), {}));
        QCOMPARE(desk.anna().profile.settings[desk.toggle.label].spans, desk.other);
        QCOMPARE(desk.anna().profile.live->value("click"), "on");
        // The update is done, but the labels that only a quit settles are noted together with the
        // profile they belong to.
        QCOMPARE(capture.atQuit(), std::optional(AtQuit{desk.anna().ref(), quitOnlyLabels()}));

        const QString favorites = "Plug-in Favorites / Insert Favorites";
        // Nothing new is written to the favourites, so the step at the quit leaves them as they
        // are, yet it still clears the note.
        const QStringList before = desk.anna().profile.settings.value(favorites).spans;
        desk.studio.await(capture.updateAtQuit());
        QVERIFY(!capture.atQuit());
        QCOMPARE(desk.anna().profile.settings.value(favorites).spans, before);
    }

    // Pro Tools writes favourites only when it quits; nothing else that it wrote then is taken.
    void favoritesFollowAtTheQuit()
    {
        LoadingDesk desk;
        desk.start();
        desk.model.signedIn.setKey("Anna");
        desk.answer(0);
        desk.studio.await(desk.model.capture.updateProfile(desk.anna(), {}));
        const Profile before = desk.anna().profile;

        const QString favorites = "Plug-in Favorites / Insert Favorites";
        const QStringList mine{
            Setting::favoritesHex({*PluginEntry::insert("Halden Plate", "HldnPlatStVb", 0, 0)})};
        // Two things differ from the profile now: the favourites and the toggle. Only the first
        // may be taken, so the toggle keeps the value that the update gave it.
        desk.putPrefs({{favorites, mine}, {desk.toggle.label, desk.wanted}});
        // Clears what the update itself has posted, so that value(0) is the notification from the
        // quit.
        desk.studio.notifications.posted.clear();
        desk.studio.await(desk.model.capture.updateAtQuit());
        const Profile now = desk.anna().profile;
        QCOMPARE(now.settings[favorites].spans, mine);
        QCOMPARE(now.settings[desk.toggle.label], before.settings[desk.toggle.label]);
        QCOMPARE(desk.studio.notifications.posted.value(0).title, "Added favorites and shortcuts");
    }

    // Pro Tools makes new preferences as soon as it starts again.
    void favoritesStayAfterACrash()
    {
        LoadingDesk desk;
        const QString favorites = "Plug-in Favorites / Insert Favorites";
        const QStringList mine{
            Setting::favoritesHex({*PluginEntry::insert("Halden Plate", "HldnPlatStVb", 0, 0)})};
        desk.putPrefs({{favorites, mine}});
        desk.start();
        desk.model.signedIn.setKey("Anna");
        desk.answer(0);
        desk.studio.await(desk.model.capture.updateProfile(desk.anna(), {}));
        // The order matters: the file is cut short, the update at the quit starts on it without
        // being awaited, and only then come new preferences without her favourites. If it took
        // those, hers would be lost.
        desk.studio.put(desk.prefs, desk.studio.get(desk.prefs).first(2000));
        const auto atQuit = desk.model.capture.updateAtQuit();
        desk.putPrefs({});
        desk.studio.pass(5s);
        QCOMPARE(desk.anna().profile.settings[favorites].spans, mine);
    }

    void whatIsPutBackAfterAnUpdateStaysAtTheQuit()
    {
        LoadingDesk desk;
        desk.start();
        desk.model.signedIn.setKey("Anna");
        desk.answer(0);
        desk.studio.await(desk.model.capture.updateProfile(desk.anna(), {}));

        const QString favorites = "Plug-in Favorites / AudioSuite Favorites",
                      shortcuts = "Keyboard Shortcuts / Custom Shortcuts";
        const auto putBack = [&](Profile &anna) {
            anna.settings[favorites].spans = {
                Setting::favoritesHex({*PluginEntry::audioSuite("RareRareAS01")})};
            anna.files[shortcuts] = PrefsTexts::hotkeys({{"Bounce Mix", "F9"}});
        };
        // This edit falls between the update and the quit. The file written below says F5 and her
        // profile says F9; hers must stay.
        const Saved hers = desk.studio.await(desk.model.library.edit(desk.anna(), putBack));
        desk.studio.put(ProTools::prefsFolder(desk.studio.places) + "/PTCustomHotkeys.txt",
                        PrefsTexts::hotkeys({{"Bounce Mix", "F5"}}).toUtf8());
        desk.studio.await(desk.model.capture.updateAtQuit());
        QCOMPARE(desk.anna().profile.settings[favorites], hers.profile.profile.settings[favorites]);
        QCOMPARE(desk.anna().profile.files, hers.profile.profile.files);
    }

    // Every quit looks at what there is, whether it is saved or not.
    void whatCantBeReadIsToldOnlyWhenItIsMissed()
    {
        LoadingDesk desk;
        desk.studio.put(EuControl::Paths::standard(desk.studio.places).configuration, "\xff");
        // There is still a result when EuControl's settings can't be read; the trouble is told
        // only when savePrefs() needs them.
        QVERIFY(desk.model.capture.held());
        QVERIFY(desk.studio.notifications.posted.isEmpty());
        desk.model.signedIn.setKey("Anna");
        desk.studio.await(desk.model.capture.savePrefs(desk.anna(), desk.model.capture.held()));
        QCOMPARE(desk.studio.notifications.posted.value(0).title,
                 "EuControl's settings weren't saved");
    }

    void whatThisVersionKeepsElsewhereIsToldToStay()
    {
        LoadingDesk desk;
        // Records that the toggle came out different in this version, so savePrefs() leaves it at
        // wanted, though the preferences hold another value, and counts it in the message.
        desk.model.prefs.setPrefsCheck(
            {.date = desk.studio.clock.now(),
             .proToolsVersion = "2024.10.2",
             .items = {{.label = desk.toggle.label, .outcome = PrefsCheck::Outcome::Differs}}});
        desk.model.signedIn.setKey("Anna");
        desk.studio.await(desk.model.capture.savePrefs(desk.anna(), desk.model.capture.held()));
        QCOMPARE(desk.anna().profile.settings[desk.toggle.label].spans, desk.wanted);
        QCOMPARE(desk.studio.notifications.posted.last().body,
                 "It now has Pro Tools' current settings. 1 preference can't be read in this Pro "
                 "Tools version and stays as it was.");
    }

    void onlyTickedSettingsAreTaken()
    {
        LoadingDesk desk;
        desk.start();
        desk.model.signedIn.setKey("Anna");
        const qsizetype count = desk.anna().profile.settings.size();
        desk.answer(1);
        // With one label given, the other settings stay, none is dropped, and nothing is noted for
        // the quit, unlike after a whole update.
        desk.studio.await(desk.model.capture.updateProfile(desk.anna(), {desk.toggle.label}));
        QCOMPARE(desk.anna().profile.settings.size(), count);
        QCOMPARE(desk.anna().profile.settings[desk.toggle.label].spans, desk.other);
        QVERIFY(!desk.model.capture.atQuit());
        QCOMPARE(desk.studio.notifications.posted.last().body, "Saved 1 ticked preference.");
    }

    void aNewVersionIsOfferedOnce()
    {
        LoadingDesk desk;
        const auto savedWith = [&](const char *version) {
            // Written past the library, hence the refresh at the end.
            StoredProfile anna = desk.anna();
            anna.profile.proToolsVersion = version;
            ProfileFile::write(desk.model.writer, anna.file, anna.profile);
            desk.refresh();
        };
        savedWith("2023.6.0");
        desk.model.signedIn.become("Anna");
        Capture &capture = desk.model.capture;
        const auto held = capture.held();
        QVERIFY(!desk.studio.await(capture.offerUpdateForNewVersion(held))); // locked: only told
        desk.model.signedIn.setKey("Anna");
        // Newer than the 2024.10.2 that runs here, so nothing is offered; 2023.6.0 is older and
        // leads to the question.
        savedWith("2025.6.0"); // on another rig
        QVERIFY(!desk.studio.await(capture.offerUpdateForNewVersion(held)));
        QVERIFY(desk.asked().isEmpty());
        savedWith("2023.6.0");
        desk.answer(1);
        QVERIFY(!desk.studio.await(capture.offerUpdateForNewVersion(held)));
        // The second call asks nothing more: asked() ends with one question for both.
        QVERIFY(!desk.studio.await(capture.offerUpdateForNewVersion(held)));
        QCOMPARE(desk.asked(), QStringList{"Pro Tools is now 2024.10.2. Update “Anna”?"});
    }

    void liveSettingsAreComparedSetAndRemembered()
    {
        LoadingDesk desk;
        desk.start();
        LiveSettings &live = desk.model.live;
        Profile profile = desk.anna().profile;
        profile.live = {{"loopPlayback", "on"}, {"mac.naturalScrolling", "off"}};
        // The profile wants this off, which makes it one of the two differences.
        desk.studio.devices.setNaturalScrolling(true);
        desk.studio.await(live.refreshLive());
        QCOMPARE(live.liveDifferences(profile),
                 (QStringList{"loopPlayback", "mac.naturalScrolling"}));

        desk.studio.await(live.loadTicked(profile, {"loopPlayback", "mac.naturalScrolling"}));
        QCOMPARE(desk.model.messages.sessionStatus(), "Loaded 2 live settings - checked");
        QVERIFY(live.liveDifferences(profile).isEmpty());

        // After the quit the preferences tell them, though no menu does.
        desk.studio.proTools.quit();
        desk.takeAtQuit();
        desk.studio.await(live.refreshLive());
        QVERIFY(!live.now().reading);
        desk.model.prefs.reload();
        // Loop playback was loaded as on, and the profile now says off. Without a reading
        // liveDifferences() finds nothing, while differing() is handed the options from the
        // preferences and sees it.
        profile.live = {{"loopPlayback", "off"}};
        QVERIFY(live.liveDifferences(profile).isEmpty());
        QCOMPARE(live.differing(desk.model.prefs.now()->options, profile).keys(),
                 QStringList{"loopPlayback"});
    }
};

QTEST_GUILESS_MAIN(CaptureTest)
#include "CaptureTest.moc"
