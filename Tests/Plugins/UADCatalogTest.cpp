/*
 * Checks the two sources that link Universal Audio products to plug-in bundles and licences on
 * this Mac. The catalog joins the manifests, which name bundles, with UA.xml, which names
 * products. The log of UA Connect is replayed from top to bottom to find what is activated or
 * owned now. Both must cope with absent and damaged files, since another program writes them.
 */
#include "KestovanKit/Plugins/UADCatalog.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Plugins/UAConnectLog.h"
#include "Studio/Samples/UniversalAudioSamples.h"

#include <sys/stat.h>

using namespace UniversalAudioSamples;

class UADCatalogTest : public QObject {
    Q_OBJECT

    static QStringList sorted(const UADCatalog::Names &names)
    {
        // The order of the names isn't part of the result, so it is fixed before comparing.
        QStringList list(names.begin(), names.end());
        list.sort();
        return list;
    }

private Q_SLOTS:
    void tellsWhichBundlesAProductHas()
    {
        TestStudio studio;
        QCOMPARE(UADCatalog::load(studio.files), UADCatalog());
        const QString folder = UADCatalog::folder + '/';
        putCatalog(studio.files, {{"UAD R&B \"Echo\"", "Echo", "uaudio_echo", "E1, E2,", 1}});
        // Without a name in the manifest, the bundle is called after its folder:
        // Unnamed.aaxplugin.
        studio.put(folder + "Manifest/Unnamed/manifest.json",
                   R"({"vstids":["S1"],"renderID":"1234"})");
        studio.put(folder + "Manifest/Broken/manifest.json", R"({"name":"Broken")");
        // A list is valid JSON but no manifest. The named pipe made next is worse: opening one for
        // reading waits until somebody writes, so load must pass it by or the test hangs.
        studio.put(folder + "Manifest/List/manifest.json", "[]");
        ::mkdir(studio.files.real(folder + "Manifest/Pipe").toUtf8().constData(), 0755);
        ::mkfifo(studio.files.real(folder + "Manifest/Pipe/manifest.json").toUtf8().constData(),
                 0644);
        // Products find their bundles through shared ids: 7 by the render id 1234, 8 by S1
        // although its render id is unknown, 11 by E2. The title of 11 is unescaped once, so it
        // ends as &lt; and not as a bare bracket.
        studio.put(folder + "UA.xml", studio.get(folder + "UA.xml") +
                                          R"(<plugin id="7" title="By Render" renderid="1234"/>
                            <plugin id="8" title="By VST" vstids="x,S1" renderid="9"/>
                            <plugin id="9" title="" vstids="S1"/>
                            <plugin id="10" title="Nobody" renderid=""/>
                            <plugin id="11" title="&amp;lt;" vstids="E2"/>)");

        const UADCatalog catalog = UADCatalog::load(studio.files);
        // The order in all is that of sorted(), where capitals come before small letters.
        const QStringList echo{"Echo.aaxplugin", "uaudio_echo.aaxplugin"},
            unnamed{"Unnamed.aaxplugin"}, all{echo[0], unnamed[0], echo[1]};
        QCOMPARE(sorted(catalog.bundles), all);
        QCOMPARE(catalog.products.keys(),
                 QStringList({"&lt;", "By Render", "By VST", "UAD R&B \"Echo\""}));
        QCOMPARE(sorted(catalog.products["UAD R&B \"Echo\""]), echo);
        QCOMPARE(sorted(catalog.products["By Render"]), unnamed);
        QCOMPARE(sorted(catalog.products["By VST"]), unnamed);
        // Bundles found by the product id and by the title are put together, two from the first
        // and one from the second.
        QCOMPARE(sorted(catalog.bundlesOf("uaudio_echo", "By VST")), all);
        // The id is unknown, and the title matches although it lacks the leading UAD.
        QCOMPARE(sorted(catalog.bundlesOf("?", "R&B \"Echo\"")), echo);
    }

    void followsActivations()
    {
        // The last event decides: uaudio_a ends activated as A 2, and deactivate_device ends
        // uaudio_b just as deactivate would. uaudio_c, with a comma in its name, gives no entry. A
        // deactivation doesn't take away the owned download of uaudio_d, and uaudio_e isn't owned
        // because the case of CloudUserPlugins matters.
        const auto log = connectLog({{"uaudio_a", "activate", "A 1"},
                                     {"uaudio_a", "deactivate", "A 1"},
                                     {"uaudio_a", "Activate", "A 2"},
                                     {"uaudio_b", "activate", "B"},
                                     {"uaudio_b", "deactivate_device", "B"},
                                     {"uaudio_c", "activate", "C, the third"},
                                     {"uaudio_d", "download", "D", "CloudUserPlugins"},
                                     {"uaudio_d", "deactivate", "D"},
                                     {"uaudio_e", "download", "E", "clouduserplugins"}});
        TestStudio studio;
        const QString path = UAConnectLog::path(studio.places);
        QVERIFY(!UAConnectLog::read(studio.files, path).logFound);
        // These two bytes aren't valid UTF-8 and look like the mark of a UTF-16 text. Neither may
        // spoil the lines after them.
        studio.put(path, "\xff\xfe\n" + log);
        const auto events = UAConnectLog::read(studio.files, path);
        QVERIFY(events.logFound);
        QCOMPARE(events.activated, (QMap<QString, QString>{{"uaudio_a", "A 2"}}));
        QCOMPARE(events.ownedDownloads, (QMap<QString, QString>{{"uaudio_d", "D"}}));
    }

    void readsALogOfAnyLength()
    {
        TestStudio studio;
        const QString path = UAConnectLog::path(studio.places);
        QByteArray log;
        const int count = 20'000; // 2 MB
        // Each line has an id of its own, so one line lost or cut anywhere lowers the count.
        for (int i = 0; i < count; ++i)
            log += "2025-01-01 execute command: uaudio_" + QByteArray::number(i) +
                   "/activate, software: A plug-in with a name, client: UAConnect\n";
        studio.put(path, log);
        QCOMPARE(UAConnectLog::read(studio.files, path).activated.size(), count);
    }
};

QTEST_GUILESS_MAIN(UADCatalogTest)
#include "UADCatalogTest.moc"
