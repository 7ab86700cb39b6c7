/*
 * Imports Universal Audio's System Profiles, watches for newer ones and plans which unlicensed
 * plug-ins to move. A chosen file and one found by itself both go through importUADProfile, which
 * saves the profile with UADSaved and forces a refresh. The refreshed inventory in the state is
 * what planUADMove and uadKept read. The defaults uadEnabled and uadAutoImport decide what is
 * watched.
 */
#include "KestovanApp/Model/Plugins/RigTexts.h"
#include "KestovanApp/Model/Plugins/Rigs.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/UADLicensing.h"

// 16 << 20 is 16,777,216 bytes, the limit given to the read.
static constexpr qint64 largestProfile = 16 << 20;

// Text that isn't valid UTF-8 is taken as Latin-1, where each byte is a character, so only the
// parser decides whether this is a profile. A file that can't be read gives the same empty result
// as one that isn't a profile.
static std::optional<UADProfile> profileIn(const AnyThread &mac, const QString &file)
{
    try {
        const QByteArray bytes = mac.files.read(file, largestProfile);
        return UADProfile::parse(decodeUtf8(bytes).value_or(QString::fromLatin1(bytes)),
                                 mac.clock.zone());
    } catch (const FileError &) {
        return {};
    }
}

// Builds the whole list anew, so it has to be called again after either default changes. While
// licences are off the list is empty; the search folders join only with automatic import.
void Rigs::startUADWatching()
{
    Mac &mac = m_common.mac;
    if (!now().uadEnabled) return m_uadWatcher->watch({});
    QStringList folders{UADLicensing::authFolder(mac.places)};
    if (mac.defaults.get<bool>("uadAutoImport").value_or(false))
        folders << UADProfile::searchFolders(mac.places);
    m_uadWatcher->watch(folders);
}

// The file may lie on a server, or first come from a cloud.
QCoro::Task<bool> Rigs::importUADProfile(QString file, bool quiet)
{
    Mac &mac = m_common.mac;
    // The profile and the file's date are fetched in one background call, which spares a second
    // wait for a slow server.
    const auto [profile, info] = co_await m_common.reachability.on(
        m_scope, parentFolder(file), [mac = AnyThread(mac), file] {
            return std::pair(profileIn(mac, file), mac.files.target(file));
        });
    if (!profile) {
        if (!quiet)
            m_common.messages.showError(
                "That isn't a UAD System Profile",
                lastComponent(file) + " has no “UAD-2 Plug-in Authorizations” list. In UAD Meter & "
                                      "Control Panel, open System Info and choose Save.");
        co_return false;
    }
    // Kept in whole seconds because importNewerUADProfile compares it that way. The current time
    // stands in when the file's details can't be had.
    const QDateTime modified = wholeSeconds(info ? info->modified : mac.clock.now());
    try {
        UADSaved::change(mac, m_common.writer, [&, &profile = profile](UADSaved &saved) {
            saved.profile = profile;
            saved.source = file;
            saved.sourceModified = modified;
        });
    } catch (const Failure &failure) {
        if (!quiet) m_common.messages.showError("Couldn't keep the UAD profile", failure.text());
        co_return false;
    }
    // The first import that succeeds turns automatic import on, and the watcher is set again to
    // take in the search folders.
    if (!mac.defaults.get<bool>("uadAutoImport").value_or(false)) {
        mac.defaults.set("uadAutoImport", true);
        startUADWatching();
    }
    say("UAD profile imported (" + QString::number(profile->products.size()) + " products)");
    refreshRig(true);
    co_return true;
}

QCoro::Task<bool> Rigs::importNewerUADProfile()
{
    Mac &mac = m_common.mac;
    if (!now().uadEnabled || !mac.defaults.get<bool>("uadAutoImport").value_or(false))
        co_return false;
    try {
        const QStringList folders = UADProfile::searchFolders(mac.places);
        const auto newest = co_await m_common.reachability.on(
            m_scope, folders.first(),
            [&files = mac.files, folders] { return UADProfile::newest(files, folders); });
        if (!newest) co_return false;
        const auto known = UADSaved::read(mac).sourceModified;
        // Both dates are cut to seconds alike, so the file imported last counts as known and isn't
        // imported again at every look.
        if (known && wholeSeconds(newest->modified) <= *known) co_return false;
        co_return co_await importUADProfile(newest->path, true);
    } catch (const NoAnswer &) {
        // A folder that doesn't answer counts as having nothing newer.
        co_return false;
    }
}

void Rigs::look(bool again)
{
    // The lambda captures nothing and takes `rigs` as a parameter: a coroutine's frame keeps its
    // parameters, but captures would be gone with the lambda when `look` returns.
    const auto looking = [](Rigs &rigs, bool again) -> QCoro::Task<> {
        // A successful import has already forced a refresh, so this one is only for the other
        // case.
        if (!co_await rigs.importNewerUADProfile() && again) rigs.refreshRig(false);
    };
    m_common.messages.start(m_scope, looking(*this, again), "Couldn't read this Mac's plug-ins");
}

QCoro::Task<> Rigs::chooseUADProfile()
{
    Mac &mac = m_common.mac;
    mac.application.activate();
    const QStringList chosen = co_await mac.dialogs.open(
        m_scope, {.message = "Choose a UAD System Profile: in UAD Meter & Control Panel, open "
                             "System Info and choose Save (it's saved as UADSystemProfile.txt).",
                  .prompt = "Import",
                  .folder = mac.places.desktop(),
                  .extensions = {"txt"}});
    if (!chosen.isEmpty()) co_await importUADProfile(chosen.first(), false);
}

// Needs an inventory with licence data and does nothing without it. An empty result gets a message
// in place of an empty plan.
void Rigs::planUADMove()
{
    const auto rig = now().thisRig;
    if (!rig || !rig->uad) return;
    const QList<RigPlugin> unlicensed = rig->uad->unlicensed(*rig);
    if (unlicensed.isEmpty())
        return m_common.messages.showError(
            "No unlicensed UAD plug-ins",
            "Every UAD plug-in in Plug-Ins on this Mac is authorized, activated or kept.");
    change(m_now, [&](RigsState &now) {
        now.uadPlan = std::make_shared<const QList<RigPlugin>>(unlicensed);
    });
}

// Answers from the inventory last read and not from the saved file, so a change shows only after a
// refresh.
bool Rigs::uadKept(const QString &file) const
{
    const auto rig = now().thisRig;
    return rig && rig->uad && rig->uad->keep && rig->uad->keep->contains(file);
}

void Rigs::toggleUADKeep(const QString &file)
{
    try {
        UADSaved::change(m_common.mac, m_common.writer, [&](UADSaved &saved) {
            // removeOne tells whether the bundle was listed. If it wasn't, it is added, so two
            // toggles lead back to the same choice.
            if (!saved.keep.removeOne(file)) saved.keep << file;
        });
    } catch (const Failure &failure) {
        return m_common.messages.showError("Couldn't change Keep", failure.text());
    }
    refreshRig(true);
}

void Rigs::setUADEnabled(bool on)
{
    m_common.mac.defaults.set("uadEnabled", on);
    change(m_now, [&](RigsState &now) {
        now.uadEnabled = on;
        if (!on) now.uadPlan.reset();
        now.status = on ? "UAD licences on" : "UAD licences off";
    });
    // Comes after the state has changed, because startUADWatching reads uadEnabled from there.
    startUADWatching();
    refreshRig(true);
}
