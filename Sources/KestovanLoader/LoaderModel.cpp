/*
 * Keeps one LoaderState up to date from the disk, the running programs and the user's commands,
 * and turns it into the screen that a view follows. The work runs as coroutines started through
 * run(), and show() rebuilds the screen after the state has changed. refresh() lists the folder,
 * plan() compares the selected profile with this Mac, and load() and revert() make the changes.
 * The text in busy is the lock between those two, and it also holds back quitting. A plan needs
 * the maps, the plug-in ids and a listed entry, so it is tried again whenever one of them may have
 * arrived.
 */
#include "KestovanLoader/LoaderModel.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/Start.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/PluginCatalog.h"
#include "KestovanKit/Preferences/FileSettings.h"
#include "KestovanKit/Preferences/ProTools.h"

#include <QUrl>

using namespace std::chrono_literals;

LoaderModel::LoaderModel(Mac &mac) : m_mac(mac), m_loader(mac)
{
    const AppName names(mac);
    m_state.display = names.display();
    m_state.mainApp = names.mainApp();
    // Inside the main application there are no profiles; the user's own folder has them.
    const QString beside = parentFolder(mac.application.bundle());
    // A loader in "/Applications/Main.app/Contents/Resources" has a parent called "Resources" and
    // lists the documents folder; one lying directly on "/Volumes/Stick" lists that drive.
    m_state.folder = lastComponent(beside) == u"Resources" ? names.documentsFolder() : beside;
    try {
        m_maps = DiskLoader::Maps::bundled(mac);
    } catch (const Failure &error) {
        m_state.loadError = error.text();
    }
    m_active = mac.application.becameActive.subscribe([this] { run(refresh()); });
    const auto driveChanged = [this](const QString &drive) {
        // Only the volume that holds the listed folder can change what is listed.
        if (Places::volume(drive) == Places::volume(m_state.folder)) run(refresh());
    };
    m_mounted = mac.workspace.mounted.subscribe(driveChanged);
    m_unmounted = mac.workspace.unmounted.subscribe(driveChanged);
    m_ended = mac.workspace.terminated.subscribe([this](const RunningApp &app) {
        if (app.bundleId == ProTools::bundleId) run(followPrefs());
    });
    m_quit = mac.application.onQuit([this] { run(quit()); });
    run(refresh());
    run(readPlugins());
    run(poll());
    // Pro Tools may have quit just before.
    if (mac.files.exists(ProTools::defaultPrefs(mac.places))) run(followPrefs());
}

void LoaderModel::run(QCoro::Task<> task)
{
    start(m_scope, std::move(task), [this](const QString &failure) {
        // Must be emptied here: while it holds text, load() and revert() return at once and quit()
        // keeps waiting.
        m_state.busy.clear();
        m_state.message = {"Something went wrong", failure};
        show();
    });
}

// The plug-in cache is read once, and away from the window: a studio has hundreds of plug-ins.
QCoro::Task<> LoaderModel::readPlugins()
{
    // Until this is set, plan() makes no plan and load() waits; hence the plan() right after it.
    m_installed =
        co_await m_mac.background.off(m_scope, Background::Queue::General, [&files = m_mac.files] {
            QSet<QString> ids;
            for (const auto &variant :
                 PluginCatalog::load(files, PluginInventory::Paths::standard()).variants)
                ids.insert(variant.id);
            return ids;
        });
    plan();
    show();
}

QCoro::Task<> LoaderModel::followPrefs()
{
    // If Pro Tools quits again, the wait for its earlier end is given up. The flag falls before
    // the new wait begins, so a load started meanwhile waits for the latest end.
    m_ending.cancel();
    m_prefsWritten = false;
    look();
    show();
    co_await ProTools::prefsWritten(m_mac, m_ending);
    m_prefsWritten = true;
}

