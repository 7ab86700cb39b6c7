/*
 * Fetches what the latest version is and holds an offer for the person to open or dismiss. One
 * endless task, begun by startUpdateChecks(), does the checks; the offer in m_offer is what the
 * title, the links and the dismissal work from. A dismissed build is stored in the defaults and
 * handed to the next check.
 */
#include "KestovanApp/Model/Updates.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

using namespace std::chrono_literals;

namespace {

const QString lastChecked = QStringLiteral("updateLastChecked");
const QString dismissed = QStringLiteral("updateDismissedBuild");

QString text(Mac &mac, const char *key)
{
    const auto value = mac.application.info(key);
    return value ? value->as<QString>().value_or(QString()) : QString();
}

} // namespace

Updates::Updates(Common &common) : m_common(common) {}

std::optional<QString> Updates::updateTitle() const
{
    const auto offer = updateOffer();
    if (!offer) return {};
    return AppName(m_common.mac).display() + ' ' + offer->version + " is available";
}

qint64 Updates::runningBuild() const
{
    return parseInt64(text(m_common.mac, "CFBundleVersion")).value_or(0);
}

void Updates::startUpdateChecks()
{
    m_common.messages.start(m_scope, checkDaily(), "Update");
}

QCoro::Task<> Updates::checkDaily()
{
    Clock &clock = m_common.mac.clock;
    co_await clock.sleep(m_scope, 20s);
    for (;;) {
        co_await checkForUpdate();
        // A long wait wouldn't count the time that the Mac sleeps.
        for (const auto due = clock.steady() + 24h; clock.steady() < due;)
            co_await clock.sleep(m_scope, std::min<Clock::Duration>(1min, due - clock.steady()));
    }
}

QCoro::Task<> Updates::checkForUpdate()
{
    Mac &mac = m_common.mac;
    const QString version = text(mac, "CFBundleShortVersionString");
    const auto answer = co_await mac.web.get(
        m_scope, {.url = UpdateCheck::url,
                  .userAgent = AppName(mac).display() + '/' + (version.isEmpty() ? "?" : version),
                  .limit = 20s});
    // Each early return leaves an offer found before in place.
    if (!answer || answer->status != 200) co_return;
    const auto latest = UpdateCheck::decode(answer->body);
    if (!latest) co_return;
    // Only an answer that could be decoded gets here, so failed checks don't move this time.
    mac.defaults.set(lastChecked, Value(mac.clock.now()));
    m_offer = UpdateCheck::offer(*latest, runningBuild(), mac.defaults.get<qint64>(dismissed));
}

void Updates::dismissUpdate()
{
    if (const auto offer = updateOffer()) m_common.mac.defaults.set(dismissed, Value(offer->build));
    m_offer = std::nullopt;
}

void Updates::openUpdate()
{
    const auto offer = updateOffer();
    if (!offer) return;
    // The leading slash replaces the whole path of the check's address and keeps its host.
    const QUrl page = QUrl(UpdateCheck::url).resolved(QUrl("/download"));
    m_common.mac.workspace.openUrl(offer->download.value_or(page.toString()));
}

void Updates::openNotes()
{
    const auto offer = updateOffer();
    if (offer && offer->notes) m_common.mac.workspace.openUrl(*offer->notes);
}
