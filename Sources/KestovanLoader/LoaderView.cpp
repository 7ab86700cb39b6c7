#include "KestovanLoader/LoaderView.h"

#include "KestovanApp/Layout/Symbol.h"

#include <QCloseEvent>
#include <QKeyEvent>
#include <QSplitter>

namespace {

void put(QVBoxLayout *layout, const QList<QWidget *> &widgets)
{
    while (QLayoutItem *item = layout->takeAt(0)) {
        if (QWidget *widget = item->widget()) {
            widget->hide();
            widget->deleteLater();
        }
        delete item;
    }
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
}

QWidget *header(const LoaderScreen &screen)
{
    auto *header = new QWidget;
    auto *layout = new QHBoxLayout(header);
    layout->setContentsMargins(Theme::margin, 10, Theme::margin, 10);
    layout->setSpacing(Theme::gap);
    auto *icon = new QLabel;
    icon->setPixmap(QGuiApplication::windowIcon().pixmap(48, 48));
    icon->setFixedSize(48, 48);
    layout->addWidget(icon);
    auto *texts = new QVBoxLayout;
    texts->setSpacing(2);
    texts->addWidget(new TextLabel(screen.title, Theme::Text::Large));
    texts->addWidget(new TextLabel(screen.subtitle, Theme::Text::Body, Tone::Secondary));
    layout->addLayout(texts, 1);
    return header;
}

} // namespace

LoaderView::LoaderView(QBindable<LoaderScreen> screen, std::function<void(QString)> select)
    : m_select(std::move(select))
{
    setMinimumSize(620, 440);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    m_top = new QVBoxLayout;
    layout->addLayout(m_top);

    m_list = new QListWidget;
    m_list->setMinimumWidth(180);
    m_list->setIconSize({16, 16});
    m_list->setAccessibleName("Profiles");
    connect(m_list, &QListWidget::currentItemChanged, this, [this](QListWidgetItem *item) {
        if (item) m_select(item->data(Qt::UserRole).toString());
    });
    auto *pane = new QWidget;
    pane->setMinimumWidth(380);
    m_detail = new QVBoxLayout(pane);
    m_detail->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
    auto *split = new QSplitter;
    split->addWidget(m_list);
    split->addWidget(pane);
    split->setStretchFactor(1, 1);
    split->setSizes({200, 480});
    split->setChildrenCollapsible(false);
    split->setHandleWidth(1);
    layout->addWidget(split, 1);

    m_following = std::make_unique<Observing>([this, screen] { draw(screen.value()); });
    m_list->setFocus();
}

void LoaderView::draw(const LoaderScreen &screen)
{
    if (m_drawn && screen == m_shown) return;
    const LoaderScreen before = std::exchange(m_shown, screen);
    const bool first = !std::exchange(m_drawn, true);

    setWindowTitle(screen.title);
    if (first || before.banner != screen.banner || before.title != screen.title) {
        QList<QWidget *> top{header(screen), divider()};
        if (screen.banner) top << noticeView(*screen.banner);
        m_top->setSpacing(0);
        put(m_top, top);
    }
    m_list->setVisible(!screen.empty);
    if (first || before.rows != screen.rows) drawRows(screen);
    for (int row = 0; row < screen.rows.size(); ++row) {
        const QSignalBlocker quiet(m_list);
        if (screen.rows[row].path == screen.selected) m_list->setCurrentRow(row);
    }
    put(m_detail, {detail(screen)});

    if (screen.alert && !m_alert) {
        m_alert = new AlertSheet(*screen.alert, this);
        m_alert->open();
    }
}

void LoaderView::drawRows(const LoaderScreen &screen)
{
    const QSignalBlocker quiet(m_list);
    const Theme &theme = Theme::of(palette());
    QMap<QString, QIcon> symbols;
    m_list->clear();
    for (const LoaderScreen::Row &row : screen.rows) {
        QIcon &icon = symbols[row.line.symbol];
        if (icon.isNull())
            icon = symbol(row.line.symbol,
                          row.line.tone == Tone::Normal ? theme.accent : theme.attention);
        auto *item = new QListWidgetItem(icon, row.line.text, m_list);
        item->setForeground(toneColor(theme, row.line.tone));
        item->setData(Qt::UserRole, row.path);
        item->setSizeHint({0, Theme::row}); // a long name ends in an ellipsis
    }
}

QWidget *LoaderView::detail(const LoaderScreen &screen)
{
    if (screen.empty) return emptyStateView(*screen.empty);
    auto *texts = new QWidget;
    auto *lines = new QVBoxLayout(texts);
    lines->setContentsMargins(0, 0, 0, 0);
    lines->setSpacing(Theme::gap);
    if (!screen.heading.isEmpty())
        lines->addWidget(new TextLabel(screen.heading, Theme::Text::Large));
    for (const Line &line : screen.lines)
        lines->addWidget(lineView(line));
    auto *summary = new QVBoxLayout;
    summary->setSpacing(Theme::step);
    for (const Line &line : screen.summary)
        summary->addWidget(lineView(line));
    lines->addLayout(summary);
    lines->addStretch(1);

    auto *detail = new QWidget;
    auto *layout = new QVBoxLayout(detail);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(Theme::gap);
    layout->addWidget(scrollView(texts), 1);
    for (const Line &line : screen.footer)
        layout->addWidget(lineView(line));
    if (!screen.buttons.isEmpty()) layout->addWidget(buttonRow(screen.buttons));
    return detail;
}

void LoaderView::changeEvent(QEvent *event)
{
    QWidget::changeEvent(event);
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && m_alert)
        m_alert->activateWindow(); // a click on the window behind it would leave the keyboard dead
    if (event->type() != QEvent::ApplicationPaletteChange || !m_drawn) return;
    m_drawn = false; // every colour may have changed
    draw(m_shown);
}

// Half a load would be left.
void LoaderView::closeEvent(QCloseEvent *event)
{
    event->setAccepted(!m_shown.busy);
}

// A window has no default button by itself, as a sheet has.
void LoaderView::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) {
        for (const Action &action : QList(m_shown.buttons))
            if (action.isDefault && action.enabled) return action.run();
    }
    QWidget::keyPressEvent(event);
}
