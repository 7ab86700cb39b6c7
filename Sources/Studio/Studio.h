#pragma once

#include "Mac/Mac.h"
#include "Studio/StudioAccessibility.h"
#include "Studio/StudioApplication.h"
#include "Studio/StudioBackground.h"
#include "Studio/StudioClock.h"
#include "Studio/StudioDefaults.h"
#include "Studio/StudioEuControl.h"
#include "Studio/StudioFiles.h"
#include "Studio/StudioFinder.h"
#include "Studio/StudioInput.h"
#include "Studio/StudioLogin.h"
#include "Studio/StudioMachine.h"
#include "Studio/StudioPeople.h"
#include "Studio/StudioProTools.h"
#include "Studio/StudioProToolsScreen.h"
#include "Studio/StudioScripting.h"
#include "Studio/StudioSettingsReader.h"
#include "Studio/StudioWeb.h"
#include "Studio/StudioWorkspace.h"

class StudioSeat;

// A studio Mac in a folder. The folder holds its disk from "/" on; nothing outside is touched.
class Studio {
public:
    explicit Studio(const QString &root, StudioClock::Time time = StudioClock::Time::ByHand,
                    const QString &home = "/Users/anna");

    StudioClock clock;
    StudioFiles files;
    StudioPlaces places;
    StudioSystem system;
    StudioScreens screens;
    StudioApplication application;
    StudioDefaults defaults;
    StudioWorkspace workspace;
    StudioProcesses processes;
    StudioDevices devices;
    StudioEvents events;
    StudioScripts scripts;
    StudioAccessibility accessibility;
    StudioNotifications notifications;
    StudioDialogs dialogs;
    StudioLoginItem loginItem;
    StudioWeb web{clock};
    StudioSettingsReader dock{files, defaults}, inputSettings{files, defaults};
    StudioFinder finder{*this};
    StudioLogin login{*this};
    StudioProTools proTools{*this}; // installed on request, as is the next
    StudioEuControl euControl{*this};
    const std::shared_ptr<StudioProToolsScreen> proToolsScreen =
        std::make_shared<StudioProToolsScreen>(*this, proTools);
    StudioBackground background;      // ends before those: its work reads them
    StudioScripting scripting{*this}; // ends first: the work waits for its answers

    Mac mac{application, places,    system,        clock,         background, files,
            defaults,    workspace, processes,     accessibility, events,     scripts,
            screens,     devices,   notifications, dialogs,       loginItem,  web};

    // The programs that have a place here, in the order in which they came.
    QList<StudioSeat *> seats;
    Event<> seatsChanged; // also when one has a new notification

    // The program's bundle holds the resources that lie in this folder of the real disk.
    void useResources(const QString &folder);

    // Lets things happen until `done`, a clock moved by hand going on to whatever comes next.
    // Throws Failure when nothing is left that could happen.
    void runUntil(const std::function<bool()> &done);

    // Runs a task to its end, and gives its value or its exception.
    template <class T>
    T await(QCoro::Task<T> task)
    {
        std::exception_ptr error;
        std::optional<std::conditional_t<std::is_void_v<T>, bool, T>> value;
        const auto follow = [&]() -> QCoro::Task<> {
            try {
                if constexpr (std::is_void_v<T>) {
                    co_await task;
                    value = true;
                } else {
                    value = co_await task;
                }
            } catch (...) {
                error = std::current_exception();
            }
        };
        const auto following = follow();
        runUntil([&] { return value || error; });
        if (error) std::rethrow_exception(error);
        if constexpr (!std::is_void_v<T>) return std::move(*value);
    }
};
