/*
 * Keeps what views follow: a status line computed afresh at each reading, a queue of alerts, and
 * the questions that are up or waiting. say and both forms of keepSaying end in one method, which
 * also writes the history. Errors go through ask, marked aside, so isQuiet passes over them in its
 * list. Others hold back with quiet or idle, which look again every 300 ms.
 */
#include "KestovanApp/Model/Base/Messages.h"

#include "KestovanApp/Model/Base/Change.h"
#include "KestovanKit/Base/TextRules.h"

Messages::Messages(Mac &mac) : m_mac(mac) {}

QString Messages::sessionStatus() const
{
    const Line status = m_status;
    return status ? asTitle((*status)()) : QString();
}

void Messages::say(const QString &status)
{
    keepSaying([status] { return status; });
}

void Messages::keepSaying(std::function<QString()> status)
{
    keepSaying(std::make_shared<const std::function<QString()>>(std::move(status)));
}

void Messages::keepSaying(Line status)
{
    // Read before the line is replaced, as the old text can't be had afterwards. Saying "No
    // session open" twice thus adds one entry to the history.
    const QString before = sessionStatus();
    m_status = std::move(status);
    const QString text = trimBlanks(sessionStatus());
    QList<Said> recent = m_recent;
    if (text.isEmpty() || text == before || (!recent.isEmpty() && recent.first().text == text))
        return;
    recent.prepend({m_mac.clock.now(), text});
    if (recent.size() > 50) recent.removeLast();
    m_recent = recent;
}

void Messages::notify(const QString &title, const QString &body, const QString &category)
{
    if (!m_mac.notifications.post(asTitle(title), asMessage(body), category)) show({title, body});
}

std::optional<Alert> Messages::alert() const
{
    const QList<Alert> alerts = m_alerts;
    return alerts.isEmpty() ? std::nullopt : std::optional(alerts.first());
}

void Messages::show(const Alert &alert)
{
    // Appended at the end, while alert() and dismissAlert() take the first: alerts are seen in the
    // order in which they came.
    m_alerts =
        m_alerts.value() + QList{Alert{asTitle(alert.title), asMessage(alert.message), alert.undo}};
    needsMainWindow.notify();
}

void Messages::dismissAlert()
{
    if (!m_alerts.value().isEmpty()) m_alerts = m_alerts.value().mid(1);
}

void Messages::withdrawUndo()
{
    QList<Alert> alerts = m_alerts;
    alerts.removeIf([](const Alert &alert) { return alert.undo; });
    m_alerts = alerts;
}

void Messages::showError(const QString &title, const QString &message)
{
    start(m_scope,
          ask(m_scope, {.title = title, .message = message, .buttons = {"OK"}, .aside = true}),
          title);
}

void Messages::showCutShort(const QString &what, bool isPutBack)
{
    showError("The last load or undo was cut short",
              "The program ended in the middle of it. " +
                  (isPutBack ? what + " are as they were before the load."
                             : "Some of " + what +
                                   " may be new, the others as before. Undo Last Load brings back "
                                   "how they were."));
}

static void tidy(Question &question)
{
    question.title = asTitle(question.title);
    question.message = asMessage(question.message);
    for (QString &button : question.buttons)
        button = asTitle(button);
    for (CheckBox &box : question.checkBoxes)
        box.title = asTitle(box.title);
}

QCoro::Task<Answer> Messages::ask(Scope &scope, Question question)
{
    // Tidied before its title is stored, since asks() compares with the tidied form.
    tidy(question);
    const auto attention = std::make_shared<Subscription>(m_mac.application.requestAttention());
    const int number = m_nextAsked++;
    change(m_asked, [&](auto &asked) { asked.insert(number, {question.title, question.aside}); });
    // This coroutine may be unwound after Messages has gone; the weak pointer then keeps the
    // clean-up from touching m_asked.
    const std::weak_ptr<void> alive = m_scope.alive();
    const Subscription asked([this, alive, number] {
        if (!alive.expired()) change(m_asked, [number](auto &asked) { asked.remove(number); });
    });
    m_mac.application.activate();
    co_return co_await m_mac.dialogs.askFully(scope, std::move(question));
}

std::optional<QString> Messages::pendingQuestion() const
{
    const QList<Asked> asked = m_asked.value().values(); // the dialogs show them in this order
    if (asked.isEmpty()) return {};
    // The first question not set aside wins, else the oldest. With 4 (aside) and 5 (not) it is 5's
    // title.
    const auto first = std::ranges::find(asked, false, &Asked::aside);
    return (first == asked.end() ? asked.first() : *first).title;
}

bool Messages::asks(const QString &title) const
{
    const QList<Asked> asked = m_asked.value().values();
    return std::ranges::find(asked, asTitle(title), &Asked::title) != asked.end();
}

bool Messages::isQuiet() const
{
    return std::ranges::all_of(m_asked.value().values(), &Asked::aside) && !m_mac.dialogs.modalUp();
}

QCoro::Task<> Messages::quiet(Scope &scope)
{
    while (!isQuiet())
        co_await m_mac.clock.sleep(scope, std::chrono::milliseconds(300));
}

std::shared_ptr<void> Messages::loading()
{
    auto held = m_loading.lock();
    // Simultaneous loads share one token, so idle goes on waiting until the last holder has let
    // go.
    if (!held) m_loading = held = std::make_shared<char>();
    return held;
}

QCoro::Task<> Messages::idle(Scope &scope)
{
    while (!isQuiet() || !m_loading.expired())
        co_await m_mac.clock.sleep(scope, std::chrono::milliseconds(300));
}
