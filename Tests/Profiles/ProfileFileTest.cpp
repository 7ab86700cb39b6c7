/*
 * Checks how profiles are stored, hashed, compared and merged on a simulated disk. Most tests
 * write a profile through Desk, read it back and continue with that copy, because saving extends
 * the history of hashes kept in the file. A write that is also given the profile as it was before
 * merges with what is on the disk by now; a write without it replaces the content. Several tests
 * make file calls fail, or let another save come in between, and then check which bytes are left.
 */
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Fixtures/SeveralMacs.h"
#include "KestovanKit/Profiles/ProfileSync.h"

using Call = StudioFiles::Call;
using Kind = FileError::Kind;

class ProfileFileTest : public QObject {
    Q_OBJECT

    const QString anna = "/Users/anna/Documents/Kestovan/Anna.kestovan";
    // The key of a setting in the golden profile, which savesOverWhatOthersSaved() changes.
    const QString label = "Display / Basics / Draw Waveforms Rectified";

    // The creation time is fixed, so profiles of the same name have the same hash in every run.
    static Profile named(const QString &name)
    {
        return {.name = name, .created = QDateTime::fromSecsSinceEpoch(0, Qt::UTC)};
    }

    // A disk with a writer of its own. The studio must be declared before the writer, which is
    // initialised from it.
    struct Desk {
        TestStudio studio;
        SafeWriter writer{studio.mac};
        Profile read(const QString &path) const { return ProfileFile::read(studio.files, path); }
        void write(const QString &path, const Profile &profile)
        {
            ProfileFile::write(writer, path, profile);
        }
        // Merges: what differs between profile and before is carried over into the file as it is
        // now.
        void write(const QString &path, const Profile &profile, const Profile &before)
        {
            ProfileFile::write(writer, path, profile, before);
        }
        // Returns the copy from the disk because the profile passed in stays as it was and lacks
        // the version that the write has added.
        Profile stored(const QString &path, const Profile &profile)
        {
            write(path, profile);
            return read(path);
        }
    };

private Q_SLOTS:
    // Stored profiles are compared by these hashes: neither they nor the bytes ever change.
    void keepsEveryFieldForEver()
    {
        const QByteArray golden = fixture("Golden.kestovan");
        const auto profile = decode<Profile>(golden);
        QCOMPARE(encode(profile), golden);
        QCOMPARE(profile.contentHash(),
                 "sha256:9c0232b07dda6604e6b22aee55f8e75bbc0246913604ccd7a966eb0a08ef957f");
        QCOMPARE(profile.computedIntegrity(),
                 "sha256:82a42191121c2f77302daa416a17ad45316d6554cd5ba475231eadc534c6b5a0");
        QCOMPARE(profile.integrityState(), Profile::Integrity::Ok);

        Desk desk;
        // Puts other content there first, so the golden bytes, with their list of versions, must
        // come from the write itself.
        desk.studio.put(anna, "{}");
        desk.write(anna, profile);
        QCOMPARE(desk.studio.get(anna), golden);
    }

    void noticesEditsOfSettingsOnly()
    {
        Desk desk;
        const QByteArray golden = fixture("Golden.kestovan");
        // Patches the bytes and not a Profile, as somebody with a text editor would, so the
        // recorded integrity stays as it was.
        const auto stateAfter = [&](const QByteArray &text, const QByteArray &by) {
            return decode<Profile>(QByteArray(golden).replace(text, by)).integrityState();
        };
        QCOMPARE(stateAfter("00ff", "00fe"), Profile::Integrity::Changed);
        // The name isn't covered by the integrity, only by the content hash. Once the member is
        // called something else there is nothing to compare with, which is a state of its own.
        QCOMPARE(stateAfter("Anna", "Ben"), Profile::Integrity::Ok);
        QCOMPARE(stateAfter("\"integrity\"", "\"other\""), Profile::Integrity::Unchecked);
    }

    void remembersItsStates()
    {
        Desk desk;
        Profile profile = desk.stored(anna, named("0"));
        const QString first = profile.contentHash();
        // Saving an unchanged profile adds neither a version nor a backup.
        QCOMPARE(desk.stored(anna, profile).versions, QStringList(first));
        QVERIFY(desk.writer.backups(anna).isEmpty());
        for (int i = 1; i <= 50; ++i) {
            profile.name = QString::number(i);
            profile = desk.stored(anna, profile);
        }
        // The names "0" to "50" make 51 states, one more than the history holds, so the oldest has
        // dropped out. The 50 changes have left one backup each.
        QCOMPARE(profile.versions->size(), 50);
        QVERIFY(!profile.versions->contains(first));
        QCOMPARE(profile.versions->last(), profile.contentHash());
        QCOMPARE(desk.writer.backups(anna).size(), 50);
    }

