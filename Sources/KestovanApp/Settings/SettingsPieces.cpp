#include "KestovanApp/Settings/SettingsPieces.h"

Line SettingsPieces::caption(const QString &text, Tone tone)
{
    return {.text = text, .tone = tone, .size = Theme::Text::Secondary};
}

Part SettingsPieces::section(const QString &title, const QList<Part> &rows, const QString &note)
{
    Group panel{
        .parts = rows, .spacing = Theme::gap, .margins = {14, 12, 14, 12}, .ground = Group::Panel};
    QList<Part> parts;
    if (!title.isEmpty())
        parts << Line{.text = title, .tone = Tone::Secondary, .size = Theme::Text::Strong};
    parts << Part(panel, "rows");
    if (!note.isEmpty()) parts << caption(note);
    return Part(Group{.parts = parts, .spacing = 6}, title + note.left(20));
}

Part SettingsPieces::explained(const QString &key, const QList<Part> &parts)
{
    return Part(Group{.parts = parts, .spacing = Theme::step}, key);
}

Part SettingsPieces::item(const QString &title, const QString &note, const QList<Part> &controls,
                          const Cell::Mark &mark, const QString &help)
{
    QList<Part> parts;
    if (!mark.symbol.isEmpty())
        parts << Line{.text = {},
                      .symbol = mark.symbol,
                      .tint = mark.tone,
                      .symbolSize = 16,
                      .width = 20,
                      .help = mark.help};
    const Line name{.text = title, .help = help};
    parts << Part(Group{.parts = {name, caption(note)}, .spacing = 2}, "words");
    return Part(row(parts + controls, Theme::gap), title);
}

Action SettingsPieces::toggle(const QString &title, bool on, std::function<void(bool)> set,
                              bool enabled)
{
    return {.title = title,
            .run = [on, set = std::move(set)] { set(!on); },
            .enabled = enabled,
            .look = Action::Switch,
            .checked = on};
}
