/*
 * Tells from remembered looks whether a folder on a drive or server can be reached, and runs slow
 * file work in the background, one job at a time in each named line. A job enters through inLine,
 * next starts the front one, and its end pops it and starts the one behind. Looks go the same way
 * and leave their answers in m_known. Timers deal with late answers, and mounting or unmounting
 * drops what was known.
 */
#include "KestovanKit/Base/Reachability.h"

#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

static bool isFolder(const FileOps &files, const QString &path)
{
    const auto found = files.target(path);
    return found && found->isFolder();
}

Reachability::Reachability(Workspace &workspace, Clock &clock, Background &background,
                           FileOps &files)
    : m_workspace(workspace), m_clock(clock), m_background(background), m_files(files),
      m_mounted(workspace.mounted.subscribe([this](const QString &path) { forget(path); })),
      m_unmounted(workspace.unmounted.subscribe([this](const QString &path) { forget(path); }))
{
}

bool Reachability::isMounted(const QString &path) const
{
    const QString volume = Places::volume(path);
    return volume.isEmpty() || m_workspace.volumes().contains("/Volumes/" + volume);
}

bool Reachability::folderIsThere(const QString &folder)
{
    const QString path = standardPath(folder);
    if (!mayTakeLong(path)) return isFolder(m_files, path);
    if (!isMounted(path)) return false;

    const Known &known = m_known[path];
    const auto fresh = known.there ? 10s : 30s;
    // What was seen at 100 s is looked at again from 110 s, what was missing from 130 s. A look
    // still under way keeps a second one from starting.
    if (!known.look && (!known.at || m_clock.steady() - *known.at >= fresh)) look(path);
    return known.there;
}

QString Reachability::volumeOf(const QString &folder)
{
    const QString path = standardPath(folder);
    // "/Volumes/Audio/Session" gives "/Volumes/Audio", as the empty part before the first slash is
    // section 0.
    return mayTakeLong(path) ? path.section(u'/', 0, 2) : path;
}

bool Reachability::mayTakeLong(const QString &folder)
{
    const QString path = standardPath(folder);
    return !Places::volume(path).isEmpty() || path.startsWith(u"/Network/");
}

void Reachability::wasMade(const QString &folder)
{
    const auto known = m_known.find(standardPath(folder));
    if (known != m_known.end() && !known->second.there) known->second.at.reset();
}

bool Reachability::isLooking(const QString &folder) const
{
    const auto known = m_known.find(standardPath(folder));
    return known != m_known.end() && known->second.patience;
}

bool Reachability::isOutOfReach(const QString &folder) const
{
    if (!isMounted(standardPath(folder))) return true;
    const QString own = volumeOf(folder);
    return mayTakeLong(folder) && std::ranges::any_of(m_known, [&](const auto &known) {
               return known.second.look && !known.second.patience && volumeOf(known.first) == own;
           });
}

QCoro::Task<> Reachability::mayCome(Scope &scope, QString folder)
{
    // folderIsThere must come first: it starts the look that isLooking then sees.
    while (mayTakeLong(folder) && !folderIsThere(folder) &&
           (isLooking(folder) || isOutOfReach(folder)))
        co_await m_clock.sleep(scope, 1s);
}

Subscription Reachability::run(const QString &folder, std::function<void()> work,
                               std::function<void()> done)
{
    // Without done, a job that hasn't begun is dropped by next; one that has begun runs to its
    // end.
    return Subscription(
        [job = inLine(volumeOf(folder), std::move(work), std::move(done))] { job->done = {}; });
}

std::shared_ptr<Reachability::Job>
Reachability::inLine(const QString &name, std::function<void()> work, std::function<void()> done)
{
    const auto job = std::make_shared<Job>(Job{std::move(work), std::move(done)});
    auto &jobs = m_lines[name].jobs;
    jobs.push_back(job);
    if (jobs.size() == 1) next(name);
    return job;
}

