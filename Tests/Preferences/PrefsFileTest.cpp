/*
 * Checks how a Prefs file is taken apart into blocks and fields, how bytes in it are replaced and
 * how its structure is judged. Small files are built from header, blocks and a closing index. A
 * block is found by a key of type and running number, such as 204b#0, and a field by its path in
 * the schema. Blocks are pointed at by position, so a splice that changes a length has to move the
 * pointers as well, and it refuses ranges that would break the structure.
 */
#include "KestovanKit/Preferences/PrefsFile.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Preferences/PrefsHealth.h"
#include "Studio/Samples/BlockFile.h"

using namespace BlockFile;

class PrefsFileTest : public QObject {
    Q_OBJECT

    // As in the bundled schema: Pro Tools' Bounce Mix settings.
    static QByteArray bounce(const QStringList &folder, const QString &file)
    {
        QList<QByteArray> pieces;
        for (const QString &piece : folder)
            pieces += text(piece);
        // The literals fill fields of fixed size and must keep their lengths: 10 bytes for the
        // head and 17 for the options, so the folder list begins at byte 27 of the payload.
        return QByteArray("HEADhead00") + "options: 17 bytes" + list(pieces) + text(file);
    }
    static QByteArray sample()
    {
        // Types 2103 and 204B both occur twice, which makes the running number in the keys matter.
        // The second 204B ends after its file name, as the later fields may be left out.
        return preferences(
            {{3, 0x2103, "first"},
             {7, 0x204B,
              bounce({"Überblick", "Songs"}, "Mix") + text("Bounced Files") + "P" + "tail"},
             {3, 0x2103, "second"},
             {7, 0x204B, bounce({}, "")}});
    }
    static QByteArray at(const PrefsFile &file, PrefsFile::Range range)
    {
        return file.bytes().mid(range.start, range.length());
    }

private Q_SLOTS:
    void findsBlocksAndFields()
    {
        TestStudio studio;
        studio.put("/Users/anna/Prefs", sample());
        const auto file =
            PrefsFile::read(studio.files, "/Users/anna/Prefs", BlockSchema::bundled(studio.mac));
        QStringList keys;
        for (const PrefsBlock &block : file.blocks())
            keys << block.key();
        // The pointer at the start and the index at the end are listed as blocks too. Numbers
        // count per type, not over the whole file.
        QCOMPARE(keys,
                 QStringList({"pointer#0", "2103#0", "204b#0", "2103#1", "204b#1", "0002#0"}));
        for (const PrefsBlock &block : file.blocks())
            QCOMPARE(file.block(block.key()), &block);
        // Only the exact key is found: no upper case, no padded number, none past the last.
        // 4294967295 would turn into -1 if it were squeezed into 32 signed bits.
        for (const char *no :
             {"", "2103#2", "204B#0", "204b#00", "pointer#1", "zzzz#0", "ffff#4294967295"})
            QVERIFY(!file.block(no));
        QCOMPARE(file.headerLength(), 19);
        QCOMPARE(file.block("204b#0")->blockType, 7);

        const auto field = [&](const char *path) {
            return at(file, file.fieldRange(path, "204b#0"));
        };
        QCOMPARE(field("204B/head"), "HEADhead00");
        // The path down to the piece gives the bare characters, while the list entry alone also
        // covers what text() puts around them.
        QCOMPARE(field("204B/folder[1]/piece"), "Songs");
        QCOMPARE(field("204B/folder[1]"), text("Songs"));
        QCOMPARE(field("204B/folder"), list({text("Überblick"), text("Songs")}));
        QCOMPARE(field("204B/subfolder"), "Bounced Files");
        QCOMPARE(field("204B/format"), "tail");
        // Two bytes from offset 4 of "HEADhead00" are "he", in hex 6865. In the next line the rest
        // of "Mix" from offset 1 is "ix", 6978.
        QCOMPARE(file.hex({"204b#0", "204B/head", 4, 2}), "6865");
        QCOMPARE(file.hex({"204b#0", "204B/file_name", 1, SpanRef::toFieldEnd}), "6978");
        // These are the head, the options, the folder and the file name; fields that the block
        // ends before aren't listed.
        QCOMPARE(file.fields("204b#1").size(), 4);
    }

