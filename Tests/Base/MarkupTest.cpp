/*
 * Checks Markup, which finds elements in XML as ranges of the text, and Edits, which collects
 * changes to such ranges. An element has a range for the whole, for its opening tag and for what
 * is inside, and text() turns a range into its bytes. Because changes are applied to ranges only,
 * line ends, comments and spacing elsewhere must come through untouched. Ranges and edits
 * therefore belong to the very text they were made from.
 */
#include "KestovanKit/Base/Markup.h"
#include "Fixtures/TestStudio.h"

class MarkupTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void findsWholeNames()
    {
        // One name begins with the other and the longer one comes first, so a search by prefix
        // would stop at the wrong element. The > in the quoted value must not end the tag.
        const Markup text(
            "\xEF\xBB\xBF<A><Map_4x10 X=\"1\"/>\r\n\t <Map_4x1 NAME=\"a > b\">in</Map_4x1></A>");
        const auto found = text.element("Map_4x1");
        QVERIFY(found);
        QCOMPARE(text.text(found->tag), "<Map_4x1 NAME=\"a > b\">");
        QCOMPARE(text.text(found->inner), "in");
        QVERIFY(text.text(found->all).endsWith("</Map_4x1>"));
        QCOMPARE(text.lineIndent(found->all.start), "\t ");
        QVERIFY(text.beginsLine(found->all.start));
        // This one follows <A> on the same line, whereas Map_4x1 has nothing but white space
        // before it.
        QVERIFY(!text.beginsLine(text.element("Map_4x10")->all.start));
        QVERIFY(text.element("Map_4x10")->isEmptyTag());
        QCOMPARE(text.newline(), "\r\n");
        QVERIFY(!text.element("Map"));
        // The range ends before the closing tag, and an element counts only if it is closed within
        // the range.
        QVERIFY(!text.element("Map_4x1", {0, found->inner.end}));
    }

    void passesOverWhatIsNotClosed()
    {
        // P="1" takes the only closing tag, and P="2" lies inside it. The open quote after 3 pairs
        // with later quotes up to the end, so that tag never ends, and P="4" is never closed. The
        // search still has to go on and find P="5".
        const Markup text("<S/><S P=\"1\"><S P=\"2\">a</S><S P=\"3><S P=\"4\"><S P=\"5\" />");
        QStringList found;
        for (const auto &element : text.elements("S", text.all()))
            found << text.attributes(element.tag).value("P", "-");
        QCOMPARE(found, QStringList({"-", "1", "5"}));
        // There are six places with <S, but the one with the open quote is no complete tag.
        QCOMPARE(text.countOpenings("S", text.all()), 5);
    }

    void readsAndChangesAttributes()
    {
        // The quoted NAME inside T must not be taken for an attribute, and of the two POS the
        // later one counts.
        const QByteArray tag = "<L NAME=\"A &amp; B\" T='NAME=\"x\"' POS=\"1\" POS=\"2\" />";
        const auto attributes = Markup::attributes(tag);
        QCOMPARE(attributes,
                 (QMap<QString, QString>{{"NAME", "A & B"}, {"T", "NAME=\"x\""}, {"POS", "2"}}));
        // Only the value changes: the kind of quote and the spaces around = stay, so an apostrophe
        // has to be escaped here while double quotes would not end the value.
        QCOMPARE(Markup::withAttribute("<L NAME='a \"b\"' POS = \"1\" />", "NAME", "it's"),
                 "<L NAME='it&apos;s' POS = \"1\" />");
        QCOMPARE(Markup::withAttribute("<L NAME='a' POS =\n\"1\" />", "POS", "2"),
                 "<L NAME='a' POS =\n\"2\" />");
        // The value is taken literally: $1 must not be treated as a reference into a search
        // pattern.
        QCOMPARE(Markup::withAttribute("<L POS=\"1\" NAME=\"x\" />", "NAME", "<$1>"),
                 "<L POS=\"1\" NAME=\"&lt;$1&gt;\" />");
        QCOMPARE(Markup::withAttribute("<L POS=\"1\" />", "BANK", "8"),
                 "<L POS=\"1\" BANK=\"8\" />");
        QCOMPARE(Markup::withAttribute("<L>", "BANK", "8"), "<L BANK=\"8\">");
    }

    void unescapesOnce_data()
    {
        QTest::addColumn<QByteArray>("written");
        QTest::addColumn<QString>("read");
        const auto row = [](const char *written, const char *read) {
            QTest::newRow(written) << QByteArray(written) << QString::fromUtf8(read);
        };
        // Each place is unescaped once. &amp;lt; becomes &lt; and must not go on to become <, and
        // the & made from &#38; doesn't join with what follows it.
        row("&amp;lt;", "&lt;");
        row("&amp;#65;", "&#65;");
        row("&#38;lt;", "&lt;");
        row("&#x41;&#66;&#39;&apos;&quot;&lt;&gt;", "AB''\"<>");
        // What is no valid reference stays as written: half a surrogate pair, a capital X, numbers
        // beyond U+10FFFF, no digits, a name that XML doesn't define by itself, and a lone &.
        row("&#x1F3B9;é", "🎹é");
        row("&#xD800;&#X41;&#99999999999;&#;&#x110000;&nbsp;&",
            "&#xD800;&#X41;&#99999999999;&#;&#x110000;&nbsp;&");
    }
    void unescapesOnce()
    {
        QFETCH(QByteArray, written);
        QFETCH(QString, read);
        QCOMPARE(Markup::unescape(written), read);
        QCOMPARE(Markup::unescape(Markup::escape(read)), read);
    }

    void writesOnlyWhatXmlHolds()
    {
        // The keyboard sign is itself the pair D83C DFB9, so this puts a stray first half before
        // it and a stray second half after it. Only the middle two units make a character. The tab
        // stays, as XML allows it.
        const QString name =
            QString("a\x01\tb") + QChar(0xFFFE) + QChar(0xD83C) + "🎹" + QChar(0xDFB9);
        QCOMPARE(Markup::escape(name), "a\tb🎹");
        QCOMPARE(Markup::allowed(name), "a\tb🎹");
    }

    void appliesEditsToTheTextAsItWas()
    {
        // Positions refer to the text before any edit, in whatever order the edits are added. From
        // abcdefg, a goes, + and - land before c in the order they were inserted, and ef becomes
        // EF!, which gives b+-cdEF!g.
        Edits edits;
        edits.replace({4, 6}, "EF!");
        edits.insert(2, "+");
        edits.insert(2, "-");
        edits.replace({0, 1}, "");
        QCOMPARE(edits.applied("abcdefg"), "b+-cdEF!g");
        // Edits that don't fit must fail instead of writing something half right: 4 to 6 lies
        // beyond the end of abc, and 5 to 7 overlaps it.
        QVERIFY(!failureOf([&] { edits.applied("abc"); }).isEmpty());
        edits.replace({5, 7}, "");
        QVERIFY(!failureOf([&] { edits.applied("abcdefg"); }).isEmpty());
    }

    void givesAnElementNewChildren_data()
    {
        QTest::addColumn<QByteArray>("before");
        QTest::addColumn<QList<QByteArray>>("children");
        QTest::addColumn<QByteArray>("after");
        const auto row = [](const char *before, QList<QByteArray> children, const char *after) {
            QTest::newRow(before) << QByteArray(before) << children << QByteArray(after);
        };
        // The first two children take the places of the old ones, so the comment between them
        // stays. The third follows on a line of its own with the same indent and line end.
        row(" <P>\r\n  <C a=\"1\"/>\r\n  <!-- kept -->\r\n  <C/>\r\n </P>",
            {"<C/>", "<C b=\"2\"/>", "<D/>"},
            " <P>\r\n  <C/>\r\n  <!-- kept -->\r\n  <C b=\"2\"/>\r\n  <D/>\r\n </P>");
        // Children left over go together with their lines, so that no blank lines remain.
        row("<P>\n  <C a=\"1\"/>\n  <C/>\n  <C/>\n</P>", {"<C a=\"1\"/>"},
            "<P>\n  <C a=\"1\"/>\n</P>");
        row("<P><C/><E/></P>", {"<C/>", "<C b=\"1\"/>"}, "<P><C/><C b=\"1\"/><E/></P>");
        // An empty tag is opened up, and its children get the parent's indent, a tab, plus the one
        // space that the test passes as a step.
        row("\t<P A=\"1\" />", {"<C/>", "<C/>"}, "\t<P A=\"1\">\n\t <C/>\n\t <C/>\n\t</P>");
        row("<P></P>", {"<C/>"}, "<P>\n <C/>\n</P>");
        row("<P>\n <H/>\n</P>", {"<C/>"}, "<P>\n <H/>\n <C/>\n</P>");
        row("<P><C/></P>", {}, "<P></P>");
    }
    void givesAnElementNewChildren()
    {
        QFETCH(QByteArray, before);
        QFETCH(QList<QByteArray>, children);
        QFETCH(QByteArray, after);
        const Markup text(before);
        const auto parent = text.element("P");
        // Only what lies inside the parent is searched, and the ranges found are replaced in place
        // by setChildren.
        QList<Markup::Range> old;
        for (const auto &child : text.elements("C", parent->inner))
            old << child.all;
        Edits edits;
        text.setChildren(edits, *parent, old, children, " ");
        QCOMPARE(edits.applied(before), after);
    }
};

QTEST_GUILESS_MAIN(MarkupTest)
#include "MarkupTest.moc"
