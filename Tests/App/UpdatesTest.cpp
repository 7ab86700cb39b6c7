/*
 * Checks how an update offer is fetched, kept, dismissed and shown. A test puts the web's answer
 * under UpdateCheck::url first and then lets Updates ask for it. Most tests use the small Desk
 * below, which drives Updates alone, while the one on menus and banners runs the whole app on an
 * AutomationDesk. Builds from 1'000'001 up count as newer than the running program, and -1 does
 * not.
 */
#include "KestovanApp/Model/Updates.h"
#include "App/Automation/AutomationDesk.h"
#include "App/GroupParts.h"
#include "KestovanApp/App/StatusMenu.h"
#include "KestovanApp/Features/Main/Banners.h"
#include "KestovanApp/Features/Updates/UpdateBanner.h"

using namespace std::chrono_literals;

// Its quotes are written as apostrophes.
static QByteArray feed(int build, const QByteArray &more = {})
{
    // Every apostrophe becomes a quotation mark, also those in the added text, so no value may
    // contain one. The addition has to begin with its own comma, as it follows the build number
    // directly.
    QByteArray record = "{'version': '1.4', 'build': " + QByteArray::number(build) + more + "}";
    return record.replace('\'', '"');
}

// The order of the members matters: Common is built from the studio's Mac and Updates from Common,
// and they are destroyed in reverse.
struct Desk {
    TestStudio studio;
    Common common{studio.mac};
    Updates updates{common};

    void answer(int status, const QByteArray &body = {})
    {
        studio.web.pages[UpdateCheck::url] = {status, body};
    }
    // Gives the build on offer after the check, not whether the check succeeded. After a failed
    // one it is the build of the earlier offer, or nothing if there was none.
    std::optional<qint64> check()
    {
        studio.await(updates.checkForUpdate());
        const auto offer = updates.updateOffer();
        return offer ? std::optional(offer->build) : std::nullopt;
    }
};

class UpdatesTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void keepsItsOfferUntilItHearsBetter()
    {
        Desk desk;
        QVERIFY(!desk.check());
        desk.answer(200, feed(1'000'001));
        QCOMPARE(desk.check(), 1'000'001);
        QCOMPARE(desk.updates.updateTitle(), "Kestovan 1.4 is available");
        // The body names a newer build on purpose: if it were read in spite of the status, the
        // offer would change to 1'000'002.
        for (const int status : {304, 404, 500}) {
            desk.answer(status, feed(1'000'002));
            QCOMPARE(desk.check(), 1'000'001);
        }
        // An answer that can't be read leaves the offer alone, but a readable one with an older
        // build is news and withdraws it.
        desk.answer(200, "<html>");
        QCOMPARE(desk.check(), 1'000'001);
        desk.answer(200, feed(-1));
        QVERIFY(!desk.check());
    }

    void remembersWhatWasDismissed()
    {
        Desk desk;
        desk.answer(200, feed(1'000'001));
        desk.check();
        desk.updates.dismissUpdate();
        QVERIFY(!desk.updates.updateOffer());
        // Asking again finds the same build, which stays dismissed. Only that build is remembered,
        // so 1'000'002 is offered again.
        QVERIFY(!desk.check());
        desk.answer(200, feed(1'000'002));
        QCOMPARE(desk.check(), 1'000'002);
    }

    void looksOnceADay()
    {
        Desk desk;
        desk.updates.startUpdateChecks();
        const auto asked = [&] { return desk.studio.web.requests.size(); };
        // The first request falls between 19 and 21 seconds after the start. 23 hours later there
        // is still one, and the second has come by 24 hours, 1 minute and 21 seconds.
        desk.studio.clock.advance(19s);
        QCOMPARE(asked(), 0);
        desk.studio.clock.advance(2s);
        QCOMPARE(asked(), 1);
        desk.studio.clock.advance(23h);
        QCOMPARE(asked(), 1);
        desk.studio.clock.advance(1h + 1min);
        QCOMPARE(asked(), 2);
    }

    void isOfferedSoonAfterTheStart()
    {
        AutomationDesk desk;
        desk.studio.web.pages[UpdateCheck::url] = {200, feed(1'000'001)};
        desk.pass(15s);
        QCOMPARE(std::ranges::count(mainBanners(*desk.app), QString("update"), &Part::key), 1);
        // Runs the action with that title and tells whether there was one. The lists are built
        // anew for each call, so a choice is made from what is on show at that moment.
        const auto choose = [](const QList<Action> &from, const QString &title) {
            const auto found = std::ranges::find(from, title, &Action::title);
            if (found != from.end()) found->run();
            return found != from.end();
        };
        const QString title = "Kestovan 1.4 is available…";
        QVERIFY(choose(statusMenu(*desk.app), title));
        QVERIFY(choose(all<Action>({mainBanners(*desk.app)}), "Download…"));
        // The menu item and the banner's button open one page each.
        QCOMPARE(desk.studio.workspace.openedUrls.size(), 2);
        QVERIFY(choose(all<Action>({mainBanners(*desk.app)}), "Not Now"));
        // Here choose is expected to find nothing, and so to run nothing: a dismissal clears the
        // banner and the menu item together.
        QVERIFY(mainBanners(*desk.app).isEmpty() && !choose(statusMenu(*desk.app), title));
    }

    void opensPages()
    {
        Desk desk;
        QVERIFY(!updateBanner(desk.updates));
        desk.answer(200, feed(1'000'001));
        desk.check();
        // This feed has no links, so the update opens the default download page and the notes open
        // nothing. That is why three addresses are expected from four calls.
        desk.updates.openUpdate();
        desk.updates.openNotes();
        // The build is the same as before, yet the links of the newer answer have to be taken
        // over.
        desk.answer(200, feed(1'000'001,
                              ", 'download': 'https://a.example/', 'notes': 'https://b.example/'"));
        desk.check();
        desk.updates.openUpdate();
        desk.updates.openNotes();
        QCOMPARE(desk.studio.workspace.openedUrls,
                 QStringList({"https://kestovan.invalid/download", "https://a.example/",
                              "https://b.example/"}));
        QVERIFY(updateBanner(desk.updates));
    }
};

QTEST_GUILESS_MAIN(UpdatesTest)
#include "UpdatesTest.moc"
