#pragma once

#include "KestovanKit/Preferences/PrefsWriter.h"
#include "KestovanKit/ProTools/LiveMap.h"
#include "KestovanKit/Profiles/Profile.h"
#include "Mac/Mac.h"

// Why a profile wasn't loaded. Unless this Mac is `unchanged`, the text says what couldn't be put
// back, and a revert can still do it.
class LoaderError : public Failure {
public:
    LoaderError(const QString &text, bool unchanged) : Failure(text), unchanged(unchanged) {}
    const bool unchanged;
};

// Loads profiles from a drive into this Mac while Pro Tools is closed, and puts the Mac back as
// it was before the first of them. All that it remembers lies in its own folder. `entries` works
// on any thread, the rest on the main one, where nothing that takes long is done.
class DiskLoader {
public:
    static constexpr int backupsKept = 10;

    // One profile file: its profile, or the problem why it can't be loaded.
    struct Entry {
        QString path;
        QString name; // the file's, without its extension
        std::optional<Profile> profile;
        std::optional<QString> problem;
    };

    struct Maps {
        SettingsMap settings;
        LiveMap live;
        std::shared_ptr<const BlockSchema> schema;
        static Maps bundled(Mac &mac); // throws PrefsError, FileError or JsonError
    };

    // A setting of the Options menu or of the Mac, and the value wanted for it.
    struct Choice {
        QString id;
        QString name;
        QString value;
        bool operator==(const Choice &) const = default;
    };

    struct Plan {
        MergeEngine::Plan prefs;
        QList<Choice> options;
        QStringList optionsNeedSession;     // names of those that only an open session takes
        QMap<QString, QString> mac;         // key: value
        QMap<QString, QStringList> leftOut; // label: plug-ins that aren't installed here

        int count() const { return prefsCount() + int(mac.size()); }
        int prefsCount() const
        {
            return int(prefs.changes.size() + prefs.fileChanges.size() + options.size());
        }
    };

    struct Report {
        int loaded = 0;         // settings of Pro Tools
        QStringList macApplied; // keys
        QStringList macFailed;
        QStringList notAsWritten; // labels
    };

    struct Loaded {
        QStringList profiles; // in the order in which they were loaded
        QDateTime since;
    };

    struct Reverted {
        QList<Choice> left;    // Mac settings that couldn't be set back, with the value they had
        bool forgotten = true; // else the loads are still on record, and a revert is still offered
    };

    explicit DiskLoader(Mac &mac);

    QString folder() const;

    // The profiles in the folder and in "Profiles" inside it, in Finder order.
    QList<Entry> entries(const QString &folder) const;
    Entry entry(const QString &path) const;

    // What loading the entry would change now. `installed`: the ids of this Mac's plug-ins; with
    // none known nothing is left out. Throws Failure when Pro Tools' preferences can't be read.
    Plan plan(const Entry &entry, const Maps &maps, const QSet<QString> &installed,
              bool includeMac) const;
    // Throws LoaderError.
    QCoro::Task<Report> load(Scope &scope, Entry entry, Maps maps, QSet<QString> installed,
                             bool includeMac);

    bool canRevert() const;
    std::optional<Loaded> loadedSinceRevert() const;
    // Undoes all loads since the last revert. Throws Failure; it can be tried again then.
    QCoro::Task<Reverted> revert(Scope &scope);

    // The bytes of a preferences file with these options written in. Throws PrefsError.
    static QByteArray withOptions(const QByteArray &prefs, const QList<Choice> &options,
                                  const Maps &maps);

private:
    struct State;

    using MacValues = QMap<QString, QString>;

    // What of the Mac's settings a load would change.
    MacValues macChanges(const Entry &entry) const;
    // These two work on any thread. `mac`: what the settings that the load will change are now.
    Report loadFiles(const Entry &entry, const Maps &maps, const QSet<QString> &installed,
                     const MacValues &mac);
    MacValues revertFiles(); // the Mac's settings to go back to
    Plan planFor(const Entry &entry, const PrefsFile &target, const Maps &maps,
                 const QSet<QString> &installed) const;
    PrefsWriter writer(const Maps &maps);
    QString backup(const QString &path, const QString &label);

    QString statePath() const { return folder() + "/last-load.json"; }
    std::optional<State> state() const;
    void remember(const UndoInfo &undo, const MacValues &mac, const QString &name);
    void forget(const std::optional<QByteArray> &earlier);
    bool isAsBefore(const UndoInfo &undo) const;

    Mac &m_mac;
    SafeWriter m_writer;
};
