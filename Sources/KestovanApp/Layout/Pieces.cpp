/*
 * Builds the larger pieces of a window as plain Group, Row and Trailing values; no widget is made
 * and no state kept. row() and column() are the base, from which bars, banners, tab pages and
 * empty states are put together by nesting. The choices of flow, height, key and spaces made here
 * take effect when a Pane is given the result.
 */
#include "KestovanApp/Layout/Pieces.h"

static QList<Part> partsOf(const QList<Action> &actions)
{
    return QList<Part>(actions.begin(), actions.end());
}

// Goes into inner groups too and changes the parts in place, so bar() hands it its own copy.
static void keepInOneLine(QList<Part> &parts)
{
    for (Part &part : parts) {
        if (auto *line = std::get_if<Line>(&part.what)) line->wraps = false;
        if (auto *group = std::get_if<Group>(&part.what)) keepInOneLine(group->parts);
    }
}

Group row(const QList<Part> &parts, int spacing)
{
    return {.parts = parts, .flow = Group::Across, .spacing = spacing};
}

Group column(const QList<Part> &parts)
{
    return {.parts = parts, .spacing = 0};
}

Group bar(const QList<Part> &parts, int height, Group::Ground ground, int spacing)
{
    // A button without a face ends where its symbol ends.
    const auto edge = [](const Part &part) {
        // A symbol's button has room around the symbol, so the margin is that much smaller and the
        // symbol itself lines up with the edge of other content.
        const auto *action = std::get_if<Action>(&part.what);
        return Theme::margin - (action && action->look == Action::Symbol ? 2 * Theme::step : 0);
    };
    Group bar = row(parts, spacing);
    keepInOneLine(bar.parts);
    // Needs at least one part.
    bar.margins = {edge(parts.first()), 0, edge(parts.last()), 0};
    bar.ground = ground;
    // Besides being the least height, this makes fit() keep inner groups at their own height and
    // rules short.
    bar.height = height;
    return bar;
}

Group banner(const Notice &notice)
{
    // A panel of normal tone is painted grey, so a notice without a tone takes the accent instead.
    const Tone tone = notice.tone == Tone::Normal ? Tone::Accent : notice.tone;
    Group panel = row({Line{.text = notice.text,
                            .symbol = notice.symbol,
                            .tint = tone,
                            .symbolSize = 18,
                            .aloud = notice.aloud}});
    if (!notice.actions.isEmpty()) {
        // The buttons form one row of their own, because Beside places two parts: the words and
        // all the buttons together.
        panel.parts << row(partsOf(notice.actions));
        panel.flow = Group::Beside;
    }
    panel.margins = {14, 10, 10, 10};
    panel.ground = Group::Panel;
    panel.tone = tone;
    // The panel fills its ground up to its own edge, so the distance to its surroundings needs a
    // group around it.
    return {.parts = {panel}, .margins = {Theme::gap, 2 * Theme::step, Theme::gap, 0}};
}

Group tabPage(const QList<Part> &controls, const Line &status, const QList<Part> &content,
              const QList<Part> &besideStatus)
{
    Line line = status;
    line.size = Theme::Text::Callout;
    // Needs at least one control. The first stands apart from the rest, so in a narrow window the
    // others can go below it as one row. With a single control there is nothing to go below, and a
    // plain row is used.
    Group bar = row({row({Space{}, controls.first()}), row(controls.mid(1))});
    bar.flow = Group::Beside;
    const Part below =
        besideStatus.isEmpty() ? Part(line) : Part(row(QList<Part>{line} + besideStatus));
    const Group head{.parts = {controls.size() > 1 ? bar : row({Space{}, controls.first()}), below},
                     .margins = {Theme::margin, Theme::gap, Theme::margin, 10}};
    // Without the key the head would go by the first name found in it, and could become a new
    // widget when the controls change.
    Group page = column(QList<Part>{Part(head, "commands"), Rule{}} + content);
    page.ground = Group::Page;
    return page;
}

Group emptyPage(const EmptyState &state)
{
    const Group words{
        .parts = {Line{.text = {}, .tone = Tone::Faint, .symbol = state.symbol, .symbolSize = 44},
                  Line{.text = state.title, .size = Theme::Text::Title, .centred = true},
                  Line{.text = state.text, .tone = Tone::Secondary, .centred = true}},
        .width = 440};
    // One space above and two below, the latter added at the end, place the words above the
    // middle: about a third of the free height lies over them.
    Group page{.parts = {Space{}, row({Space{}, words, Space{}})}};
    if (!state.actions.isEmpty()) // they may need more room than the words
        page.parts << Space{Theme::step}
                   << row(QList<Part>{Space{}} + partsOf(state.actions) + QList<Part>{Space{}});
    page.parts << Space{} << Space{};
    return page;
}

Group emptyPanel(const EmptyState &state)
{
    Group words{.parts = {Line{.text = state.title, .size = Theme::Text::Strong},
                          Line{state.text, Tone::Secondary, {}, Theme::Text::Callout}},
                .spacing = 6};
    // The space at the end takes the spare width, which keeps the buttons at the leading edge.
    if (!state.actions.isEmpty()) words.parts << row(partsOf(state.actions) + QList<Part>{Space{}});
    Group panel = row({Line{.text = {},
                            .tone = Tone::Secondary,
                            .symbol = state.symbol,
                            .symbolSize = 28,
                            .width = 28},
                       words},
                      Theme::margin);
    panel.margins = {Theme::margin, Theme::margin, Theme::margin, Theme::margin};
    panel.ground = Group::Panel;
    return panel;
}

Group facts(const QList<Fact> &facts)
{
    Group group{.spacing = Theme::step};
    for (const Fact &fact : facts) {
        if (fact.value.isEmpty()) {
            // Sets a heading apart from the facts before it; the first one needs no gap.
            if (!group.parts.isEmpty()) group.parts << Space{Theme::step};
            group.parts << Line{.text = fact.name, .size = Theme::Text::Strong};
        } else {
            // The fixed width of the names makes the values line up in a column.
            group.parts << row({Line{.text = fact.name,
                                     .tone = Tone::Secondary,
                                     .size = Theme::Text::Secondary,
                                     .width = 76},
                                Line{.text = fact.value, .size = Theme::Text::Secondary}});
        }
    }
    return group;
}

// The id comes from the title, so two sections of one list need different titles.
Row section(const QString &title)
{
    return {.id = "section " + title, .cells = {}, .heading = title};
}

// The fixed widths make old and new values line up from row to row, with the old one against the
// arrow.
QList<Trailing> fromTo(const QString &now, const QString &next)
{
    return {{.text = now,
             .tone = Tone::Secondary,
             .width = 110,
             .align = Qt::AlignRight,
             .name = "now"},
            {.tone = Tone::Accent, .symbol = "arrow.right"},
            {.text = next, .width = 130, .size = Theme::Text::Strong, .name = "to be"}};
}
