#include "KestovanApp/Layout/Pieces.h"

#include "KestovanApp/Layout/Symbol.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>

namespace {

QLabel *symbolView(const QString &name, const QColor &tint, int size)
{
    auto *label = new QLabel;
    label->setPixmap(symbol(name, tint).pixmap(QSize(size, size), label->devicePixelRatio()));
    label->setFixedSize(size, size);
    return label;
}

// "&" in a title would become a shortcut's underline.
QPushButton *button(const Action &action)
{
    auto *button = new QPushButton(QString(action.title).replace(u'&', "&&"));
    button->setEnabled(action.enabled);
    button->setAutoDefault(false);
    button->setDefault(action.isDefault && action.enabled);
    button->setToolTip(action.help.isEmpty() ? QString()
                                             : "<span>" + action.help.toHtmlEscaped() + "</span>");
    button->setAccessibleName(action.title);
    QObject::connect(button, &QPushButton::clicked, button, [run = action.run] {
        const auto now = run; // the view that holds the button may go with it
        if (now) now();
    });
    return button;
}

} // namespace

QColor toneColor(const Theme &theme, Tone tone)
{
    switch (tone) {
    case Tone::Secondary:
        return theme.secondary;
    case Tone::Attention:
        return theme.attention;
    case Tone::Danger:
        return theme.danger;
    case Tone::Normal:
        break;
    }
    return theme.text;
}

QColor washed(QColor colour, double opacity)
{
    colour.setAlphaF(float(opacity));
    return colour;
}

TextLabel::TextLabel(const QString &text, Theme::Text size, Tone tone) : QLabel(text), m_tone(tone)
{
    setTextFormat(Qt::PlainText);
    setWordWrap(true);
    setFont(Theme::font(size));
    setTextInteractionFlags(Qt::TextSelectableByMouse);
    setFocusPolicy(Qt::NoFocus);
    tint();
}

void TextLabel::tint()
{
    const QColor colour = toneColor(Theme::of(QGuiApplication::palette()), m_tone);
    if (palette().color(QPalette::WindowText) == colour) return;
    QPalette tinted = palette();
    tinted.setColor(QPalette::WindowText, colour);
    setPalette(tinted);
}

void TextLabel::changeEvent(QEvent *event)
{
    QLabel::changeEvent(event);
    if (event->type() == QEvent::ApplicationPaletteChange) tint();
}

QWidget *lineView(const Line &line, Theme::Text size)
{
    auto *text = new TextLabel(line.text, size, line.tone);
    if (line.symbol.isEmpty()) return text;
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(2 * Theme::step);
    const QColor tint = toneColor(Theme::of(QGuiApplication::palette()), line.tone);
    layout->addWidget(symbolView(line.symbol, tint, 16), 0, Qt::AlignTop);
    layout->addWidget(text, 1);
    return row;
}

QWidget *noticeView(const Notice &notice)
{
    const Theme &theme = Theme::of(QGuiApplication::palette());
    auto *row = new QWidget;
    row->setAutoFillBackground(true);
    QPalette palette = row->palette();
    const QColor wash = notice.tone == Tone::Normal ? theme.accent : toneColor(theme, notice.tone);
    palette.setColor(QPalette::Window, washed(wash, 0.15));
    row->setPalette(palette);
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(Theme::margin, 10, Theme::margin, 10);
    layout->setSpacing(2 * Theme::step);
    layout->addWidget(symbolView(notice.symbol, toneColor(theme, notice.tone), 16));
    layout->addWidget(new TextLabel(notice.text), 1);
    for (const Action &action : notice.actions)
        layout->addWidget(button(action));
    return row;
}

QWidget *emptyStateView(const EmptyState &state)
{
    const Theme &theme = Theme::of(QGuiApplication::palette());
    auto *view = new QWidget;
    auto *layout = new QVBoxLayout(view);
    layout->setSpacing(2 * Theme::step);
    layout->addStretch(1);
    layout->addWidget(symbolView(state.symbol, theme.secondary, 40), 0, Qt::AlignHCenter);
    auto *title = new TextLabel(state.title, Theme::Text::Title);
    auto *description = new TextLabel(state.description, Theme::Text::Body, Tone::Secondary);
    for (TextLabel *label : {title, description}) {
        label->setAlignment(Qt::AlignHCenter);
        layout->addWidget(label);
    }
    layout->addStretch(2);
    return view;
}

QWidget *buttonRow(const QList<Action> &actions)
{
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(2 * Theme::step);
    layout->addStretch(1);
    for (const Action &action : actions)
        layout->addWidget(button(action));
    return row;
}

QFrame *divider()
{
    auto *line = new QFrame;
    line->setFixedHeight(1);
    line->setStyleSheet("background: " + Theme::of(QGuiApplication::palette()).line.name());
    return line;
}

QWidget *scrollView(QWidget *content)
{
    auto *view = new QScrollArea;
    view->setWidgetResizable(true);
    view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view->setWidget(content);
    view->viewport()->setAutoFillBackground(false);
    content->setAutoFillBackground(false);
    const auto follow = [view](int, int most) {
        view->setFocusPolicy(most > 0 ? Qt::StrongFocus : Qt::NoFocus);
    };
    follow(0, 0);
    QObject::connect(view->verticalScrollBar(), &QScrollBar::rangeChanged, view, follow);
    return view;
}

AlertSheet::AlertSheet(const Alert &alert, QWidget *window) : QDialog(window)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowModality(Qt::WindowModal);
    setWindowTitle(alert.title);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(20, 20, 20, Theme::margin);
    layout->setSpacing(2 * Theme::step);
    layout->addWidget(new TextLabel(alert.title, Theme::Text::Title));
    layout->addWidget(new TextLabel(alert.body));
    layout->addSpacing(2 * Theme::step);

    QList<Action> buttons = alert.buttons;
    for (qsizetype i = 0; i < buttons.size(); ++i)
        buttons[i].run = [this, i] { done(int(i) + 1); };
    auto *row = buttonRow(buttons);
    layout->addWidget(row);
    for (auto *button : row->findChildren<QPushButton *>())
        if (button->isDefault()) button->setFocus();
    const int width = std::max(420, layout->sizeHint().width());
    setFixedSize(width, layout->totalHeightForWidth(width));
    connect(this, &QDialog::finished, this, [actions = alert.buttons](int result) {
        const auto run = (result > 0 ? actions[result - 1] : actions.last()).run;
        if (run) run();
    });
}
