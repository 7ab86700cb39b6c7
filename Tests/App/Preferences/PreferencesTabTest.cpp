#include "KestovanApp/Features/Profile/PreferencesTab.h"
#include "App/GroupParts.h"
#include "App/ProfileDesk.h"
#include "App/Profiles/ReadAnew.h"
#include "KestovanApp/Features/Profile/ProfilePage.h"
#include "KestovanApp/Features/Profile/ProfileSheets.h"
#include "KestovanApp/Features/Profile/SearchResults.h"
#include "KestovanApp/Features/Profile/Ticks.h"
#include "KestovanApp/Model/Plugins/PluginsUsed.h"
#include "KestovanApp/Model/Preferences/Checklist.h"
#include "KestovanApp/Model/Preferences/ProfileEdits.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/MacDevices.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Studio/Samples/PluginSamples.h"
#include "Studio/Samples/PrefsSample.h"

// A profile as its page shows it beside Pro Tools' preferences.
class PreferencesTabTest : public QObject {
    Q_OBJECT

    inline static const QString grids = "Display / Basics / Draw Grids in Edit Window";

    struct Desk : ProfileDesk {
        AppModel app{studio.mac, Maps::bundled(studio.mac)};
        QString file;

        Desk()
        {
            studio.put(ProTools::defaultPrefs(studio.places), PrefsSample().bytes(studio.mac));
            studio.proTools.install("2024.10.2");
            app.prefs.reload();
            file = put(rig, captured("Anna"));
            readAnew(studio, app.library);
            app.signedIn.setKey("Anna");
        }
        Profile captured(const QString &name) const
        {
            return Profile::of(app.prefs.now()->current, name, studio.clock.now());
        }
        const Setting &setting(const QString &label) const
        {
            return *app.prefs.compare()->map().setting(label);
        }
        // The profile's value is another than Pro Tools'.
        void differ(const QString &label)
        {
            Profile anna = captured("Anna");
            const auto compare = app.prefs.compare();
            const auto now = ProfileEdits::choice(*compare, setting(label), anna);
            ProfileEdits::setChoice(anna, *compare, setting(label), now == "on" ? "off" : "on");
            put(rig, anna);
            readAnew(studio, app.library);
        }
        std::optional<QString> saved(const QString &label) const
        {
            return ProfileEdits::choice(*app.prefs.compare(), setting(label),
                                        ProfileFile::read(studio.files, file));
        }
    };

    static Row row(const Group &page, const QString &id)
    {
        for (const List &list : all<List>(page))
            for (Row row : list.rows) {
                if (row.id != id) continue;
                if (row.make) row.cells = {row.make(0)};
                return row;
            }
        return {};
    }
    static Action loadButton(const Group &page) { return all<Action>(page).last(); }

private Q_SLOTS:
    void loadsWhatIsTicked()
    {
        Desk desk;
        QVERIFY(all<List>(preferencesTab(desk.app)).isEmpty());
        QVERIFY(!loadButton(preferencesTab(desk.app)).enabled);

        const QString other = "Display / Basics / Recompute Invalid Overviews";
        desk.differ(grids);
        const Group page = preferencesTab(desk.app);
        QCOMPARE(all<List>(page).value(0).rows.size(), 2); // with the section's title
        QVERIFY(row(page, grids).cells[0].ticked.value());
        QCOMPARE(loadButton(page).title, "Load 1 into Pro Tools…");
        QVERIFY(row(page, other).cells.isEmpty());

        all<List>(page)[0].tick(grids, false);
        QVERIFY(!loadButton(preferencesTab(desk.app)).enabled);
        tickPreference(desk.app, grids, true);
        loadButton(preferencesTab(desk.app)).run();
        const Profile anna = ProfileFile::read(desk.studio.files, desk.file);
        desk.studio.runUntil([&] {
            desk.app.prefs.reload();
            return !desk.app.prefs.compare()->differs(desk.setting(grids), anna);
        });
        QVERIFY(tickedPreferences(desk.app).isEmpty());
    }

