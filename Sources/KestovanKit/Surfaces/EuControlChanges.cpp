/*
 * Compares two sets of EuControl settings, makes fingerprints of them, and reads soft key sets and
 * knob maps for display. Options are compared by their value, but of an XML file only the part
 * that sets something counts, so a rewritten head makes no difference. The comparison and the
 * fingerprints share that rule through content(). The reading of soft keys walks sections, banks
 * and controls from the outside in.
 */
#include "KestovanKit/Surfaces/EuControlChanges.h"

#include "KestovanKit/Base/Markup.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/KnobMap.h"

#include <QCryptographicHash>
#include <array>

namespace EuControl {

namespace {

const QMap<QString, QString> &itemsOf(const EuControlSettings &settings, Part part)
{
    switch (part) {
    case Part::Options:
        return settings.options;
    case Part::SoftKeys:
        return settings.softKeys;
    case Part::KnobMaps:
        break;
    }
    return settings.knobMaps;
}

// What a file sets; EuControl rewrites its head at will.
QString content(const QString &file)
{
    // The opening tag is sought without its ">", so it may have attributes. For "<?xml
    // ?><KnobMapLayout A="1">x</KnobMapLayout>" the result starts at "<KnobMapLayout" and ends
    // with the closing tag. A text with neither element, or with one that isn't closed, counts as
    // a whole.
    for (const QString &name : {QString("ControlBindings"), QString("KnobMapLayout")}) {
        const QString closing = "</" + name + '>';
        const qsizetype start = file.indexOf(u'<' + name);
        const qsizetype end = start < 0 ? -1 : file.indexOf(closing, start);
        if (end >= 0) return file.mid(start, end + closing.size() - start);
    }
    return file;
}

bool isSame(Part part, const QString &a, const QString &b)
{
    // Plain equality comes first and spares the cutting. An option's value is compared whole, as
    // it isn't a file with a head.
    return a == b || (part == Part::Options ? sameText(a, b) : sameText(content(a), content(b)));
}

} // namespace

QString itemName(Part part)
{
    // The names must stand in the order of Part's values, which serve as the index.
    return std::array{"EUCON Options", "EUCON Soft Keys", "EUCON Knob Maps"}[size_t(part)];
}

QList<Change> changes(const EuControlSettings &to, const std::optional<EuControlSettings> &from,
                      const QList<Part> &parts)
{
    QList<Change> found;
    // Going through allParts rather than the parts given makes the order of the result independent
    // of the caller's, and a part given twice is reported once.
    for (const Part part : allParts) {
        if (!parts.contains(part)) continue;
        QMap<QString, QString> now;
        // Without earlier settings the map stays empty, and everything wanted is reported as a
        // change with an empty old text. Items that only the earlier settings have aren't reported
        // at all.
        if (from)
            for (const auto &[name, text] : itemsOf(*from, part).asKeyValueRange())
                now.insert(textKey(name), text);
        const auto &wanted = itemsOf(to, part);
        QStringList names = wanted.keys();
        std::stable_sort(names.begin(), names.end(), plainLess);
        for (const QString &name : names) {
            const auto old = now.constFind(textKey(name));
            if (old == now.constEnd())
                found << Change{part, name, {}, wanted[name]};
            else if (!isSame(part, *old, wanted[name]))
                found << Change{part, name, *old, wanted[name]};
        }
    }
    return found;
}

QMap<QString, QString> prints(const std::optional<EuControlSettings> &settings)
{
    QMap<QString, QString> prints;
    // No settings give no prints at all, while an empty part of existing settings still gets one,
    // that of no data.
    for (const Part part : settings ? allParts : QList<Part>()) {
        QCryptographicHash hash(QCryptographicHash::Sha1);
        // The zero characters keep names and texts apart: without them "ab" with "c" would hash
        // like "a" with "bc". The map goes by sorted names, so the order in which files were read
        // doesn't matter.
        for (const auto &[name, text] : itemsOf(*settings, part).asKeyValueRange())
            hash.addData((name + u'\0' + content(text) + u'\0').toUtf8());
        prints.insert(itemName(part), QString::fromLatin1(hash.result().toHex()));
    }
    return prints;
}

static SoftKey readSoftKey(const Markup &set, const Markup::Element &control)
{
    // Takes the text between a tag of this type and the next tag, so TYPE="EuCon">Play< gives
    // "Play". An empty one doesn't match.
    static const QRegularExpression command(QStringLiteral("TYPE=\"EuCon\"[^>]*>([^<]+)<"));
    SoftKey key;
    key.key = set.attributes(control.tag).value("ID");
    // A control without a label element keeps an empty label.
    if (const auto label = set.findOpen("Label", control.inner))
        key.label = set.attributes(*label).value("NAME");
    const QString inner = QString::fromUtf8(set.view(control.inner));
    // Matched while still escaped, as a "<" written as an entity must not end the text. Unescaping
    // comes after.
    for (auto all = command.globalMatch(inner); all.hasNext();)
        key.commands << Markup::unescape(all.next().captured(1).toUtf8());
    return key;
}

// As a person counts them.
static int bankNumber(const QString &id)
{
    // Banks are numbered from 0 in the file: "0" gives 1 and "12" gives 13. A missing or
    // unreadable number counts as 0, and the limits hold the result between 1 and 10000.
    return int(std::clamp<qint64>(parseInt64(id).value_or(0), 0, 9999)) + 1;
}

QList<SoftKey> softKeys(const QString &set)
{
    const Markup markup(set.toUtf8());
    QList<SoftKey> found;
    for (const auto &section : markup.elements("Section", markup.all()))
        for (const auto &bank : markup.elements("Bank", section.inner))
            for (const auto &control : markup.elements("Control", bank.inner)) {
                // The control itself tells its key, label and commands. The section and bank are
                // known only from the elements around it, so they are added here.
                SoftKey key = readSoftKey(markup, control);
                key.section = markup.attributes(section.tag).value("NAME");
                key.bank = bankNumber(markup.attributes(bank.tag).value("ID"));
                found << key;
            }
    return found;
}

KnobMapSummary knobMapSummary(const QString &map)
{
    // A map that can't be parsed still gets a summary, with "?" for its name and no knobs, so the
    // caller has no failure to handle.
    const auto read = KnobMap::parse(map.toUtf8());
    return read ? KnobMapSummary{read->name, read->knobs} : KnobMapSummary{"?", 0};
}

} // namespace EuControl
