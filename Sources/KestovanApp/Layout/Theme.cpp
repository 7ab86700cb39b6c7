/*
 * Holds the colours of the light and the dark look, and derives from them the fonts, tones and
 * palette that widgets use. of() picks one of the two by how light a palette's window colour is,
 * and palette() writes the theme's own window colour there, so a palette made from a theme leads
 * back to it. The style and the symbols ask for the theme while they paint.
 */
#include "KestovanApp/Layout/Theme.h"

#include <QFontDatabase>

Theme Theme::light()
{
    // Designated initialisers have to follow the order in which the fields are declared. A new
    // colour belongs in dark() as well, or it stays an invalid QColor there.
    return {.window = "#f5f5f7",
            .panel = "#ffffff",
            .sidebar = "#ececf0",
            .text = "#1d1d1f",
            .secondary = "#5e5e66",
            .faint = "#8e8e97",
            .line = "#dfdfe4",
            .fill = "#e6e6eb",
            .stripe = "#f5f5f7",
            .accent = "#0b63ce",
            .accentText = "#ffffff",
            .unfocused = "#d6d6dc",
            .link = "#0b5fc4",
            .good = "#1c7034",
            .attention = "#a34800",
            .danger = "#c0261b",
            .waiting = "#8238a8",
            .star = "#b98300",
            .button = "#ffffff",
            .edge = "#c8c8cf",
            .popup = "#fafafb"};
}

Theme Theme::dark()
{
    return {.window = "#262629",
            .panel = "#1d1d20",
            .sidebar = "#2a2a2e",
            .text = "#ececee",
            .secondary = "#a9a9b1",
            .faint = "#777781",
            .line = "#38383d",
            .fill = "#3a3a40",
            .stripe = "#232326",
            .accent = "#2a70d6",
            .accentText = "#ffffff",
            .unfocused = "#45454c",
            .link = "#73b1ff",
            .good = "#5fcb7c",
            .attention = "#ffab4d",
            .danger = "#ff7d72",
            .waiting = "#cf94ee",
            .star = "#f2c744",
            .button = "#404046",
            .edge = "#55555c",
            .popup = "#2e2e32"};
}

const Theme &Theme::of(const QPalette &palette)
{
    static const Theme bright = light(), dim = dark();
    // The window colour of light() has a lightness of 246 and that of dark() about 40, so both lie
    // well away from the limit of 128.
    return palette.color(QPalette::Window).lightness() < 128 ? dim : bright;
}

QFont Theme::font(Text text)
{
    // The family is looked up once, on the first call, and the first installed name wins. The font
    // database needs the application object, so that call has to come after it is created.
    static const QString family = [] {
        const QStringList known = QFontDatabase::families();
        for (const QString &name : {QStringLiteral("SF Pro Text"), QStringLiteral("Inter")})
            if (known.contains(name)) return name;
        return QFontDatabase::systemFont(QFontDatabase::GeneralFont).family();
    }();
    static constexpr struct {
        int size, weight;
    } looks[] = {{10, QFont::Medium},  {11, QFont::Normal},   {12, QFont::Normal},
                 {13, QFont::Normal},  {13, QFont::DemiBold}, {15, QFont::DemiBold},
                 {18, QFont::DemiBold}};
    // The enum's value is the index, so the rows have to stay in the order of Text: value 0 gives
    // 10 pixels in Medium. A new value needs a row of its own.
    const auto &look = looks[int(text)];
    QFont font(family);
    font.setPixelSize(look.size);
    font.setWeight(QFont::Weight(look.weight));
    return font;
}

QColor Theme::tone(Tone tone) const
{
    // In the order of Tone, whose value is the index; a change to one needs the same change to the
    // other.
    const QColor colours[] = {text,      secondary, faint,   link, good,
                              attention, danger,    waiting, star, accentText};
    return colours[int(tone)];
}

QPalette Theme::palette() const
{
    QPalette palette(button, window);
    palette.setColor(QPalette::Base, panel);
    palette.setColor(QPalette::AlternateBase, stripe);
    for (const auto role :
         {QPalette::Text, QPalette::WindowText, QPalette::ButtonText, QPalette::ToolTipText}) {
        palette.setColor(role, text);
        // setColor without a group sets all groups, so the disabled colour has to follow it.
        palette.setColor(QPalette::Disabled, role, faint);
    }
    palette.setColor(QPalette::PlaceholderText, secondary);
    palette.setColor(QPalette::ToolTipBase, popup);
    palette.setColor(QPalette::Highlight, accent);
    palette.setColor(QPalette::HighlightedText, accentText);
    // Also has to come after the general setting. The inactive highlight is a grey, on which the
    // ordinary text colour replaces accentText.
    palette.setColor(QPalette::Inactive, QPalette::Highlight, unfocused);
    palette.setColor(QPalette::Inactive, QPalette::HighlightedText, text);
    palette.setColor(QPalette::Link, link);
    palette.setColor(QPalette::Midlight, line);
    palette.setColor(QPalette::Light, sidebar);
    return palette;
}

// Sets the alpha and doesn't multiply it: a colour that is already half transparent comes back
// opaque with an opacity of 1. The colour is a copy, so the theme's own stays as it is.
QColor washed(QColor colour, double opacity)
{
    colour.setAlphaF(float(opacity));
    return colour;
}