    void saysWhatIsMissing()
    {
        TestStudio studio;
        const auto schema = BlockSchema::bundled(studio.mac);
        // Four ff bytes stand where the length of the subfolder belongs, announcing far more text
        // than the block has left.
        const PrefsFile file(preferences({{1, 0x204B, bounce({}, "") + "\xff\xff\xff\xff"},
                                          {1, 0x204B, bounce({}, "")}}),
                             schema);
        QCOMPARE(failureOf([&] { file.fieldRange("204B/head", "2103#0"); }),
                 "Block 2103#0 is not in this file.");
        // Asked twice, because a failed first attempt mustn't leave behind half a result that
        // changes the second answer.
        for (int again = 0; again < 2; ++again)
            QCOMPARE(failureOf([&] { file.fieldRange("204B/head", "204b#0"); }),
                     "Safety check failed: this part of the Prefs file (block 204B#0) isn't laid "
                     "out the way Kestovan "
                     "knows - 204B/subfolder is cut off.");
        // This block is laid out well and merely ends before the format, so the error is about the
        // location and not about the layout.
        QCOMPARE(failureOf([&] { file.fieldRange("204B/format", "204b#1"); }),
                 "Setting location is outside its block (field 204B/format).");
        // The head has 10 bytes. Byte 4 plus 7 ends at 11, one too far; -1 lies before the field;
        // and 11 is beyond its end even for a length of 0.
        for (const SpanRef &span : {SpanRef{"204b#1", "204B/head", 4, 7},
                                    {"204b#1", "204B/head", -1, 1},
                                    {"204b#1", "204B/head", 11, 0}})
            QVERIFY(failureOf([&] {
                        file.hex(span);
                    }).startsWith("Setting location is outside its block (204b#1+"));
        QCOMPARE(failureOf([&] { PrefsFile(QByteArray(1000, 'x')); }),
                 "This doesn't look like a Pro Tools Prefs file.");
        QVERIFY(failureOf([&] {
                    PrefsFile::read(studio.files, "/none", schema);
                }).startsWith("Could not read /none: "));
    }

    void refusesContradictingSchemas()
    {
        // In turn: a field without a size, one with two kinds of size, something after a field
        // that takes the rest, a name used twice, a required field after an optional one, and a
        // rest within a list. Each must fail on loading the schema, before a file is read with it.
        for (const char *fields :
             {R"({"name": "a"})", R"({"name": "a", "bytes": 1, "text": true})",
              R"({"name": "a", "rest": true}, {"name": "b", "bytes": 1})",
              R"({"name": "a", "bytes": 1}, {"name": "a", "bytes": 1})",
              R"({"name": "a", "text": true, "optional": true}, {"name": "b", "bytes": 1})",
              R"({"name": "a", "list": [{"name": "b", "rest": true}]})"})
            QVERIFY2(!failureOf([&] {
                          BlockSchema::fromJson(R"({"blocks": {"2103": [)" + QByteArray(fields) +
                                                "]}}");
                      }).isEmpty(),
                     fields);
    }

    // Every block ends up where its maker would have put it.
    void splicesLikeTheMaker_data()
    {
        QTest::addColumn<QByteArray>("with");
        // The text replaced has 5 bytes, so these rows empty it, shorten it by 2, keep its length
        // and lengthen it by 18.
        for (const char *with : {"", "xyz", "12345", "much longer than it was"})
            QTest::newRow(with) << QByteArray(with);
    }
    void splicesLikeTheMaker()
    {
        QFETCH(QByteArray, with);
        const auto made = [](const QByteArray &middle) {
            return preferences(
                {{1, 0x1001, "before"}, {1, 0x1002, "<" + middle + ">"}, {1, 0x1003, "after"}});
        };
        const QByteArray old = made("12345");
        const qint64 start = old.indexOf("12345");
        // The expected file is built from scratch with the new text, so the length of block 1002
        // and the pointers to what follows have to come out right as well.
        QCOMPARE(PrefsFile::splice(old, {start, start + 5}, with), made(with));
        QCOMPARE(PrefsHealth::check(made(with)), {});
        // An empty range inserts. The start found in the other file still holds, since nothing
        // before the middle depends on its length.
        QCOMPARE(PrefsFile::splice(made(""), {start, start}, with), made(with));
    }

