/*
 * Carries files through a program's run in memory: readFiles takes in their bytes and writeFiles
 * puts them back, over whatever was changed on disk in between. Paths that are missing or aren't
 * files are left out, so they aren't written either.
 */
#include "Studio/StudioEuControl.h"

#include "Studio/Studio.h"

using namespace std::chrono_literals;

StudioEuControl::StudioEuControl(Studio &studio)
    : StudioProgram(studio, "com.Euphonix.EuControl", "EuControl", 3s)
{
}

QString StudioEuControl::configuration() const
{
    return m_studio.places.preferences() + "/Euphonix/EuControl.cfg";
}

QString StudioEuControl::softKeys() const
{
    return "/Library/Application Support/Euphonix/UserSets/MC2User/MC_USER_SET__Root";
}

QString StudioEuControl::knobMaps() const
{
    return m_studio.places.preferences() + "/Avid/Consoles/KnobMaps";
}

void StudioEuControl::readFiles()
{
    const StudioFiles &files = m_studio.files;
    QStringList paths{configuration()};
    for (const QString &folder : {softKeys(), knobMaps()})
        if (files.exists(folder))
            for (const QString &name : files.list(folder))
                paths << folder + u'/' + name;
    memory.clear();
    for (const QString &path : paths)
        if (const auto found = files.target(path); found && found->isFile())
            memory.insert(path, files.held(path));
}

QCoro::Task<bool> StudioEuControl::mayQuit()
{
    // Without an alert nobody is asked, and the quit goes ahead.
    if (!asksBeforeEnd) co_return true;
    co_return co_await ask(*asksBeforeEnd) != "Cancel";
}

QCoro::Task<> StudioEuControl::writeFiles()
{
    // A copy, since memory may change while the coroutine waits between two files.
    const auto held = memory;
    for (const auto &[path, bytes] : held.asKeyValueRange())
        co_await writeInSteps(path, bytes, 200ms);
}
