/*
 * Checks how a session whose S6 track names were lost gets them back. The tests put sample
 * sessions into a TestStudio, open the damaged one, ask planRepair for a plan with a list of
 * candidate files, and look at the planned surface and its report; some also apply the plan
 * through a SafeWriter and open the file again. The S6 document and the session's own track list
 * go into a file separately, so many tests build the document first and change the tracks
 * afterwards. What runs through them is that a fader gets its own track or is left empty, but
 * never gets another track's name.
 */
#include "KestovanKit/Surfaces/S6Repair.h"
#include "Fixtures/S6Fixture.h"
#include "Fixtures/TestStudio.h"

using S6Sample::Tables;

class S6RepairTest : public QObject {
    Q_OBJECT

    const QString folder = "/Users/anna/Documents/Songs/";
    // Members are initialized in the order they are declared, so folder has to stand above these
    // two.
    const QString path = folder + "Night Train.ptx", older = folder + "Night Train.old.ptx";

    // Overrides whatever tables the song asks for. The song is taken by value, so the caller's
    // stays as it is and can be written again with other tables. Document and track list come from
    // the same tracks here; tests that need them to differ call sessionFile themselves.
    static QByteArray file(S6Sample::Song song, Tables tables = Tables::Named)
    {
        song.tables = tables;
        return sessionFile(S6Sample::document(song), song.tracks);
    }

private Q_SLOTS:
    void putsTablesBackInOrder()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        studio.put(path, file(S6Sample::song()));
        // The surface is read from the healthy file first, as the measure for the repaired one.
        // The next put overwrites the same path.
        const S6::Surface before = S6Session::open(studio.mac, path).original;
        studio.put(path, file(S6Sample::song(), Tables::Untyped));
        const S6Session blank = S6Session::open(studio.mac, path);
        QVERIFY(blank.hasBlankLookupTables());

