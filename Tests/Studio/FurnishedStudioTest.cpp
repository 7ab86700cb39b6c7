/*
 * Checks that a furnished studio makes sense to the programs that read it. Each test calls
 * furnish() on a fresh TestStudio and then looks at the result through the same readers the
 * programs use. Preferences lead to recent sessions, and those to profile markers, console layouts
 * and a repair plan. Shared profiles and rigs are read as well, and a second furnish() must
 * respect what was done in between.
 */
#include "Studio/FurnishedStudio.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Plugins/RigsPackage.h"
#include "KestovanKit/Preferences/ProTools.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "KestovanKit/Surfaces/S6Repair.h"

using namespace std::chrono_literals;

// The studio Mac that a person starts, as the programs read it.
class FurnishedStudioTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void isWhatItsPeopleKnow()
    {
        TestStudio studio;
        furnish(studio);
        // The sessions are found through the preferences, not by fixed paths, so their order there
        // matters below: the first is marked for Anna, the second for nobody, the third for Ben.
        const QByteArray prefs = studio.get(ProTools::defaultPrefs(studio.places));
        const QStringList sessions =
            SessionFile::recentSessions(prefs, studio.places.startupVolume());
        QCOMPARE(sessions.size(), 3);
        QCOMPARE(SessionFile::markedProfiles(studio.files, sessions[0]), QStringList{"Anna"});
        QCOMPARE(SessionFile::markedProfiles(studio.files, sessions[1]), QStringList());
        QCOMPARE(SessionFile::markedProfiles(studio.files, sessions[2]), QStringList{"Ben"});
        const S6Session console = S6Session::open(studio.mac, sessions[0]);
        QCOMPARE(console.original.layouts.size(), 4);
        QCOMPARE(console.original.layouts[1].name, "Tracking");
        QCOMPARE(ProTools::installedVersion(studio.mac), "2024.10.2");

        const QString lastCall = studio.places.documents() + "/Pro Tools/Last Call/Last Call.ptx";
        // The recent sessions are offered as places to repair from. The plan must find at least
        // one source and must not have to clear anything.
        const auto repair =
            S6Session::open(studio.mac, lastCall)
                .planRepair(studio.mac,
                            S6Session::repairCandidates(studio.mac, lastCall, sessions, 300));
        QVERIFY(!repair.report.sources.isEmpty() && repair.report.cleared.isEmpty());
    }

    void holdsWhatPeopleShare()
    {
        TestStudio studio;
        furnish(studio);
        // The same profiles are expected in the Documents folder and on the TRAVEL drive, so
        // furnish() must leave that drive mounted. Three names is a minimum, and further files do
        // no harm.
        for (const QString folder :
             {"/Users/anna/Documents/Kestovan/Profiles", "/Volumes/TRAVEL/Profiles"}) {
            const QStringList names = studio.files.list(folder);
            QVERIFY(names.contains("Anna.kestovan") && names.size() >= 3);
            const Profile anna = ProfileFile::read(studio.files, folder + "/Anna.kestovan");
            QCOMPARE(anna.files.size(), 3);
        }
        const auto rigs = RigsPackage::in(studio.mac, AppName(studio.mac).documentsFolder()).rigs();
        QCOMPARE(rigs.rigs.size(), 3);
        QVERIFY(studio.mac.system.consoleLogin());
    }

    void keepsWhatWasDoneInIt()
    {
        TestStudio studio;
        furnish(studio);
        const QString prefs = ProTools::defaultPrefs(studio.places);
        // Deleting the preferences stands for something a person did. The second furnish() on the
        // same studio must not bring them back, so a missing file alone is no reason to write it.
        studio.files.remove(prefs);
        furnish(studio);
        QVERIFY(!studio.files.exists(prefs));
    }
};

QTEST_GUILESS_MAIN(FurnishedStudioTest)
#include "FurnishedStudioTest.moc"
