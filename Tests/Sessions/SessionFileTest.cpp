/*
 * Checks how session files are unscrambled and scrambled again, and what is read out of them and
 * out of the preferences. Samples go through decode(), block reading and encode() and must come
 * out with the same bytes. Markers are tried twice, first as plain text with profileName(), then
 * inside a stored session with markedProfiles() and markedProfile(). Recent sessions are taken
 * from raw preference bytes and turned into paths that the studio's files understand.
 */
#include "KestovanKit/Sessions/SessionFile.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "Studio/Samples/SessionSample.h"

using namespace BlockFile;

class SessionFileTest : public QObject {
    Q_OBJECT

    const QString song = "/Users/anna/Documents/Song/Song.ptx";

private Q_SLOTS:
    void unscrambles_data()
    {
        // Each scrambling type meets each seed, which makes 15 rows.
        QTest::addColumn<int>("type");
        QTest::addColumn<int>("seed");
        // 32 gives type 1 the key 5A, which looks like the start of a block.
        for (const int type : {0, 1, 5})
            for (const int seed : {0, 1, 0x32, 0x80, 0xFF})
                QTest::addRow("%d %d", type, seed) << type << seed;
    }
    void unscrambles()
    {
        QFETCH(int, type);
        QFETCH(int, seed);
        // With 300,000 bytes the block's length no longer fits in two bytes, which end at 65,535.
        const QByteArray sound(300'000, 'z');
        const QByteArray file =
            SessionSample::make({type, quint8(seed), {"Verse"}, {{1, 0x1001, sound}}});
        const auto decoded = SessionFile::decode(file);
        QCOMPARE(decoded.xorType, type);
        QCOMPARE(*decoded.blockCount, 5);
        QCOMPARE(PrefsHealth::check(decoded.bytes, PrefsHealth::sessionStart), {});
        const PrefsFile blocks(decoded.bytes);
        QCOMPARE(blocks.headerLength(), 20);
        QCOMPARE(decoded.bytes.mid(blocks.block("1001#0")->payload(), sound.size()), sound);
        // encode() is given nothing but the decoded bytes, so the type and seed must still stand
        // in their header. Getting the same file back shows that decoding left them there.
        QVERIFY(SessionFile::encode(decoded.bytes) == file);
    }

    void refusesOtherFiles()
    {
        // An empty file, a header of 20 bytes with nothing after it, and a changed byte near the
        // start are all refused with the same message.
        const QByteArray good = SessionSample::make({});
        const QString no = "This isn't a Pro Tools session or template file.";
        for (const QByteArray &file :
             {QByteArray(), good.first(20), QByteArray(good).replace(5, 1, "x")})
            QCOMPARE(failureOf([&] { SessionFile::decode(file); }), no);
        // Byte 18 holds the scrambling type, and encode() refuses one it doesn't know.
        QCOMPARE(failureOf([&] { SessionFile::encode(QByteArray(good).replace(18, 1, "\x07")); }),
                 "Unknown session scrambling type 7.");
        // Byte 20 is the first after the header. Damage there doesn't make decode() fail, it just
        // leaves the block count empty.
        QVERIFY(!SessionFile::decode(QByteArray(good).replace(20, 1, "x")).blockCount);
    }

    void readsMarkers_data()
    {
        QTest::addColumn<QString>("tag");
        QTest::addColumn<QString>("name");
        const QString kanji = QString::fromUtf8("録").repeated(64);
        const auto row = [](const QString &tag, const QString &name) {
            QTest::addRow("%s", qPrintable(tag.left(40))) << tag << name;
        };
        // A marker may have signs before it, any case, and "=" or ":" before the name, whose outer
        // spaces are dropped. A name may have 64 characters, counted as characters and not as
        // UTF-8 bytes, of which this one has 192.
        row(SessionFile::marker("Anna"), "Anna");
        row("★ KESTOVAN =\tJörg (mix) ", "Jörg (mix)");
        row("kestovan:" + kanji, kanji);
        // These give no name: 65 characters, no separator, nothing after it, "kestovan" inside a
        // longer word, another word before the colon, a slash, a session's file name, and a second
        // colon.
        for (const QString &none :
             {"kestovan:" + kanji + "x", QString("Kestovan"), QString("kestovan: "),
              QString("mykestovan: Anna"), QString("Kestovan profile: Anna"),
              QString("kestovan: a/b"), QString("Kestovan:Song.PTX"),
              QString("Kestovan:Profiles:Anna")})
            row(none, {});
    }
    void readsMarkers()
    {
        QFETCH(QString, tag);
        QFETCH(QString, name);
        QCOMPARE(SessionFile::profileName(tag).value_or(QString()), name);

        TestStudio studio;
        // The upper-case copy names the same profile, so "Anna" and "ANNA" give one entry in the
        // first spelling. Where the tag is no marker, "Last" is the sole and therefore first one.
        studio.put(song, SessionSample::make(
                             {.memoryLocations = {"Intro", tag, tag.toUpper(), "kestovan: Last"}}));
        QStringList expected{name, "Last"};
        expected.removeAll(QString());
        QCOMPARE(SessionFile::markedProfiles(studio.files, song), expected);
        QCOMPARE(SessionFile::markedProfile(studio.files, song), expected.first());
    }

    void readsAMarkerThatTextFollows()
    {
        TestStudio studio;
        // This marker isn't a memory location, and "Bert" follows it directly. The name must end
        // with its own text and not become "AnnaBert".
        studio.put(song,
                   SessionSample::make(
                       {.blocks = {{1, 0x1001, text("kestovan: Anna") + "Bert" + text("x")}}}));
        QCOMPARE(SessionFile::markedProfiles(studio.files, song), QStringList{"Anna"});
        // The first 26 characters end just before the cause, which isn't compared.
        QCOMPARE(failureOf([&] { SessionFile::markedProfile(studio.files, "/none.ptx"); }).left(26),
                 "Could not read /none.ptx: ");
    }

    void listsRecentSessions()
    {
        // The startup volume's name falls away, other volumes go under /Volumes, and ":" and "/"
        // trade places: "Übung:Ü/1.ptx" becomes "Übung/Ü:1.ptx". The repeated path is listed once,
        // and those without a volume are left out. Paths outside the list count too, and
        // "a.ptx.bak" is cut after ".ptx", while ".ptxt" stays whole.
        const QByteArray prefs = preferences(
            {{1, 0x2050,
              list({text("Macintosh HD:Users:anna:Übung:Ü/1.ptx"), text("Audio 1:Song.ptxt"),
                    text("Macintosh HD:Users:anna:Übung:Ü/1.ptx"), text("no colon.ptx"),
                    text(":x.ptx")}) +
                  "\xFF"
                  "Macintosh HD:a.ptx.bak\xFF"
                  "Macintosh HD:b.ptx\n"}});
        QCOMPARE(SessionFile::recentSessions(prefs, "Macintosh HD"),
                 QStringList({"/Users/anna/Übung/Ü:1.ptx", "/Volumes/Audio 1/Song.ptxt", "/a.ptx",
                              "/b.ptx"}));
    }
};

QTEST_GUILESS_MAIN(SessionFileTest)
#include "SessionFileTest.moc"
