/*
 * Works through the jobs one after another, each with a window driver of its own: open, select the
 * tab, set the pop-ups, record, cancel. The tab must come before the pop-ups, which are looked for
 * on it. An exception leaves the loop and takes the results gathered so far with it.
 */
#include "KestovanKit/ProTools/WindowDump.h"

#include "KestovanKit/ProTools/DrivenWindow.h"

using namespace std::chrono_literals;

static QList<WindowDump::Control> recorded(const WindowPage &page)
{
    static const QStringList roles{"AXCheckBox",   "AXRadioButton", "AXPopUpButton", "AXTextField",
                                   "AXStaticText", "AXSlider",      "AXComboBox"};
    QList<WindowDump::Control> found;
    for (const ShownControl &control : page.controls()) {
        if (!roles.contains(control.role)) continue;
        // A control without a frame is recorded with zeros for position and size.
        const QRectF frame = control.frame.value_or(QRectF());
        found << WindowDump::Control{control.role,        control.title,   control.value,
                                     control.description, control.enabled, frame.x(),
                                     frame.y(),           frame.width(),   frame.height()};
    }
    return found;
}

QCoro::Task<WindowDump::Result> WindowDump::run(ProToolsMenus menus, Clock &clock, Scope &scope,
                                                QList<Job> jobs)
{
    menus.appElement(); // tells that Pro Tools can't be reached even when there is nothing to do
    Result result;
    for (const Job &job : jobs) {
        DrivenWindow window(menus, clock, scope);
        co_await window.openAny(job.menu, job.name);
        if (job.tab) co_await window.selectTab(*job.tab);
        for (const QStringList &popup : job.popups.value_or(QList<QStringList>())) {
            // Entries without exactly three parts are passed over silently.
            if (popup.size() != 3) continue;
            // No group means that the label is looked for on the whole page.
            const auto group = popup[0].isEmpty() ? std::nullopt : std::optional(popup[0]);
            co_await window.set(
                {{PrefsReading::Kind::Popup, job.tab.value_or(QString()), group, popup[1], {}},
                 popup[2]});
            co_await window.refresh(400ms); // other controls may follow the choice
        }
        // Recorded before the window is cancelled; a repeated job name replaces the earlier
        // result.
        result.insert(job.name, recorded(window.page()));
        co_await window.cancel();
    }
    co_return result;
}
