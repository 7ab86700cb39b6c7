/*
 * Checks the verdict on each Universal Audio plug-in, whether it is licensed and on what grounds.
 * The grounds come from the control panel's profile, the events of UA Connect, the user's list of
 * plug-ins to keep and the catalog that ties products to bundles. The table tests the order in
 * which these count, one row for each case. Later tests check when a profile is too old to rely
 * on, and take a sample studio from the files on disk to the stored rig.
 */
#include "KestovanKit/Plugins/UADLicensing.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Plugins/PluginInventory.h"
#include "KestovanKit/Plugins/RigsPackage.h"
#include "Studio/Samples/PluginSamples.h"
#include "Studio/Samples/UniversalAudioSamples.h"

class UADLicensingTest : public QObject {
    Q_OBJECT

    static RigPlugin plugin(const QString &file)
    {
        return {.key = file, .name = file, .file = file};
    }

private Q_SLOTS:
    // An authorized status wins over everything. Next, for native plug-ins alone, come activation
    // and owned download, then the user's wish to keep, and last the statuses that grant nothing.
    void judges_data()
    {
        QTest::addColumn<bool>("native");
        QTest::addColumn<QStringList>("statuses");
        QTest::addColumn<QString>("log"); // "activated", "owned"
        QTest::addColumn<bool>("kept");
        QTest::addColumn<QString>("verdict");
        const auto row = [](bool native, const QStringList &statuses, const char *log, bool kept,
                            const char *verdict) {
            QTest::addRow("%s, %s, %s%s", native ? "native" : "DSP", qPrintable(statuses.join('+')),
                          log, kept ? ", kept" : "")
                << native << statuses << log << kept << verdict;
        };
        // One authorized product is enough, whatever the case and the words that follow. An
        // expired one beside it doesn't matter.
        row(false, {"Expired", "AUTHORIZED for 2 devices"}, "", true, "authorized");
        row(false, {"Expired", "Demo active"}, "", false, "otherStatus Demo active");
        // With no better status, the first one is given as the detail. "Not Authorized" must not
        // be taken for "Authorized".
        row(false, {"Demo Expired", "Not Authorized"}, "", false, "notAuthorized Demo Expired");
        // The log has an activation for this bundle, but it counts for native plug-ins only.
        row(false, {"Unauthorized"}, "activated", false, "notAuthorized Unauthorized");
        row(false, {"Demo active"}, "", true, "keep");
        // With no status at all a DSP plug-in is unknown, while a native one in the last row has
        // no licence found.
        row(false, {}, "", false, "unknown");
        row(false, {}, "", true, "keep");
        row(true, {"Authorized"}, "activated", true, "authorized");
        row(true, {"Expired"}, "activated", true, "nativeActivated");
        row(true, {"Expired"}, "owned", true, "ownedDownload");
        row(true, {"Not started"}, "", true, "keep");
        row(true, {"Not started"}, "", false, "noLicenceFound Not started");
        row(true, {"Demo active"}, "", false, "otherStatus Demo active");
        row(true, {}, "", false, "noLicenceFound");
    }
    void judges()
    {
        QFETCH(bool, native);
        QFETCH(QStringList, statuses);
        QFETCH(QString, log);
        QFETCH(bool, kept);
        QFETCH(QString, verdict);
        // The catalog knows the bare bundle name, the rig a path with a folder. They must still
        // match.
        const QString bundle = native ? "uaudio_x.aaxplugin" : "X.aaxplugin",
                      file = "Sub/" + bundle;
        UADCatalog catalog{.productIds = {{"uaudio_x", {bundle}}}, .bundles = {bundle}};
        // A product that the catalog doesn't have. Its authorization must not pass to a plug-in.
        QMap<QString, QString> products{{"Unknown product", "Authorized"}};
        for (const QString &status : statuses) {
            // The entry above makes the size 1, so the titles are Product 1, Product 2 and so on.
            // The map sorts by title, which keeps the statuses in the order of the row.
            const QString title = "Product " + QString::number(products.size());
            catalog.products[title] = {bundle};
            products[title] = status;
        }
        UAConnectLog::Events events;
        if (log == "activated") events.activated = {{"uaudio_x", "X"}};
        if (log == "owned") events.ownedDownloads = {{"uaudio_x", "X"}};
        // The keep list goes by the whole path. In rows that aren't kept it has the bare bundle
        // name, which must have no effect.
        const auto verdicts =
            UADLicensing::evaluate({plugin(file), plugin("Other.aaxplugin")}, products, events,
                                   kept ? QStringList{file} : QStringList{bundle}, catalog);
        // Other.aaxplugin belongs to no product in the catalog and gets no verdict.
        QCOMPARE(verdicts.keys(), QStringList{file});
        const UADBundle found = verdicts.first();
        QCOMPARE(toJson(found.licence).toString() + (found.detail ? ' ' + *found.detail : ""),
                 verdict);
    }