    void whatDiffersIsTickedAgainWithEachSelection()
    {
        Desk desk;
        desk.differ(grids);
        tickPreference(desk.app, grids, false);
        QVERIFY(tickedPreferences(desk.app).isEmpty());
        desk.app.library.select(desk.file);
        QCOMPARE(tickedPreferences(desk.app), QSet<QString>{grids});
    }

    // A check of this version found it to read differently in the file.
    void aRowTellsThatTheWindowLoadsIt()
    {
        Desk desk;
        desk.differ(grids);
        desk.app.prefs.setPrefsCheck(
            {.date = desk.studio.clock.now(),
             .proToolsVersion = "2024.10.2",
             .items = {{.label = grids, .outcome = PrefsCheck::Outcome::Differs}}});
        desk.app.prefs.reload();
        const Cell cell = row(preferencesTab(desk.app), grids).cells[0];
        QVERIFY(cell.ticked.value());
        QCOMPARE(cell.lines[1].text, "Loads through Pro Tools' Preferences window");
    }

    void whatIsOnlyStoredIsNotTicked()
    {
        Desk desk;
        desk.differ(grids);
        for (const int choice : {1, 0}) { // Store Only, Load
            row(preferencesTab(desk.app), grids).cells[0].trailing.last().menu()[choice].run();
            desk.studio.finishWork();
            QCOMPARE(tickedPreferences(desk.app).contains(grids), choice == 0);
            QCOMPARE(row(preferencesTab(desk.app), grids).cells[0].trailing.last().text,
                     choice ? "Store Only" : "Load");
        }
    }

    void whatIsOnlyStoredLoadsOnceWhenTicked()
    {
        Desk desk;
        desk.differ(grids);
        desk.studio.await(desk.app.draft.setProfileRecall(*desk.app.library.at(desk.file),
                                                          desk.setting(grids), Recall::Stored));
        tickPreference(desk.app, grids, true);
        loadButton(preferencesTab(desk.app)).run();
        desk.studio.runUntil([&] { return all<List>(preferencesTab(desk.app)).isEmpty(); });
        QVERIFY(!loadButton(preferencesTab(desk.app)).enabled);
    }

    void aDraftKeepsWhatOthersChangedMeanwhile()
    {
        Desk desk;
        const QString other = "Display / Basics / Recompute Invalid Overviews";
        const auto before = desk.saved(grids);
        desk.app.signedIn.become("Anna");
        desk.app.signedIn.setKey("Anna");
        desk.app.draft.beginEditing(*desk.app.library.selectedProfile());
        const Row edited = row(preferencesTab(desk.app), grids);
        QVERIFY(!edited.cells[0].canTick);
        const auto &parts = edited.cells[0].trailing;
        const auto toggle = std::ranges::find_if(
            parts, [](const Trailing &part) { return part.checked.has_value(); });
        QVERIFY(toggle != parts.end());
        toggle->run();
        QCOMPARE(desk.app.draft.draftChanges().size(), 1);

        const auto otherBefore = desk.saved(other);
        desk.differ(other); // on another Mac
        QVERIFY(desk.studio.await(desk.app.draft.saveDraft()));
        QVERIFY(!desk.app.draft.editing());
        QVERIFY(desk.saved(grids) != before);
        QVERIFY(desk.saved(other) != otherBefore);
        // She works with it, so it is loaded.
        QVERIFY(
            desk.app.prefs.compare()->isLoaded(ProfileFile::read(desk.studio.files, desk.file)));
    }

