#include "Fixtures/TestStudio.h"
#include "KestovanApp/Model/LogSummary.h"
#include "KestovanApp/Model/Profiles/BackupLabel.h"

#include <QTest>

using Result = PrefsCheck::Outcome;

static LogFacts facts()
{
    LogFacts facts{.locale = QLocale("en_US"),
                   .zone = QTimeZone("America/New_York"),
                   .now = {{2025, 3, 14}, {14, 26, 53}, Qt::UTC},
                   .display = "Kestovan",
                   .version = "1.4",
                   .build = "121",
                   .mapVersion = 7,
                   .checkedVersions = {"2024.6", "2024.10"},
                   .macOS = "15.3.1"};
    facts.prefs.path = "/Users/anna/Pro Tools Prefs";
    return facts;
}

class DiagnosticsTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void tellsLittleOfAFreshMac()
    {
        LogFacts fresh = facts();
        fresh.version = fresh.build = {};
        fresh.following = false;
        QCOMPARE(logSummary(fresh), QString(R"(Kestovan logs - Friday, March 14, 2025 at 10:26:53 AM

Kestovan: ? (?)
Settings map: version 7, checked on Pro Tools 2024.6, 2024.10
Pro Tools: not found - not running
macOS: 15.3.1
Accessibility access: no
Following sessions: no (Passive)

Prefs file: /Users/anna/Pro Tools Prefs
  structure check: passes
  settings this Pro Tools version doesn't have: 0
  settings Kestovan can't read here: 0

Current profile: none
Last loaded: none
Profiles: 0

Last Check: never run

Recent messages:

Recent backups:
)"));
    }

    void tellsAllThatIsWrong()
    {
        LogFacts busy = facts();
        busy.proTools = "2024.10.2";
        busy.running = busy.accessibility = true;
        busy.prefs.error = "It is damaged.";
        busy.prefs.health = {{"chain", "ends early"}};
        busy.prefs.notInThisVersion = {"a"};
        busy.prefs.unreadable = {{"Peak Hold", "not there"}};
        busy.currentProfile = "Anna";
        busy.lastLoaded = "Ben";
        busy.profiles = 3;
        busy.check = PrefsCheck::Report{
            busy.now.addSecs(-60),
            {},
            {{"a", Result::Matches, {}, {}, {}},
             {"grids", Result::Differs, "On", {}, {}},
             {"b", Result::Unreadable, {}, {}, "gone"},
             {"c", Result::Skipped, {}, {}, "greyed out in Preferences"},
             {"d", Result::Skipped, {}, {}, "no control in the Preferences window"}}};
        busy.titles = {{"grids", "Draw Grids"}};
        busy.queue = WindowQueue{"Anna", {{"Cache", {"00"}}}};
        busy.learned = {{"2024.10", {{"Cache", {{"2103#0", "2103/options", 4, 2}}}}}};
        for (int i = 0; i < 45; ++i)
            busy.messages << Messages::Said{busy.now.addSecs(-i), "Message " + QString::number(i)};
        busy.backups = QStringList(20, "a backup");

        const QString text = logSummary(busy);
        const QString expected = QString(R"(
Pro Tools: 2024.10.2 - running
macOS: 15.3.1
Accessibility access: yes
Following sessions: yes

Prefs file: /Users/anna/Pro Tools Prefs
  can't be read: It is damaged.
  structure check: FAILS
    chain: ends early
  settings this Pro Tools version doesn't have: 1
  settings Kestovan can't read here: 1
    Peak Hold: not there

Current profile: Anna
Last loaded: Ben
Profiles: 3

Last Check: 3/14/25, 10:25 AM on Pro Tools ? - 1 matches, 1 differs, 1 couldn't be read, 1 greyed out, 1 has no control in the window
  differs: Draw Grids: Prefs file On, Pro Tools ?
  couldn't read: b - gone
Waiting for Pro Tools' Preferences window: 1 from “Anna”
  Cache
Learned positions:
  Pro Tools 2024.10: Cache -> 2103#0+4/2

Recent messages:
  Mar 14, 2025 at 10:26:53 AM  Message 0
)");
        const qsizetype start = text.indexOf("\nPro Tools: ");
        QCOMPARE(text.mid(start, expected.size()), expected);
        QCOMPARE(text.count("  Message "), 30);
        QCOMPARE(text.count("  a backup\n"), 15);
    }

    void labelsBackups()
    {
        TestStudio studio;
        const QString prefs = "/Backups/Pro Tools Prefs 2025-03-14 10.26.53";
        const auto label = [&](const QString &rest) {
            return backupLabel(studio.mac, prefs + rest);
        };
        const QString date = label("").section(" · ", 0, 0);
        QCOMPARE(label(""), date + " · backup");
        QCOMPARE(label(" · unknown profile · before loading Ben"), date + " · before loading Ben");
        QCOMPARE(label(" · Anna · before loading Ben"), date + " · Anna · before loading Ben");
        QCOMPARE(backupLabel(studio.mac, "/Backups/old · x"), "old · x");
    }
};

QTEST_GUILESS_MAIN(DiagnosticsTest)
#include "DiagnosticsTest.moc"
