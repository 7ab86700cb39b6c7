/*
 * Checks how UpdateCheck reads a release record and when it offers the release found there. The
 * records come from with(), which puts one more member into a small record, so each case varies
 * just that part. The offer cases build a Latest directly and need no record.
 */
#include "KestovanKit/Updates/UpdateCheck.h"

#include <QTest>

// A record with one more member; its quotes are written as apostrophes.
static std::optional<UpdateCheck::Latest> with(const QByteArray &key, const QByteArray &value)
{
    // The new member comes last, so a key such as build repeats one already there and replaces its
    // value.
    QByteArray record = "{'version': '1', 'build': 1, '" + key + "': " + value + "}";
    return UpdateCheck::decode(record.replace('\'', '"'));
}

class UpdateCheckTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void reads()
    {
        // The 3 ends the value of channel; the text after it goes into the record as further
        // members.
        const auto latest = with("channel", "3, 'version': '1.4', 'released': '2025-03-01',"
                                            "'download': 'https://a.example/get?x=1&y=%20',"
                                            "'notes': null");
        QVERIFY(latest);
        QCOMPARE(latest->version, "1.4"); // the last of two equal members counts
        QCOMPARE(latest->build, 1);
        QCOMPARE(*latest->released, QDateTime({2025, 3, 1}, {}, Qt::UTC));
        QCOMPARE(latest->download, "https://a.example/get?x=1&y=%20");
        QVERIFY(!latest->notes);
    }

    void refusesWhatItCantRead()
    {
        // An offset is accepted, so the refusals below aren't simply refusals of a time of day.
        QVERIFY(with("released", "'2025-03-01T10:30:00+01:00'"));
        for (const char *date : {"'01/03/2025'", "'2025-03-01T09:30:00.250Z'",
                                 "'2025-03-01T09:30:00'", "'2025-3-1'", "'2025-02-30'", "''", "5"})
            QVERIFY2(!with("released", date), date);
        for (const char *build : {"'121'", "1.5", "true", "null"})
            QVERIFY2(!with("build", build), build);
        QVERIFY(!with("version", "null"));
        QVERIFY(!with("notes", "'http://['"));
        QVERIFY(!UpdateCheck::decode("<html>"));
    }

    void opensOnlyWebPages()
    {
        for (const char *address : {"file:///Applications/Calculator.app", "kestovan://undo",
                                    "http://a.example/", "version.zip", "https:///x"}) {
            // A bad download address costs the record its download alone, while bad notes above
            // refuse all of it.
            const auto latest = with("download", "'" + QByteArray(address) + "'");
            QVERIFY2(latest && !latest->download, address);
        }
    }

    void offersWhatIsNewer()
    {
        using UpdateCheck::offer;
        // The third argument holds back the release when it equals its build: 121 does, 120 and
        // 125 don't.
        const UpdateCheck::Latest latest{"1.4", 121, {}, {}, {}};
        QVERIFY(!offer(latest, 121, {}));
        QVERIFY(!offer(latest, 122, {}));
        QCOMPARE(offer(latest, 0, {}), latest);
        QVERIFY(!offer(latest, 120, 121));
        QCOMPARE(offer(latest, 120, 120), latest);
        QCOMPARE(offer(latest, 120, 125), latest);
    }
};

QTEST_GUILESS_MAIN(UpdateCheckTest)
#include "UpdateCheckTest.moc"