    void aLockedProfileStaysAsItIs()
    {
        Desk desk;
        desk.app.signedIn.setKey({});
        const StoredProfile anna = *desk.app.library.selectedProfile();
        desk.app.draft.beginEditing(anna);
        QVERIFY(!desk.app.draft.editing());
        const auto &asked = desk.studio.dialogs.asked;
        desk.studio.runUntil([&] { return !asked.isEmpty(); });
        QCOMPARE(asked.last().title, "“Anna” is locked");
        QCOMPARE(
            desk.studio
                .await(desk.app.draft.setProfileRecall(anna, desk.setting(grids), Recall::Stored))
                .how,
            Saved::Locked);
    }

    void whatIsChosenForAMouseLoadsWhereThereIsOne()
    {
        Profile profile{.live = QMap<QString, QString>{{MacDevices::key, MacDevices::trackpad}}};
        const QString speed = "mac.mouseTrackingSpeed";
        ProfileEdits::setLive(profile, speed, "9");
        QVERIFY(MacDevices::shouldLoad(speed, *profile.live, {MacDevices::mouse}, false));
    }

    // Within the limits; an unreadable list of favourites isn't replaced by a new one.
    void valuesAreOnesThatTheSettingTakes()
    {
        Desk desk;
        const auto compare = desk.app.prefs.compare();
        Profile anna = desk.captured("Anna");
        int numbers = 0;
        for (const Setting &setting : compare->listedSettings()) {
            if (setting.control != Setting::Control::Number || !ProfileEdits::isEditable(setting))
                continue;
            ++numbers;
            ProfileEdits::setNumber(anna, *compare, setting, 1e12);
            const auto most = ProfileEdits::number(*compare, setting, anna);
            QVERIFY2(most && std::abs(*most - *setting.maxValue) < 0.01 + *setting.maxValue / 1000,
                     qPrintable(setting.label));
            const auto held = anna.settings[setting.label];
            ProfileEdits::setNumber(anna, *compare, setting, std::nan(""));
            QCOMPARE(anna.settings[setting.label], held);
        }
        QVERIFY(numbers > 5);

        const Setting &favorites = desk.setting("Plug-in Favorites / Insert Favorites");
        anna.settings[favorites.label] = {{"05000000ff"}, {}, {}, {}};
        const Profile before = anna;
        QVERIFY(!ProfileEdits::favorites(favorites, anna));
        ProfileEdits::addFavorite(anna, *compare, favorites, "00");
        QCOMPARE(anna, before);
    }

    void aLevelStepsUpFromSilenceAndIsTypedAsTheMacWritesIt()
    {
        Desk desk;
        desk.studio.system.language = QLocale::German;
        const auto compare = desk.app.prefs.compare();
        const Setting &level = desk.setting("Mixing / Setup / Default Fader Level");
        desk.app.draft.beginEditing(*desk.app.library.selectedProfile());
        desk.app.draft.change([&](Profile &draft) {
            ProfileEdits::setNumber(draft, *compare, level, *level.minValue);
        });
        const Row edited = row(preferencesTab(desk.app), level.label);
        for (const Trailing &part : edited.cells[0].trailing)
            if (part.name == "More") part.run();
        const auto now = [&] {
            return *ProfileEdits::number(*compare, level, desk.app.draft.editing()->draft);
        };
        QVERIFY(now() > *level.minValue);
        for (const Trailing &part : edited.cells[0].trailing)
            if (part.edit) part.edit("-3,5");
        QVERIFY(std::abs(now() + 3.5) < 0.01);
    }

    void aNumberTakesOneDigitMore()
    {
        Desk desk;
        const auto compare = desk.app.prefs.compare();
        const Setting &time = desk.setting("Mixing / Automation / AutoMatch Time");
        desk.app.draft.beginEditing(*desk.app.library.selectedProfile());
        desk.app.draft.change(
            [&](Profile &draft) { ProfileEdits::setNumber(draft, *compare, time, 1000); });
        const Row edited = row(preferencesTab(desk.app), time.label);
        for (const Trailing &part : edited.cells[0].trailing)
            if (part.edit) part.edit(part.text + '0');
        const auto now = ProfileEdits::number(*compare, time, desk.app.draft.editing()->draft);
        QCOMPARE(now.value_or(0), 10000.0);
    }

