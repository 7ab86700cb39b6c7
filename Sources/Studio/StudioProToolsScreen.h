#pragma once

#include "KestovanKit/Disk/LoaderFiles.h"
#include "Studio/StudioMenuBar.h"
#include "Studio/StudioProToolsDialog.h"

#include <QSet>

class StudioProTools;

// The menus and windows of the studio's Pro Tools. Its Options menu is that of the live map, its
// Preferences and the dialogs beside them hold the settings of the settings map.
class StudioProToolsScreen : public StudioScreen {
public:
    StudioProToolsScreen(Studio &studio, StudioProTools &proTools);

    // What it has, and where it keeps that. Read together once: the program that they come with may
    // be removed. Any thread.
    const LoaderFiles::Maps &maps();
    // As in another version. By label.
    void keepElsewhere(const QMap<QString, QList<SpanRef>> &places);
    QList<StudioMenuItem> optionsMenu() { return options(memory()); }
    // By label, or by menu path ("Options › Click").
    OnRequest<QSet<QString>> greyedOut{{}, m_redraw}, refused{{}, m_redraw};
    // Names at the top of the AudioSuite menu.
    OnRequest<QStringList> audioSuiteFavorites{{}, m_redraw};
    bool dialogsStay = false; // neither "OK" nor "Cancel" closes them
    // What a session brings along is in force once it opens, and is saved with it.
    void takeSettings(const QMap<QString, QStringList> &ofSession);
    QMap<QString, QStringList> settingsForSession();

    // Other things to see than the usual ones. Any thread.
    OnRequest<std::function<void(QList<StudioMenuItem> &)>> alterMenus{{}, m_redraw};
    OnRequest<std::function<void(QList<StudioControl> &)>> alterWindows{{}, m_redraw};

protected:
    QList<StudioControl> draw() override;

private:
    using Memory = std::optional<PrefsFile>;
    Memory memory() const; // nothing when its bytes are no preferences file
    // From memory, else as this Pro Tools alone knows it.
    QStringList value(const Memory &memory, const QString &key, const QList<SpanRef> &spans,
                      const QStringList &factory) const;
    void keep(const QString &key, const QList<SpanRef> &spans, const QStringList &value);

    struct Kept {
        QString key;
        QList<SpanRef> spans;
        QStringList factory;
    };
    QList<Kept> keptInSessions();

    QList<StudioMenuItem> menuItems(const Memory &memory);
    QList<StudioMenuItem> options(const Memory &memory);
    QList<StudioControl> windows(const Memory &memory);
    QStringList windowNames() const;
    void tellOfWindows();
    void openDialog(const QString &title, const QStringList &tabs);
    void closeDialog(int number, bool accept);

    StudioProTools &m_proTools;
    mutable QMutex m_stateLock;            // of what follows
    std::list<LoaderFiles::Maps> m_maps;   // the last holds; somebody may still read one before it
    QList<StudioProToolsDialog> m_dialogs; // front to back
    QMap<QString, QStringList> m_own;      // settings that aren't in the preferences file
    int m_opened = 0;
    QStringList m_told; // the windows, front to back
    bool m_toldUnsaved = false;
    Subscription m_windowChanges;
};
