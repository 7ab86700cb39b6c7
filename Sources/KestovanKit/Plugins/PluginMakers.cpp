#include "KestovanKit/Plugins/PluginMakers.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Plugins/PluginBundle.h"

namespace {

using Tally = QMap<QString, int>; // records by maker

// "com.maker" of "aax:com.maker.product".
std::optional<QString> domainOf(const RigPlugin &plugin)
{
    const QString prefix = "aax:";
    if (!plugin.key.startsWith(prefix)) return {};
    // Lower case lets "com.Maker" and "com.maker" count together.
    const QStringList parts =
        textKey(plugin.key.mid(prefix.size()).toLower()).split(u'.', Qt::SkipEmptyParts);
    // At least three parts are needed, so "aax:Comp.aaxplugin", a key made from a file name, gives
    // nothing.
    return parts.size() > 2 ? std::optional(parts[0] + u'.' + parts[1]) : std::nullopt;
}

// The tally must not be empty, or there would be no entry to return. With equal counts the name
// that is first in plain order wins.
QString mostNamed(const Tally &tally)
{
    auto best = tally.begin();
    for (auto it = tally.begin(); it != tally.end(); ++it)
        if (*it > *best || (*it == *best && plainLess(it.key(), best.key()))) best = it;
    return best.key();
}

std::optional<QString> companyIn(const Value::Dictionary &info)
{
    // The second text is tried only when the first is absent or names no company.
    for (const char *key : {"NSHumanReadableCopyright", "CFBundleGetInfoString"})
        if (const auto text = PluginInventory::text(info, key))
            if (const auto company = PluginInventory::copyrightCompany(*text)) return company;
    return {};
}

} // namespace

std::optional<QString> PluginInventory::copyrightCompany(const QString &text)
{
    static const auto notice = unicodePattern(
        QStringLiteral("(?i)(copyright|©|\\(c\\))[\\s©]*(\\(c\\))?\\s*[0-9][0-9\\s,\\-–]*"));
    static const auto reserved =
        unicodePattern(QStringLiteral("(?i)\\.?\\s*all rights reserved.*"));
    constexpr qsizetype longest = 60;

    const auto found = notice.match(text);
    if (!found.hasMatch()) return {};
    // "© 2024 by Maker, Inc. All rights reserved." becomes "by Maker, Inc. All rights reserved.",
    // then "by Maker, Inc" and at last "Maker, Inc". The trimming comes before the test for "by "
    // because that looks only at the very beginning.
    QString company = text.mid(found.capturedEnd());
    if (const auto ending = reserved.match(company); ending.hasMatch())
        company.remove(ending.capturedStart(), ending.capturedLength());
    const auto isTrim = [](QChar c) { return QStringView(u" .,;").contains(c); };
    while (!company.isEmpty() && isTrim(company.back()))
        company.chop(1);
    while (!company.isEmpty() && isTrim(company.front()))
        company.remove(0, 1);
    if (company.startsWith(u"by ")) company.remove(0, 3);
    // Anything longer than 60 characters is not taken for a company's name.
    if (company.isEmpty() || characterCount(company) > longest) return {};
    return company;
}

void PluginInventory::fillMakers(QList<RigPlugin> &plugins,
                                 const std::function<Value::Dictionary(const RigPlugin &)> &info)
{
    // The makers are counted by their `textKey` form, and that form is what a gap is filled with.
    QMap<QString, Tally> tallies; // by domain
    for (const RigPlugin &plugin : plugins)
        if (const auto domain = domainOf(plugin); domain && plugin.manufacturer)
            ++tallies[*domain][textKey(*plugin.manufacturer)];

    for (RigPlugin &plugin : plugins) {
        if (plugin.manufacturer) continue;
        const auto domain = domainOf(plugin);
        // Only the outermost subfolder counts: "Maker/Old/Comp.aaxplugin" gives "Maker". It goes
        // before the tally, even when other records disagree.
        if (const qsizetype slash = plugin.file.indexOf(u'/'); slash >= 0)
            plugin.manufacturer = plugin.file.left(slash);
        else if (domain && tallies.contains(*domain))
            plugin.manufacturer = mostNamed(tallies[*domain]);
        else
            plugin.manufacturer = companyIn(info(plugin));
    }
}
