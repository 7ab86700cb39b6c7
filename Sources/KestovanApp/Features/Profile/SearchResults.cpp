/*
 * Searches the selected profile's preferences, live settings, EuControl settings and Finder
 * windows for the query and lays the finds out as one list. The searches run while the collecting
 * object is built, in the order in which their results appear, and append to one row list and one
 * count. Describing the object afterwards turns both into the page. The object is gone once the
 * page is returned, so the page's handlers carry the model and copies of what else they need.
 */
#include "KestovanApp/Features/Profile/SearchResults.h"

#include "KestovanApp/Features/Profile/LiveTab.h"
#include "KestovanApp/Features/Profile/SettingRow.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Surfaces/EuControlText.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

// The model is declared first because the default initializers further down read it. They are all
// done before the constructor's body starts to search.
class Results {
public:
    Results(AppModel &model, const QString &query) : m_model(model), m_query(query)
    {
        findPreferences();
        findLive();
        findEuControl();
        findWindows();
    }
    Group describe() const;

private:
    // Text and query go through the same textKey before they are compared, and a match anywhere in
    // the text is enough.
    bool matches(const QString &text) const
    {
        return textKey(text).contains(textKey(m_query), Qt::CaseInsensitive);
    }
    void add(DetailTab tab, const QString &group, const QList<Row> &found);
    void findPreferences();
    void findLive();
    void findEuControl();
    void findWindows();
    Row pair(const QString &id, const QString &name, const QString &text,
             const QString &symbol = {}) const;
    Handler<void(QString, bool)> tick() const;

    AppModel &m_model;
    const QString m_query;
    const std::optional<StoredProfile> m_selected = m_model.library.selectedProfile();
    const std::shared_ptr<const SettingRows> m_settings = SettingRows::of(m_model);
    const LiveTabState m_live = LiveTabState::of(m_model);
    QList<Row> m_rows;
    qsizetype m_count = 0;
};

// What was found, below a line that leads to its tab.
void Results::add(DetailTab tab, const QString &group, const QList<Row> &found)
{
    // A group without finds gets no heading either.
    if (found.isEmpty()) return;
    const QString title = detailTabTitles[int(tab)];
    // Tab and search change in one step. The search has to be emptied, because profilePage shows
    // results instead of the tab as long as it has text.
    const auto show = [&model = m_model, tab] {
        model.showing.change([tab](Page &page) {
            page.tab = tab;
            page.search.clear();
        });
    };
    Cell cell{.lines = {{.text = group.isEmpty() ? title : title + " › " + group,
                         .tone = Tone::Secondary,
                         .size = Theme::Text::Strong}},
              .trailing = {{.text = "Show in " + title,
                            .tone = Tone::Accent,
                            .width = 150,
                            .align = Qt::AlignRight,
                            .size = Theme::Text::Secondary,
                            .run = show,
                            .name = "Show in " + title}}};
    // The heading is a row too but isn't counted: three finds add four rows and raise the count by
    // 3. Its id joins tab and group, so headings within one tab stay apart.
    m_rows << Row{.id = "section " + title + '\n' + group, .cells = {cell}} << found;
    m_count += found.size();
}

void Results::findPreferences()
{
    // The map sorts its keys, so this list keeps the tabs in the order in which they first had a
    // find.
    QStringList tabs;
    QMap<QString, QList<Row>> found;
    for (const Setting &setting : m_settings->compare->listedSettings()) {
        // A query that matches a tab's name brings in all listed settings of that tab.
        if (!matches(setting.tab) && !matches(m_settings->compare->displayTitle(setting))) continue;
        if (!found.contains(setting.tab)) tabs << setting.tab;
        found[setting.tab] << m_settings->row(setting);
    }
    for (const QString &tab : tabs)
        add(DetailTab::Preferences, tab, found[tab]);
}

void Results::findLive()
{
    for (const QString &group : m_model.maps.live.groups() + MacSettings::groups()) {
        QList<Row> found;
        // As with tabs, a match on the group's name takes the whole group.
        for (const LiveSetting &setting : m_model.live.settings())
            if (setting.group == group && (matches(group) || matches(setting.name)))
                found << liveRow(m_model, m_live, setting);
        add(DetailTab::Live, group, found);
    }
}

Row Results::pair(const QString &id, const QString &name, const QString &text,
                  const QString &symbol) const
{
    Cell cell{.lines = {{name}},
              .icon = {symbol},
              .trailing = {
                  {.text = text, .tone = Tone::Secondary, .width = 320, .align = Qt::AlignRight}}};
    return {.id = id, .cells = {cell}};
}

void Results::findEuControl()
{
    if (!m_selected || !m_selected->profile.eucon) return;
    const EuControlSettings &eucon = *m_selected->profile.eucon;
    QList<Row> found;
    // Shadows the member of the same name, hence this->add at the end. Ids count the finds so far:
    // eucon 0, eucon 1 and so on.
    const auto add = [&](const QString &name, const QString &text) {
        found << pair("eucon " + QString::number(found.size()), name, text);
    };
    for (const auto &[key, value] : eucon.options.asKeyValueRange())
        if (const QString title = euconOptionTitle(key); matches(title)) add(title, value);
    // A soft key is found by its label or by one of its commands; its section is shown but not
    // searched.
    for (const QString &set : eucon.softKeys)
        for (const EuControl::SoftKey &key : EuControl::softKeys(set))
            if (matches(key.label) ||
                std::ranges::any_of(key.commands, [&](auto &command) { return matches(command); }))
                add("Soft key: " + key.label,
                    key.section + " · key " + QString(key.key).remove("SoftKey"));
    for (const QString &map : eucon.knobMaps)
        if (const auto summary = EuControl::knobMapSummary(map); matches(summary.name))
            add("Knob map: " + summary.name, QString::number(summary.knobs) + " set");
    this->add(DetailTab::Eucon, {}, found);
}

void Results::findWindows()
{
    if (!m_selected || !m_selected->profile.finder) return;
    QList<Row> found;
    for (const FinderWindowSpec &window : m_selected->profile.finder->windows)
        if (matches(window.name()) || matches(window.path))
            found << pair("finder " + QString::number(found.size()), window.name(), window.path,
                          "folder");
    add(DetailTab::Finder, {}, found);
}

Handler<void(QString, bool)> Results::tick() const
{
    // The list mixes rows of several tabs, so the id decides: one that names a live setting goes
    // to tickLive, any other is passed on as a preference's label.
    const auto preferences = m_settings->tick();
    return Handler<void(QString, bool)>(
        [&model = m_model, preferences, live = m_live](const QString &id, bool on) {
            if (model.live.setting(id))
                tickLive(model, live, id, on);
            else
                preferences(id, on);
        });
}

Group Results::describe() const
{
    const auto clear = [&model = m_model] {
        model.showing.change([](Page &page) { page.search.clear(); });
    };
    const QString title = counted(m_count, "result") + " for “" + m_query + "” in every tab";
    const Group head =
        bar({Line{.text = title, .tone = Tone::Secondary, .symbol = "magnifyingglass"}, Space{},
             Action{.title = "Clear", .run = clear}});
    const Part content =
        m_rows.isEmpty()
            ? Part(emptyPage({"No Results for “" + m_query + "”", "magnifyingglass",
                              "Check the spelling or try a new search."}))
            : Part(List{.name = "Results", .rows = m_rows, .look = List::Lined, .tick = tick()});
    Group page = column({Part(head, "head"), Rule{}, content});
    page.ground = Group::Page;
    return page;
}

} // namespace

Group searchResults(AppModel &model, const QString &query)
{
    return Results(model, query).describe();
}