    void splicesOnlyInsideOnePayload()
    {
        const QByteArray old = preferences({{1, 0x1001, "before"}, {1, 0x1002, "after"}});
        const PrefsFile file(old);
        const auto &blocks = file.blocks();
        // In turn: inside the header, inside the pointer block, from within a block's own head,
        // across the border of two blocks, inside the index, with the end before the start, and
        // past the end of the file.
        const QList<PrefsFile::Range> refused{{0, 5},
                                              {blocks[0].position + 9, blocks[0].end()},
                                              {blocks[1].position + 5, blocks[1].end()},
                                              {blocks[1].payload(), blocks[2].payload()},
                                              {blocks[3].payload(), blocks[3].payload() + 4},
                                              {blocks[1].end(), blocks[1].payload()},
                                              {old.size() + 5, old.size() + 9}};
        for (const auto &range : refused)
            QCOMPARE(failureOf([&] { PrefsFile::splice(old, range, "x"); }),
                     "Safety check failed: the file's block layout would change.");
    }

    // A damaged pointer into what is replaced could come to point at a block.
    void keepsNoPointerIntoWhatIsGone()
    {
        QByteArray bytes = preferences({{1, 0x1001, "before"}, {1, 0x1002, "after"}});
        const PrefsBlock block = *PrefsFile(bytes).block("1001#0");
        // The last four bytes are the index's last entry. It now points 2 bytes into the payload
        // that is about to be replaced, so there is no right place to move it to.
        bytes.replace(bytes.size() - 4, 4, number(block.payload() + 2));
        QVERIFY(!failureOf([&] {
                     PrefsFile::splice(bytes, {block.payload(), block.end()}, "x");
                 }).isEmpty());
    }

    void readsTheIndex()
    {
        QByteArray bytes = preferences({{1, 0x1001, "a"}, {1, 0x1002, "b"}});
        auto index = PrefsFile(bytes).indexEntries();
        // Entries are four bytes apart, and each is given with the type of the block it points at.
        QCOMPARE(index.entries,
                 (QList<PrefsFile::IndexEntry>{{13, 0xFFFFFFFF}, {17, 0x1001}, {21, 0x1002}}));
        QVERIFY(index.headerOK);
        // This is the low byte of the last entry, so it now points one byte past the start of
        // block 1002. No block begins there, which gives a target of 0.
        ++bytes.data()[bytes.size() - 4];
        index = PrefsFile(bytes).indexEntries();
        QCOMPARE(index.entries.last().target, 0u);
        QVERIFY(!index.headerOK);
    }

    void tellsWhatIsDamaged()
    {
        const QByteArray good = preferences({{1, 0x1001, "a"}, {1, 0x1002, "b"}});
        const qint64 index = PrefsFile(good).block("0002#0")->position;
        const auto parts = [](const QByteArray &bytes) {
            QStringList parts;
            for (const auto &problem : PrefsHealth::check(bytes))
                parts << problem.part;
            return parts.join(' ');
        };
        QCOMPARE(PrefsHealth::summary(PrefsHealth::check(good)), "no problems");
        QCOMPARE(parts("x" + good.mid(1)), "header");
        // A stray byte at the end doesn't begin a block, so the chain of blocks breaks there.
        QCOMPARE(parts(good + "x"), "chain");
        // Cut off before the index, the file has whole blocks but doesn't end with an index; with
        // the index twice, in the next line, there is one too many.
        QCOMPARE(parts(good.first(index)), "last block index");
        QCOMPARE(parts(good + good.mid(index)), "index");
        // Byte 26 lies in the pointer block, which begins right after the 19 bytes of header.
        QCOMPARE(parts(QByteArray(good).replace(26, 1, "x")), "pointer");
        // An index and nothing else, too short to point anywhere.
        QCOMPARE(parts(good.first(19) + QByteArray::fromHex("5a0100020000000200")), "start");
        // The summary spells out the first problem and only counts the others.
        QCOMPARE(PrefsHealth::summary(PrefsHealth::check("rubbish")),
                 "header: the file doesn't begin as Pro Tools' files do, and 1 more");
    }
};

QTEST_GUILESS_MAIN(PrefsFileTest)
#include "PrefsFileTest.moc"