    void choosesPluginsForADraft()
    {
        Desk desk;
        installPlugins(desk.studio);
        desk.studio.await(desk.app.prefs.reloadPluginCatalog());
        desk.app.draft.beginEditing(*desk.app.library.selectedProfile());
        const QString slot = "Mixing / Setup / Default EQ",
                      favorites = "Plug-in Favorites / Insert Favorites";
        const auto sheet = [&] { return profileSheet(desk.app, *desk.app.showing.sheet()); };
        const auto options = [&] {
            QList<Row> rows = all<List>(Group{.parts = sheet()->content}).value(0).rows;
            rows.removeIf([](const Row &row) { return !row.heading.isEmpty(); });
            return rows;
        };
        for (const QString &label : {slot, favorites}) {
            desk.app.showing.setSheet(PluginPicker{label});
            const QList<Row> found = options();
            QVERIFY(found.size() > 1);
            const QString name = found.last().cells[0].lines[0].text;
            desk.app.showing.setSheet(PluginPicker{label, name.toUpper()});
            QVERIFY(std::ranges::count(options(), found.last().id, &Row::id) == 1);

            sheet()->cancel();
            QVERIFY(!desk.app.showing.sheet());
            const qsizetype before = desk.app.draft.draftChanges().size();
            desk.app.showing.setSheet(PluginPicker{label});
            all<List>(Group{.parts = sheet()->content})[0].open(found.last().id);
            QVERIFY(!desk.app.showing.sheet());
            QCOMPARE(desk.app.draft.draftChanges().size(), before + 1);
            QVERIFY(
                desk.app.draft.editing()->draft.settings[label].spans[0].contains(found.last().id));
        }
        // What another profile holds is offered, though it isn't installed here.
        const QString theirs = *PluginEntry::insert("Elsewhere", "ElseWhereEQ1", 0, 0);
        Profile ben = desk.captured("Ben");
        ProfileEdits::setPlugin(ben, *desk.app.prefs.compare(), desk.setting(slot), theirs);
        ProfileEdits::addFavorite(ben, *desk.app.prefs.compare(), desk.setting(favorites), theirs);
        desk.put(desk.rig, ben);
        readAnew(desk.studio, desk.app.library);
        for (const QString &label : {slot, favorites}) {
            desk.app.showing.setSheet(PluginPicker{label});
            QCOMPARE(std::ranges::count(options(), theirs, &Row::id), 1);
        }
        // A favourite isn't offered twice.
        desk.app.showing.setSheet(PluginPicker{favorites});
        const auto held =
            *ProfileEdits::favorites(desk.setting(favorites), desk.app.draft.editing()->draft);
        QVERIFY(std::ranges::count(options(), held[0].hex, &Row::id) == 0);

        // Rigs are held against these.
        const Profile draft = desk.app.draft.editing()->draft;
        QVERIFY(pluginsUsed(draft, {desk.setting(favorites)}, {}).contains(held[0].plugin.id));
        QCOMPARE(pluginsUsed(draft, {desk.setting(slot)}, {}).size(), 1);
    }

    void aSearchFindsWholeTabs()
    {
        Desk desk;
        const auto found = [&](const QString &text) {
            qsizetype count = 0;
            for (const Row &row : all<List>(searchResults(desk.app, text)).value(0).rows)
                count += row.id.contains(" / ");
            return count;
        };
        QCOMPARE(found("DRAW GRIDS"), 1);
        const auto listed = desk.app.prefs.compare()->listedSettings();
        QVERIFY(found("displ") >= std::ranges::count(listed, QString("Display"), &Setting::tab));
        QCOMPARE(found("no such thing"), 0);
    }

