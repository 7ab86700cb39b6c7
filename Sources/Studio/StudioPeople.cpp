/*
 * Plays the person at the Mac: dialogs, permission and the login item are answered from fields set
 * beforehand, and what was asked is kept.
 */
#include "Studio/StudioPeople.h"

#include "Mac/Failure.h"

QCoro::Task<Answer> StudioDialogs::askFully(Scope &scope, Question question)
{
    // Worked out before the question is moved away. Without a cancel button of its own, the last
    // button counts.
    const int cancel = question.cancel >= 0 ? question.cancel : int(question.buttons.size()) - 1;
    asked << std::move(question);
    // Emptied before it is called, so it happens once and may lay out the next one itself.
    if (const auto happens = std::exchange(meanwhile, {})) happens();
    if (hesitates)
        co_await scope.wait([this](std::function<void()> resume) {
            return m_decided.subscribe([resume = std::move(resume)] { resume(); });
        });
    // Picked after the wait, so an answer can still be added while the question is up.
    co_return answers.isEmpty() ? Answer{cancel} : answers.takeFirst();
}

QCoro::Task<QStringList> StudioDialogs::open(Scope &, OpenPanel panel)
{
    opened << std::move(panel);
    co_return openAnswers.isEmpty() ? QStringList() : openAnswers.takeFirst();
}

QCoro::Task<std::optional<QString>> StudioDialogs::save(Scope &, SavePanel panel)
{
    saved << std::move(panel);
    co_return saveAnswers.isEmpty() ? std::nullopt : saveAnswers.takeFirst();
}

QCoro::Task<Notifications::Permission> StudioNotifications::request()
{
    // The person is asked once; later requests repeat that decision.
    if (granted == Permission::NotAsked) granted = answer;
    co_return granted;
}

bool StudioNotifications::post(const QString &title, const QString &body, const QString &category)
{
    if (granted != Permission::Granted && granted != Permission::Provisional) return false;
    posted.append({title, body, category});
    if (changed) changed();
    return true;
}

void StudioLoginItem::set(bool enabled)
{
    // Thrown before anything changes.
    if (!refusal.isEmpty()) throw Failure(refusal);
    on = enabled;
    if (changed) changed(enabled);
}
