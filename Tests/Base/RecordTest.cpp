/*
 * Checks the JSON that profiles are stored as. The writer must give exactly the same bytes for the
 * same values, and the reader must either understand a record or throw a JsonError. Apart from the
 * first test, both sides are tried through encode and decode of a Profile, so the types of its
 * members decide what is accepted.
 */
#include "KestovanKit/Profiles/Profile.h"

#include <QTest>

class RecordTest : public QObject {
    Q_OBJECT
private Q_SLOTS:
    // Hashes are made from these bytes: a change here makes every stored profile look edited.
    void writesTheSameBytesForEver()
    {
        // Keys are ordered by code point: U+FF5E comes before U+1F3B9, though by UTF-16 units it
        // would come after. 1.0 is written as 1, a slash is escaped, and 9007199254740993, which
        // is 2^53 + 1 and doesn't fit a double, must keep its last digit.
        const QJsonObject object{
            {"b/ü", "x/y\n\x01\"\\"},
            {"a", QJsonArray{1, 1.0, 0.1, -2.5e-7, qint64(9007199254740993), true, QJsonValue()}},
            {QString::fromUtf8("\uff5e"), QJsonObject()},
            {QString::fromUtf8("\U0001F3B9"), QJsonArray()}};
        QCOMPARE(writeJson(object, JsonStyle::Compact),
                 QByteArray("{\"a\":[1,1,0.1,-2.5e-07,9007199254740993,true,null],"
                            "\"b\\/ü\":\"x\\/y\\n\\u0001\\\"\\\\\",\"～\":{},\"🎹\":[]}"));
        QCOMPARE(writeJson(QJsonObject{{"a", QJsonArray{1, 2}}, {"b", QJsonObject()}},
                           JsonStyle::Pretty),
                 QByteArray("{\n  \"a\" : [\n    1,\n    2\n  ],\n  \"b\" : {}\n}"));
        // JSON has no way to write infinity, so it is refused instead of turned into something
        // else.
        QVERIFY_THROWS_EXCEPTION(JsonError, toJson(std::numeric_limits<double>::infinity()));
    }

    void readsStrictly_data()
    {
        QTest::addColumn<QByteArray>("json");
        QTest::addColumn<bool>("good");
        const auto row = [](const char *name, const char *changed, bool good) {
            // The change is added behind a complete record. Where it repeats a member, as with
            // name or format, the row relies on the later one being read.
            QTest::newRow(name)
                << QByteArray("{\"format\":1,\"name\":\"A\",\"created\":\"2025-03-01T14:05:09Z\","
                              "\"mapVersion\":3,\"settings\":{},\"files\":{}") +
                       changed + "}"
                << good;
        };
        row("least", "", true);
        row("unknown member", ",\"colour\":4", true);
        row("null optional", ",\"live\":null", true);
        row("null required", ",\"name\":null", false);
        // What counts is the value, not the spelling: 2.0 is a whole number and 1.5 is not.
        row("whole as decimal", ",\"format\":2.0", true);
        row("broken number", ",\"format\":1.5", false);
        row("flag for a number", ",\"format\":true", false);
        row("number for a text", ",\"proToolsVersion\":2024", false);
        row("fraction of a second", ",\"updated\":\"2025-03-01T14:05:09.5Z\"", false);
        // A time needs a zone, but it needn't be UTC. Without one, the moment would depend on the
        // Mac that reads it.
        row("offset", ",\"updated\":\"2025-03-01T14:05:09+01:00\"", true);
        row("no zone", ",\"updated\":\"2025-03-01T14:05:09\"", false);
        row("impossible date", ",\"updated\":\"2025-02-31T14:05:09Z\"", false);
        row("unknown word", ",\"recall\":{\"a\":\"maybe\"}", false);
        row("known word", ",\"recall\":{\"a\":\"stored\"}", true);
    }
    void readsStrictly()
    {
        QFETCH(QByteArray, json);
        QFETCH(bool, good);
        // A good record must also survive being written and read again. Values are compared, not
        // bytes, because spelling and unknown members may differ.
        if (good)
            QCOMPARE(decode<Profile>(encode(decode<Profile>(json))), decode<Profile>(json));
        else
            QVERIFY_THROWS_EXCEPTION(JsonError, decode<Profile>(json));
    }

    void keepsAbsentAndEmptyApart()
    {
        Profile profile;
        // Whole seconds, as the reader refuses fractions and the profile is read back below.
        profile.created = QDateTime::fromSecsSinceEpoch(1, Qt::UTC);
        // A missing part is left out and not written as null, while one that is there but empty is
        // written as {}. Reading back must keep the two apart.
        QVERIFY(!encode(profile).contains("live"));
        profile.live.emplace();
        QVERIFY(encode(profile).contains("\"live\" : {}"));
        QCOMPARE(decode<Profile>(encode(profile)), profile);
    }
};

// Nothing here needs an application object or an event loop.
QTEST_APPLESS_MAIN(RecordTest)
#include "RecordTest.moc"
