/*
 * Checks the reading and writing of property lists, as XML and as binary. What is written has to
 * read back equal, a single bad value in XML is passed over, and a list that is cut off, too deep
 * or refers to itself gives nothing. The damaged binary lists are built by hand in nested(), byte
 * by byte.
 */
#include "Mac/Plist.h"

#include <QStringEncoder>
#include <QTest>

class PlistTest : public QObject {
    Q_OBJECT

    // A binary list of lists: each holds the next, `uses` times; the last one holds `end`.
    static QByteArray nested(int depth, int uses, char end)
    {
        QByteArray bytes = "bplist00", offsets;
        for (int i = 0; i < depth; ++i) {
            // Offsets take two bytes, the high one first, as the "\x02" in the trailer says.
            offsets += char(bytes.size() >> 8);
            offsets += char(bytes.size());
            const bool last = i == depth - 1;
            // The low half of the marker holds the count, so `uses` has to stay below 15, where a
            // longer form begins. References are single bytes, so `depth` can be 256 at most.
            bytes += char(0xa0 + uses) + QByteArray(uses, last ? end : char(i + 1));
        }
        const qsizetype table = bytes.size();
        const auto number = [](qsizetype value) {
            return QByteArray(6, 0) + char(value >> 8) + char(value);
        };
        // The trailer has 32 bytes: six zeros, the sizes of an offset and of a reference, then the
        // number of objects, the top object and the place of the offset table, eight bytes each.
        return bytes + offsets + QByteArray(6, 0) + "\x02\x01" + number(depth) + number(0) +
               number(table);
    }

private Q_SLOTS:
    void readsWhatItWrites()
    {
        // The bytes are given with their length, since they begin with a zero that would otherwise
        // end them.
        const Value value = Value::Dictionary{
            {"list", Value::List{1, -1, 1.5, true, "é & <b>", QByteArray("\0x", 2)}},
            {"date", QDateTime::fromSecsSinceEpoch(1741944413, Qt::UTC)},
            {"empty", Value::Dictionary{}}};
        QCOMPARE(parsePlist(writePlist(value)), std::optional(value));
        QCOMPARE(parsePlist(writePlist(value, PlistForm::Binary)), std::optional(value));
    }

    void readsEveryEncodingOfXml()
    {
        const QString text = "<plist><dict><key>Ä</key><integer>-2</integer></dict></plist>";
        const std::optional<Value> value = Value::Dictionary{{"Ä", -2}};
        QCOMPARE(parsePlist("\xef\xbb\xbf" + text.toUtf8()), value);
        // "Ä" is a single byte here and not valid as UTF-8, so the declared encoding has to be
        // heeded.
        QCOMPARE(parsePlist("<?xml version='1.0' encoding='ISO-8859-1'?>" + text.toLatin1()),
                 value);
        QCOMPARE(parsePlist(
                     QStringEncoder(QStringEncoder::Utf16BE, QStringEncoder::Flag::WriteBom)(text)),
                 value);
    }

    void readsOnlyTextThatCanBeStored()
    {
        QByteArray bytes = writePlist("𝄞", PlistForm::Binary);
        QVERIFY(bytes.contains("\xdd\x1e"));
        // The sign is stored as the pair D834 DD1E. Overwriting the second half leaves the first
        // alone, which UTF-8 can't hold, so the text would not survive the way there and back
        // unless the reader had replaced it.
        const auto text = parsePlist(bytes.replace("\xdd\x1e", "AB"))->as<QString>();
        QCOMPARE(QString::fromUtf8(text->toUtf8()), *text);
    }

    void passesOverWhatCantBeRead()
    {
        // Left out are a number that is none, an empty date, an unknown tag, a key without a value
        // and, inside the list, a lone "-". What remains is "e" with true.
        const QByteArray text = "<?xml version='1.0'?><plist><dict><key>a</key><integer>x</integer>"
                                "<key>b</key><date/><key>c</key><strange>1</strange><key>d</key>"
                                "<key>e</key><array><real>-</real><true/></array></dict></plist>";
        const std::optional<Value> value = Value::Dictionary{{"e", Value::List{true}}};
        for (const QByteArray &whole : {text, "\n " + text, text + "<more", text + "\n\0"})
            QCOMPARE(parsePlist(whole), value);
        QVERIFY(!parsePlist(text.left(text.indexOf("</dict>"))));
    }

    void refusesAZeroByteInXml()
    {
        const QByteArray whole = "<plist><string>a b</string></plist>";
        QCOMPARE(parsePlist(whole), std::optional<Value>("a b"));
        QVERIFY(!parsePlist(QByteArray(whole).replace(' ', '\0')));
    }

    void refusesWhatNeverEnds()
    {
        // The comment holds a closing tag that must not count; otherwise the lists would look less
        // deep than they are.
        const QByteArray open = "<array><!-- </array> -->", close = "</array>";
        QVERIFY(parsePlist("<plist>" + open.repeated(60) + close.repeated(60) + "</plist>"));
        QVERIFY(
            !parsePlist("<plist>" + open.repeated(300'000) + close.repeated(300'000) + "</plist>"));
        // Closing tags that are none.
        QVERIFY(!parsePlist("<plist>" +
                            QByteArray("<array><true a=\"</array \"/>").repeated(300'000) +
                            close.repeated(300'000) + "</plist>"));
        // 200 deep, and the last list refers back to the first.
        QVERIFY(!parsePlist(nested(200, 1, 0)));
        QVERIFY(!parsePlist(nested(2, 1, 0)));   // holds itself
        QVERIFY(!parsePlist(nested(2, 1, 9)));   // holds what isn't there
        // Some 200 bytes of lists, but four references at each of 39 steps would unfold into 4^39
        // lists.
        QVERIFY(!parsePlist(nested(40, 4, 39))); // small, but endless when taken apart
        QVERIFY(!parsePlist("bplist00"));
        QVERIFY(!parsePlist("no list"));
    }
};

QTEST_GUILESS_MAIN(PlistTest)
#include "PlistTest.moc"