QString Reachability::lineOf(const Asked &asked)
{
    return (asked.kind == Kind::Long ? "long:" : "") + volumeOf(asked.folder);
}

void Reachability::limit(const std::shared_ptr<Job> &job, const Asked &asked,
                         std::function<void()> giveUp)
{
    job->limit = m_clock.after(asked.limit, [this, weak = std::weak_ptr(job), asked, giveUp] {
        const auto job = weak.lock();
        const bool isSilent = isOutOfReach(asked.folder);
        doubt(asked.folder);
        // A look gives up at its limit, a write only if it hasn't begun. Long work that hasn't
        // begun waits on until the place is out of reach: with 20 s on a mounted drive that hangs,
        // the first lapse starts a look through doubt, and the second, at 40 s, finds it overdue
        // and gives up.
        const bool waits = asked.kind == Kind::Long ? job->begun || !isSilent
                                                    : asked.kind == Kind::Write && job->begun;
        waits ? limit(job, asked, giveUp) : giveUp();
    });
}

void Reachability::next(const QString &name)
{
    Line &line = m_lines[name];
    // Only right while nothing runs in this line, or a running job that nobody waits for would be
    // taken out too. Both callers see to that.
    std::erase_if(line.jobs, [](const auto &job) { return !job->done; });
    if (line.jobs.empty()) return;
    line.jobs.front()->begun = true;
    line.running = m_background.run(Background::Queue::General, std::move(line.jobs.front()->work),
                                    [this, name] {
                                        Line &line = m_lines[name];
                                        // Held until the callback ends, because next puts a new
                                        // subscription into line.running.
                                        const Subscription ended = std::move(line.running);
                                        // A copy, since the job may go with the pop, and a look's
                                        // done clears job->done while it runs.
                                        const auto done = line.jobs.front()->done;
                                        line.jobs.pop_front();
                                        next(name);
                                        done ? done() : changed.notify();
                                    });
}

// In a line of their own: who works there may take long, and the drive still answers.
void Reachability::look(const QString &folder)
{
    Known &known = m_known[folder];
    const auto found = std::make_shared<bool>(false);
    const QString volume = volumeOf(folder);
    const auto job = inLine(
        "look:" + volume, [&files = m_files, folder, found] { *found = isFolder(files, folder); },
        [this, folder, found, volume] {
            Known &known = m_known[folder];
            known.look.reset();
            known.patience.reset();
            known.silence.reset();
            tell(volume, true);
            learn(folder, *found);
        });
    known.look = Subscription([job] { job->done = {}; });
    // After a second the folder counts as not there, but the look goes on, and a late answer still
    // corrects that.
    known.patience = m_clock.after(1s, [this, folder] {
        m_known[folder].patience.reset();
        learn(folder, false);
    });
    known.silence = m_clock.after(10s, [this, volume] { tell(volume, false); });
}

void Reachability::doubt(const QString &folder)
{
    const QString volume = volumeOf(folder);
    if (mayTakeLong(folder) && !m_known[volume].look) look(volume);
}

void Reachability::tell(const QString &volume, bool answers)
{
    if (answers != m_silent.contains(volume)) return;
    answers ? void(m_silent.remove(volume)) : void(m_silent.insert(volume));
    told.notify(volume, answers);
}

void Reachability::learn(const QString &folder, bool there)
{
    Known &known = m_known[folder];
    known.at = m_clock.steady();
    // A first answer of "not there" notifies nobody, as there begins as false.
    if (std::exchange(known.there, there) != there) changed.notify();
}

// Another drive of that name may lie there now.
void Reachability::forget(const QString &volume)
{
    m_silent.remove(volume);
    std::erase_if(m_known, [&](const auto &known) {
        // The slash keeps "/Volumes/Audio 2" when "/Volumes/Audio" is forgotten.
        return known.first == volume || known.first.startsWith(volume + u'/');
    });
    changed.notify();
}
