/*
 * Puts EuControl changes and option keys into words for messages and lists, from the arguments
 * alone.
 */
#include "KestovanApp/Model/Surfaces/EuControlText.h"

#include "KestovanKit/Base/TextRules.h"

using EuControl::Part;

QString euconSummary(const QList<EuControl::Change> &changes)
{
    QMap<Part, int> count;
    for (const EuControl::Change &change : changes)
        ++count[change.part];
    QStringList phrases;
    if (const int options = count[Part::Options]) phrases << counted(options, "EuControl option");
    // However many soft keys changed, the phrase has no number, which is why euconIsOne() never
    // counts them as one.
    if (count[Part::SoftKeys]) phrases << "soft keys";
    if (const int maps = count[Part::KnobMaps]) phrases << counted(maps, "knob map");
    if (phrases.isEmpty()) return "nothing";
    const QString last = phrases.takeLast();
    return phrases.isEmpty() ? last : phrases.join(", ") + " and " + last;
}

bool euconIsOne(const QList<EuControl::Change> &changes)
{
    return changes.size() == 1 && changes.first().part != Part::SoftKeys;
}

// A space goes only between a small letter and a capital: “ShowMeterClip” becomes “Show Meter
// Clip”, while “EQCurve” stays whole.
static QString spaced(const QString &name)
{
    QString text;
    for (const QChar sign : name) {
        if (sign.isUpper() && !text.isEmpty() && text.back().isLower()) text += u' ';
        text += sign;
    }
    return text;
}

QString euconOptionTitle(const QString &key)
{
    static const QMap<QString, QString> sections{{"Gen", "General"},
                                                 {"TabletApp", "Avid Control"},
                                                 {"ORDR", "Surface order"},
                                                 {"TabletRoles", "Tablet role"},
                                                 {"LinkedSurfaces", "Linked"}};
    // Leading slashes are skipped, so “/Gen/ShowMeterClip” reads like “Gen/ShowMeterClip”.
    qsizetype start = 0;
    while (start < key.size() && key[start] == u'/')
        ++start;
    const qsizetype end = key.indexOf(u'/', start);
    // Keys with no name after the section, such as “Gen” or “Gen/”, come back as they are.
    if (end < 0 || end + 1 == key.size()) return key;
    const QString section = key.sliced(start, end - start);
    // Unknown sections keep their own name, and later slashes stay in the title.
    return sections.value(section, section) + " · " + spaced(key.sliced(end + 1));
}