    // Copies are ordered by their histories alone: a copy is older when its current hash appears
    // among the versions of the other. No clock is involved.
    void ordersCopies()
    {
        using Relation = ProfileSync::Relation;
        Desk desk;
        // Saves a copy under another name. It inherits the versions of its source and adds its own
        // hash, as the name is part of the content.
        const auto renamed = [&](const Profile &profile, const QString &name) {
            Profile changed = profile;
            changed.name = name;
            return desk.stored("/Volumes/Drive/" + name, changed);
        };
        desk.studio.put("/Volumes/Drive/x", "");
        const Profile start = desk.stored(anna, named("Anna"));
        const Profile later = renamed(start, "Anna 2"), apart = renamed(start, "Anna 3");
        const Profile back = renamed(later, "Anna");
        const Profile returned = renamed(back, "Anna 2");
        // A copy without a history still compares by its current content, which the later copy
        // lists.
        Profile bare = start;
        bare.versions.reset();
        QCOMPARE(ProfileSync::compare(start, bare), Relation::Same);
        QCOMPARE(ProfileSync::compare(start, later), Relation::OtherNewer);
        QCOMPARE(ProfileSync::compare(later, start), Relation::StoredNewer);
        QCOMPARE(ProfileSync::compare(bare, later), Relation::OtherNewer);
        // Both come from start, but neither lists the other's current state.
        QCOMPARE(ProfileSync::compare(later, apart), Relation::BothChanged);
        // Here each one's current state appears in the other's history, since the name went from
        // Anna to Anna 2, back and forth again. Neither can be called newer.
        QCOMPARE(ProfileSync::compare(back, returned), Relation::BothChanged);
        // The key ignores the case of the name but not the hashes, so a further change to either
        // copy gives a new key.
        QCOMPARE(ProfileSync::pairKey("ANNA", start.contentHash(), later.contentHash()),
                 ProfileSync::pairKey("anna", start.contentHash(), later.contentHash()));
        QVERIFY(ProfileSync::pairKey("Anna", start.contentHash(), later.contentHash()) !=
                ProfileSync::pairKey("Anna", start.contentHash(), apart.contentHash()));
    }

    void refusesWhatCouldNotBeReadAgain()
    {
        Desk desk;
        desk.write(anna, named("Anna"));
        const QByteArray before = desk.studio.get(anna);
        // These years lie on either side of what four digits can write. The save must fail before
        // it touches the file.
        for (const int year : {-1, 10000}) {
            Profile profile = named("Anna");
            profile.updated = QDateTime(QDate(year, 1, 1), QTime(), Qt::UTC);
            QVERIFY(!failureOf([&] { desk.write(anna, profile); }).isEmpty());
        }
        QCOMPARE(desk.studio.get(anna), before);
    }

    // Lets another save land at the first file call of ours, then at the second, and so on, with a
    // new desk each time. The loop ends once our save is over before the chosen call is reached.
    // New file calls in the writer are therefore covered without a change here.
    void mergesASaveThatComesAtAnyMomentOfOurs()
    {
        for (int moment = 0;; ++moment) {
            Desk desk;
            const Profile read = desk.stored(anna, named("Anna"));
            Profile ours = read, theirs = read;
            ours.mapVersion = 7;
            theirs.proToolsVersion = "2024.6";
            int calls = 0;
            bool later = false;
            desk.studio.files.onCall = [&](Call, const QString &) {
                // Counting goes on before the comparison returns, so the calls made by the read
                // and the put below don't set this off again.
                if (calls++ != moment) return;
                // If ours was already in the file, the other save replaces it without knowing of
                // it. Then only the other's change can be expected to last.
                later = desk.read(anna).mapVersion == ours.mapVersion;
                desk.studio.put(anna, encode(theirs));
            };
            desk.write(anna, ours, read);
            // The hook refers to locals that are destroyed before the desk, so it has to go first.
            desk.studio.files.onCall = {};
            if (calls <= moment) break;
            const Profile both = desk.read(anna);
            QCOMPARE(both.proToolsVersion, theirs.proToolsVersion);
            QVERIFY(later || both.mapVersion == ours.mapVersion);
        }
    }

    void keepsWhatSeveralMacsChangeAtOnce()
    {
        Desk desk;
        SeveralMacs macs(desk.studio);
        Profile start = named("Anna");
        // The callback inserts through this optional, which must therefore hold a value.
        start.live.emplace();
        // What each Mac last saw in the file, which serves as the "before" of its next write. A
        // Mac touches its own slot only.
        std::array<Profile, 3> known;
        known.fill(desk.stored(anna, start));
        macs.save([&](size_t mac, int round) {
            Profile changed = known[mac];
            changed.live->insert(QString::number(mac) + '.' + QString::number(round), "on");
            // The write returns the merged profile. Keeping the older one would make changes of
            // other Macs look like our own in the next round.
            known[mac] = ProfileFile::write(macs.writers[mac], anna, changed, known[mac]);
        });
        // Each change has its own key, such as "2.0" for Mac 2 in round 0, so a lost one can be
        // told by name.
        const auto all = *desk.read(anna).live;
        for (const Profile &one : known)
            for (const QString &change : one.live->keys())
                QVERIFY2(all.contains(change), qPrintable(change));
    }

