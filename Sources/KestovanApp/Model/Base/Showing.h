#pragma once

#include "KestovanApp/Model/Base/Change.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/MergeEngine.h"
#include "Mac/Subscription.h"

enum class DetailTab { Preferences, Live, Finder, Eucon };
inline const QStringList detailTabTitles{QStringLiteral("Preferences"),
                                         QStringLiteral("Live Settings"),
                                         QStringLiteral("Finder Windows"), QStringLiteral("EUCON")};

enum class Window { Main, Plugins, Console, TemplateHelper, Help, Scripts, Settings };

// What a person ticked. It counts while the profile and its differences stay as they are, and no
// profile is selected anew.
struct Ticks {
    QString profile; // its file
    QSet<QString> differing, chosen;

    QSet<QString> now(const QString &profile, const QSet<QString> &differing) const
    {
        return this->profile == profile && this->differing == differing ? chosen : differing;
    }
    bool operator==(const Ticks &) const = default;
};

struct Page {
    DetailTab tab = DetailTab::Preferences;
    QString search;
    bool onlyDifferences = true;
    Ticks included, liveIncluded;
    // On their tab, or among what the filter finds.
    bool showsLive() const { return tab == DetailTab::Live || !trimBlanks(search).isEmpty(); }
    bool operator==(const Page &) const = default;
};

struct NewProfileSheet {
    bool operator==(const NewProfileSheet &) const = default;
};
struct ChecklistSheet {
    QSet<QString> ticked = {}; // labels: changed by hand
    bool operator==(const ChecklistSheet &) const = default;
};
struct PluginPicker {
    QString label; // of the setting that the plug-in is chosen for
    QString search = {};
    bool operator==(const PluginPicker &) const = default;
};
struct PlanSheet {
    QString profile; // its file
    MergeEngine::Plan plan;
    bool showsStored = false; // those that differ but aren't loaded, by name
    bool operator==(const PlanSheet &) const = default;
};
using PageSheet = std::variant<NewProfileSheet, ChecklistSheet, PluginPicker, PlanSheet>;

// What the windows show. Knows nobody.
class Showing {
public:
    Page page() const { return m_page; }
    void change(const std::function<void(Page &)> &change) { ::change(m_page, change); }
    void tickDifferences() // all of them again
    {
        change([](Page &page) { page.included = page.liveIncluded = {}; });
    }
    // The preferences that differ, whatever was searched for.
    void showDifferences()
    {
        change([](Page &page) {
            page.tab = DetailTab::Preferences;
            page.onlyDifferences = true;
            page.search.clear();
        });
    }
    std::optional<PageSheet> sheet() const { return m_sheet; }
    void setSheet(std::optional<PageSheet> sheet) { m_sheet = std::move(sheet); }

    // Opens it and brings it forward.
    void open(Window window, const QString &tab = {}) { opened.notify(window, tab); }
    Event<Window, QString> opened; // to the windows of the program

private:
    QProperty<Page> m_page;
    QProperty<std::optional<PageSheet>> m_sheet;
};
