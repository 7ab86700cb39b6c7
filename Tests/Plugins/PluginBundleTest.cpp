#include "KestovanKit/Plugins/PluginBundle.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Plugins/PluginMakers.h"

using Info = Value::Dictionary;

class PluginBundleTest : public QObject {
    Q_OBJECT

    static QByteArray universal(const char *magic, int entryLength,
                                const QList<const char *> &types, char count = 0)
    {
        // The count is a number of four bytes, high byte first, hence the three zeros. A `count`
        // other than 0 replaces the true number of entries, so that a head can promise more than
        // it holds. Two entries of 20 bytes make 8 + 40 = 48 bytes.
        QByteArray bytes = QByteArray::fromHex(magic) + QByteArray(3, 0);
        bytes += count ? count : char(types.size());
        for (const char *type : types)
            bytes += QByteArray::fromHex(type).leftJustified(entryLength, 0);
        return bytes;
    }

private Q_SLOTS:
    void readsProcessors_data()
    {
        QTest::addColumn<QByteArray>("head");
        QTest::addColumn<QString>("processors");
        const char *intel = "01000007", *arm = "0100000c", *power = "00000012";
        const auto row = [](const char *name, const QByteArray &head, const char *processors) {
            QTest::newRow(name) << head << processors;
        };
        row("two", universal("cafebabe", 20, {intel, arm}), "x86_64 arm64");
        // The unknown type in the middle is left out without ending the list, and a processor that
        // is there twice is named twice.
        row("wide entries", universal("cafebabf", 32, {arm, power, arm}), "arm64 arm64");
        row("a cut entry", universal("cafebabe", 20, {arm}, 2), "arm64");
        row("15", universal("cafebabe", 20, QList<const char *>(15, power)), "");
        // One entry more than in the row above. Each would read as "arm64" by itself, so the empty
        // result comes from the count.
        row("too many", universal("cafebabe", 20, QList<const char *>(16, arm)), "");
        row("none", universal("cafebabe", 20, {}), "");
        // The low byte comes first here: 0c000001 is the same type as 0100000c above.
        row("single", QByteArray::fromHex("cffaedfe0c000001"), "arm64");
        row("single, 32 bits", QByteArray::fromHex("cefaedfe07000000"), "i386");
        row("big-endian", QByteArray::fromHex("feedfacf0100000c"), "");
        // One byte short of the four for the magic and the four for the type.
        row("7 bytes", QByteArray::fromHex("cffaedfe0c0000"), "");
    }
    void readsProcessors()
    {
        QFETCH(QByteArray, head);
        QTEST(PluginInventory::machOArchs(head).join(' '), "processors");
    }

    void cleansVersions()
    {
        // Space at the ends and a build number in brackets go, while a tab inside stays. nullptr
        // stands for no version at all, which is what a blank text gives.
        const QList<std::pair<const char *, const char *>> cases{{" 1.2.3 (45)\t", "1.2.3"},
                                                                 {"Version 2", "Version 2"},
                                                                 {"  ", nullptr},
                                                                 {"2\t3", "2\t3"}};
        for (const auto &[text, clean] : cases)
            QCOMPARE(PluginInventory::cleanVersion(text),
                     clean ? std::optional<QString>(clean) : std::nullopt);
    }

    void findsTheCompanyInACopyright()
    {
        const QString longest(60, 'x');
        const QList<std::pair<QString, QString>> cases{
            {"Copyright © 2019-2024 Low & High. All rights reserved.", "Low & High"},
            {"(C) 2020 by Maker", "Maker"},
            {"Plug-in © 2001, 2003–2005 Maker GmbH. All rights reserved\nin full",
             "Maker GmbH\nin full"},
            {"Copyright Maker", {}},
            {"© 2020 " + longest, longest},
            {"© 2020 " + longest + 'x', {}},
        };
        for (const auto &[text, company] : cases)
            QCOMPARE(PluginInventory::copyrightCompany(text).value_or(QString()), company);
    }

    void fillsMakers()
    {
        const auto plugin = [](const char *key, const char *file,
                               std::optional<QString> maker = {}) {
            RigPlugin plugin;
            plugin.key = key;
            plugin.file = file;
            plugin.manufacturer = maker;
            return plugin;
        };
        // "c" takes its maker from those with the same start of the key, whatever its case; Zeta
        // and Alpha are there once each, and Alpha wins. "d" goes by its outermost folder,
        // although its key would lead to Alpha too.
        QList<RigPlugin> plugins{
            plugin("aax:com.two.a", "a", "Zeta"), plugin("aax:com.two.b", "b", "Alpha"),
            plugin("aax:COM.two.c", "c"),         plugin("aax:com.two.d", "Folder/Sub/d"),
            plugin("aax:com.one.e", "e"),         plugin("aax:file.aaxplugin", "f"),
        };
        QStringList asked;
        PluginInventory::fillMakers(plugins, [&](const RigPlugin &plugin) {
            asked << plugin.file;
            return plugin.file == "e" ? Info{{"NSHumanReadableCopyright", 5},
                                             {"CFBundleGetInfoString", "1.0, © 2020 One"}}
                                      : Info{};
        });
        QStringList makers;
        for (const RigPlugin &plugin : plugins)
            makers << plugin.manufacturer.value_or("-");
        QCOMPARE(makers, (QStringList{"Zeta", "Alpha", "Alpha", "Folder", "One", "-"}));
        // Reading a package is the last resort: "c" and "d" were settled without it, and "f" stays
        // without a maker even so.
        QCOMPARE(asked, (QStringList{"e", "f"}));
    }
};

QTEST_GUILESS_MAIN(PluginBundleTest)
#include "PluginBundleTest.moc"
