#include "KestovanApp/Layout/Theme.h"

#include <QFontDatabase>
#include <QStyleFactory>

Theme Theme::light()
{
    return {.window = "#f4f4f6",
            .panel = "#ffffff",
            .text = "#1d1d1f",
            .secondary = "#65656b",
            .line = "#d9d9de",
            .accent = "#0a66d0",
            .accentText = "#ffffff",
            .unfocused = "#6b7280",
            .attention = "#b25a00",
            .danger = "#c9271d",
            .button = "#ffffff"};
}

Theme Theme::dark()
{
    return {.window = "#1c1c1e",
            .panel = "#28282b",
            .text = "#ececee",
            .secondary = "#a0a0a7",
            .line = "#3b3b40",
            .accent = "#2f7fe6",
            .accentText = "#ffffff",
            .unfocused = "#5a5d66",
            .attention = "#ffa23a",
            .danger = "#ff6a5e",
            .button = "#3a3a3f"};
}

const Theme &Theme::of(const QPalette &palette)
{
    static const Theme bright = light(), dim = dark();
    return palette.color(QPalette::Window).lightness() < 128 ? dim : bright;
}

QFont Theme::font(Text text)
{
    static const QString family = [] {
        const QStringList known = QFontDatabase::families();
        for (const QString &name : {QStringLiteral("SF Pro Text"), QStringLiteral("Inter")})
            if (known.contains(name)) return name;
        return QFontDatabase::systemFont(QFontDatabase::GeneralFont).family();
    }();
    QFont font(family);
    font.setPixelSize(text == Text::Secondary ? 11
                      : text == Text::Title   ? 15
                      : text == Text::Large   ? 18
                                              : 13);
    font.setWeight(text == Text::Title || text == Text::Large ? QFont::DemiBold : QFont::Normal);
    return font;
}

QPalette Theme::palette() const
{
    QPalette palette(button, window);
    palette.setColor(QPalette::Base, panel);
    palette.setColor(QPalette::AlternateBase, window);
    for (const auto role :
         {QPalette::Text, QPalette::WindowText, QPalette::ButtonText, QPalette::ToolTipText})
        palette.setColor(role, text);
    palette.setColor(QPalette::PlaceholderText, secondary);
    palette.setColor(QPalette::ToolTipBase, panel);
    palette.setColor(QPalette::Highlight, accent);
    palette.setColor(QPalette::HighlightedText, accentText);
    palette.setColor(QPalette::Link, accent);
    QColor faint = secondary;
    faint.setAlphaF(0.6f);
    for (const auto role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, faint);
    return palette;
}

QString Theme::styleSheet() const
{
    return QStringLiteral(R"(
        QPushButton { background: %1; color: %2; border: 1px solid %3; border-radius: 6px;
                      padding: 5px 14px; min-height: 18px; outline: none; }
        QPushButton:hover { border-color: %4; }
        QPushButton:pressed { background: %3; }
        QPushButton:focus { border: 2px solid %5; padding: 4px 13px; }
        QPushButton:default { background: %5; color: %6; border-color: %5; font-weight: 600; }
        QPushButton:default:focus { border: 2px solid %2; }
        QPushButton:disabled { background: %7; color: %4; border-color: %3; font-weight: 400; }
        QListView { background: %7; border: none; outline: none; padding: 6px; }
        QListView::item { min-height: 30px; padding: 0 6px; border-radius: 6px; }
        QListView::item:selected { background: %5; color: %6; }
        QListView::item:selected:!focus { background: %9; }
        QScrollArea { border: none; }
        QScrollArea:focus { border: 1px solid %5; border-radius: 6px; }
        QScrollBar { background: transparent; }
        QScrollBar:vertical { width: 10px; }
        QScrollBar:horizontal { height: 10px; }
        QScrollBar::handle { background: %9; border-radius: 3px; margin: 2px; }
        QScrollBar::handle:vertical { min-height: 28px; }
        QScrollBar::handle:horizontal { min-width: 28px; }
        QScrollBar::add-line, QScrollBar::sub-line { width: 0; height: 0; }
        QScrollBar::add-page, QScrollBar::sub-page { background: none; }
        QToolTip { background: %8; color: %2; border: 1px solid %3; padding: 4px; }
    )")
        .arg(button.name(), text.name(), line.name(), secondary.name(), accent.name(),
             accentText.name(), window.name(), panel.name(), unfocused.name());
}

void Theme::apply(QApplication &application) const
{
    application.setStyle(QStyleFactory::create("Fusion"));
    application.setPalette(palette());
    application.setFont(font(Text::Body));
    application.setStyleSheet(styleSheet());
}
