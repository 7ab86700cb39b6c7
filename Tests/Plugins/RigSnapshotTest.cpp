/*
 * Checks that a rig can be saved as a snapshot and restored, and that a saved snapshot can be held
 * against a rig to find what it lacks. The comparison has two results, plug-ins that are missing
 * and plug-ins that are there in an older version. Each key in the second test stands for one
 * case, so the expected list reads as the list of rules.
 */
#include "KestovanKit/Plugins/RigComparison.h"

#include <QTest>

static RigPlugin plugin(const QString &key, std::optional<QString> version,
                        std::optional<QString> build = {}, bool unused = false)
{
    // The key also serves as name and file, so a test can identify a plug-in by one word.
    return {
        .key = key, .name = key, .version = version, .build = build, .file = key, .unused = unused};
}

class RigSnapshotTest : public QObject {
    Q_OBJECT

    const QDateTime saved = QDateTime::fromMSecsSinceEpoch(1741946813500, Qt::UTC);

private Q_SLOTS:
    void goesToARigAndBack()
    {
        RigInventory rig{.id = "1", .name = "Studio A", .macOS = "14.5.0", .model = "Mac14,13"};
        rig.plugins = {plugin("a", "2.1", "77"), plugin("b", {}, "77"), plugin("c", {}, {}, true)};
        const RigSnapshot snapshot(rig, saved);
        QCOMPARE(snapshot.plugins[0].version, "2.1");
        // A snapshot has one version for each plug-in, and the build stands in where there is no
        // version.
        QCOMPARE(snapshot.plugins[1].version, "77");
        QCOMPARE(RigSnapshot(snapshot.inventory(), saved), snapshot);
        QCOMPARE(decode<RigSnapshot>(encode(snapshot)), snapshot);
        // One of three plug-ins is unused, and the key is written for that one alone.
        QCOMPARE(encode(snapshot).count("unused"), 1);
    }

    void tellsWhatARigLacks()
    {
        RigInventory from, to;
        from.plugins = {plugin("gone", "1"),
                        plugin("set aside", "1"),
                        plugin("old", "2.1"),
                        plugin("old build", "1300"),
                        plugin("new", "2.1"),
                        plugin("no version", {}),
                        plugin("none here", "1"),
                        plugin("not used", "9", {}, true),
                        plugin(QString::fromUtf8("e\u0301"), "1")};
        // An unused copy doesn't count as present, even in a newer version: "set aside" is missing
        // although 2 is there.
        to.plugins = {plugin("set aside", "2", {}, true),
                      plugin("old", "2.0"),
                      plugin("old", "3"),
                      plugin("old build", {}, "1200"),
                      plugin("new", "2.2"),
                      plugin("no version", "1"),
                      plugin("none here", {}),
                      plugin(QString::fromUtf8("\u00e9"), "1")};
        const auto difference = RigComparison::difference(RigSnapshot(from, saved), to);
        QStringList found;
        for (const auto &missing : difference.missing)
            found << missing.key;
        for (const auto &older : difference.older)
            found << older.plugin.key + ' ' + older.have;
        QCOMPARE(found, QStringList({"gone", "set aside", "old 2.0", "old build 1200"}));
        QVERIFY(RigComparison::difference(RigSnapshot(from, saved), from).isEmpty());
    }
};

QTEST_APPLESS_MAIN(RigSnapshotTest)
#include "RigSnapshotTest.moc"
