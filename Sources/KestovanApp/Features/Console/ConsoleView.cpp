/*
 * Shows the faders as a grid of module widgets and turns input from Board into calls on the
 * document. The constructor follows the state the picture depends on; each new snapshot has
 * describeFaders() describe the faders afresh, show() stores them and refresh() passes them to the
 * modules. Input handlers do not touch the picture: they change the document, and the result comes
 * back by that same path. While a layout is previewed, carry(), click(), reach() and clearing()
 * leave the document alone.
 */
#include "KestovanApp/Features/Console/ConsoleView.h"

#include "KestovanKit/Base/Follow.h"

namespace {

// The width is the least a module gets, since arrange() stretches modules to fill the row; the
// height is fixed.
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
    // Dividing and multiplying again drops an incomplete module: 20 faders become 16. refresh()
    // relies on this when it reads eight strips for each module. It must also precede the lines
    // below, as count() reads m_faders.
    m_faders = faders.first(faders.size() / perModule * perModule);
    const QList<int> &selection = m_editor.document.console().selection;
    // The current fader stays during a drag or while it is selected. Otherwise it moves to the
    // first selected one, or to 0 when nothing is selected.
    const int at = isCarrying() || selection.contains(current()) ? current() : selection.value(0);
    // The inner max keeps the upper bound at 0 when there are no faders; std::clamp is undefined
    // if the upper bound lies below the lower.
    setCurrent(std::clamp(at, 0, std::max(0, count() - 1)));
    refresh();
}

void ConsoleView::refresh()
{
    const qsizetype modules = m_faders.size() / perModule;
    const bool changes = m_modules.size() != modules;
    // Modules are kept and reused; only the surplus is deleted or the shortage made up.
    while (m_modules.size() > modules)
        delete m_modules.takeLast();
    while (m_modules.size() < modules) {
        m_modules << new ConsoleModule;
        m_modules.last()->setParent(this);
        // ConsoleModule has a show() of its own that hides the one from QWidget, hence the
        // qualified call. A child added to a visible parent stays hidden until it is shown.
        m_modules.last()->QWidget::show();
    }
    for (int i = 0; i < modules; ++i) {
        QList<Strip> strips;
        for (int fader = i * perModule; fader < (i + 1) * perModule; ++fader) {
            strips << m_faders[fader].strip;
            // The focus mark is put on the copy, not into m_faders, so refresh() alone is enough
            // to redraw it.
            strips.last().focused = showsCurrent(fader);
        }
        // For i = 1 this reads "Module 2 · faders 9–16".
        m_modules[i]->show(QString("Module %1 · faders %2–%3")
                               .arg(i + 1)
                               .arg(i * perModule + 1)
                               .arg((i + 1) * perModule),
                           strips, isPreview());
    }
    // Places depend on the number of modules and the width. The width is dealt with in
    // resizeEvent(), so only a changed number needs work here.
    if (!changes) return;
    arrange();
    updateGeometry();
}

int ConsoleView::columns(int width) const
{
    // n modules have n - 1 gaps between them, so one gap is added to the width before dividing.
    // With a gap of 10, a width of 810 gives 820 / 410 = 2 columns and 809 gives 1. The result is
    // at least 1, so callers can divide by it.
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
    // Rounds up: 5 modules in 2 columns make (5 + 1) / 2 = 3 rows. Without modules the height
    // would come to minus one gap, which the max below turns into 0.
    const int rows = (modules + across - 1) / across;
    return std::max(0, rows * (moduleHeight + Theme::gap) - Theme::gap);
}

QSize ConsoleView::minimumSizeHint() const
{
    return {moduleWidth, moduleHeight};
}

QRect ConsoleView::placeOf(int position) const
{
    // value() gives null past the last module, which becomes an empty rectangle. The module
    // answers in its own coordinates, so its position is added.
    const ConsoleModule *module = m_modules.value(position / perModule);
    return module ? module->placeOf(position % perModule).translated(module->pos()) : QRect();
}

bool ConsoleView::isCarrying() const
{
    const S6Editor::Drag &drag = m_editor.document.drag();
    return !isPreview() && (!drag.tracks.isEmpty() || !drag.faders.isEmpty());
}

void ConsoleView::carry(int position)
{
    if (!isPreview()) m_editor.document.dragFaders(position);
}

QString ConsoleView::helpAt(QPoint at) const
{
    const int over = cellAt(at);
    if (over < 0) return {};
    const Strip &strip = m_faders[over].strip;
    return strip.note.isEmpty() ? strip.name : strip.name + '\n' + strip.note;
}

QString ConsoleView::textOf(int position) const
{
    const QString &name = m_faders[position].strip.name;
    return name.isEmpty() ? "fader " + QString::number(position + 1) : name;
}

void ConsoleView::aim(int position)
{
    // A negative position means no fader is aimed at, and the document is told so with an empty
    // optional.
    m_editor.document.dragOver(position < 0 ? std::nullopt : std::optional(position));
}

void ConsoleView::click(int position, Qt::KeyboardModifiers modifiers)
{
    if (!isPreview()) m_editor.document.clickFader(position, clickOf(modifiers));
}

// With tracks picked this starts a drag and aims it at the fader; nothing is dropped until
// putDown(). Without them it counts as a click, except with Control, which is left to the key
// handling.
void ConsoleView::reach(int position, Qt::KeyboardModifiers modifiers)
{
    if (isPreview()) return;
    if (const QStringList picked = m_editor.document.trackList().picked; !picked.isEmpty()) {
        m_editor.document.dragTracks(picked.first());
        aim(position);
    } else if (!(modifiers & Qt::ControlModifier)) { // Command and the space bar then add it
        click(position, modifiers);
    }
}

Action ConsoleView::clearing(int position)
{
    return isPreview() ? Action() : clearAction(m_editor, position);
}