    void neverWritesIntoAnotherFileThroughALink()
    {
        Desk desk;
        const Profile profile = desk.stored(anna, named("Anna"));
        const QString letter = "/Users/anna/Letter.txt", shared = "/Users/anna/Shared.kestovan";
        desk.studio.put(letter, "Dear Ben");
        desk.studio.put(shared, encode(profile));
        const auto leadsTo = [&](const QString &file) {
            // QFile::link() doesn't replace an existing file, so the old one is removed first.
            desk.studio.files.remove(anna);
            QVERIFY(QFile::link(desk.studio.files.real(file), desk.studio.files.real(anna)));
        };
        Profile changed = profile;
        changed.name = "Ben";
        leadsTo(letter);
        // The link leads to something that is no profile, so both kinds of write must refuse.
        QVERIFY(!failureOf([&] { desk.write(anna, changed, profile); }).isEmpty());
        QVERIFY(!failureOf([&] { desk.write(anna, changed); }).isEmpty());
        QCOMPARE(desk.studio.get(letter), "Dear Ben");
        leadsTo(shared);
        // A link to a real profile is followed, and the change arrives in the file it leads to.
        desk.write(anna, changed, profile);
        QCOMPARE(desk.read(shared).name, "Ben");
    }

    // Only what differs between before and after is ours and wins; everything else stays as on the
    // disk. In the first row a is unchanged by us, so the disk's 2 stays, b becomes our 2, and c,
    // known only to the disk, is kept.
    void mergesWhatBothChanged_data()
    {
        QTest::addColumn<QByteArray>("disk");
        QTest::addColumn<QByteArray>("before");
        QTest::addColumn<QByteArray>("after");
        QTest::addColumn<QByteArray>("merged");
        const auto row = [](const char *name, const char *disk, const char *before,
                            const char *after, const char *merged) {
            QTest::newRow(name) << QByteArray(disk) << QByteArray(before) << QByteArray(after)
                                << QByteArray(merged);
        };
        row("other members", R"({"a":2,"b":1,"c":1})", R"({"a":1,"b":1})", R"({"a":1,"b":2})",
            R"({"a":2,"b":2,"c":1})");
        row("the same member", R"({"a":2})", R"({"a":1})", R"({"a":3})", R"({"a":3})");
        row("one level down", R"({"a":{"x":2,"y":1}})", R"({"a":{"x":1,"y":1}})",
            R"({"a":{"x":1,"y":2,"z":1}})", R"({"a":{"x":2,"y":2,"z":1}})");
        // Merging goes one level into an object and no further. Our change of q takes all of x
        // along, so p goes back to 1 although the disk has 2.
        row("deeper is whole", R"({"a":{"x":{"p":2,"q":1}}})", R"({"a":{"x":{"p":1,"q":1}}})",
            R"({"a":{"x":{"p":1,"q":2}}})", R"({"a":{"x":{"p":1,"q":2}}})");
        row("lists are whole", R"({"a":[1,2]})", R"({"a":[1]})", R"({"a":[3]})", R"({"a":[3]})");
        // Without a common "before" there is nothing to merge by, so our object replaces theirs
        // and x is gone.
        row("both added", R"({"a":{"x":1}})", "{}", R"({"a":{"y":1}})", R"({"a":{"y":1}})");
        // Removing counts as a change of ours and wins over their new value. In the next row we
        // changed nothing, so their removal stands.
        row("removed, but changed there", R"({"a":2})", R"({"a":1})", "{}", "{}");
        row("removed there", R"({})", R"({"a":1})", R"({"a":1})", "{}");
        // 1 and 1.0 are the same number and no change, so the disk's 5 stays. A boolean is another
        // type, and so a change.
        row("one number written twice", R"({"a":5})", R"({"a":1})", R"({"a":1.0})", R"({"a":5})");
        row("true isn't 1", R"({"a":5})", R"({"a":1})", R"({"a":true})", R"({"a":true})");
    }
    void mergesWhatBothChanged()
    {
        QFETCH(QByteArray, disk);
        QFETCH(QByteArray, before);
        QFETCH(QByteArray, after);
        QFETCH(QByteArray, merged);
        const auto object = [](const QByteArray &json) { return parseJson(json).toObject(); };
        QCOMPARE(writeJson(ProfileFile::merge(object(disk), object(before), object(after)),
                           JsonStyle::Compact),
                 merged);
    }

