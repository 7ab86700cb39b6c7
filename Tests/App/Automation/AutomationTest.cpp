#include "Fixtures/TestStudio.h"
#include "KestovanApp/Model/AppModel.h"
#include "KestovanKit/Base/Json.h"
#include "KestovanKit/Profiles/ProfileFile.h"

struct Desk {
    // Declared before app, whose initialisers use studio.mac; being destroyed last, it also
    // outlives the app.
    TestStudio studio;
    AppModel app{studio.mac,
                 {SettingsMap::bundled(studio.mac), LiveMap::bundled(studio.mac),
                  BlockSchema::bundled(studio.mac)}};

    // A profile file of this rig.
    QString add(const QString &name, const std::function<void(Profile &)> &change = {})
    {
        Profile profile{.name = name, .created = wholeSeconds(studio.clock.now())};
        if (change) change(profile);
        const QString file = app.library.rigFolder() + u'/' + name + ".kestovan";
        studio.files.makePath(app.library.rigFolder());
        ProfileFile::write(app.writer, file, profile);
        return file;
    }
    // The reply to it.
    QJsonObject run(const QString &command)
    {
        const QString url = "kestovan://" + command + (command.contains(u'?') ? "&" : "?") + "id=1";
        // The id is 1 in each URL, so a later command writes over reply-1.json and must be awaited
        // before the file is read.
        studio.await(app.automation.runScriptCommand(QUrl(url)));
        return parseJson(studio.get(ScriptReplies(studio.mac).folder() + "/reply-1.json"))
            .toObject();
    }
};

class AutomationTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void tellsOfProfiles()
    {
        Desk desk;
        for (const char *name : {"b", "A", "Übung"})
            desk.add(name);
        const QJsonObject reply = desk.run("profiles");
        QCOMPARE(reply["message"], "3 profiles");
        QCOMPARE(reply["profiles"], QJsonArray({"A", "b", "Übung"}));
        // Asks for a null that is present: a missing key would be undefined, for which isNull is
        // false.
        QVERIFY(reply["session"].isNull());
    }

    void tellsWhoWorksHere()
    {
        Desk desk;
        QCOMPARE(desk.run("status")["message"], "No profile loaded");
        desk.add("Anna");
        // Neither spelling below is the profile's own; the reply gives “Anna” for both.
        desk.app.signedIn.become("anna");
        desk.app.signedIn.setKey("ANNA");
        const QJsonObject reply = desk.run("status");
        QCOMPARE(reply["message"], "“Anna” (unlocked) - Pro Tools closed");
        QCOMPARE(reply["key"], "Anna");
        QCOMPARE(reply["canUndo"], false);
    }

    void clearsOldReplies()
    {
        Desk desk;
        const QString folder = ScriptReplies(desk.studio.mac).folder();
        const auto put = [&](const QString &name, int age) {
            desk.studio.put(folder + u'/' + name, "{}");
            QFile file(desk.studio.files.real(folder + u'/' + name));
            QVERIFY(file.open(QFile::ReadWrite));
            QVERIFY(file.setFileTime(desk.studio.clock.now().addSecs(-age),
                                     QFileDevice::FileModificationTime));
        };
        // A day has 86,400 seconds: 86,401 is just too old, whatever the suffix, while 86,390
        // stays. notes.json is older still but doesn't begin with reply-, and mac-table.json goes
        // even when new.
        put("reply-old.json", 86'401);
        put("reply-late.txt", 86'401);
        put("reply-new.json", 86'390);
        put("notes.json", 900'000);
        put("mac-table.json", 0);
        desk.app.automation.writeScriptInfo();
        QCOMPARE(desk.studio.files.list(folder),
                 QStringList({"kestovan.json", "notes.json", "reply-new.json"}));
    }

    void opensHelp()
    {
        Desk desk;
        QStringList opened;
        const auto open = desk.app.showing.opened.subscribe([&](Window window, const QString &tab) {
            if (window == Window::Help) opened << tab;
        });
        // “Guide” with a capital matches no page, so help opens at “start”; “guide” is found, and
        // its section follows a #.
        QCOMPARE(desk.run("help?page=Guide")["message"], "Opened Kestovan Help");
        desk.run("help?page=guide&section=loading");
        QCOMPARE(opened, QStringList({"start", "guide#loading"}));
    }
};

QTEST_GUILESS_MAIN(AutomationTest)
#include "AutomationTest.moc"
