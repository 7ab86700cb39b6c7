/*
 * Sets up a studio Mac with Kestovan and Ostrelle installed and gives tests the means to act on
 * their windows. Tests call start(), then press buttons, choose from menus and answer sheets; each
 * of these ends in pass(), so the programs have had their turn before the next check. model() and
 * window() reach into the running Kestovan and can't be used before it is open or after it has
 * quit.
 */
#pragma once

#include "Fixtures/TestStudio.h"
#include "KestovanApp/Features/Main/ProfileMenu.h"
#include "Layout/Hands.h"
#include "Mac/Plist.h"
#include "Studio/FurnishedStudio.h"
#include "Studio/Samples/MainAppSample.h"
#include "StudioPanel/StudioPanel.h"
#include "StudioPrograms/StudioPrograms.h"

#include <QAbstractButton>
#include <QLabel>

using namespace std::chrono_literals;

// The programs with their real windows on a furnished studio Mac, and somebody before them.
struct ProgramDesk : TestStudio {
    inline static const QString kestovan = "/Applications/Kestovan.app",
                                id = "com.kestovan.Kestovan",
                                loader = "/Volumes/TRAVEL/Ostrelle.app",
                                profiles = "/Users/anna/Documents/Kestovan/Profiles";

    ProgramDesk()
    {
        furnish(*this);
        installMainApp(*this);
        const QString carried = kestovan + "/Contents/Resources/Ostrelle.app";
        put(carried + "/Contents/Info.plist",
            writePlist(Value::Dictionary{{"CFBundleDisplayName", "Ostrelle"},
                                         {"CFBundleExecutable", "Ostrelle"},
                                         {"CFBundleIdentifier", "com.kestovan.Ostrelle"},
                                         {"CFBundleVersion", "1"},
                                         {"KVMainAppName", "Kestovan"},
                                         {"KVMainBundleID", id}}));
        put(carried + "/Contents/MacOS/Ostrelle", "program");
        // The loader gets the very maps that installMainApp has put into Kestovan, so this has to
        // come after it.
        for (const char *name : {"settings-map", "block-schema", "live-map"}) {
            const QString file = QString("/Contents/Resources/") + name + ".json";
            put(carried + file, files.read(kestovan + file));
        }
        // Copied only once the carried app is complete, as the drive gets what is there at this
        // moment.
        files.copy(carried, loader);
        defaults.set("openAtLoginDefaulted", true, id);
        // Last, so that the programs are made on a Mac that is already furnished.
        programs = std::make_unique<StudioPrograms>(*this);
    }
    ~ProgramDesk() { programs.reset(); }

    void start()
    {
        workspace.open(kestovan);
        pass(10s);
    }
    void pass(Clock::Duration time = 1s)
    {
        // Hides the pass() of TestStudio, to add turn() after the time has gone by.
        TestStudio::pass(time);
        turn();
    }

    AppModel &model() const { return programs->kestovan->model(); }
    QWidget &window(Window which = Window::Main) const
    {
        return *programs->kestovan->windows().at(which);
    }

    // What is open, by title: Qt's own order is another each time.
    static QWidgetList windows()
    {
        QWidgetList open;
        for (QWidget *top : QApplication::topLevelWidgets())
            if (top->isVisible()) open << top;
        std::ranges::sort(open, {}, &QWidget::windowTitle);
        return open;
    }
    // What asks or tells something, whichever window it stands on.
    static QDialog *sheet()
    {
        // With two dialogs open, the first by title is taken.
        for (QWidget *window : windows())
            if (auto *dialog = qobject_cast<QDialog *>(window)) return dialog;
        return nullptr;
    }
    static QString asked() { return sheet() ? sheet()->windowTitle() : QString(); }
    void answer(const QString &button)
    {
        // Stops before the null sheet is used, but leaves only this helper.
        QVERIFY2(sheet(), qPrintable("nothing asks for " + button));
        press(*sheet(), button);
    }
    void press(QWidget &in, const QString &title)
    {
        for (auto *button : in.findChildren<QAbstractButton *>())
            if (QString(button->text()).replace("&&", "&").startsWith(title) &&
                button->isVisible() && button->isEnabled()) {
                button->click();
                // Leaves the loop at once, because the click may have deleted other buttons in the
                // list.
                return pass();
            }
        QFAIL(qPrintable("no button " + title + " in " + in.windowTitle()));
    }
    // Of the menu bar's icon, or of a profile in the list.
    void choose(const QList<Action> &menu, const QString &title)
    {
        const Action entry = in(menu, title);
        // An entry that isn't found has no run, so it fails here too.
        QVERIFY2(entry.enabled && entry.run, qPrintable("can't choose " + title));
        entry.run();
        pass();
    }
    static Action in(const QList<Action> &menu, const QString &title)
    {
        // Looks at each entry before what lies below it, so a submenu's own title can be found.
        // Headings can't match, but their entries can. An empty title in the result means that
        // nothing was found.
        for (const Action &entry : menu) {
            if (entry.title.startsWith(title) && entry.look != Action::Heading) return entry;
            const QList<Action> below = entry.menu ? entry.menu() : entry.submenu;
            if (const Action inner = in(below, title); !inner.title.isEmpty()) return inner;
        }
        return {};
    }
    QList<Action> profileMenuOf(const QString &name)
    {
        return profileMenu(model(), profiles + u'/' + name + ".kestovan");
    }

    std::unique_ptr<StudioPrograms> programs;
};
