/*
 * Shows the program's memory and the open dialogs as menus and windows, and carries presses back
 * into them. A choice in a dialog stays in that dialog until closeDialog() accepts it and hands it
 * to keep(); a menu choice goes to keep() at once. tellOfWindows() compares the windows with those
 * it last told of and sends the notifications. m_stateLock isn't recursive, so it is held briefly
 * and released before calling a method that takes it.
 */
#include "Studio/StudioProToolsScreen.h"

#include "KestovanKit/Base/TextRules.h"
#include "Studio/Studio.h"

#include <QUrl>

using Dialog = StudioProToolsDialog;

StudioProToolsScreen::StudioProToolsScreen(Studio &studio, StudioProTools &proTools)
    : StudioScreen(studio, proTools), m_proTools(proTools),
      m_windowChanges(proTools.changed.subscribe([this] { tellOfWindows(); }))
{
}

QStringList StudioProToolsScreen::windowNames() const
{
    // The names only serve to tell windows apart. A dialog goes by its number, so closing and
    // reopening it counts as a new window, and a session counts once although it has two windows.
    QStringList names;
    if (const auto alert = m_proTools.alert()) names << "? " + alert->text;
    {
        const QMutexLocker locked(&m_stateLock);
        for (const Dialog &dialog : m_dialogs)
            names << QString::number(dialog.number);
    }
    if (const QString session = m_proTools.session(); !session.isEmpty()) names << session;
    return names;
}

void StudioProToolsScreen::tellOfWindows()
{
    // No process, no dialogs: they are dropped here so that the next start doesn't bring them
    // back.
    if (!m_proTools.pid()) {
        const QMutexLocker locked(&m_stateLock);
        m_dialogs.clear();
    }
    const QStringList now = windowNames(), before = std::exchange(m_told, now);
    const bool unsaved = m_proTools.hasUnsavedChanges();
    const bool retitled = std::exchange(m_toldUnsaved, unsaved) != unsaved;
    const auto tell = [this](const QString &notification) {
        m_studio.accessibility.notify(m_proTools.pid(), notification);
    };
    const auto hasOthers = [](const QStringList &windows, const QStringList &than) {
        return std::any_of(windows.begin(), windows.end(),
                           [&](const QString &window) { return !than.contains(window); });
    };
    // Each kind is told once, however many windows came or went. If a dialog 7 opens in front of a
    // session, 7 is new and also first, so creation, main window and focus are told, but no
    // destruction.
    if (hasOthers(now, before)) tell("AXWindowCreated");
    if (hasOthers(before, now)) tell("AXUIElementDestroyed");
    if (now.value(0) != before.value(0)) {
        tell("AXMainWindowChanged");
        tell("AXFocusedWindowChanged");
    }
    if (retitled) tell("AXTitleChanged");
}

const LoaderFiles::Maps &StudioProToolsScreen::maps()
{
    const QMutexLocker locked(&m_stateLock);
    // Loaded at first use. The reference returned outlives the lock, which works because a
    // std::list leaves its elements in place when keepElsewhere() appends another.
    if (m_maps.empty()) m_maps.push_back(LoaderFiles::Maps::bundled(m_studio.mac));
    return m_maps.back();
}

void StudioProToolsScreen::keepElsewhere(const QMap<QString, QList<SpanRef>> &places)
{
    LoaderFiles::Maps moved = maps();
    moved.settings = moved.settings.overriding(places);
    {
        const QMutexLocker locked(&m_stateLock);
        m_maps.push_back(std::move(moved));
    }
    changed();
}

StudioProToolsScreen::Memory StudioProToolsScreen::memory() const
{
    try {
        return m_proTools.memory();
    } catch (const Failure &) {
        return {};
    }
}

QStringList StudioProToolsScreen::value(const Memory &memory, const QString &key,
                                        const QList<SpanRef> &spans,
                                        const QStringList &factory) const
{
    QStringList value;
    try {
        for (const SpanRef &span : spans)
            if (memory) value << memory->hex(span);
    } catch (const PrefsError &) {
        // Parts read before the failure are dropped too, so a value never comes half from memory.
        // Without spans or memory it is empty as well, and then m_own decides, and after it the
        // factory value.
        value.clear();
    }
    if (!value.isEmpty()) return value;
    const QMutexLocker locked(&m_stateLock);
    return m_own.value(key, factory);
}

void StudioProToolsScreen::keep(const QString &key, const QList<SpanRef> &spans,
                                const QStringList &value)
{
    try {
        // A missing or unreadable part is passed on as empty bytes. If one span throws, the later
        // ones aren't tried, while those before it stay written.
        for (qsizetype i = 0; i < spans.size(); ++i)
            m_proTools.hold(spans[i], bytesFromHex(value.value(i)).value_or(QByteArray()));
    } catch (const Failure &) {
        // Its preferences file has no place for it.
    }
    {
        const QMutexLocker locked(&m_stateLock);
        // Kept here even when the memory took it; value() asks the memory first and comes here
        // only when that yields nothing.
        m_own.insert(key, value);
    }
    changed();
}

