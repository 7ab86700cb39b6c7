/*
 * Runs the application model inside a furnished studio and talks to it as a script would. A
 * command goes out as a URL with a number, and the answer is awaited as a JSON file named after
 * that number. Dialogs take their answers from a queue filled beforehand, and waiting is measured
 * on the studio's own clock.
 */
#pragma once

#include "Fixtures/TestStudio.h"
#include "KestovanApp/Model/AppModel.h"
#include "KestovanKit/Base/Json.h"
#include "KestovanKit/Profiles/ProfileFile.h"
#include "Studio/FurnishedStudio.h"

using namespace std::chrono_literals;

// The program as it runs in a furnished studio, driven by URLs from outside.
struct AutomationDesk {
    TestStudio studio;
    std::unique_ptr<AppModel> app;
    int last = 0;

    AutomationDesk()
    {
        furnish(studio);
        app = std::make_unique<AppModel>(studio.mac, Maps::bundled(studio.mac));
        app->start();
        // Starting takes studio time. What was asked meanwhile is dropped, so that asked() tells
        // only of what a test brought about.
        pass(15s);
        studio.dialogs.asked.clear();
    }
    void pass(Clock::Duration time) { studio.pass(time); }
    void open(const QString &session)
    {
        studio.proTools.start("/Users/anna/Documents/Pro Tools/" + session + u'/' + session +
                              ".ptx");
        pass(30s);
        studio.dialogs.asked.clear();
    }

    // Gives the number by which its reply is known.
    int send(const QString &command)
    {
        // Sent first, undo becomes undo?id=1; load?profile=Emil, sent second, already has a
        // question mark and so ends in &id=2.
        studio.application.deliverUrl("kestovan://" + command +
                                      (command.contains(u'?') ? "&id=" : "?id=") +
                                      QString::number(++last));
        return last;
    }
    // The reply's message, marked when it says that the command failed.
    QString reply(int number, Clock::Duration within = 300s)
    {
        const QString reply =
            ScriptReplies(studio.mac).folder() + "/reply-" + QString::number(number) + ".json";
        // The limit is in studio time; when it passes without a file, the result is "no reply".
        const auto latest = studio.clock.steady() + within;
        studio.runUntil(
            [&] { return studio.files.exists(reply) || studio.clock.steady() > latest; });
        if (!studio.files.exists(reply)) return "no reply";
        const QJsonObject told = parseJson(studio.get(reply)).toObject();
        return (told["ok"].toBool() ? "" : "FAILED ") + told["message"].toString();
    }
    QString run(const QString &command) { return reply(send(command)); }
    StoredProfile stored(const QString &name) const
    {
        // An unknown name gives an empty entry rather than a failure.
        return app->library.storedProfile(name).value_or(StoredProfile{});
    }
    Profile onDisk(const QString &name) const
    {
        // Reads the file itself, so a test sees what was written and not what the model holds.
        return ProfileFile::read(studio.files, stored(name).file);
    }
    void answer(int button) { studio.dialogs.answers << Answer{button}; }
    QString asked() const
    {
        return studio.dialogs.asked.isEmpty() ? QString() : studio.dialogs.asked.last().title;
    }
};
