/*
 * Reads a published JSON record about the latest build and decides whether to offer it. Decoding
 * fills a plain struct first and then checks its date and addresses; any JsonError on the way
 * voids the whole record. Nothing is fetched or remembered here, so the caller brings the bytes,
 * the running build and the dismissed one.
 */
#include "KestovanKit/Updates/UpdateCheck.h"

#include "KestovanKit/Base/Record.h"

#include <QHostAddress>
#include <QUrl>

namespace {

struct Published {
    QString version;
    qint64 build = 0;
    std::optional<QString> released, download, notes;

    template <class Members>
    static void members(Members &m)
    {
        m("version", &Published::version);
        m("build", &Published::build);
        m("released", &Published::released);
        m("download", &Published::download);
        m("notes", &Published::notes);
    }
};

QDateTime releaseDate(const QString &text)
{
    if (const auto date = dateFromJson(text)) return *date;
    // A day without a time is taken as midnight UTC, so it means the same moment in every time
    // zone.
    const QDate day = text.size() == 10 ? QDate::fromString(text, "yyyy-MM-dd") : QDate();
    if (!day.isValid()) throw JsonError("That isn't a date.");
    return day.startOfDay(Qt::UTC);
}

// Nothing for an address that a browser mustn't be given: a file, another program's command.
std::optional<QString> webPage(const QString &text)
{
    // Strict, so that a malformed address throws instead of being mended. A well-formed one of the
    // wrong kind is merely dropped, and the rest of the record stays.
    const QUrl url(text, QUrl::StrictMode);
    if (!url.isValid()) throw JsonError("That isn't an address.");
    const bool isWeb = url.scheme() == u"https" ||
                       (url.scheme() == u"http" && QHostAddress(url.host()).isLoopback());
    return isWeb && !url.host().isEmpty() ? std::optional(url.toString(QUrl::FullyEncoded))
                                          : std::nullopt;
}

} // namespace

std::optional<UpdateCheck::Latest> UpdateCheck::decode(const QByteArray &record)
{
    try {
        // The colons are needed, since the function's own name would hide the general decode.
        const auto published = ::decode<Published>(record);
        Latest latest{.version = published.version, .build = published.build};
        if (published.released) latest.released = releaseDate(*published.released);
        if (published.download) latest.download = webPage(*published.download);
        if (published.notes) latest.notes = webPage(*published.notes);
        return latest;
    } catch (const JsonError &) {
        return {};
    }
}

std::optional<UpdateCheck::Latest> UpdateCheck::offer(const Latest &latest, qint64 running,
                                                      std::optional<qint64> dismissed)
{
    // Builds decide, not version texts. With 120 running and 125 published, a dismissed 124
    // doesn't matter, but a dismissed 125 does.
    return running >= latest.build || dismissed == latest.build ? std::nullopt
                                                                : std::optional(latest);
}
