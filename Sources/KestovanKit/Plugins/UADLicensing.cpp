/*
 * Weighs three sources against each other to give each AAX plug-in of Universal Audio one verdict:
 * the product statuses of a profile, the events of UA Connect's log and the user's own list of
 * plug-ins to keep. `state` calls `evaluate`, which builds one `Evidence` for the rig and asks it
 * about plug-in after plug-in. The catalog translates products and log entries into bundle file
 * names, by which all evidence is held. `authChanged` stands apart: its result, handed to `state`,
 * tells whether the profile is older than the last authorisation.
 */
#include "KestovanKit/Plugins/UADLicensing.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

constexpr qint64 earliest = 1000000000; // 2001
constexpr qint64 latest = 4102444800;   // 2100: what is beyond was never a time

// ".ab12.auth.1714000000"
std::optional<qint64> timeStamp(const QString &name)
{
    // The leading dot gives no piece, so the example falls into "ab12", "auth" and the seconds.
    // `value` gives an empty text where a piece is missing.
    const QStringList pieces = name.split(u'.', Qt::SkipEmptyParts);
    if (pieces.value(1) != u"auth") return {};
    const auto seconds = parseInt64(pieces.value(2));
    return seconds && *seconds > earliest && *seconds < latest ? seconds : std::nullopt;
}

// What is known about the bundles, by file name.
class Evidence {
public:
    // `bundlesOf` already uses `m_catalog` while the other members are set up, so `m_catalog` must
    // stay declared before them. It is a reference: the catalog has to outlive this object.
    Evidence(const QMap<QString, QString> &products, const UAConnectLog::Events &log,
             const UADCatalog &catalog)
        : m_catalog(catalog), m_activated(bundlesOf(log.activated)),
          m_owned(bundlesOf(log.ownedDownloads))
    {
        // A bundle that belongs to several products collects the status of each.
        for (auto it = products.begin(); it != products.end(); ++it)
            for (const QString &bundle : catalog.products.value(textKey(it.key())))
                m_statuses[bundle] << *it;
    }

    // Nothing for what isn't Universal Audio's.
    std::optional<UADBundle> judge(const QString &file, bool kept) const
    {
        using enum UADLicence;
        // The catalog's names went through `textKey`, so the file's name must too.
        const QString bundle = textKey(lastComponent(file));
        const bool native = UADCatalog::isNative(bundle);
        if (!native && !m_catalog.bundles.contains(bundle)) return {};

        const QStringList statuses = m_statuses.value(bundle);
        const auto authorized = [](const QString &status) {
            return status.toLower().startsWith(u"authorized");
        };
        // From here the first rule that fits wins. One authorized product is enough, whatever the
        // others say. The status must start with the word: "Not authorized" merely contains it.
        if (std::any_of(statuses.begin(), statuses.end(), authorized)) return UADBundle{Authorized};
        // The log counts for native plug-ins only; for others its entries are passed over.
        if (native && m_activated.contains(bundle)) return UADBundle{NativeActivated};
        if (native && m_owned.contains(bundle)) return UADBundle{OwnedDownload};
        // Comes after the proofs of a licence, so that these are shown where they exist, and
        // before the refusals, which the user's choice overrules.
        if (kept) return UADBundle{Keep};
        if (statuses.isEmpty()) return UADBundle{native ? NoLicenceFound : Unknown};
        // A status that is no plain refusal goes first: of "Expired" and "Demo active" the second
        // is told, as `OtherStatus`, which isn't `movable`. Only when all are refusals does the
        // verdict allow moving the plug-in.
        const auto other =
            std::find_if_not(statuses.begin(), statuses.end(), UADLicensing::notAuthorized);
        if (other != statuses.end()) return UADBundle{OtherStatus, *other};
        return UADBundle{native ? NoLicenceFound : NotAuthorized, statuses.first()};
    }

private:
    UADCatalog::Names bundlesOf(const QMap<QString, QString> &entries) const
    {
        UADCatalog::Names found;
        for (auto it = entries.begin(); it != entries.end(); ++it)
            found.unite(m_catalog.bundlesOf(it.key(), *it));
        return found;
    }

    const UADCatalog &m_catalog;
    const UADCatalog::Names m_activated, m_owned;
    QHash<QString, QStringList> m_statuses; // in the order of the products' names
};

// Lets the state tell "nothing there" by a missing value instead of an empty list.
template <class List>
std::optional<List> unlessEmpty(const List &list)
{
    return list.isEmpty() ? std::nullopt : std::optional(list);
}

} // namespace

std::optional<QDateTime> UADLicensing::authChanged(const FileOps &files, const QString &folder)
{
    std::optional<qint64> last;
    // The names begin with a dot, so hidden files must be listed. An empty optional is less than
    // any value, so names without a time never replace one found before.
    for (const QString &name : Readable::names(files, folder, FileOps::Hidden::Show))
        last = std::max(last, timeStamp(name));
    return last ? std::optional(QDateTime::fromSecsSinceEpoch(*last, Qt::UTC)) : std::nullopt;
}

bool UADLicensing::notAuthorized(const QString &status)
{
    const QString lower = status.toLower();
    // Looked for anywhere in the status and in lower case, so "Demo Expired" is a refusal too.
    const auto refusals = {u"not started", u"expired", u"not authorized", u"unauthorized"};
    return std::any_of(refusals.begin(), refusals.end(),
                       [&](QStringView word) { return lower.contains(word); });
}

QMap<QString, UADBundle> UADLicensing::evaluate(const QList<RigPlugin> &plugins,
                                                const QMap<QString, QString> &products,
                                                const UAConnectLog::Events &log,
                                                const QStringList &keep, const UADCatalog &catalog)
{
    const Evidence evidence(products, log, catalog);
    const QSet<QString> kept(keep.begin(), keep.end());
    QMap<QString, UADBundle> verdicts;
    // Keys are the `file` as the rig spells it, which `UADState::unlicensed` looks up again. The
    // entries of `keep` must match that spelling exactly.
    for (const RigPlugin &plugin : plugins)
        if (plugin.kind == RigPlugin::Kind::Aax)
            if (const auto verdict = evidence.judge(plugin.file, kept.contains(plugin.file)))
                verdicts.insert(plugin.file, *verdict);
    return verdicts;
}

std::optional<UADState> UADLicensing::state(const RigInventory &rig,
                                            const std::optional<UADProfile> &profile,
                                            const QStringList &keep, const UADCatalog &catalog,
                                            const UAConnectLog::Events &log,
                                            const std::optional<QDateTime> &authChanged)
{
    // Without a profile the products are empty, and the verdicts rest on the log, `keep` and the
    // catalog alone.
    const UADProfile known = profile.value_or(UADProfile());
    UADState state{.software = known.software,
                   .devices = known.devices,
                   .products = known.products,
                   .nativeActivated = unlessEmpty(log.activated),
                   .ownedDownloads = unlessEmpty(log.ownedDownloads),
                   .keep = unlessEmpty(keep),
                   .bundles = evaluate(rig.plugins, known.products, log, keep, catalog)};
    if (state.bundles.isEmpty() && !profile) return {};
    // A file's date has fractions, which the rig's file doesn't keep.
    if (known.date) state.profileDate = wholeSeconds(*known.date);
    // Stays unset when either date is unknown. An authorisation from the same second as the
    // profile doesn't make it out of date.
    if (state.profileDate && authChanged)
        state.profileOutOfDate = *authChanged > *state.profileDate;
    // The same choices in another order thus give an equal state.
    if (state.keep) std::sort(state.keep->begin(), state.keep->end(), plainLess);
    return state;
}
