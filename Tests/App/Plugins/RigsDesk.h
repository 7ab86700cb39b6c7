#pragma once

#include "Fixtures/TestStudio.h"
#include "KestovanApp/Model/Plugins/Rigs.h"
#include "Studio/Samples/PluginSamples.h"
#include "Studio/Samples/RigSamples.h"

// The rigs' owner on a studio Mac with plug-ins, and two other rigs in its folder.
struct RigsDesk {
    const QString folder = "/Users/anna/Documents/Kestovan";
    const PluginInventory::Paths paths;

    TestStudio studio;
    Common common{studio.mac};
    SafeWriter &writer = common.writer;
    AppSettings &settings = common.settings;
    ProToolsRun &proTools = common.proTools;
    SignedIn signedIn{common};
    Library library{common, signedIn};
    ProToolsPrefs prefs{common, library};
    std::unique_ptr<Rigs> rigs; // made once the studio has what it finds

    explicit RigsDesk(bool withOthers = true)
    {
        studio.defaults.set("rigID", "THIS");
        studio.defaults.set("rigName", "Studio A");
        installPlugins(studio);
        if (withOthers) installRigs(studio);
        rigs = std::make_unique<Rigs>(common, library, prefs);
    }

    RigsPackage package(const QString &in = {})
    {
        return RigsPackage::in(studio.mac, in.isEmpty() ? folder : in);
    }
    // Until nothing runs in the background, and what followed from it is done.
    void settle()
    {
        for (int quiet = 0; quiet < 3; ++quiet) {
            if (studio.background.busy()) quiet = 0;
            studio.runUntil([&] { return !studio.background.busy(); });
            QCoreApplication::processEvents();
        }
    }
    void wait(std::chrono::milliseconds time) { studio.clock.advance(time); }
    void refresh(bool force = false)
    {
        rigs->refreshRig(force);
        settle();
    }
    // Titles of what was asked or told since the last call.
    QStringList asked()
    {
        QStringList titles;
        for (const Question &question : std::exchange(studio.dialogs.asked, {}))
            titles << question.title;
        return titles;
    }
    QString active(const QString &file) const { return paths.plugIns + '/' + file; }
    QString unused(const QString &file) const { return paths.unused + '/' + file; }
};
