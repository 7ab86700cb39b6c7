// Surveys the windows of the studio's Pro Tools:  window-dump STUDIO-FOLDER < jobs.json
// A job is {"menu": ["Setup", "Preferences…"], "tab": "MIDI", "name": "midi"}; what each window
// shows comes out as JSON, by the jobs' names.

#include "KestovanKit/ProTools/WindowDump.h"
#include "Studio/Studio.h"

#include <QCoreApplication>
#include <QFile>
#include <cstdio>

static void run(const QString &folder)
{
    QFile input, output;
    if (!input.open(stdin, QIODevice::ReadOnly) || !output.open(stdout, QIODevice::WriteOnly))
        throw Failure("Needs jobs to read and a place to write to.");
    const auto jobs = decode<QList<WindowDump::Job>>(input.readAll());
    Studio studio(folder, StudioClock::Time::Real);
    studio.useResources(KESTOVAN_RESOURCES);
    studio.proTools.start();
    studio.runUntil([&] { return studio.proTools.isRunning(); });
    Scope scope;
    const auto dumped =
        studio.await(WindowDump::run(ProToolsMenus(studio.mac), studio.clock, scope, jobs));
    output.write(encode(dumped) + '\n');
}

int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    try {
        if (argc != 2) throw Failure("window-dump STUDIO-FOLDER < jobs.json");
        run(app.arguments().at(1));
        return 0;
    } catch (const Failure &failure) {
        std::fprintf(stderr, "%s\n", failure.what());
        return 1;
    }
}
