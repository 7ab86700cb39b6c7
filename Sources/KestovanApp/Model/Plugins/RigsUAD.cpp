#include "KestovanApp/Model/Plugins/RigTexts.h"
#include "KestovanApp/Model/Plugins/Rigs.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/UADLicensing.h"

static constexpr qint64 largestProfile = 16 << 20;

static std::optional<UADProfile> profileIn(Mac &mac, const QString &file)
{
    try {
        const QByteArray bytes = mac.files.read(file, largestProfile);
        return UADProfile::parse(decodeUtf8(bytes).value_or(QString::fromLatin1(bytes)),
                                 mac.clock.zone());
    } catch (const FileError &) {
        return {};
    }
}

void Rigs::startUADWatching()
{
    Mac &mac = m_common.mac;
    if (!now().uadEnabled) return m_uadWatcher->watch({});
    QStringList folders{UADLicensing::authFolder(mac.places)};
    if (mac.defaults.get<bool>("uadAutoImport").value_or(false))
        folders << UADProfile::searchFolders(mac.places);
    m_uadWatcher->watch(folders);
}

bool Rigs::importUADProfile(const QString &file, const std::optional<QDateTime> &modified,
                            bool quiet)
{
    Mac &mac = m_common.mac;
    const auto profile = profileIn(mac, file);
    if (!profile) {
        if (!quiet)
            m_common.messages.showError(
                "That isn't a UAD System Profile",
                lastComponent(file) + " has no “UAD-2 Plug-in Authorizations” list. In UAD Meter & "
                                      "Control Panel, open System Info and choose Save.");
        return false;
    }
    UADSaved saved = UADSaved::read(mac);
    saved.profile = profile;
    saved.source = file;
    saved.sourceModified = wholeSeconds(modified.value_or(mac.clock.now()));
    try {
        saved.save(mac, m_common.writer);
    } catch (const Failure &failure) {
        if (!quiet) m_common.messages.showError("Couldn't keep the UAD profile", failure.text());
        return false;
    }
    if (!mac.defaults.get<bool>("uadAutoImport").value_or(false)) {
        mac.defaults.set("uadAutoImport", true);
        startUADWatching();
    }
    say("UAD profile imported (" + QString::number(profile->products.size()) + " products)");
    refreshRig(true);
    return true;
}

bool Rigs::importNewerUADProfile()
{
    Mac &mac = m_common.mac;
    if (!now().uadEnabled || !mac.defaults.get<bool>("uadAutoImport").value_or(false)) return false;
    const auto newest = UADProfile::newest(mac.files, UADProfile::searchFolders(mac.places));
    if (!newest) return false;
    const auto known = UADSaved::read(mac).sourceModified;
    if (known && wholeSeconds(newest->modified) <= *known) return false;
    return importUADProfile(newest->path, newest->modified, true);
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
    if (chosen.isEmpty()) co_return;
    const auto info = mac.files.target(chosen.first());
    importUADProfile(chosen.first(), info ? std::optional(info->modified) : std::nullopt, false);
}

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

bool Rigs::uadKept(const QString &file) const
{
    const auto rig = now().thisRig;
    return rig && rig->uad && rig->uad->keep && rig->uad->keep->contains(file);
}

void Rigs::toggleUADKeep(const QString &file)
{
    UADSaved saved = UADSaved::read(m_common.mac);
    if (!saved.keep.removeOne(file)) saved.keep << file;
    try {
        saved.save(m_common.mac, m_common.writer);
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
        now.status = on ? "UAD licences on" : "UAD licences off";
    });
    startUADWatching();
    refreshRig(true);
}
