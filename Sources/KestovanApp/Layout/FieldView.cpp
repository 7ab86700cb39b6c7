/*
 * Joins a label and a line edit into one field that hands out its text on each edit, or once when
 * the field ends. QLineEdit's modified flag ties the two together: typing sets it, tell() clears
 * it, and while it is set, set() leaves the text alone and finish() has something to report.
 * Return, a loss of focus and hiding end a field, but in a Popover the last two report nothing and
 * Return goes to the popover instead.
 */
#include "KestovanApp/Layout/FieldView.h"

#include "KestovanApp/Layout/Aloud.h"
#include "KestovanApp/Layout/Popover.h"
#include "KestovanApp/Layout/Symbol.h"

#include <QAction>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QShortcut>
#include <QToolButton>

static constexpr int narrowSearch = 100; // in a bar that lacks room

static Popover *popoverOf(const QWidget *view)
{
    return dynamic_cast<Popover *>(view->window());
}

FieldView::FieldView()
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(2 * Theme::step);
    layout->addWidget(&m_label);
    layout->addWidget(&m_edit, 1);
    m_label.setTextFormat(Qt::PlainText);
    setFocusProxy(&m_edit);
    m_edit.installEventFilter(this);
    // Text delivered here counts as settled: tell() clears the flag, so the done handler hears
    // nothing of it later.
    connect(&m_edit, &QLineEdit::textEdited, this, [this] {
        if (m_now.typed) tell(m_now.typed);
    });
    connect(&m_edit, &QLineEdit::editingFinished, this, [this] {
        if (!popoverOf(this)) finish();
    });
}

void FieldView::set(const Field &field)
{
    m_now = field;
    // Built once, with m_clear as the mark, since a second pass would add the actions and the
    // shortcut again.
    if (field.search && !m_clear) {
        m_edit.addAction(symbol("magnifyingglass", Tone::Secondary), QLineEdit::LeadingPosition)
            ->setToolTip(field.hint + " (⌘F)");
        m_clear = m_edit.addAction(symbol("xmark.circle.fill", Tone::Secondary),
                                   QLineEdit::TrailingPosition);
        const auto buttons = m_edit.findChildren<QToolButton *>();
        buttons.first()->setAccessibleName("Search");
        buttons.last()->setAccessibleName("Clear");
        // clear() doesn't emit textEdited, so the handler is told by hand.
        connect(m_clear, &QAction::triggered, this, [this] {
            m_edit.clear();
            tell(m_now.typed);
        });
        connect(&m_edit, &QLineEdit::textChanged, m_clear,
                [this](const QString &text) { m_clear->setVisible(!text.isEmpty()); });
        connect(new QShortcut(QKeySequence::Find, this), &QShortcut::activated, this, [this] {
            m_edit.setFocus(Qt::ShortcutFocusReason);
            m_edit.selectAll();
        });
    }
    m_label.setText(field.label);
    m_label.setVisible(!field.label.isEmpty());
    tellName(&m_edit, !field.label.isEmpty()  ? field.label
                      : !field.name.isEmpty() ? field.name
                                              : field.hint);
    m_edit.setPlaceholderText(field.hint);
    m_edit.setEnabled(field.enabled);
    if (field.width) {
        // A search of width 220 may shrink to 100, while one of width 80 stays at 80.
        m_edit.setMinimumWidth(field.search ? std::min(field.width, narrowSearch) : field.width);
        m_edit.setMaximumWidth(field.width);
    }
    // setText() resets the cursor and the undo history, so an equal text isn't set again.
    if (!m_edit.isModified() && m_edit.text() != field.text) m_edit.setText(field.text);
    if (m_clear) m_clear->setVisible(!m_edit.text().isEmpty());
}

// A search may shrink, so Qt would take the width that it gives every field.
QSize FieldView::sizeHint() const
{
    return QWidget::sizeHint().expandedTo({m_now.width, 0});
}

// Qt doesn't say that a field was left when it goes together with what is around it.
void FieldView::hideEvent(QHideEvent *event)
{
    if (event->spontaneous()) return;
    // In a popover the typed text is dropped, so finish() has to come before the hiding.
    popoverOf(this) ? m_edit.setModified(false) : finish();
}

bool FieldView::eventFilter(QObject *edit, QEvent *event)
{
    if (event->type() != QEvent::KeyPress) return QWidget::eventFilter(edit, event);
    auto *pressed = static_cast<QKeyEvent *>(event);
    // With nothing typed to undo, Undo is meant for the window.
    if ((pressed->matches(QKeySequence::Undo) && !m_edit.isUndoAvailable()) ||
        (pressed->matches(QKeySequence::Redo) && !m_edit.isRedoAvailable())) {
        // Returning true keeps the key from the edit; being ignored, it goes on to the parent
        // widgets.
        event->ignore();
        return true;
    }
    const int key = pressed->key();
    if (key == Qt::Key_Escape && m_now.search) {
        m_clear->trigger();
        m_edit.clearFocus();
        return true;
    }
    // Return ends the field; it isn't meant for the window's default button as well.
    if ((key != Qt::Key_Return && key != Qt::Key_Enter) || (!m_now.done && !m_now.search))
        return false;
    Popover *popover = popoverOf(this);
    popover ? popover->finish() : finish();
    return true;
}

void FieldView::finish()
{
    if (m_edit.isModified()) tell(m_now.done);
}

// Clears the flag before the call, because the handler may lead to set(), which refuses a new text
// while the flag stands. The handler comes by value, so it doesn't depend on m_now while it runs.
void FieldView::tell(Handler<void(QString)> call) // this may go with what it does
{
    m_edit.setModified(false);
    if (call) call(m_edit.text());
}