    void readsWhenAuthorisationsChanged()
    {
        TestStudio studio;
        const QString folder = UADLicensing::authFolder(studio.places);
        const auto changed = [&] { return UADLicensing::authChanged(studio.files, folder); };
        // None of these gives a date: too few digits, a capital in auth, no number, a number not
        // written in plain digits, or one too large for a time. The files stay in place, so they
        // mustn't disturb the reading further down either.
        for (const char *name :
             {"x.auth.999999999", "x.Auth.1714000001", "x.auth", "x.auth.inf", "x.auth.nan",
              "x.auth.1e300", "x.auth.9223372036854775807", "x.auth.99999999999999999999"}) {
            studio.put(folder + '/' + name, "");
            QVERIFY2(!changed(), name);
        }
        // The number counts although more text follows it. It is the later of the two and equals
        // 23:06:40 UTC on 24 April 2024.
        studio.put(folder + "/x.auth.1714000000.bak", "");
        studio.put(folder + "/.ab12.auth.1713000000", "");
        QCOMPARE(changed(), QDateTime(QDate(2024, 4, 24), QTime(23, 6, 40), Qt::UTC));
    }

    void tellsWhenTheProfileIsOutOfDate()
    {
        const QDateTime time = QDateTime::fromMSecsSinceEpoch(1714000000400, Qt::UTC);
        const UADProfile profile{.date = time, .products = {{"A", "Authorized"}}};
        const auto outOfDate = [&](const UADProfile &profile, std::optional<QDateTime> changed) {
            // The state is read without a check, so each profile passed here must produce one,
            // even the profile without a date.
            return UADLicensing::state({}, profile, {}, {}, {}, changed)->profileOutOfDate;
        };
        // The change falls in the profile's own second, 400 ms before it. That isn't newer, one
        // second more is.
        QCOMPARE(outOfDate(profile, wholeSeconds(time)), false);
        QCOMPARE(outOfDate(profile, wholeSeconds(time).addSecs(1)), true);
        QVERIFY(!outOfDate(profile, {}));
        QVERIFY(!outOfDate({}, time));
        // Without a Universal Audio plug-in or a profile there is no state, even with a keep list
        // and a change date.
        QVERIFY(!UADLicensing::state({.plugins = {plugin("Other.aaxplugin")}}, {}, {"x"}, {}, {},
                                     time));
    }

    // A studio's own plug-ins; a second look must find nothing new to write.
    void judgesAStudio()
    {
        TestStudio studio;
        installPlugins(studio);
        installUniversalAudio(studio);
        const PluginInventory::Paths paths;
        RigInventory rig{.id = "id", .name = "Studio A", .updated = studio.clock.now()};
        for (const QString &file : PluginInventory::aaxFiles(studio.files, paths.plugIns))
            rig.plugins << plugin(file);
        // A plug-in set aside. It gets a verdict like the others, but unlicensed() leaves it out.
        rig.plugins << plugin("uaudio_aside.aaxplugin");
        rig.plugins.last().unused = true;

        RigsPackage package = RigsPackage::in(studio.mac, "/Users/anna");
        // The first round writes the rig. The second works everything out again from the same
        // files and must find it equal to what was stored.
        for (const bool first : {true, false}) {
            const auto file =
                UADProfile::newest(studio.files, UADProfile::searchFolders(studio.places));
            auto profile =
                UADProfile::parse(QString::fromUtf8(studio.get(file->path)), studio.clock.zone());
            // The half second makes the second round fail if a fraction that the stored file loses
            // counted as a change.
            profile->date = wholeSeconds(file->modified).addMSecs(500);
            rig.uad = UADLicensing::state(
                rig, profile, {"b", "a"}, UADCatalog::load(studio.files),
                UAConnectLog::read(studio.files, UAConnectLog::path(studio.places)),
                UADLicensing::authChanged(studio.files, UADLicensing::authFolder(studio.places)));
            QCOMPARE(package.write(rig), first);
        }
        QCOMPARE(rig.uad->keep, QStringList({"a", "b"}));
        QCOMPARE(rig.uad->bundles["uaudio_opto_leveler.aaxplugin"].licence,
                 UADLicence::NativeActivated);
        QCOMPARE(rig.uad->bundles["uaudio_aside.aaxplugin"].licence, UADLicence::NoLicenceFound);
        QStringList files;
        for (const auto &plugin : rig.uad->unlicensed(rig))
            files << plugin.file;
        // The native Opto Leveler is activated and absent here, while the bundle with the UAD name
        // is judged by itself and listed.
        QCOMPARE(files, QStringList({"UAD Opto Leveler.aaxplugin", "UAD Tape Deck.aaxplugin",
                                     "uaudio_velvet_strings.aaxplugin"}));
    }
};

QTEST_GUILESS_MAIN(UADLicensingTest)
#include "UADLicensingTest.moc"