    void aSearchLooksInEveryTabAndLeadsThere()
    {
        Desk desk;
        Profile anna = desk.captured("Anna");
        anna.eucon.emplace().options = {{"Gen/LoopMeters", "1"}, {"Gen/Other", "1"}};
        anna.finder.emplace().windows.emplace_back().path = "~/Loops/Cafe\u0301";
        desk.put(desk.rig, anna);
        readAnew(desk.studio, desk.app.library);
        desk.app.showing.change([](Page &page) { page.search = " loop "; });
        const Group page = profilePage(desk.app);
        QVERIFY(!row(page, "loopPlayback").cells.isEmpty());
        const QList<Row> rows = all<List>(page).value(0).rows;
        QStringList last;
        for (const Row &row : rows.mid(rows.size() - 4))
            last << row.cells[0].lines[0].text;
        QCOMPARE(last,
                 (QStringList{"EUCON", "General · Loop Meters", "Finder Windows", "Cafe\u0301"}));
        rows[rows.size() - 2].cells[0].trailing[0].run();
        QCOMPARE(desk.app.showing.page(), Page{.tab = DetailTab::Finder});
        QVERIFY(!all<List>(searchResults(desk.app, "caf\u00e9")).isEmpty()); // as people type it
    }

    void thePlanIsShownBeforeItIsLoaded()
    {
        Desk desk;
        desk.differ(grids);
        const QString tags = "Tags / Custom Tags"; // a file of its own
        Profile tagged = desk.app.library.selectedProfile()->profile;
        tagged.files.insert(tags, PrefsTexts::tags({"Kick"}));
        desk.put(desk.rig, tagged);
        readAnew(desk.studio, desk.app.library);
        const auto compare = desk.app.prefs.compare();
        const StoredProfile anna = *desk.app.library.selectedProfile();
        const Sheet sheet = *profileSheet(
            desk.app, PlanSheet{anna.file, compare->profilePlan(anna.profile, {{grids, tags}})});
        QCOMPARE(sheet.title, "Load 2 preferences into Pro Tools?");
        QCOMPARE(sheet.buttons.last().title, "Load");
        const auto differs = [&] {
            desk.app.prefs.reload();
            return desk.app.prefs.compare()->differs(desk.setting(grids), anna.profile);
        };
        sheet.buttons.last().run();
        desk.studio.runUntil([&] { return desk.app.messages.alert().has_value(); });
        QVERIFY(!differs());
        QCOMPARE(*desk.app.messages.alert(),
                 Alert({"Loaded 2 preferences",
                        "Pro Tools will use these settings the next time it starts.", true}));
        QCOMPARE(desk.studio.notifications.posted.size(), 0);
        // By whatever way it is taken back, nobody is offered that once more.
        desk.app.undo();
        desk.studio.runUntil(differs);
        QCOMPARE(desk.app.messages.sessionStatus(), "Previous preferences restored");
        QVERIFY(!desk.app.messages.alert());
    }

    void theChecklistTellsWhereToChangeWhatNoSessionKeeps()
    {
        Desk desk;
        const auto compare = desk.app.prefs.compare();
        Profile anna = desk.captured("Anna");
        for (const QString &label :
             {grids, QString("Operation / Transport / Latch Forward/Rewind")}) {
            const auto now = ProfileEdits::choice(*compare, desk.setting(label), anna);
            ProfileEdits::setChoice(anna, *compare, desk.setting(label),
                                    now == "on" ? "off" : "on");
        }
        const QList<ChecklistItem> items = checklist(*compare, anna);
        QCOMPARE(items.size(), 1);
        QCOMPARE(items[0].id, grids);
        QCOMPARE(items[0].location, "Setup › Preferences › Display › Basics");
        QCOMPARE(items[0].current, compare->currentValue(desk.setting(grids)));
        QCOMPARE(items[0].wanted, compare->savedValue(desk.setting(grids), anna));
    }
};

QTEST_GUILESS_MAIN(PreferencesTabTest)
#include "PreferencesTabTest.moc"
