#pragma once

#include "KestovanApp/Model/Preferences/DifferingSettings.h"
#include "KestovanApp/Model/Profiles/Library.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Preferences/PrefsCheck.h"

// Settings still to be set in Pro Tools' Preferences window.
struct WindowQueue {
    QString profile;                     // its name
    QMap<QString, QStringList> settings; // label: one hexadecimal text per span
    bool operator==(const WindowQueue &) const = default;

    template <class Members>
    static void members(Members &m)
    {
        m("profile", &WindowQueue::profile);
        m("settings", &WindowQueue::settings);
    }
};

// Where settings lie, found out by setting them.
struct LearnedPositions {
    QMap<QString, QMap<QString, QList<SpanRef>>> versions; // by Pro Tools' version and label

    template <class Members>
    static void members(Members &m)
    {
        m("versions", &LearnedPositions::versions);
    }
};

// Pro Tools' preferences file as last read, and all we know about it.
class ProToolsPrefs {
public:
    ProToolsPrefs(Common &common, Library &library);

    std::shared_ptr<const PrefsSnapshot> now() const { return m_now; } // never null
    std::shared_ptr<const Comparison> compare() const;                 // never null
    // Labels of what a profile holds otherwise, and of those that a load would change.
    QSet<QString> differing(const Profile &profile) const;
    QSet<QString> suggestedTicks(const Profile &profile) const;
    QStringList changedByLoad(const Profile &profile) const; // labels
    std::shared_ptr<const PluginCatalog::Catalog> pluginCatalog() const { return m_plugins; }
    QMap<QString, QString> pluginNames() const; // by id

    // The file in Pro Tools' own folder is read at once. Another one may lie where nothing answers:
    // it is read in the background, and the present reading stays until then, also after NoAnswer.
    QCoro::Task<> reload() { return read(path()); }
    QString path() const { return m_now.value()->path; }
    // The same for other work with the file in use: looking at it, changing it.
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> on(Work work)
    {
        return on(path(), std::move(work));
    }
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> write(Work work)
    {
        if (isOwn(path())) co_return work();
        co_return co_await m_common.reachability.write(m_scope, parentFolder(path()),
                                                       std::move(work));
    }
    void useDefaultFile();
    QCoro::Task<> choosePrefsFile();
    QCoro::Task<> reloadPluginCatalog();
    QCoro::Task<> rescanPlugins(); // and tells how many there are
    // A favourite without a name gets it from Pro Tools' AudioSuite menu.
    QCoro::Task<> learnAudioSuiteNames();
    // The first preferences file of each version of Pro Tools is kept.
    QCoro::Task<> keepVersionSample();

    std::optional<WindowQueue> windowQueue() const { return m_queue; }
    void setWindowQueue(std::optional<WindowQueue> queue);
    std::optional<PrefsCheck::Report> prefsCheck() const { return m_check; }
    void setPrefsCheck(PrefsCheck::Report report);
    void shownInWindow(const QMap<QString, QString> &values); // since that check; by label
    // For this version of Pro Tools.
    const QMap<QString, QList<SpanRef>> &learned() const { return m_learned; }
    void addLearned(const QMap<QString, QList<SpanRef>> &spans);
    void dropLearned(const QSet<QString> &labels);
    LearnedPositions learnedByVersion() const;
    QStringList stateFiles() const; // where all this is kept

    // At the start: what the last run left of all that. It comes once it can be read.
    void recall();
    // Waits for it in the first moments, not for ever: people wait, too. False: the queue is still
    // unknown.
    QCoro::Task<bool> recalled();
    // What lasts beyond this program's run, by the name of its file, as soon as it can be read.
    template <class Record>
    QCoro::Task<std::optional<Record>> stored(const char *name)
    {
        for (;;) {
            try {
                co_return Readable::record<Record>(m_common.mac.files, stateFile(name));
            } catch (const FileError &) {
                // Something may hold on to it.
            }
            co_await m_common.mac.clock.sleep(m_scope, std::chrono::seconds(1));
        }
    }
    // False: it couldn't be, and still holds for this run.
    bool store(const char *name, const QByteArray &bytes);

private:
    QString stateFile(const char *name) const;
    template <class Record>
    QCoro::Task<> recall(const char *name, QProperty<std::optional<Record>> &known)
    {
        m_unread.insert(name);
        const auto found = co_await stored<Record>(name);
        if (m_unread.remove(name)) known = found; // else there is a newer one
    }
    void refreshLearned(); // Pro Tools may have another version now
    void changeLearned(const std::function<void(QMap<QString, QList<SpanRef>> &)> &change);
    QMap<QString, QString> doubtful(const std::optional<QString> &version) const;
    QMap<QString, QString> options(const PrefsFile &file) const;
    bool isOwn(const QString &path) const;
    template <class Work, class T = std::invoke_result_t<Work>>
    QCoro::Task<T> on(QString path, Work work)
    {
        if (isOwn(path)) co_return work();
        co_return co_await m_common.reachability.on(m_scope, parentFolder(path), std::move(work));
    }
    QCoro::Task<> read(QString path);
    Comparison::Facts facts() const;

    Common &m_common;
    Library &m_library;
    QProperty<std::shared_ptr<const PrefsSnapshot>> m_now;
    QProperty<std::shared_ptr<const PluginCatalog::Catalog>> m_plugins;
    QProperty<std::optional<WindowQueue>> m_queue;
    QProperty<std::optional<PrefsCheck::Report>> m_check;
    QProperty<std::optional<LearnedPositions>> m_positions;
    QSet<QString> m_unread; // names of files
    Clock::Duration m_patience{0};
    QMap<QString, QList<SpanRef>> m_learned;
    std::optional<FileInfo> m_written; // of the file that was read last
    Subscription m_again;              // while it can't be read

    struct Names {
        std::shared_ptr<const PrefsSnapshot> prefs;
        std::shared_ptr<const PluginCatalog::Catalog> plugins;
        QMap<QString, QString> learned;
        FavoriteNames saved;
        bool operator==(const Names &) const = default;
    };
    mutable Remembered<Names, QMap<QString, QString>> m_names;
    mutable Remembered<Comparison::Facts, std::shared_ptr<const Comparison>> m_comparison;
    mutable Compared<Profile> m_changedByLoad;
    mutable DifferingSettings m_differing;
    Scope m_scope;
};