    void savesOverWhatOthersSaved()
    {
        Desk desk;
        const Profile start = desk.stored(anna, decode<Profile>(fixture("Golden.kestovan")));
        Profile theirs = start, ours = start;
        theirs.live->insert("options.loopPlayback", "off");
        theirs.settings[label].value = "off";
        desk.write(anna, theirs);
        ours.live->insert("mac.naturalScrolling", "on");
        // Leaving something out has to survive the merge just as a new value does.
        ours.finder.reset();
        desk.write(anna, ours, start);

        const Profile both = desk.read(anna);
        QCOMPARE(both.live->value("options.loopPlayback"), "off");
        QCOMPARE(both.live->value("mac.naturalScrolling"), "on");
        QCOMPARE(both.settings[label].value, "off");
        QVERIFY(!both.finder);
        // The merged settings match neither side, so the integrity must have been computed anew
        // from the result.
        QCOMPARE(both.integrityState(), Profile::Integrity::Ok);
        // One version for their save and one for the merged state.
        QCOMPARE(both.versions->size(), start.versions->size() + 2);
    }

    void neverWritesOverWhatItCannotRead()
    {
        // Both kinds of write must stop here. Taking a failed read for a missing file would
        // replace a profile that is still intact.
        for (const bool merging : {false, true}) {
            Desk desk;
            const Profile profile = desk.stored(anna, named("Anna"));
            const QByteArray before = desk.studio.get(anna);
            Profile changed = profile;
            changed.name = "Ben";
            desk.studio.files.fail(Call::Read, "Anna", Kind::Other);
            QVERIFY(!failureOf([&] {
                         merging ? desk.write(anna, changed, profile) : desk.write(anna, changed);
                     }).isEmpty());
            QCOMPARE(desk.studio.get(anna), before);
        }
    }

    void savesWithoutABackupWhenNoneCanBeMade()
    {
        Desk desk;
        // Something unreadable as a profile can't be merged with, but it is kept as a backup
        // before it is replaced.
        desk.studio.put(anna, "[not a profile]");
        desk.write(anna, named("Anna"), named("Before"));
        QCOMPARE(desk.studio.get(desk.writer.backups(anna).first().path), "[not a profile]");

        // A failing backup doesn't hold up the save, so only the backup made above exists.
        desk.studio.files.fail(Call::Copy, "Anna", Kind::NoSpace);
        desk.write(anna, named("Ben"));
        QCOMPARE(desk.read(anna).name, "Ben");
        QCOMPARE(desk.writer.backups(anna).size(), 1);
    }

    void refusesWhatNoFileCanHold()
    {
        Desk desk;
        Profile profile = desk.stored(anna, named("Anna"));
        const QByteArray before = desk.studio.get(anna);
        // JSON has no form for NaN. The error must come before anything is written, which is why
        // not even a backup is left.
        profile.finder = FinderLayout{{FinderWindowSpec{.path = "~", .x = std::nan("")}}};
        QVERIFY_THROWS_EXCEPTION(JsonError, desk.write(anna, profile));
        QCOMPARE(desk.studio.get(anna), before);
        QVERIFY(desk.writer.backups(anna).isEmpty());
    }

    void tellsProfilesByTheirNames()
    {
        // The ending counts in any case, but it must be the last one and have a name before it.
        for (const char *name : {"/a/Anna.KESTOVAN", "Ben.Json"})
            QVERIFY(Profile::isProfileFile(name));
        for (const char *name : {"Anna.kestovan.txt", "kestovan", ".json", "notes"})
            QVERIFY(!Profile::isProfileFile(name));
        QVERIFY(Profile::isLive("Mac.x") && Profile::isLive("options.loopPlayback"));
        // A live key needs something after the dot. mac.devices only records which devices a
        // profile was made with and can't be set.
        QVERIFY(!Profile::isLive("mac.") && !Profile::isLive("mac.devices"));
    }

    void knowsNamesThatLeadOutOfAFolder()
    {
        for (const char *name : {"Keys.xml", "A b.c.XML"})
            QVERIFY(EuControlSettings::isFileName(name));
        for (const char *name : {"../a.xml", "a/b.xml", ".xml", "..", "a.plist", ""})
            QVERIFY(!EuControlSettings::isFileName(name));
        // The string ends in ".xml", but a system call that takes a C string would stop at the
        // null character and see "a.plist".
        QVERIFY(!EuControlSettings::isFileName(QString("a.plist") + QChar(0) + ".xml"));
    }
};

QTEST_GUILESS_MAIN(ProfileFileTest)
#include "ProfileFileTest.moc"
