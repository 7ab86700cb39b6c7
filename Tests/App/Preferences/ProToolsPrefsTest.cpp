/*
 * Checks how ProToolsPrefs reads Pro Tools' preferences file, compares the reading with profiles
 * and keeps what it has learned or queued. PrefsDesk supplies a sample file and an installed
 * version; a change to either is taken in by reload(). A second ProToolsPrefs on the same common
 * and library plays the app's next start, where recall() brings back what the first one stored.
 */
#include "App/Preferences/PrefsDesk.h"

// Gives the first value that differs from the one passed in, or an empty list if there is none.
// The settings from toggle() have two values, so there the other one is found.
static QStringList otherValue(const Setting &setting, const QStringList &than)
{
    for (const QStringList &value : setting.values)
        if (value != than) return value;
    return {};
}

// Pro Tools' preferences as read, and profiles beside them.
class ProToolsPrefsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // A profile captured from the current reading differs in nothing. After one setting changes in
    // the file, that label alone is listed and suggested for ticking.
    void tellsWhatALoadWouldChange()
    {
        PrefsDesk desk;
        desk.prefs.reload();
        const Profile anna = desk.captured("Anna");
        const Setting setting = desk.toggle();
        // toggle() gives an empty Setting when none fits, and the rest of the test would then
        // prove nothing.
        QVERIFY(!setting.label.isEmpty());
        QCOMPARE(desk.prefs.compare()->changedByLoad(anna).size(), 0);

        const QStringList before = anna.settings[setting.label].spans;
        desk.change(setting.label, otherValue(setting, before));
        const auto now = desk.prefs.compare();
        QVERIFY(now->differs(setting, anna));
        QVERIFY(now->currentValue(setting) != now->savedValue(setting, anna));
        QCOMPARE(now->changedByLoad(anna), QStringList{setting.label});
        QCOMPARE(desk.prefs.suggestedTicks(anna), QSet<QString>{setting.label});

        // The same difference counts three ways: the default Stored holds it back, which gives 0;
        // the profile's own Recall goes before that default, which gives 1; and a profile named
        // "room default" ignores the default, which also gives 1.
        desk.settings.recallDefaults.set({{setting.label, Recall::Stored}});
        QCOMPARE(desk.prefs.compare()->changedByLoad(anna).size(), 0);
        QVERIFY(desk.prefs.suggestedTicks(anna).isEmpty());
        Profile own = anna;
        own.recall = {{setting.label, Recall::Recall}};
        QCOMPARE(desk.prefs.compare()->changedByLoad(own).size(), 1);
        Profile room = anna;
        room.name = "room default"; // holds nothing back
        QCOMPARE(desk.prefs.compare()->changedByLoad(room).size(), 1);
    }

    // Each number goes to hex through numberHex() and back to text through display(), so a fault
    // in either direction shows. For example, -6.5 has to come back as "-6.5 dB".
    void numbersAreShownWithTheirUnit()
    {
        PrefsDesk desk;
        const auto compare = desk.prefs.compare();
        const auto shown = [&](const QString &label, double number) {
            const Setting &setting = *compare->map().setting(label);
            return compare->display(setting, setting.numberHex(number));
        };
        QCOMPARE(shown("Operation / Misc / number field 1", -18), "-18 dB");
        QCOMPARE(shown("Mixing / Automation / AutoGlide Time", 1.25), "1.25 s");
        QCOMPARE(shown("Mixing / Setup / Default Fader Level", -6.5), "-6.5 dB");
        // This value has a text of its own instead of being shown as a number.
        QCOMPARE(shown("Mixing / Setup / Default Fader Level", -144), "-∞ dB");
    }

    // A view that shows them isn't drawn again when nothing changed.
    void keepsAReadingThatSaysTheSame()
    {
        PrefsDesk desk;
        desk.prefs.reload();
        const auto before = desk.prefs.now();
        const auto compared = desk.prefs.compare();
        desk.prefs.reload();
        QCOMPARE(desk.prefs.now(), before);
        QCOMPARE(desk.prefs.compare(), compared);
    }

    // The file is first damaged, then gone. Either way the reading carries an error without the
    // file's full path, and settings that can't be read don't count as differences.
    void aMissingOrDamagedFileIsAState()
    {
        PrefsDesk desk;
        const QString file = ProTools::defaultPrefs(desk.studio.places);
        const QString theme = "Display / Basics / UI Theme";
        desk.studio.put(ProTools::prefsFolder(desk.studio.places) + "/UITheme.txt", "Dark");
        Profile anna = desk.captured("Anna");
        // The same text as in the theme file beside the preferences. It can still be read and
        // compared when the preferences can't, and must not show up as differing.
        anna.files = {{theme, "Dark"}};
        for (const auto &bytes :
             {std::optional<QByteArray>("no blocks"), std::optional<QByteArray>()}) {
            if (bytes)
                desk.studio.put(file, *bytes);
            else
                desk.studio.files.remove(file);
            desk.prefs.reload();
            QVERIFY(desk.prefs.now()->error && !desk.prefs.now()->error->contains(file));
            QVERIFY(desk.prefs.differing(anna).isEmpty()); // its texts are still there
            QCOMPARE(desk.prefs.compare()->changedByLoad(desk.captured("Anna")).size(), 0);
        }
    }

    void learnedPlacesHoldForTheirVersion()
    {
        PrefsDesk desk;
        const Setting setting = desk.toggle();
        const QList<SpanRef> learned{{"2103#0", "2103/options", 7, 1}};
        // Unless the learned place differs from the shipped one, the comparisons below couldn't
        // tell which of them is in use.
        QVERIFY(setting.spans != learned);
        desk.prefs.addLearned({{setting.label, learned}});
        // Asks for a new comparison each time, since one fetched earlier would still have the old
        // map.
        const auto spans = [&] {
            return desk.prefs.compare()->map().setting(setting.label)->spans;
        };
        QCOMPARE(spans(), learned);
        ProToolsPrefs next(desk.common, desk.library);
        // recall() brings back the learned places from storage, so the new object knows them
        // without addLearned().
        next.recall();
        next.reload();
        QCOMPARE(next.learned().value(setting.label), learned);

        // Another version falls back to the shipped place but doesn't discard the learned one,
        // which is in force again once 2024.10.2 is back.
        desk.studio.proTools.install("2025.6.0");
        desk.prefs.reload();
        QCOMPARE(spans(), setting.spans);
        desk.studio.proTools.install("2024.10.2");
        desk.prefs.reload();
        QCOMPARE(spans(), learned);
        // Takes effect without a reload, as addLearned() did above.
        desk.prefs.dropLearned({setting.label});
        QCOMPARE(spans(), setting.spans);
    }

    // A place learned before the map knew the setting by another number of spans isn't used: it
    // clears no doubt either.
    void aLearnedPlaceThatNoLongerFitsClearsNoDoubt()
    {
        PrefsDesk desk;
        const Setting setting = desk.toggle();
        // The check is recorded for the version PrefsDesk installs and says that this setting
        // differs, which is what makes it doubtful.
        desk.prefs.setPrefsCheck(
            {.date = desk.studio.clock.now(),
             .proToolsVersion = "2024.10.2",
             .items = {{.label = setting.label, .outcome = PrefsCheck::Outcome::Differs}}});
        const SpanRef place{"2103#0", "2103/options", 7, 1};
        const auto isDoubtful = [&] {
            // Doubts are part of the reading, so it has to be made again after the learned places
            // change.
            desk.prefs.reload();
            return desk.prefs.now()->doubtful.contains(setting.label);
        };
        // Two places for a setting that has one span: the numbers don't match, so the doubt stays.
        // With a single place they match and the doubt goes.
        desk.prefs.addLearned({{setting.label, {place, place}}});
        QVERIFY(isDoubtful());
        desk.prefs.addLearned({{setting.label, {place}}});
        QVERIFY(!isDoubtful());
    }

    // Learning goes on although the stored file can't be read. The old file is backed up with its
    // content unchanged before the new one takes its place.
    void learnedPlacesThatCantBeReadAreSetAside()
    {
        PrefsDesk desk;
        const QString file =
            "/Users/anna/Library/Application Support/Kestovan/Learned Positions.json";
        desk.studio.put(file, "of a later version");
        desk.prefs.addLearned({{desk.toggle().label, {{"2103#0", "2103/options", 7, 1}}}});
        QVERIFY(!desk.prefs.learned().isEmpty());
        const auto backups = desk.writer.backups(file);
        QCOMPARE(backups.size(), 1);
        QCOMPARE(desk.studio.get(backups[0].path), "of a later version");
    }

    // Whoever looks for sound ones finds it.
    void aBackupIsntUsedAsPreferences()
    {
        PrefsDesk desk;
        const QString file = desk.prefs.path();
        // The open dialog is answered with a backup just made of the current file. The choice must
        // be turned down with a message, and the path stay as it was.
        desk.studio.dialogs.openAnswers = {{desk.writer.backup(file)}};
        desk.studio.await(desk.prefs.choosePrefsFile());
        QCOMPARE(desk.prefs.path(), file);
        QCOMPARE(desk.studio.dialogs.asked.value(0).title, "That's a backup");
    }

    void theQueueForTheWindowLastsUntilItIsEmpty()
    {
        PrefsDesk desk;
        const WindowQueue queue{"Anna", {{"Display / Basics / A", {"01"}}}};
        desk.prefs.setWindowQueue(queue);
        // Nothing is saved explicitly before this, so setWindowQueue() itself has to store the
        // queue for the next start.
        const auto atNextStart = [&desk] {
            ProToolsPrefs next(desk.common, desk.library);
            next.recall();
            return next.windowQueue();
        };
        QCOMPARE(atNextStart(), std::optional(queue));
        // A queue with a name but no settings counts as none, both now and after the next start.
        desk.prefs.setWindowQueue(WindowQueue{"Anna", {}});
        QVERIFY(!desk.prefs.windowQueue());
        QVERIFY(!atNextStart());
    }
};

QTEST_GUILESS_MAIN(ProToolsPrefsTest)
#include "ProToolsPrefsTest.moc"
