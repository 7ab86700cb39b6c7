#pragma once

#include "KestovanKit/Disk/LoadRecord.h"
#include "KestovanKit/Preferences/PrefsWriter.h"
#include "KestovanKit/ProTools/LiveMap.h"
#include "KestovanKit/Profiles/Profile.h"

// Why a profile wasn't loaded. Unless this Mac is `unchanged`, the text says what couldn't be put
// back, and a revert can still do it.
class LoaderError : public Failure {
public:
    LoaderError(const QString &text, bool unchanged) : Failure(text), unchanged(unchanged) {}
    const bool unchanged;
};

// All that the portable loader does with files: profiles, Pro Tools' preferences, and its own
// record. A cheap value. Any thread.
class LoaderFiles {
public:
    // One profile file: its profile, or the problem why it can't be loaded.
    struct Entry {
        QString path;
        QString name; // the file's; without its date where no other has it
        std::optional<Profile> profile;
        std::optional<QString> problem;
    };

    struct Maps {
        SettingsMap settings;
        LiveMap live;
        std::shared_ptr<const BlockSchema> schema;
        static Maps bundled(const AnyThread &mac); // throws PrefsError, FileError or JsonError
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
        bool revertsAll = true;   // else only what was here before this load can be brought back
    };

    struct Loaded {
        QStringList profiles; // in the order in which they were loaded
        QDateTime since;
    };

    explicit LoaderFiles(const AnyThread &mac) : m_mac(mac), m_record(mac) {}

    // The profiles in the folder and in "Profiles" inside it, in Finder order.
    QList<Entry> entries(const QString &folder) const;
    Entry entry(const QString &path) const;

    // What loading the entry would change now, but for the Mac's own settings. `installed`: the ids
    // of this Mac's plug-ins; with none known nothing is left out. Throws Failure when Pro Tools'
    // preferences can't be read.
    Plan plan(const Entry &entry, const Maps &maps, const QSet<QString> &installed) const;
    // `mac`: what the settings that the load will change are now. Throws LoaderError.
    Report loadFiles(const Entry &entry, const Maps &maps, const QSet<QString> &installed,
                     const LoadRecord::MacState &mac);
    // The Mac's settings to go back to. Throws Failure.
    LoadRecord::MacState revertFiles();

    bool canRevert() const { return m_record.exists(); }
    std::optional<Loaded> loadedSinceRevert() const;

    // The bytes of a preferences file with these options written in. Throws PrefsError.
    static QByteArray withOptions(const QByteArray &prefs, const QList<Choice> &options,
                                  const Maps &maps);

private:
    Plan planFor(const Entry &entry, const PrefsFile &target, const Maps &maps,
                 const QSet<QString> &installed) const;
    PrefsWriter writer(const Maps &maps);
    bool isAsBefore(const SafeWriter::Receipts &replaced) const;

    const AnyThread m_mac;

protected:
    LoadRecord m_record;
};
