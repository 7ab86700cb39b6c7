/*
 * Takes a studio program through its life: stopped, starting, running, quitting and stopped again.
 * start() and quit() look at the state and leave the waiting to the coroutines run() and
 * runToEnd(), which sleep on the studio's clock within m_scope. Each change of state or alert goes
 * through tellChanged(), so listeners hear of it on the main thread. Alerts pair ask(), which
 * waits, with answer(), which wakes it.
 */
#include "Studio/StudioProgram.h"

#include "KestovanKit/Base/TextRules.h"
#include "Mac/Plist.h"
#include "Studio/Studio.h"

#include <QFile>
#include <QThread>

using namespace std::chrono_literals;

StudioProgram::StudioProgram(Studio &studio, QString bundleId, QString name,
                             Clock::Duration startingTime)
    : startingTime(startingTime), m_studio(studio), m_bundleId(std::move(bundleId)),
      m_name(std::move(name))
{
    m_studio.workspace.install(
        m_bundleId, [this](const QString &, const QString &document) { start(document); });
}

void StudioProgram::install(const QString &version)
{
    // Clears the bundle first, so nothing of an earlier version remains in it.
    uninstall();
    m_studio.files.makePath(bundle() + "/Contents/MacOS");
    m_studio.files.create(bundle() + "/Contents/Info.plist",
                          writePlist(Value::Dictionary{{"CFBundleIdentifier", m_bundleId},
                                                       {"CFBundleName", m_name},
                                                       {"CFBundleExecutable", m_name},
                                                       {"CFBundlePackageType", "APPL"},
                                                       {"CFBundleShortVersionString", version},
                                                       {"CFBundleVersion", version}}));
}

void StudioProgram::uninstall()
{
    if (m_studio.files.exists(bundle())) m_studio.files.remove(bundle());
}

void StudioProgram::start(const QString &document)
{
    if (m_state == State::Stopped) {
        m_documents.clear();
        m_quitWanted = false;
        run(document);
    } else if (m_state == State::Starting) {
        // Not ready for documents yet; run() opens them once it is running. While quitting or
        // hanging, a start is ignored.
        m_documents << document;
    } else if (m_state == State::Running && !hangs) {
        m_studio.workspace.activate(m_pid);
        if (!document.isEmpty() && !alert()) openDocument(document);
    }
}

QCoro::Task<> StudioProgram::run(QString document)
{
    setState(State::Starting);
    m_documents << document;
    co_await m_studio.clock.sleep(m_scope, 400ms);
    appear();
    co_await m_studio.clock.sleep(m_scope, startingTime);
    setState(State::Running);
    for (const QString &wanted : std::exchange(m_documents, {}))
        if (!wanted.isEmpty()) openDocument(wanted);
    if (m_quitWanted) quit();
}

void StudioProgram::appear()
{
    m_pid = m_studio.workspace.begin(m_bundleId, m_name, [this] { return quit(); });
    if (screen) m_studio.accessibility.attach(m_pid, screen);
    readFiles();
}

void StudioProgram::startAtOnce()
{
    appear();
    setState(State::Running);
}

bool StudioProgram::quit()
{
    if (refusesToQuit) return false;
    // Remembered until run() is through with starting. True only means that it didn't refuse: with
    // an alert up or while it hangs, nothing begins.
    if (m_state == State::Starting) m_quitWanted = true;
    if (m_state == State::Running && !hangs && !alert()) runToEnd();
    return true;
}

QCoro::Task<> StudioProgram::runToEnd()
{
    // Set before the first wait, so a second quit() finds it quitting and doesn't begin another
    // end.
    setState(State::Quitting);
    if (!co_await mayQuit()) {
        setState(State::Running);
        co_return;
    }
    if (writesAfterEnd == 0ms) co_await writeFiles();
    end();
    // These writes begin after end() has cancelled m_scope, in which their own pauses wait, and
    // they find the state Stopped, which writeInSteps() takes as late.
    if (writesAfterEnd > 0ms) co_await writeFiles();
}

void StudioProgram::end()
{
    m_scope.cancel();
    if (m_state == State::Stopped) return;
    // Cleared before listeners are told, so they see no process any more; the local copy is still
    // needed to sign off below.
    const qint64 pid = m_pid.exchange(0);
    {
        const QMutexLocker locked(&m_alertLock);
        m_alert.reset();
    }
    ended();
    setState(State::Stopped);
    m_studio.accessibility.detach(pid);
    m_studio.workspace.end(pid);
}

std::optional<StudioProgram::Alert> StudioProgram::alert() const
{
    const QMutexLocker locked(&m_alertLock);
    return m_alert;
}

QCoro::Task<QString> StudioProgram::ask(Alert alert)
{
    {
        const QMutexLocker locked(&m_alertLock);
        m_alert = std::move(alert);
    }
    tellChanged();
    QString pressed;
    co_await m_scope.wait([&](std::function<void()> resume) {
        return m_answered.subscribe([&pressed, resume = std::move(resume)](const QString &button) {
            pressed = button;
            resume();
        });
    });
    co_return pressed;
}

QCoro::Task<> StudioProgram::writeInSteps(QString path, QByteArray bytes, Clock::Duration pause)
{
    const bool late = m_state == State::Stopped;
    // With a pause of 1 s there is one step, of 1/2 the bytes. Late, with writesAfterEnd at 1050
    // ms, there are three, of 1/4, 1/2 and 3/4; below 350 ms there is none and all is written at
    // once. A late step is shorter than the 400 ms that run() waits before appear(), so a restart
    // is noticed before the files are read.
    const Clock::Duration step = late ? 350ms : pause, time = late ? writesAfterEnd : pause;
    m_studio.files.makePath(parentFolder(path));
    QFile file(m_studio.files.real(path));
    if (!file.open(QIODevice::WriteOnly)) co_return;
    for (auto passed = step; passed <= time; passed += step) {
        file.seek(0);
        file.write(bytes.first(bytes.size() * passed / (time + step)));
        file.flush();
        co_await m_studio.clock.sleep(m_scope, step);
        if (late && m_state != State::Stopped) break; // it starts again and wants to read them
    }
    // All of it again: another write may have begun meanwhile.
    file.seek(0);
    file.write(bytes);
    // Cuts off what a longer write may have left behind the end.
    file.resize(bytes.size());
}

void StudioProgram::answer(const QString &button)
{
    if (const auto asked = alert(); hangs || !asked || !asked->buttons.contains(button)) return;
    {
        const QMutexLocker locked(&m_alertLock);
        // Cleared before the waiting coroutine is woken, since that may ask again at once and its
        // new alert must stay.
        m_alert.reset();
    }
    tellChanged();
    m_answered.notify(button);
}

void StudioProgram::setState(State state)
{
    m_state = state;
    tellChanged();
}

void StudioProgram::tellChanged()
{
    // From another thread the call is queued, so listeners may run when the state has already
    // moved on.
    if (QThread::currentThread() == m_mainThread.thread())
        changed.notify();
    else
        QMetaObject::invokeMethod(
            &m_mainThread, [this] { changed.notify(); }, Qt::QueuedConnection);
}
