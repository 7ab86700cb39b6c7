/*
 * Checks the text helpers by example: comparing, sorting, reading and writing numbers, splitting
 * paths, cutting by character or byte, and cleaning names for display. The slots share nothing but
 * Qt's default locale, which one of them changes and puts back. A slot with a _data twin runs once
 * for each row of it. No application object exists while they run, so the helpers have to work
 * without one.
 */
#include "KestovanKit/Base/TextRules.h"

#include <QScopeGuard>
#include <QTest>

class TextRulesTest : public QObject {
    Q_OBJECT
private Q_SLOTS:
    void comparesAsPeopleRead()
    {
        const QString composed = QString::fromUtf8("Caf\u00e9"),
                      decomposed = QString::fromUtf8("Cafe\u0301");
        QVERIFY(sameText(composed, decomposed));
        QVERIFY(!sameText("Mix", "mix"));
        QVERIFY(sameIgnoringCase("MIX " + composed, "mix " + decomposed));
        // U+FF5E is one unit, 0xFF5E, while U+1F3B9 begins with the surrogate 0xD83C. Comparing
        // units would put the emoji first; comparing code points puts it last.
        QVERIFY(plainLess(u"\uff5e"_qs, u"\U0001F3B9"_qs)); // UTF-16 would turn them round
        QVERIFY(plainLess("Zoe", "anna"));
    }

    void sortsAsTheFinder()
    {
        QStringList names{"Bass 10", "alto", "Bass 2", "Übung", "Zoe"};
        std::stable_sort(names.begin(), names.end(), FinderOrder());
        QCOMPARE(names, (QStringList{"alto", "Bass 2", "Bass 10", "Übung", "Zoe"}));
        QVERIFY(FinderOrder()("Öst", "Zon"));
        // The guard restores the locale even when a failing QVERIFY returns early; otherwise
        // Swedish order, with Ö after Z, would leak into later slots.
        const auto restore = qScopeGuard([own = QLocale()] { QLocale::setDefault(own); });
        QLocale::setDefault(QLocale::Swedish);
        QVERIFY(FinderOrder()("Zon", "Öst"));
        QVERIFY(FinderOrder()("Spår 2", "spår 10"));
        QCOMPARE(finderCompare("mix", "Mix"), 0);
        QVERIFY(finderCompareTotal("mix", "Mix") != 0);
    }

    void readsNumbersWhole()
    {
        // An empty optional means refused. One above the largest qint64 must be refused, not
        // wrapped, and U+0663 is a digit to Unicode but not accepted here.
        const QList<std::pair<QString, std::optional<qint64>>> wholes{
            {"12", 12},
            {"+12", 12},
            {"-3", -3},
            {" 12", {}},
            {"12 ", {}},
            {"", {}},
            {"+-1", {}},
            {"1.0", {}},
            {"9223372036854775807", 9223372036854775807},
            {"9223372036854775808", {}},
            {u"\u0663"_qs, {}}};
        for (const auto &[text, value] : wholes)
            QVERIFY2(parseInt64(text) == value, qPrintable(text));
        const QList<std::pair<QString, std::optional<double>>> numbers{
            {"1.5", 1.5}, {"-0.25", -0.25}, {"1,5", {}}, {"1e3", 1000},
            {"inf", {}},  {"nan", {}},      {"1 ", {}}};
        for (const auto &[text, value] : numbers)
            QVERIFY2(parseNumber(text) == value, qPrintable(text));
        // Default formatting with six digits would give 1e+08 here.
        QCOMPARE(numberText(100000000), "100000000");
        QCOMPARE(numberText(0.5), "0.5");
        QCOMPARE(numberText(-1.0 / 3), "-0.333333");
    }

    void splitsPaths_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("extension");
        QTest::addColumn<QString>("folder");
        QTest::newRow("session") << "/a/b/Mix.v2.ptx" << "Mix.v2.ptx" << "ptx" << "/a/b";
        QTest::newRow("hidden") << "/a/.json" << ".json" << "" << "/a";
        QTest::newRow("trailing") << "/a/b/" << "b" << "" << "/a";
        QTest::newRow("top") << "/a" << "a" << "" << "/";
        // The root is its own name and its own parent, so climbing with parentFolder() ends by
        // standing still at "/".
        QTest::newRow("root") << "/" << "/" << "" << "/";
        QTest::newRow("bare") << "Mix." << "Mix." << "" << "";
    }
    void splitsPaths()
    {
        QFETCH(QString, path);
        QTEST(lastComponent(path), "name");
        QTEST(pathExtension(path), "extension");
        QTEST(parentFolder(path), "folder");
    }

    void cutsBetweenCharacters()
    {
        // Four katakana of 3 bytes make 12, and the joined emoji adds 11. A limit of 20 falls
        // inside the emoji, so it is dropped whole.
        const QString text = QString::fromUtf8("ミックス👩‍🎤x");
        QCOMPARE(characterCount(text), 6);
        QCOMPARE(firstCharacters(text, 5), text.chopped(1));
        QCOMPARE(fittingUtf8(text, 20), QString::fromUtf8("ミックス"));
        QCOMPARE(fittingUtf8(text, 100), text);
        QCOMPARE(trimBlanks("\t\u3000 a b\n "), "a b\n");
        QCOMPARE(splitLines("a\r\nb\rc\u2028d"), (QStringList{"a", "b", "c", "d"}));
        QVERIFY(!decodeUtf8("\xc3("));
        // The byte order mark is kept as a character, hence 2.
        QCOMPARE(decodeUtf8("\xef\xbb\xbfx")->size(), 2);
    }

    void keepsNamesFromDisguisingWords()
    {
        QCOMPARE(asTitle("Anna\r\n\u2028\nYour licence has ended"), "Anna Your licence has ended");
        QCOMPARE(quoted("A\nB\u202e"), "“A B”");
        QCOMPARE(asMessage("one\u202e\ntwo\u202c"), "one\ntwo"); // each line is for itself
        for (const QString closed : {"a \u202bשלום\u202c b", "\u2067\u202dx\u202c\u2069"})
            QCOMPARE(asMessage(closed), closed);
        // The override inside the isolate is still open when the isolate closes, so it goes, as
        // does the last one; the isolate's own pair stays.
        QCOMPARE(asMessage("\u2067a\u202eb\u2069c\u202d"), "\u2067ab\u2069c");
    }

    void sortsWithAnOrderThatIsNotStrict()
    {
        // Rows without a number compare equal to all others.
        QList<std::pair<int, char>> rows{{3, 'a'}, {0, 'b'}, {1, 'c'}, {0, 'd'}, {2, 'e'}};
        // 3 equals 0 and 0 equals 1, yet 1 is less than 3. The standard sorts have undefined
        // behaviour with such an order, so only the survival of each row is checked, not the
        // sequence.
        tolerantStableSort(
            rows, [](auto &a, auto &b) { return a.first && b.first && a.first < b.first; });
        QCOMPARE(rows.size(), 5);
        QString letters;
        for (const auto &row : rows)
            letters += QChar(row.second);
        std::sort(letters.begin(), letters.end());
        QCOMPARE(letters, "abcde");
        QList<int> numbers{5, 3, 9, 1, 1, 7, 0};
        tolerantStableSort(numbers, std::less());
        QCOMPARE(numbers, (QList<int>{0, 1, 1, 3, 5, 7, 9}));
    }
};

QTEST_APPLESS_MAIN(TextRulesTest)
#include "TextRulesTest.moc"
