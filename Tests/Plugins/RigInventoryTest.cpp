/*
 * Checks how one studio machine's plug-in list is labelled, compared and stored as JSON. Every
 * check but the first starts from the fixed rig() and alters one copy at a time, so a failing line
 * points at the field behind it. The expected JSON is written out in full, so a change to a
 * default, a key or the order of keys shows up here.
 */
#include "KestovanKit/Plugins/RigInventory.h"
#include "Fixtures/TestStudio.h"

class RigInventoryTest : public QObject {
    Q_OBJECT

    static RigInventory rig()
    {
        RigPlugin plugin;
        plugin.key = "aax:com.maker.one";
        plugin.name = "One";
        RigInventory rig;
        rig.id = "7E";
        rig.name = "Studio A";
        // The same moment as 2025-03-14T09:26:53Z, which isStoredWhole expects as text.
        rig.updated = QDateTime::fromSecsSinceEpoch(1741944413, Qt::UTC);
        rig.macOS = "15.3.1";
        rig.plugins = {plugin};
        return rig;
    }

private Q_SLOTS:
    void labelsVersions()
    {
        const auto label = [](std::optional<QString> version, std::optional<QString> build) {
            RigPlugin plugin;
            plugin.version = version;
            plugin.build = build;
            return plugin.versionLabel();
        };
        QCOMPARE(label({}, {}), "?");
        QCOMPARE(label({}, "345"), "345");
        QCOMPARE(label("2.1", {}), "2.1");
        // A build equal to the version isn't repeated in brackets.
        QCOMPARE(label("2.1", "2.1"), "2.1");
        QCOMPARE(label("2.1", "77"), "2.1 (77)");
    }

    void knowsWhenNothingChanged()
    {
        const auto same = [](auto change) {
            RigInventory changed = rig();
            change(changed);
            return rig().samePlugins(changed);
        };
        // The time, the model and the format don't count as a change, even all three at once.
        QVERIFY(same([](RigInventory &r) {
            r.updated = r.updated.addDays(1);
            r.model = "Mac16,1";
            r.format = 2;
        }));
        QVERIFY(!same([](RigInventory &r) { r.plugins[0].inCache = true; }));
        // An empty UAD state still differs from having none.
        QVERIFY(!same([](RigInventory &r) { r.uad.emplace(); }));
        QVERIFY(!same([](RigInventory &r) { r.name = "B"; }));
        QVERIFY(!same([](RigInventory &r) { r.proTools = ""; }));
        QVERIFY(!same([](RigInventory &r) { r.macOS = "15.3.2"; }));
    }

    void isStoredWhole()
    {
        const QByteArray stored = encode(rig(), JsonStyle::Compact);
        // Version and build aren't set in rig(), and their keys are left out rather than written
        // as null.
        QCOMPARE(stored,
                 R"({"appleSilicon":true,"format":1,"id":"7E","macOS":"15.3.1","name":"Studio A",)"
                 R"("plugins":[{"archs":[],"file":"","key":"aax:com.maker.one","kind":"aax",)"
                 R"("name":"One","unused":false}],"updated":"2025-03-14T09:26:53Z"})");
        QCOMPARE(decode<RigInventory>(stored), rig());
        const auto refused = [&](const char *part, const char *with) {
            return !failureOf([&] {
                        decode<RigInventory>(QByteArray(stored).replace(part, with));
                    }).isEmpty();
        };
        QVERIFY(refused("\"archs\":[],", ""));
        QVERIFY(refused("\"aax\"", "\"vst\""));
        // The text has one false, the value of unused. A number doesn't pass for it.
        QVERIFY(refused("false", "0"));
        QVERIFY(refused("09:26:53Z", "09:26Z"));
        // A key that the reader doesn't know is no reason to refuse the file.
        QVERIFY(!refused("\"format\"", "\"later\":{},\"format\""));
    }
};

QTEST_GUILESS_MAIN(RigInventoryTest)
#include "RigInventoryTest.moc"
