/*
 * Lines up questions and file panels so that one sheet at a time is up. Each asking coroutine
 * holds its Asked in its own frame and waits in answer(), which puts a pointer to it into m_asked;
 * showNext() gives the front one a view. An answer resumes the coroutine, and the end of the wait
 * takes the view down, removes the pointer and queues the next turn.
 */
#include "KestovanApp/Layout/Sheets.h"

#include "KestovanApp/Layout/FilePanel.h"

#include <QAbstractButton>

namespace {

class AskedQuestion : public Sheets::Asked {
public:
    AskedQuestion(Question question, Answer &answer)
        : m_question(std::move(question)), m_answer(answer)
    {
        m_answer.text = m_question.field.value_or(QString());
        for (const CheckBox &box : m_question.checkBoxes)
            m_answer.checked << box.ticked;
    }

    Sheet sheet() override
    {
        const int last = int(m_question.buttons.size()) - 1;
        // A question that names no cancel button takes its last: with two buttons, index 1.
        const int cancel = m_question.cancel >= 0 ? m_question.cancel : last;
        Sheet sheet{.title = m_question.title,
                    .text = m_question.message,
                    .cancel = [this, cancel] { press(cancel); }};
        if (m_question.field)
            sheet.content << Field{.label = {},
                                   .text = m_answer.text,
                                   .typed = [this](const QString &text) { m_answer.text = text; },
                                   .name = m_question.title};
        for (int i = 0; i < m_question.checkBoxes.size(); ++i)
            sheet.content << Action{.title = m_question.checkBoxes[i].title,
                                    .run =
                                        [this, i] {
                                            m_answer.checked[i] = !m_answer.checked[i];
                                            draw();
                                        },
                                    .checked = m_answer.checked[i]};
        // Runs backwards, so button 0 ends up last, at the trailing edge. It is the default,
        // unless the question is risky: then the cancel button is.
        for (int i = last; i >= 0; --i)
            sheet.buttons << Action{.title = m_question.buttons[i],
                                    .run = [this, i] { press(i); },
                                    .isDefault = i == (m_question.isRisky ? cancel : 0)};
        return sheet;
    }

    bool isAside() const override { return m_question.aside; }

private:
    void press(int button)
    {
        m_answer.button = button;
        // Comes after the answer is stored, and nothing may follow it, as the resumed coroutine
        // can destroy this object.
        finish();
    }

    const Question m_question;
    Answer &m_answer;
};

} // namespace

QCoro::Task<Answer> Sheets::askFully(Scope &scope, Question question)
{
    // Declared before the question that holds a reference to it, so it outlives that.
    Answer given;
    AskedQuestion asked(std::move(question), given);
    co_await answer(scope, asked);
    co_return given;
}

QCoro::Task<QStringList> Sheets::open(Scope &scope, OpenPanel panel)
{
    FilePanel asked(m_disk, std::move(panel));
    co_await answer(scope, asked);
    co_return asked.answer;
}

QCoro::Task<std::optional<QString>> Sheets::save(Scope &scope, SavePanel panel)
{
    FilePanel asked(m_disk, std::move(panel));
    co_await answer(scope, asked);
    if (asked.answer.isEmpty()) co_return std::nullopt;
    co_return asked.answer.first();
}

// Another window may cover it, in which somebody waits for the next one.
static void bringForward(SheetView &view)
{
    if (view.isActiveWindow()) return;
    for (QWidget *window = view.parentWidget(); window; window = window->parentWidget()) {
        window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
        window->raise();
    }
    if (qobject_cast<QAbstractButton *>(view.focusWidget()))
        view.setFocus(); // it comes while somebody types a space elsewhere
    view.activateWindow();
}

Scope::Wait Sheets::answer(Scope &scope, Asked &asked)
{
    return scope.wait([this, &asked](std::function<void()> resume) {
        asked.resume = std::move(resume);
        // One asked aside goes to the end, any other before the first aside: with A and the aside
        // B waiting, C lands between them.
        const auto place =
            asked.isAside() ? m_asked.end() : std::ranges::find_if(m_asked, &Asked::isAside);
        // An aside one is in front and has to yield. It loses only its view and stays in the list,
        // to get a new one when its turn comes again.
        if (place != m_asked.end() && place == m_asked.begin()) takeDown(**place);
        m_asked.insert(place, &asked);
        SheetView *open = m_asked.front()->view();
        if (open && !asked.isAside()) bringForward(*open);
        showNext();
        return Subscription([this, &asked] {
            takeDown(asked);
            m_asked.remove(&asked);
            // Queued, so the next sheet waits until the code that ended this one has returned to
            // the event loop.
            QMetaObject::invokeMethod(&m_context, [this] { showNext(); }, Qt::QueuedConnection);
        });
    });
}

void Sheets::takeDown(Asked &asked)
{
    SheetView *view = asked.takeView();
    if (!view) return;
    // Otherwise the end of this view would call showNext() as if its window had closed.
    view->disconnect(&m_context);
    view->setEnabled(false); // a late key would reach what is gone
    view->hide();
    view->deleteLater(); // it may be the one that is answering
}

void Sheets::showNext()
{
    if (m_asked.empty() || m_asked.front()->view()) return;
    auto *view = new SheetView(window());
    // A window that closes for good takes its sheet along, but not the question.
    QObject::connect(
        view, &QObject::destroyed, &m_context, [this] { showNext(); }, Qt::QueuedConnection);
    m_asked.front()->show(view);
}
