/*
 * Lays out a LoaderScreen as a window: a header, an optional banner, and below them either a page
 * for the empty folder or the list of profiles beside the details of the selected one. The
 * constructor follows the screen and builds the whole content again from each new value, so the
 * functions above keep no state. Choices in the list go out through select, while commands travel
 * inside the actions of the screen.
 */
#include "KestovanLoader/LoaderView.h"

#include "KestovanKit/Base/Follow.h"

#include <QCloseEvent>
#include <QLabel>
#include <QShortcut>

namespace {

Group header(const LoaderScreen &screen, QWidget *icon)
{
    Group words{.parts = {Line{.text = screen.title, .size = Theme::Text::Large},
                          Line{screen.subtitle, Tone::Secondary}},
                .spacing = 2};
    Group header = row({icon, words}, Theme::gap);
    header.margins = {Theme::margin, 10, Theme::margin, 10};
    return header;
}

Group detail(const LoaderScreen &screen)
{
    // Only the texts scroll. The footer and the buttons are added outside this group, so they stay
    // in sight below a long summary.
    Group texts{.spacing = Theme::gap, .scrolls = true};
    if (!screen.heading.isEmpty())
        texts.parts << Line{.text = screen.heading, .size = Theme::Text::Large, .wraps = false};
    for (const Line &line : screen.lines)
        texts.parts << line;
    Group summary{.spacing = Theme::step};
    for (const Line &line : screen.summary)
        summary.parts << line;
    texts.parts << summary;

    Group detail{.parts = {texts},
                 .spacing = Theme::gap,
                 .margins = {Theme::margin, Theme::margin, Theme::margin, Theme::margin}};
    for (const Line &line : screen.footer)
        detail.parts << line;
    QList<Part> buttons{Space{}};
    for (const Action &action : screen.buttons)
        buttons << action;
    // Asks screen.buttons, because the list built above holds a Space even when there are no
    // buttons.
    if (!screen.buttons.isEmpty()) detail.parts << row(buttons);
    return detail;
}

Group content(const LoaderScreen &screen, QWidget *icon, const Handler<void(QString)> &select)
{
    QList<Part> parts{header(screen, icon), Rule{}};
    if (screen.banner) parts << banner(*screen.banner) << Space{2 * Theme::step};
    // With no profiles this page takes the place of both the list and the details.
    if (screen.empty) return column(parts << emptyPage(*screen.empty));
    Group list = column({List{.name = "Profiles",
                              .rows = screen.rows,
                              .selected = QStringList{screen.selected},
                              .select = [select](const QStringList &ids) {
                                  // An emptied selection is ignored, so the model keeps the entry
                                  // it had.
                                  if (!ids.isEmpty()) select(ids[0]);
                              }}});
    list.width = 200;
    list.ground = Group::Page;
    return column(parts << row({list, Rule{}, detail(screen)}, 0));
}

} // namespace

LoaderView::LoaderView(QBindable<LoaderScreen> screen, const Handler<void(QString)> &select)
{
    setMinimumSize(620, 440);
    // Made once and owned by the window; each new content is given the same label.
    auto *icon = new QLabel(this);
    icon->setPixmap(QGuiApplication::windowIcon().pixmap(48, 48));
    icon->setFixedSize(48, 48);
    follow(
        this, [screen] { return screen.value(); },
        [this, icon, select](const LoaderScreen &now) {
            setWindowTitle(now.title);
            set(content(now, icon, select));
            m_alert.set(now.alert);
            m_busy = now.busy;
        });
    // Both keys go through close(), and so through closeEvent(), which can refuse. Qt takes "Ctrl"
    // as the Command key on a Mac.
    for (const auto key : {"Ctrl+W", "Ctrl+Q"})
        connect(new QShortcut(QKeySequence(key), this), &QShortcut::activated, this,
                &QWidget::close);
    focusFirst();
}

// Half a load would be left.
void LoaderView::closeEvent(QCloseEvent *event)
{
    // While busy the window stays open and closed isn't called; it may also be unset.
    event->setAccepted(!m_busy);
    if (!m_busy && closed) closed();
}
