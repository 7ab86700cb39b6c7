#include "KestovanApp/Model/Automation/ScriptCommand.h"
#include "Fixtures/TestStudio.h"
#include "KestovanApp/Model/Automation/ScriptReplies.h"
#include "KestovanKit/Base/Json.h"

using Kind = ScriptCommand::Kind;
using Part = ScriptCommand::Part;

static std::optional<ScriptCommand> parse(const QString &url)
{
    // FRESH-1 is the id for a URL that brings none.
    return ScriptCommand::parse(QUrl(url), "kestovan", "FRESH-1");
}

static void setDate(const TestStudio &studio, const QString &path, int seconds)
{
    QFile file(studio.files.real(path));
    QVERIFY(file.open(QIODevice::ReadWrite));
    QVERIFY(file.setFileTime(studio.clock.now().addSecs(seconds), QFile::FileModificationTime));
}

class ScriptCommandTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void parses_data()
    {
        QTest::addColumn<QString>("url");
        QTest::addColumn<ScriptCommand>("command");
        const auto row = [](const char *url, ScriptCommand command) {
            // isNull, not isEmpty: a row that expects an empty id keeps it.
            if (command.id.isNull()) command.id = "FRESH-1";
            QTest::newRow(url) << url << command;
        };
        // Scheme and command ignore case, %26 becomes part of the name, + stays a plus, and the
        // first profile wins.
        row("KESTOVAN://Load/x?profile=R%26B%20+%C3%84&profile=other", {Kind::Load, "R&B +Ä"});
        // Decoded once: %2520 gives %20, not a space. preview=true isn't 1, so the expected
        // command has create alone.
        row("kestovan://save?path=/Volumes/A%2520B/Anna.kestovan&create=1&preview=true",
            {.kind = Kind::Save, .path = "/Volumes/A%20B/Anna.kestovan", .create = true});
        row("kestovan://ping", {});
        // Letters, digits, _ and - stay; the space, slash and exclamation mark go, as the id ends
        // up in a file name.
        row("kestovan://ping?id=run%207/%C3%A4_b-c!", {.id = "run7ä_b-c"});
        row("kestovan://ping?id=../..", {.id = ""});
        row("kestovan://plugins?open=1&open=0", {.kind = Kind::Plugins, .open = true});
        row("kestovan://help?page=guide&section=loading&page",
            {.kind = Kind::Help, .page = "guide", .section = "loading"});
        // Split at commas, trimmed and matched in either case; the empty part and the unknown x
        // are dropped beside known ones.
        row("kestovan://load?profile=A&only=Options%20,%20MAC,,x",
            {.kind = Kind::Load, .profile = "A", .only = {{Part::Options, Part::Mac}}});
        row("kestovan://load?profile=A&only=", {Kind::Load, "A"});
        // %FF isn't valid UTF-8: the name is left out, and the second profile doesn't step in.
        row("kestovan://finder?profile=%FF&profile=A", {Kind::Finder});
        row("kestovan://finder?profile=a%00b", {Kind::Finder});
    }
    void parses()
    {
        QFETCH(QString, url);
        QFETCH(ScriptCommand, command);
        const auto parsed = parse(url);
        QVERIFY(parsed);
        QCOMPARE(parsed->id, command.id);
        QVERIFY(*parsed == command);
    }

    void ignoresOtherUrls()
    {
        // only=foo names no known part and is refused, not read as a load of everything. An empty
        // first profile isn't replaced by the second, and parameter names keep their case.
        for (const char *url :
             {"kestovan:load?profile=A", "http://load?profile=A", "kestovan://erase",
              "kestovan://load", "kestovan://load?profile=&profile=A", "kestovan://save?Profile=A",
              "kestovan://load?profile=A&only=foo", "", "load"})
            QVERIFY2(!parse(url), url);
    }

    void keepsIdsShort()
    {
        const QString four = QString::fromUtf8("𠀀"), accented = "e\u0301";
        // At most 64 characters, an e with its accent counting as one, and about 200 bytes of
        // UTF-8: 50 × 4 = 200, while 64 × 3 = 192 still fits.
        QCOMPARE(parse("kestovan://ping?id=" + QString(70, 'x'))->id, QString(64, 'x'));
        QCOMPARE(parse("kestovan://ping?id=" + accented.repeated(70))->id, accented.repeated(64));
        QCOMPARE(parse("kestovan://ping?id=" + four.repeated(70))->id, four.repeated(50));
    }

    void replies()
    {
        TestStudio studio;
        const ScriptReplies replies(studio.mac);
        const ScriptCommand command{.kind = Kind::Status, .profile = "Anna", .id = "7"};
        // Extra fields win over the standard ones, here ok, and one that is null is still written.
        replies.write(command, {false, "Nothing to undo", {{"ok", "replaced"}, {"key", {}}}});
        const QString path = replies.folder() + "/reply-7.json";
        const QJsonObject reply = parseJson(studio.get(path)).toObject();
        QCOMPARE(reply.keys(), QStringList({"app", "command", "id", "key", "message", "ok",
                                            "profile", "version"}));
        QCOMPARE(reply["command"], "status");
        QCOMPARE(reply["ok"], "replaced");

        const QString other = replies.folder() + "/note.txt",
                      old = replies.folder() + "/mac-table.json";
        studio.put(other, {});
        studio.put(old, {});
        replies.writeInfo({{"marker", "kestovan"}});
        QVERIFY(studio.files.exists(path) && !studio.files.exists(old));
        // One second short of a day stays, one second over goes.
        setDate(studio, path, -86'399);
        replies.writeInfo({});
        QVERIFY(studio.files.exists(path));
        setDate(studio, path, -86'401);
        replies.writeInfo({});
        QVERIFY(!studio.files.exists(path) && studio.files.exists(other));
        const QJsonObject info =
            parseJson(studio.get(replies.folder() + "/kestovan.json")).toObject();
        QCOMPARE(info["replyFolder"], replies.folder());
        QCOMPARE(info["written"], "2025-03-14T09:26:53Z");
    }
};

QTEST_GUILESS_MAIN(ScriptCommandTest)
#include "ScriptCommandTest.moc"
