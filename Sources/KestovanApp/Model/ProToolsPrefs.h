#pragma once

#include "KestovanApp/Model/Comparison.h"
#include "KestovanApp/Model/Library.h"
#include "KestovanKit/Plugins/PluginCatalog.h"
#include "KestovanKit/Preferences/PrefsCheck.h"

// Settings still to be set in Pro Tools' Preferences window.
struct WindowQueue {
    QString profile;
    QMap<QString, QStringList> settings; // label: one hexadecimal text per span
    bool operator==(const WindowQueue &) const = default;

    template <class Members>
    static void members(Members &m)
    {
        m("profile", &WindowQueue::profile);
        m("settings", &WindowQueue::settings);
    }
};

// Pro Tools' preferences file as last read, and all we know about it.
class ProToolsPrefs {
public:
    ProToolsPrefs(Common &common, Library &library);

    std::shared_ptr<const PrefsSnapshot> now() const;  // never null
    std::shared_ptr<const Comparison> compare() const; // never null
    PluginCatalog::Catalog pluginCatalog() const;

    void reload();
    QCoro::Task<> choosePrefsFile();
    QCoro::Task<> reloadPluginCatalog();
    QCoro::Task<> learnAudioSuiteNames();
    void keepVersionSample();

    std::optional<WindowQueue> windowQueue() const;
    void setWindowQueue(std::optional<WindowQueue> queue);
    void setLastWritten(QMap<QString, QStringList> spans); // differences from these don't count
    std::optional<PrefsCheck::Report> prefsCheck() const;
    void setPrefsCheck(PrefsCheck::Report report);
    // Places learned for this version of Pro Tools.
    void addLearned(const QMap<QString, QList<SpanRef>> &spans);
    void dropLearned(const QSet<QString> &labels);

private:
    Common &m_common;
    Library &m_library;
    Scope m_scope;
};