        // No candidates are given: the names have to come out of the document itself.
        const auto repair = blank.planRepair(studio.mac, {});
        QCOMPARE(repair.report.summary(),
                 "The track names were still there; their tables are put back in order.");
        QVERIFY(S6Session::apply(writer, repair).backup->endsWith("before S6 repair"));
        const S6Session mended = S6Session::open(studio.mac, path);
        QVERIFY(!mended.hasBlankLookupTables());
        QCOMPARE(mended.original, before);
        // A plan is refused once the tables are in order, so a repair can't be run on top of
        // another.
        QCOMPARE(failureOf([&] { mended.planRepair(studio.mac, {}); }),
                 "Safety check failed: Night Train's S6 track names aren't blank.");
    }

    void takesNamesFromAnOlderCopyOnly()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        const QString other = folder + "Someone Else.ptx";
        studio.put(older, file(S6Sample::song()));
        studio.put(other, file(S6Sample::otherSong()));
        studio.put(path, file(S6Sample::song(), Tables::Lost));
        const S6Session blank = S6Session::open(studio.mac, path);

        // Another song has the same small numbers, but not these tracks.
        const auto misled = blank.planRepair(studio.mac, {other, path});
        QVERIFY(misled.report.sources.isEmpty());

        // The wrong song comes first in the list, so its place there must not decide; only the
        // older copy may appear as a source.
        const auto repair = blank.planRepair(studio.mac, {other, older});
        QCOMPARE(repair.report.sources.size(), 1);
        QCOMPARE(repair.report.sources[0].path, older);
        QVERIFY(repair.report.cleared.isEmpty());
        S6Session::apply(writer, repair);
        QCOMPARE(S6Session::open(studio.mac, path).original,
                 S6Session::open(studio.mac, older).original);
    }

    // The master is only locked, and in no layout; since the older version one track more was laid
    // out.
    void keepsALockInNoLayout()
    {
        S6Sample::Song song = S6Sample::song();
        // Each pair is a fader and the index of the track on it. The lock puts track 40, "Master",
        // on fader 23, and neither layout has that track.
        song.layouts = {{"Mix", 1, {{0, 1}, {1, 2}}}, {"Vocals", 2, {{0, 24}, {1, 25}}}};
        song.locked = {{23, 40}};
        TestStudio studio;
        studio.put(older, file(song));
        // One more track in the first layout shifts the numbers given out after it, so the lock's
        // number can't simply be looked up in the older copy.
        song.layouts[0].tracks.insert(2, 3);
        studio.put(path, file(song, Tables::Lost));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {older});
        QCOMPARE(repair.session.nameOf(repair.surface.locks.value(23)), "Master");
    }

    // A song was imported into a new session of the studio's template; another song of that
    // template lies nearby.
    void givesNoTemplateTrack()
    {
        // Each name is put in front of the one before, so the list starts Click, Talkback, Print
        // and the song's own tracks move up by three. A GUID of eight equal bytes is the same in
        // each session made from the template.
        const auto withTemplate = [](QList<S6Sample::Track> tracks) {
            for (const char *name : {"Print", "Talkback", "Click"})
                tracks.prepend({.name = name, .guid = QByteArray(8, name[0])});
            return tracks;
        };
        const QString other = folder + "Someone Else.ptx";
        S6Sample::Song song = S6Sample::song(), another = S6Sample::otherSong();
        another.tracks = withTemplate(another.tracks);
        // The layouts look alike but mean different tracks: index 1 is "Kick In" in the song, and
        // "Talkback" in the other one, whose list starts with the template's three.
        song.layouts = another.layouts = {{"Mix", 1, {{1, 1}, {2, 2}, {3, 3}, {4, 4}, {5, 5}}}};
        song.locked = another.locked = {};
        TestStudio studio;
        studio.put(older, file(song));
        // Moves the other song's dates back a day, so that its layout doesn't pass for the same
        // one by its date.
        studio.put(other, sessionFile(S6Sample::document(another).replace("-12T", "-11T"),
                                      another.tracks));
        song.tables = Tables::Lost;
        // Made before the GUIDs are turned round and the template's tracks are added, so the
        // document still counts the song's tracks from their old places.
        const QByteArray document = S6Sample::document(song);
        for (S6Sample::Track &track : song.tracks)
            std::reverse(track.guid.begin(), track.guid.end());
        // Now the session shares GUIDs with the other song for the template's tracks alone, and
        // with the older version only the names. Going by GUIDs would put "Talkback" on fader 1.
        studio.put(path, sessionFile(document, withTemplate(song.tracks)));
        const auto repair =
            S6Session::open(studio.mac, path).planRepair(studio.mac, {other, older});
        QCOMPARE(repair.session.nameOf(repair.surface.layouts[0].strips[1]), "Kick In");
    }

    void takesNoOtherTracksName()
    {
        TestStudio studio;
        const S6Sample::Song song = S6Sample::song();
        studio.put(path, file(song));
        const S6::Surface before = S6Session::open(studio.mac, path).original;
        // Made from the same template: two tracks stand behind each other's numbers.
        QByteArray document = S6Sample::document(song);
        // Writes a GUID of eight bytes the way the document has it: 16 hex digits, of which the
        // first eight and the last eight are joined by a hyphen.
        const auto uid = [&](int track) {
            const QByteArray guid = song.tracks[track].guid.toHex();
            return guid.first(8) + '-' + guid.last(8);
        };
        document.replace("2025-03-12", "2025-03-11"); // saved by itself
        // Swaps the two by way of a word that stands in for the first. Replacing one by the other
        // directly would make both the same, and the second step would then change both back.
        document.replace(uid(1), "first").replace(uid(2), uid(1)).replace("first", uid(2));
        const QString sibling = folder + "Sibling.ptx";
        studio.put(sibling, sessionFile(document, song.tracks));
        studio.put(path, file(song, Tables::Lost));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {sibling});
        // The sibling is used as a source, and still the surface has to come out as it was: its
        // numbers for tracks 1 and 2 must not be taken over as they are.
        QCOMPARE(repair.report.sources.size(), 1);
        QCOMPARE(repair.surface, before);
    }

    // Qt Test calls this one first, then runs the test of the same name once for each row.
    void givesNoFaderAnotherTracksName_data()
    {
        // Tracks by their letters: ours when the faders were saved, ours now, the other session's.
        QTest::addColumn<QStringList>("tracks");
        // Faders 0 to 2 show K, S, H in ours but K, H, T in the other session, so taking its names
        // by number would put H on the fader of S.
        QTest::newRow("earlier version with fewer tracks") << QStringList{"KSHTB", "KSHTB", "KHTB"};
        // Ours has lost B since the faders were saved. The other session has H and S the other way
        // round, so its first three read K, H, S.
        QTest::newRow("one deleted here, two swapped there")
            << QStringList{"KSHTB", "KSHT", "KHSTB"};
        // Fader 2 shows G here and F there, a track that our session doesn't have at all.
        QTest::newRow("another song's own track") << QStringList{"KSG", "KSG", "KSF"};
    }
    void givesNoFaderAnotherTracksName()
    {
        QFETCH(QStringList, tracks);
        const QString then = tracks[0], now = tracks[1], other = tracks[2];
        const auto song = [](const QString &tracks) {
            S6Sample::Song song;
            for (const QChar name : tracks)
                song.tracks << S6Sample::Track{.name = name,
                                               .guid = QByteArray(8, name.toLatin1())};
            // The same three places for both sessions, so their documents use the same numbers for
            // different tracks.
            song.layouts = {{"Mix", 1, {{0, 0}, {1, 1}, {2, 2}}}};
            return song;
        };
        S6Sample::Song ours = song(then);
        ours.tables = Tables::Lost;
        // In the second row the lock points at index 4, which is B. The document then names a
        // track that the session no longer has.
        if (now != then) ours.locked = {{23, int(then.size()) - 1}}; // the deleted track
        const QByteArray theirs =
            S6Sample::document(song(other)).replace("2025-03-12", "2025-03-11");
        TestStudio studio;
        studio.put(folder + "Other.ptx", sessionFile(theirs, song(other).tracks));
        // The faders come from the tracks as they were, the track list from those of now.
        studio.put(path, sessionFile(S6Sample::document(ours), song(now).tracks));
        const auto repair =
            S6Session::open(studio.mac, path).planRepair(studio.mac, {folder + "Other.ptx"});
        QString names;
        for (const S6::Assignment &strip : repair.surface.layouts[0].strips)
            names += repair.session.nameOf(strip);
        // The first three letters of what the faders showed when they were saved, whatever the
        // other session says: "KSH" in the first two rows, "KSG" in the last.
        QCOMPARE(names, then.first(3));
    }

    // They share a name's number in the document.
    void keepsTwinsApart()
    {
        S6Sample::Song song = S6Sample::song();
        // Tracks 3 and 4 get one name but keep their own GUIDs.
        song.tracks[4].name = song.tracks[3].name;
        song.layouts = {{"Top", 1, {{0, 3}}}};
        TestStudio studio;
        studio.put(older, file(song));
        // The older version knows only the first twin. Matching by the name's number alone would
        // put that one on the new layout's fader, too.
        song.layouts << S6Sample::Layout{"Bottom", 2, {{0, 4}}};
        studio.put(path, file(song, Tables::Lost));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {older});
        // The name can't tell the twins apart, so the GUID is compared.
        QCOMPARE(repair.surface.layouts[1].strips[0].guid, song.tracks[4].guid.toHex());
    }

    // A fader whose track nobody can tell is left empty, not given the one that took its place.
    void knowsUnchangedLayoutsOfAnOlderVersion_data()
    {
        QTest::addColumn<int>("changed");
        QTest::addColumn<QString>("summary");
        QTest::newRow("one changed") << 3 // "Vocals" has three tracks that no other layout has
                                     << "Night Train.old names 36 faders. 3 faders can't be named "
                                        "and will be left empty: Vocals 3.";
        QTest::newRow("the first, and so the numbers in all")
            << 0 << "Night Train.old names 38 faders.";
    }
    void knowsUnchangedLayoutsOfAnOlderVersion()
    {
        QFETCH(int, changed);
        S6Sample::Song song = S6Sample::song();
        // Keeps only name and GUID and sets the rest to its defaults. With all tracks of one kind,
        // the kind no longer helps to tell which track a fader means.
        for (S6Sample::Track &track : song.tracks)
            track = {.name = track.name, .guid = track.guid};
        TestStudio studio;
        studio.put(older, file(song));
        // Takes a fader out of the layout that the row names, so this layout differs from the
        // older version's.
        song.layouts[changed].tracks.remove(0);
        song.tables = Tables::Lost;
        const QByteArray document = S6Sample::document(song);
        // The guest comes in front after the document was made, so each track's place in the
        // session is now one higher than the document says. Going by places alone would name the
        // neighbor.
        song.tracks.prepend({"Guest Vox", 0, 0, false, QByteArray(8, 'g')});
        studio.put(path, sessionFile(document, song.tracks));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {older});
        QTEST(repair.report.summary(), "summary");
    }

    // A tag of the older version, or of ours, isn't what the console writes.
    void readsOddTags_data()
    {
        QTest::addColumn<QByteArray>("theirs");
        QTest::addColumn<QByteArray>("own");
        const QByteArray tag = "<Track UID=\"8\" NAMEID=\"9\"";
        // Puts an attribute into the middle of the tag's name, so the older version has no proper
        // Track tag for this fader.
        QTest::newRow("another tag") << QByteArray("<Tr ID=\"1\"ack UID=\"8\" NAMEID=\"9\"") << tag;
        QTest::newRow("no track") << tag << QByteArray("<Track NAMEID=\"9\"");
        // Twenty digits are too many for a 64-bit number.
        QTest::newRow("no number")
            << tag << QByteArray("<Track UID=\"99999999999999999999\" NAMEID=\"9\"");
    }
    void readsOddTags()
    {
        QFETCH(QByteArray, theirs);
        QFETCH(QByteArray, own);
        S6Sample::Song song = S6Sample::song();
        // Three faders for tracks 1, 2 and 3. The tag that the rows change is that of the third,
        // with the number 8.
        song.layouts = {{"Mix", 1, {{0, 1}, {1, 2}, {2, 3}}}};
        song.locked = {};
        const QByteArray tag = "<Track UID=\"8\" NAMEID=\"9\"";
        TestStudio studio;
        studio.put(older, sessionFile(S6Sample::document(song).replace(tag, theirs), song.tracks));
        song.tables = Tables::Lost;
        studio.put(path, sessionFile(S6Sample::document(song).replace(tag, own), song.tracks));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {older});
        // The repaired table may hold no number but those of the three tracks. A tag that can't be
        // read must not leave an entry under a made-up number.
        for (const qint64 number : repair.session.document.table("UID").keys())
            QVERIFY(number == 4 || number == 6 || number == 8);
        // In each row the third fader still gets track 3, even where its own tag has no usable
        // number.
        QCOMPARE(repair.surface.layouts[0].strips[2].guid, song.tracks[3].guid.toHex());
    }

    // The older version names a fader whose kind is another now, or one that nobody knows.
    void countsPlacesWhateverTheKind_data()
    {
        QTest::addColumn<int>("then");
        QTest::addColumn<bool>("routingFolder");
        // Kind 4 is one that the console has no number for.
        QTest::newRow("video") << 4 << false;
        // The kind is a folder in the document, while the session's track has become a routing
        // folder.
        QTest::newRow("folder that takes audio since") << 2 << true;
    }
    void countsPlacesWhateverTheKind()
    {
        QFETCH(int, then);
        QFETCH(bool, routingFolder);
        S6Sample::Song song = S6Sample::song();
        song.tracks[5].kind = then;
        song.layouts = {{"Old", 1, {{0, 5}}}};
        song.locked = {};
        TestStudio studio;
        studio.put(older, file(song));
        // The older version doesn't have this layout, so its two faders can only be named by their
        // places in the session.
        song.layouts << S6Sample::Layout{"New", 2, {{0, 1}, {1, 2}}};
        song.tables = Tables::Lost;
        // Made before the track changes, so the document holds the kind of then and the session
        // that of now.
        const QByteArray document = S6Sample::document(song);
        song.tracks[5].routingFolder = routingFolder;
        studio.put(path, sessionFile(document, song.tracks));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {older});
        // The misfit on the layout "Old" must not make the places count as wrong: "New" is still
        // named by them, and nothing is cleared.
        QCOMPARE(repair.report.fromTracks, QStringList{"New"});
        QVERIFY(repair.report.cleared.isEmpty());
    }

    // Locked faders have no date that tells whether they changed.
    void takesNoOtherLockedTrack()
    {
        S6Sample::Song song = S6Sample::song();
        song.layouts = {{"Mix", 1, {{0, 3}}}};
        // Fader 23 is locked to the track at index 1.
        song.locked = {{23, 1}};
        TestStudio studio;
        studio.put(older, file(song));
        // The lock still says index 1, where the former track 2 stands now. The older version
        // would name the former track 1 for it.
        std::swap(song.tracks[1], song.tracks[2]); // and the one that comes first is locked anew
        song.layouts << S6Sample::Layout{"More", 2, {{0, 2}}};
        studio.put(path, file(song, Tables::Lost));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {older});
        // Since nothing proves which of the two is meant, the lock is left empty.
        QVERIFY(repair.surface.locks.isEmpty());
    }

    // Two songs from one template: filled in our editor, its layout keeps the date.
    void asksTheOlderVersionBeforeAnotherSong()
    {
        TestStudio studio;
        const QString other = folder + "Someone Else.ptx";
        S6Sample::Song song = S6Sample::song();
        song.locked = {};
        song.layouts = {{"Mix", 1, {{0, 1}, {1, 2}}}};
        studio.put(older, file(song));
        // One fader more than in the older version, but the same date, so the date wrongly says
        // that nothing changed.
        song.layouts = {{"Mix", 1, {{0, 1}, {1, 2}, {2, 3}}}};
        studio.put(path, file(song, Tables::Lost));
        // The other song has the very same layout as ours, three faders and all, but new GUIDs,
        // and tracks 1 and 2 swapped. It looks like the better match, yet its fader 0 is the
        // former track 2.
        for (S6Sample::Track &track : song.tracks)
            std::reverse(track.guid.begin(), track.guid.end());
        std::swap(song.tracks[1], song.tracks[2]);
        studio.put(other, file(song));
        // The other song is listed first again; the older version has to be asked before it, which
        // gives "Kick In".
        const auto repair =
            S6Session::open(studio.mac, path).planRepair(studio.mac, {other, older});
        QCOMPARE(repair.session.nameOf(repair.surface.layouts[0].strips[0]), "Kick In");
    }

    // An import is when names are lost: it adds tracks, or brings those of the older session anew.
    void knowsTheTracksAfterAnImport_data()
    {
        using Tracks = QList<S6Sample::Track>;
        QTest::addColumn<Tracks>("then");
        QTest::addColumn<Tracks>("now");
        const auto withGuest = [](Tracks tracks) {
            // Tracks from index 5 on move up by one, those before keep their place.
            tracks.insert(5, {"Guest Vox", 0, 0, false, QByteArray(8, 'g')});
            return tracks;
        };
        const auto anew = [](Tracks tracks) {
            for (S6Sample::Track &track : tracks)
                std::reverse(track.guid.begin(), track.guid.end());
            return tracks;
        };
        const Tracks tracks = S6Sample::song().tracks;
        Tracks audio = tracks;
        // All of one kind, so a shifted track can't be noticed by a kind that doesn't fit.
        for (S6Sample::Track &track : audio)
            track = {.name = track.name, .guid = track.guid};
        QTest::newRow("one more") << tracks << withGuest(tracks);
        QTest::newRow("one more, all of one kind") << audio << withGuest(audio);
        QTest::newRow("all anew") << tracks << anew(tracks);
        QTest::newRow("all anew and one more, of one kind") << audio << withGuest(anew(audio));
    }
    void knowsTheTracksAfterAnImport()
    {
        QFETCH(QList<S6Sample::Track>, then);
        QFETCH(QList<S6Sample::Track>, now);
        // Lists the names on all faders, layouts first and then locks. Names are compared and not
        // surfaces, because the GUIDs differ after an import that brought the tracks anew.
        const auto shown = [](const S6Session &session, const S6::Surface &surface) {
            QStringList names;
            for (const S6::Layout &layout : surface.layouts)
                for (const S6::Assignment &strip : layout.strips)
                    names << session.nameOf(strip);
            for (const S6::Assignment &lock : surface.locks)
                names << session.nameOf(lock);
            return names;
        };
        TestStudio studio;
        S6Sample::Song song = S6Sample::song();
        song.tracks = then;
        studio.put(older, file(song));
        song.tables = Tables::Lost;
        // The document was saved with the tracks of before the import, the session has those of
        // after it.
        studio.put(path, sessionFile(S6Sample::document(song), now));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {older});
        const S6Session before = S6Session::open(studio.mac, older);
        QCOMPARE(shown(repair.session, repair.surface), shown(before, before.original));
        for (const QString &uid : repair.session.document.table("UID")) // which the console goes by
            QVERIFY(repair.session.track(*S6XML::guidFromUid(uid)));
    }

    void namesByTrackNumberOrClears()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        S6Sample::Song song = S6Sample::song();
        song.tables = Tables::Lost;
        QByteArray document = S6Sample::document(song);
        // One fader of "Vocals" is of no track that the session has.
        const qsizetype vocals = document.indexOf("\"Vocals\"");
        // Puts a 9 in front of the track number of the layout's first fader: 25 would become 925,
        // far beyond the song's 41 tracks.
        document.replace(document.indexOf("ORDER=\"", vocals), 7, "ORDER=\"9");
        studio.put(path, sessionFile(document, song.tracks));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {});
        // Without a candidate there are only track number and kind to go by. One fader that
        // doesn't fit costs "Vocals" all ten, while the other three layouts are named.
        QCOMPARE(repair.report.summary(), "Title Layout, Tracking, Mix <A> are named from this "
                                          "session's tracks (each fader's track number "
                                          "and kind match). 12 faders can't be named and will be "
                                          "left empty: Vocals 10, Locked faders 2.");
        S6Session::apply(writer, repair);
        const S6Session mended = S6Session::open(studio.mac, path);
        QCOMPARE(mended.nameOf(mended.original.layouts[2].strips[8]), "Lead Vox");
        QVERIFY(mended.original.layouts[3].strips.isEmpty() && mended.original.locks.isEmpty());
        // Clearing has to take the track tags out as well, so that none is left pointing at a
        // number without a name.
        QCOMPARE(mended.document.unnamedTracks(), 0);
    }

    void clearsWhatCannotBeNamed()
    {
        TestStudio studio;
        SafeWriter writer(studio.mac);
        S6Sample::Song song = S6Sample::song();
        song.spillTrack = 24;
        QCOMPARE(song.tracks[38].kind, 4); // the console has no number for those
        // Fader 0 gets a track that can be named, fader 5 the one at index 38 that can't.
        song.layouts[1].tracks = {{0, 3}, {5, 38}};
        song.tables = Tables::Lost;
        studio.put(path,
                   sessionFile(S6Sample::document(song).replace(" TYPE=\"0\"", ""), song.tracks));
        const auto repair = S6Session::open(studio.mac, path).planRepair(studio.mac, {});
        QVERIFY2(repair.report.summary().endsWith(
                     "left empty: Tracking 1, Locked faders 2, Spill zones 1."),
                 qPrintable(repair.report.summary()));
        S6Session::apply(writer, repair);
        const S6Session mended = S6Session::open(studio.mac, path);
        // Only fader 5 is emptied; fader 0 of the same layout keeps its track.
        QCOMPARE(mended.original.layouts[1].strips.keys(), QList<int>{0});
        QCOMPARE(mended.document.unnamedTracks(), 0);
    }

    void plansNothingThatStaysUnnamed()
    {
        TestStudio studio;
        S6Sample::Song song = S6Sample::song();
        song.tables = Tables::Lost;
        QByteArray document = S6Sample::document(song);
        // A track tag outside layouts and locks can neither be named nor cleared by the repair.
        document.replace("<KnobMaps>", "<Elsewhere><Track UID=\"9\" /></Elsewhere><KnobMaps>");
        studio.put(path, sessionFile(document, song.tracks));
        const S6Session session = S6Session::open(studio.mac, path);
        // It has to fail as a whole, rather than plan a repair after which a track would still
        // have no name.
        QVERIFY(!failureOf([&] { session.planRepair(studio.mac, {}); }).isEmpty());
    }

    void looksNearbyForCandidates()
    {
        TestStudio studio;
        const QString prefs = "/Users/anna/prefs";
        // Gives each file a date one minute after the one before, so the order of these calls is
        // the order of age. The date is set on the real file, since the studio's clock alone
        // doesn't change it.
        const auto put = [&](const QString &at) {
            studio.put(at, "x");
            studio.clock.advance(std::chrono::minutes(1));
            QFile file(studio.files.real(at));
            if (!file.open(QIODevice::ReadWrite) ||
                !file.setFileTime(studio.clock.now(), QFileDevice::FileModificationTime))
                qFatal("no date for %s", qPrintable(at));
            return at;
        };
        put(path);
        const QString old = put(folder + "Session File Backups/Night Train.bak.000.ptx");
        // Lies two folders below Documents and has its ending in capitals; it is found all the
        // same.
        const QString deep = put("/Users/anna/Documents/Album/B/Song.PTXT");
        // From here on come files that must not be found: one folder too deep, inside an
        // application, with another ending, and hidden.
        put("/Users/anna/Documents/Album/B/C/Too deep.ptx");
        put("/Users/anna/Documents/Album/Player.app/Inside.ptx");
        put("/Users/anna/Documents/Album/notes.txt");
        put(folder + ".hidden.ptx");
        const QString recent = put("/Users/anna/Elsewhere/Recent.ptx");
        // The session itself and a file that doesn't exist are among those opened, and both have
        // to be left out.
        const QStringList opened{recent, path, "/Users/anna/Gone.ptx"};
        QCOMPARE(S6Session::repairCandidates(studio.mac, path, opened, 10),
                 QStringList({recent, deep, old}));
        // With room for one, the newest is kept.
        QCOMPARE(S6Session::repairCandidates(studio.mac, path, opened, 1), QStringList({recent}));
        // A file outside the folders nearby is found only if it was opened before.
        QCOMPARE(S6Session::repairCandidates(studio.mac, path, {}, 10), QStringList({deep, old}));
    }
};

QTEST_GUILESS_MAIN(S6RepairTest)
#include "S6RepairTest.moc"
