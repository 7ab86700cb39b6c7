/*
 * Runs the real command line tool against a studio Mac and checks its exit code, its output and
 * the URLs it sends. run() stands in for the main program: it registers a process that answers a
 * URL by writing a reply file, starts the tool and waits for its end. A StudioUrls object has to
 * exist meanwhile to carry the URLs from the tool to the studio's workspace.
 */
#include "Studio/StudioUrls.h"
#include "Fixtures/TestStudio.h"
#include "Studio/Samples/MainAppSample.h"

#include <QProcess>

// The command line that drives the program from outside.
class StudioUrlsTest : public QObject {
    Q_OBJECT

    // Its end, after the program answered with this.
    static int run(TestStudio &studio, const QStringList &arguments, const QByteArray &reply,
                   QStringList &urls, QByteArray &printed)
    {
        const QString id = "com.kestovan.Kestovan";
        const qint64 pid = studio.workspace.begin(
            id, "Kestovan",
            {.terminate = [] { return true; },
             .openUrl =
                 [&](const QString &url) {
                     // Keeps what follows the first "&", and names the reply after the id. A URL
                     // ending in "id=7&only=mac" is noted as "only=mac" and answered in
                     // reply-7.json.
                     urls << url.section("&", 1);
                     const QString name = url.section("id=", 1).section('&', 0, 0);
                     studio.put(studio.places.home() +
                                    "/Library/Application Support/Kestovan/SoundFlow/"
                                    "reply-" +
                                    name + ".json",
                                reply);
                 }});
        QProcess tool;
        auto environment = QProcessEnvironment::systemEnvironment();
        // Points the tool at the studio's files instead of those of the Mac it runs on.
        environment.insert("KESTOVAN_STUDIO", studio.files.real("/"));
        tool.setProcessEnvironment(environment);
        tool.start(QCoreApplication::applicationDirPath() + "/../../../Tools/kestovan", arguments);
        // The macro returns without a value when it fails, which a function returning int does not
        // allow, hence the lambda. Waiting this way keeps events running, so the URL can be
        // answered.
        [&] { QTRY_COMPARE_WITH_TIMEOUT(tool.state(), QProcess::NotRunning, 20'000); }();
        studio.workspace.end(pid);
        printed = tool.readAllStandardOutput();
        return tool.exitCode();
    }

private Q_SLOTS:
    void bringsCommandsAndReplies()
    {
        TestStudio studio;
        installMainApp(studio);
        QStringList urls;
        QByteArray printed;
        QCOMPARE(run(studio, {"status"}, "{}", urls, printed), 2); // nobody listens
        const StudioUrls door(studio.files, studio.workspace);
        const QByteArray good = "{\n  \"ok\" : true\n}\n", bad = "{\n  \"ok\" : false\n}\n";
        // The value contains an umlaut, "&", "%", a line break and "=", which would break the URL
        // if they were not encoded.
        QCOMPARE(run(studio, {"load", "profile=Übung & 100%\n=1", "only=mac"}, good, urls, printed),
                 0);
        QCOMPARE(printed, good + "\n");
        // The tool also succeeds in getting this reply, but "ok" is false, so it ends with 1.
        QCOMPARE(run(studio, {"undo"}, bad, urls, printed), 1);
        QCOMPARE(QUrl("x:?" + urls.value(0)).query(QUrl::FullyDecoded),
                 "profile=Übung & 100%\n=1&only=mac");
        QCOMPARE(run(studio, {"load", "only=mac"}, good, urls, printed), 2); // whose?
        // The load without a profile sent nothing; the two are the first load and the undo.
        QCOMPARE(urls.size(), 2);
    }
};

QTEST_GUILESS_MAIN(StudioUrlsTest)
#include "StudioUrlsTest.moc"
