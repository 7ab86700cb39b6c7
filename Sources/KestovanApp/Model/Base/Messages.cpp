#include "KestovanApp/Model/Base/Messages.h"

#include "KestovanKit/Base/Start.h"
#include "KestovanKit/Base/TextRules.h"

Messages::Messages(Mac &mac) : m_mac(mac) {}

QString Messages::sessionStatus() const
{
    const Line status = m_status;
    return status ? (*status)() : QString();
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
    if (!m_mac.notifications.post(title, body, category)) show({title, body});
}

std::optional<Alert> Messages::alert() const
{
    const QList<Alert> alerts = m_alerts;
    return alerts.isEmpty() ? std::nullopt : std::optional(alerts.first());
}

void Messages::show(const Alert &alert)
{
    m_alerts = m_alerts.value() + QList{alert};
    needsMainWindow.notify();
}

void Messages::dismissAlert()
{
    if (!m_alerts.value().isEmpty()) m_alerts = m_alerts.value().mid(1);
}

void Messages::showError(const QString &title, const QString &message)
{
    start(m_scope, tellLater({title, message, {"OK"}}), title);
}

QCoro::Task<> Messages::tellLater(Question question)
{
    question.aside = true;
    co_await ask(m_scope, std::move(question));
}

QCoro::Task<Answer> Messages::ask(Scope &scope, Question question)
{
    const auto attention = std::make_shared<Subscription>(m_mac.application.requestAttention());
    const int number = m_nextAsked++;
    const auto change = [this](const auto &change) {
        QMap<int, Asked> asked = m_asked;
        change(asked);
        m_asked = asked;
    };
    change([&](auto &asked) { asked.insert(number, {question.title, question.aside}); });
    const std::weak_ptr<void> alive = m_scope.alive();
    const Subscription asked([alive, change, number] {
        if (!alive.expired()) change([number](auto &asked) { asked.remove(number); });
    });
    m_mac.application.activate();
    co_return co_await m_mac.dialogs.askFully(scope, std::move(question));
}

std::optional<QString> Messages::pendingQuestion() const
{
    const QList<Asked> asked = m_asked.value().values(); // the dialogs show them in this order
    if (asked.isEmpty()) return {};
    const auto first = std::ranges::find(asked, false, &Asked::aside);
    return (first == asked.end() ? asked.first() : *first).title;
}

bool Messages::asks(const QString &title) const
{
    const QList<Asked> asked = m_asked.value().values();
    return std::ranges::find(asked, title, &Asked::title) != asked.end();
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
    if (!held) m_loading = held = std::make_shared<char>();
    return held;
}

QCoro::Task<> Messages::idle(Scope &scope)
{
    while (!isQuiet() || !m_loading.expired())
        co_await m_mac.clock.sleep(scope, std::chrono::milliseconds(300));
}

void Messages::start(Scope &scope, QCoro::Task<> task, const QString &title)
{
    ::start(scope, std::move(task), [this, alive = m_scope.alive(), title](const QString &text) {
        if (!alive.expired()) showError(title, text);
    });
}
