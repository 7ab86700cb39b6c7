#include "KestovanApp/Features/Console/ConsoleView.h"

#include "KestovanApp/Layout/Follow.h"
#include "KestovanApp/Layout/Menus.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QDrag>
#include <QMimeData>

using S6Editor::Click;

namespace {

constexpr int perModule = 8, moduleWidth = 400, moduleHeight = 156;

// What the picture is made of.
struct Shown {
    S6Editor::Document document;
    S6Editor::Console console;
    S6Editor::Drag drag;
    bool showType = false;
    bool operator==(const Shown &) const = default;
};

} // namespace

ConsoleView::ConsoleView(ConsoleEditor &editor) : m_editor(editor)
{
    setAcceptDrops(true);
    setAccessibleName("Faders");
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    const S6EditorModel &document = editor.document;
    follow(
        this,
        [&document] {
            return Shown{document.document(), document.console(), document.drag(),
                         document.trackList().showType};
        },
        [this](const Shown &) { show(describeFaders(m_editor)); });
}

void ConsoleView::show(const QList<ConsoleFader> &faders)
{
    m_faders = faders.first(faders.size() / perModule * perModule);
    const QList<int> &selection = m_editor.document.console().selection;
    const int at = m_carrying || selection.contains(current()) ? current() : selection.value(0);
    setCurrent(std::clamp(at, 0, std::max(0, count() - 1)));
    draw();
}

void ConsoleView::draw()
{
    const qsizetype modules = m_faders.size() / perModule;
    const bool changes = m_modules.size() != modules;
    while (m_modules.size() > modules)
        delete m_modules.takeLast();
    while (m_modules.size() < modules) {
        m_modules << new ConsoleModule;
        m_modules.last()->setParent(this);
        m_modules.last()->QWidget::show();
    }
    for (int i = 0; i < modules; ++i) {
        QList<Strip> strips;
        for (int fader = i * perModule; fader < (i + 1) * perModule; ++fader) {
            strips << m_faders[fader].strip;
            strips.last().focused = m_byKeys && hasFocus() && fader == current();
        }
        m_modules[i]->show(QString("Module %1 · faders %2–%3")
                               .arg(i + 1)
                               .arg(i * perModule + 1)
                               .arg((i + 1) * perModule),
                           strips, isPreview());
    }
    if (!changes) return;
    arrange();
    updateGeometry();
}

bool ConsoleView::isPreview() const
{
    return m_editor.document.console().preview.has_value();
}

int ConsoleView::columns(int width) const
{
    return std::max(1, (width + Theme::gap) / (moduleWidth + Theme::gap));
}

void ConsoleView::arrange()
{
    const int across = columns(width());
    const int wide = (width() - (across - 1) * Theme::gap) / across;
    for (int i = 0; i < m_modules.size(); ++i)
        m_modules[i]->setGeometry(i % across * (wide + Theme::gap),
                                  i / across * (moduleHeight + Theme::gap), wide, moduleHeight);
}

int ConsoleView::heightForWidth(int width) const
{
    const int across = columns(width), modules = int(m_modules.size());
    const int rows = (modules + across - 1) / across;
    return std::max(0, rows * (moduleHeight + Theme::gap) - Theme::gap);
}

QSize ConsoleView::minimumSizeHint() const
{
    return {moduleWidth, moduleHeight};
}

void ConsoleView::resizeEvent(QResizeEvent *)
{
    arrange();
}

QRect ConsoleView::placeOf(int position) const
{
    const ConsoleModule *module = m_modules.value(position / perModule);
    return module ? module->placeOf(position % perModule).translated(module->pos()) : QRect();
}

int ConsoleView::cellAt(QPoint at) const
{
    for (int i = 0; i < m_modules.size(); ++i) {
        if (!m_modules[i]->geometry().contains(at)) continue;
        const int strip = m_modules[i]->stripAt(at - m_modules[i]->pos());
        return strip < 0 ? -1 : i * perModule + strip;
    }
    return -1;
}

void ConsoleView::click(int position, Qt::KeyboardModifiers modifiers)
{
    if (isPreview()) return;
    setCurrent(position);
    m_editor.document.clickFader(position, clickOf(modifiers));
}

void ConsoleView::mousePressEvent(QMouseEvent *event)
{
    m_pressed = event->button() == Qt::LeftButton ? cellAt(event->pos()) : -1;
    m_pressedAt = event->pos();
    m_byKeys = false;
}

void ConsoleView::mouseMoveEvent(QMouseEvent *event)
{
    const int way = (event->pos() - m_pressedAt).manhattanLength();
    if (m_pressed >= 0 && !isPreview() && way >= QApplication::startDragDistance())
        drag(std::exchange(m_pressed, -1));
}

void ConsoleView::mouseReleaseEvent(QMouseEvent *event)
{
    const int pressed = std::exchange(m_pressed, -1);
    if (pressed >= 0 && cellAt(event->pos()) == pressed) click(pressed, event->modifiers());
}

void ConsoleView::drag(int position)
{
    S6EditorModel &document = m_editor.document;
    document.dragFaders(position);
    const Strip &strip = m_faders[position].strip;
    auto *data = new QMimeData;
    data->setData(List::dragFormat, {});
    data->setText(strip.name.isEmpty() ? "fader " + QString::number(position + 1) : strip.name);
    auto *drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(grab(placeOf(position)));
    drag->exec(Qt::MoveAction);
    document.endDrag(); // the document outlives this view
}

void ConsoleView::dragEnterEvent(QDragEnterEvent *event)
{
    const S6Editor::Drag &drag = m_editor.document.drag();
    const bool ours = event->mimeData()->hasFormat(List::dragFormat) &&
                      (!drag.tracks.isEmpty() || !drag.faders.isEmpty());
    event->setAccepted(ours && !isPreview());
}

void ConsoleView::dragMoveEvent(QDragMoveEvent *event)
{
    const int over = cellAt(event->position().toPoint());
    m_editor.document.dragOver(over < 0 ? std::nullopt : std::optional(over));
    event->setAccepted(over >= 0);
}

void ConsoleView::dragLeaveEvent(QDragLeaveEvent *)
{
    m_editor.document.dragOver({});
}

void ConsoleView::dropEvent(QDropEvent *event)
{
    const int over = cellAt(event->position().toPoint());
    if (over < 0) return;
    event->acceptProposedAction();
    setCurrent(over);
    m_editor.document.drop(over);
}

void ConsoleView::contextMenuEvent(QContextMenuEvent *event)
{
    const bool byKeys = event->reason() == QContextMenuEvent::Keyboard;
    const int position = byKeys ? current() : cellAt(event->pos());
    if (position < 0 || position >= count() || isPreview()) return;
    openMenu(this, byKeys ? mapToGlobal(placeOf(position).center()) : event->globalPos(),
             {clearAction(m_editor, position)});
}