// What Pro Tools still writes would be read half, or take the place of ours.
QCoro::Task<> LoaderModel::prefsWritten()
{
    // Returns without a pause when nothing is pending, so no second command can slip in between
    // the caller's check of busy and its own text there. If there is a wait, the text set here
    // keeps others out.
    if (m_prefsWritten) co_return;
    m_state.busy = "Making sure that Pro Tools has written its preferences…";
    show();
    while (!m_prefsWritten)
        co_await m_mac.clock.sleep(m_scope, 50ms);
}

QCoro::Task<> LoaderModel::poll()
{
    // Runs as long as the model's scope lets it. plan() compares its inputs first, so a round in
    // which nothing changed costs a few looks at files and no new plan.
    for (;;) {
        co_await m_mac.clock.sleep(m_scope, 2s);
        look();
        plan();
        show();
    }
}

// At the other programs on this Mac.
void LoaderModel::look()
{
    m_state.proToolsOpen = ProTools::isRunning(m_mac.workspace);
    const auto mainId = AppName(m_mac).mainBundleId();
    m_state.mainInstalled = mainId && m_mac.workspace.application(*mainId);
}

// The drive may be slow: what this Mac itself tells is shown first.
QCoro::Task<> LoaderModel::refresh()
{
    look();
    m_state.canRevert = m_loader.canRevert();
    m_state.loaded = m_loader.loadedSinceRevert();
    const QString day = m_state.loaded ? dateText(m_state.loaded->since, m_mac) : QString();
    // A first load from today leaves this empty, and the banner then names no day.
    m_state.since = day == dateText(m_mac.clock.now(), m_mac) ? QString() : day;
    m_planned.clear();
    plan();
    show();
    // An earlier refresh still waiting for its listing leaves through Cancelled, so an old list
    // can't replace a newer one.
    m_listing.cancel();
    try {
        // The worker gets its own copy of the folder's path, because m_state belongs to the main
        // thread.
        m_state.entries =
            co_await m_mac.background.off(m_listing, Background::Queue::General,
                                          [files = LoaderFiles(m_loader), folder = m_state.folder] {
                                              return files.entries(folder);
                                          });
    } catch (const Cancelled &) {
        co_return;
    }
    m_state.listed = true;
    // A selection whose path is still listed is kept. Otherwise the first entry without a problem
    // is taken: with a damaged A before a sound B, that is B. If all are damaged the first one
    // stays selected, and its problem is shown.
    if (!m_state.entry()) {
        m_state.selected = m_state.entries.isEmpty() ? QString() : m_state.entries.first().path;
        for (const DiskLoader::Entry &entry : m_state.entries) {
            if (entry.problem) continue;
            m_state.selected = entry.path;
            break;
        }
    }
    // The same path may now hold a changed profile. planInputs() knows only its path, so the plan
    // has to be forced.
    m_planned.clear();
    plan();
    show();
}

void LoaderModel::select(const QString &path)
{
    if (m_state.selected == path) return;
    m_state.selected = path;
    plan();
    show();
}

// Changes with whatever could change the plan, as far as a look at the disk can tell.
QString LoaderModel::planInputs() const
{
    // The selected path comes first, then one line per file: 1200 bytes changed at 5000 ms give
    // "1200@5000", a file that can't be found gives "-". m_maps must be set, which plan() checks
    // before it calls this.
    QStringList inputs{m_state.selected};
    QStringList files{ProTools::defaultPrefs(m_mac.places)};
    for (const Setting &setting : m_maps->settings.settings)
        if (setting.file) files << FileSettings::paths(m_mac.places, setting);
    for (const QString &file : files) {
        const auto info = m_mac.files.target(file);
        inputs << (info ? QString::number(info->size) + '@' +
                              QString::number(info->modified.toMSecsSinceEpoch())
                        : "-");
    }
    return inputs.join('\n');
}

