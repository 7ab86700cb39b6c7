/*
 * Keeps the shared Common and the profile Library by reference, so both must outlive this object,
 * and offers callers one place to ask about the preferences and to hand in what was learned about
 * them. The queue and the check's report are optional, so callers have to test for a value before
 * they use either.
 */
#include "KestovanApp/Model/ProToolsPrefs.h"

#include "KestovanApp/Model/NotBuilt.h"

ProToolsPrefs::ProToolsPrefs(Common &common, Library &library)
    : m_common(common), m_library(library)
{
}

std::shared_ptr<const PrefsSnapshot> ProToolsPrefs::now() const
{
    return {};
}

std::shared_ptr<const Comparison> ProToolsPrefs::compare() const
{
    return {};
}

PluginCatalog::Catalog ProToolsPrefs::pluginCatalog() const
{
    return {};
}

void ProToolsPrefs::reload()
{
    notBuilt();
}

QCoro::Task<> ProToolsPrefs::choosePrefsFile()
{
    notBuilt();
    // co_return makes the body a coroutine; without it the function would have to return a task
    // itself.
    co_return;
}

QCoro::Task<> ProToolsPrefs::reloadPluginCatalog()
{
    notBuilt();
    co_return;
}

QCoro::Task<> ProToolsPrefs::learnAudioSuiteNames()
{
    notBuilt();
    co_return;
}

void ProToolsPrefs::keepVersionSample()
{
    notBuilt();
}

std::optional<WindowQueue> ProToolsPrefs::windowQueue() const
{
    return {};
}

void ProToolsPrefs::setWindowQueue(std::optional<WindowQueue>)
{
    notBuilt();
}

void ProToolsPrefs::setLastWritten(QMap<QString, QStringList>)
{
    notBuilt();
}

std::optional<PrefsCheck::Report> ProToolsPrefs::prefsCheck() const
{
    return {};
}

void ProToolsPrefs::setPrefsCheck(PrefsCheck::Report)
{
    notBuilt();
}

void ProToolsPrefs::addLearned(const QMap<QString, QList<SpanRef>> &)
{
    notBuilt();
}

void ProToolsPrefs::dropLearned(const QSet<QString> &)
{
    notBuilt();
}