QList<StudioControl> StudioProToolsScreen::draw()
{
    // Read once, so that menus and windows of one drawing show the same state.
    const Memory memory = this->memory();
    const QSet<QString> greyedOut = this->greyedOut.now();
    QList<StudioMenuItem> items = menuItems(memory);
    // Runs before greying out, which therefore goes by the altered paths. The windows are altered
    // before the menu bar is put in front, so that alteration doesn't get to see it.
    if (const auto alter = alterMenus.now()) alter(items);
    for (StudioMenuItem &item : items)
        if (greyedOut.contains(item.path.join(" › "))) item.enabled = false;
    QList<StudioControl> shown = windows(memory);
    if (const auto alter = alterWindows.now()) alter(shown);
    shown.prepend(studioMenuBar(items));
    return shown;
}

static StudioControl alertWindow(StudioProTools &proTools, const StudioProgram::Alert &alert)
{
    StudioControl window{"AXWindow", "", {{"AXModal", 1.0}, {"AXSubrole", "AXDialog"}}};
    window.children << StudioControl{"AXStaticText", "", {{"AXValue", alert.text}}};
    for (const QString &title : alert.buttons) {
        StudioControl button{"AXButton", title};
        button.actions.insert("AXPress", [&proTools, title] { proTools.answer(title); });
        window.children << button;
    }
    return window;
}

QList<StudioControl> StudioProToolsScreen::windows(const Memory &memory)
{
    QList<StudioControl> windows;
    if (const auto alert = m_proTools.alert()) windows << alertWindow(m_proTools, *alert);

    Dialog::Surroundings around;
    around.settings = maps().settings.settings;
    around.value = [this, memory](const Setting &setting) {
        return value(memory, setting.label, setting.spans, setting.factory);
    };
    const auto among = [](const QSet<QString> &labels) {
        return [labels](const Setting &setting) { return labels.contains(setting.label); };
    };
    around.greyedOut = among(greyedOut.now());
    around.refused = among(refused.now());
    // Works on a copy: drawing a dialog calls around.value, which may take m_stateLock in value()
    // and would block if it were held here.
    QList<Dialog> dialogs;
    {
        const QMutexLocker locked(&m_stateLock);
        dialogs = m_dialogs;
    }
    for (const Dialog &dialog : dialogs) {
        const int number = dialog.number;
        around.change = [this, number](std::function<void(Dialog &)> change) {
            return [=, this] {
                if (m_proTools.alert()) return; // it wants its answer first
                const QMutexLocker locked(&m_stateLock);
                // Looks the dialog up by number, since the drawn one was a copy; if it has closed
                // meanwhile, nothing happens. The change runs under the lock and so must touch
                // nothing but the dialog.
                for (Dialog &dialog : m_dialogs)
                    if (dialog.number == number) change(dialog);
            };
        };
        around.close = [this, number](bool accept) { closeDialog(number, accept); };
        windows << dialog.draw(around);
    }

    const QString session = m_proTools.session();
    if (session.isEmpty()) return windows;
    const QString name = fileTitle(session);
    const QString url = QString::fromLatin1(QUrl::fromLocalFile(session).toEncoded());
    for (const QString &title : {"Edit: " + name, "Mix: " + name})
        windows << StudioControl{
            "AXWindow", title, {{"AXDocument", url}, {"AXSubrole", "AXStandardWindow"}}};
    return windows;
}

void StudioProToolsScreen::openDialog(const QString &title, const QStringList &tabs)
{
    {
        const QMutexLocker locked(&m_stateLock);
        // A dialog with this title that is already open stays as it is and where it is.
        for (const Dialog &dialog : m_dialogs)
            if (dialog.title == title) return;
        m_dialogs.prepend({++m_opened, title, tabs, tabs.value(0)});
    }
    tellOfWindows();
}

void StudioProToolsScreen::closeDialog(int number, bool accept)
{
    if (dialogsStay || m_proTools.alert()) return;
    QMap<QString, QStringList> values;
    {
        const QMutexLocker locked(&m_stateLock);
        for (const Dialog &dialog : m_dialogs)
            if (dialog.number == number && accept) values = dialog.values;
        // The values are copied out first, as they go with the dialog. Without accept the copy
        // stays empty, so nothing is kept and no file is written.
        m_dialogs.removeIf([=](const Dialog &dialog) { return dialog.number == number; });
    }
    tellOfWindows();
    for (auto set = values.begin(); set != values.end(); ++set)
        if (const Setting *setting = maps().settings.setting(set.key()))
            keep(setting->label, setting->spans, *set);
    if (!values.isEmpty()) m_proTools.writePreferences();
}