void LoaderModel::plan()
{
    const DiskLoader::Entry *entry = m_state.entry();
    if (!m_maps || !m_installed || !entry || entry->problem || m_state.mainInstalled) {
        m_state.plan.reset();
        m_planned.clear();
        return;
    }
    const QString inputs = planInputs();
    if (inputs == m_planned) return;
    // Noted before the attempt, so a plan that fails isn't tried again at every poll, only once
    // the inputs change or a refresh clears them.
    m_planned = inputs;
    try {
        m_state.plan = m_loader.plan(*entry, *m_maps, *m_installed, true);
    } catch (const Failure &) {
        m_state.plan.reset(); // a load tells why
    }
}

void LoaderModel::show()
{
    m_screen = describe(m_state, [this](LoaderCommand command) { perform(command); });
}

void LoaderModel::perform(LoaderCommand command)
{
    switch (command) {
    case LoaderCommand::LoadAll:
        run(load(true));
        break;
    case LoaderCommand::LoadOnlyProTools:
        run(load(false));
        break;
    case LoaderCommand::Revert:
        run(revert());
        break;
    case LoaderCommand::HandOff:
        handOff();
        break;
    case LoaderCommand::OpenProTools:
        openProTools();
        break;
    case LoaderCommand::Dismiss:
        m_state.message.reset();
        show();
        break;
    }
}

QCoro::Task<> LoaderModel::load(bool includeMac)
{
    const DiskLoader::Entry *selected = m_state.entry();
    if (!m_maps || !selected || !m_state.busy.isEmpty()) co_return;
    // A copy, because a refresh during the waits below replaces the list that the pointer leads
    // into.
    const DiskLoader::Entry entry = *selected;
    co_await prefsWritten();
    m_state.busy = "Loading “" + entry.name + "”…";
    show();
    try {
        while (!m_installed) // without the plug-ins' ids nothing could be left out
            co_await m_mac.clock.sleep(m_scope, 50ms);
        const auto report =
            co_await m_loader.load(m_scope, entry, *m_maps, *m_installed, includeMac);
        m_state.lastLoaded = entry.name;
        m_state.message = loadedMessage(entry.name, report);
    } catch (const LoaderError &error) {
        m_state.message = notLoadedMessage(entry.name, error);
    }
    m_state.busy.clear();
    run(refresh());
}

QCoro::Task<> LoaderModel::revert()
{
    if (!m_state.busy.isEmpty()) co_return;
    co_await prefsWritten();
    m_state.busy = "Putting this Mac back…";
    show();
    // Read before the revert, which may take the loads off the record; the message still needs
    // their names.
    const auto loaded = m_loader.loadedSinceRevert();
    try {
        const auto reverted = co_await m_loader.revert(m_scope);
        m_state.lastLoaded.reset();
        m_state.message = revertedMessage(loaded ? loaded->profiles : QStringList(), reverted);
    } catch (const Failure &error) {
        m_state.message = {"Couldn't revert", error.text()};
    }
    m_state.busy.clear();
    run(refresh());
}

// Half a load would be left.
QCoro::Task<> LoaderModel::quit()
{
    // A load or revert under way ends first, since both empty busy when they are done.
    while (!m_state.busy.isEmpty())
        co_await m_mac.clock.sleep(m_scope, 50ms);
    m_mac.application.terminate();
}

void LoaderModel::handOff()
{
    const DiskLoader::Entry *entry = m_state.entry();
    if (!entry) return;
    // Slashes stay and other special characters are encoded, so "/A B" becomes "/A%20B" and a "&"
    // or "#" in a name can't cut the query short.
    const QString path = QString::fromLatin1(QUrl::toPercentEncoding(entry->path, "/"));
    if (m_mac.workspace.openUrl(AppName(m_mac).urlScheme() + "://load?profile=" + path)) {
        m_mac.application.terminate();
        return;
    }
    m_state.message = {"Couldn't load “" + entry->name + "”",
                       m_state.mainApp + " didn't take the profile. Open it once, then try again."};
    // Shows the message before its first wait, and looks again whether the main application is
    // installed.
    run(refresh());
}

void LoaderModel::openProTools()
{
    m_state.message.reset();
    if (const auto application = m_mac.workspace.application(ProTools::bundleId))
        m_mac.workspace.open(*application);
    show();
}
