#include "KestovanApp/Model/Profiles/ProfileNames.h"

#include "KestovanApp/Model/Profiles/ProfilePlaces.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

QString profileFileName(const Profile &profile, const QTimeZone &zone)
{
    constexpr qsizetype longest = 255;
    QString name = profile.name;
    for (const QChar sign : QStringView(u"/:\\?%*|\"<>"))
        name.replace(sign, u'-');
    const QString rest = profile.created.toTimeZone(zone).toString(" yyyy-MM-dd HH.mm.ss.") +
                         AppName::profileExtension;
    return fittingUtf8(name, longest - rest.size()) + rest;
}

// A pasted name may; no marker can.
static bool hasLineBreaks(const QString &name)
{
    return std::ranges::any_of(name, [](QChar sign) {
        return sign.category() == QChar::Other_Control ||
               sign.category() == QChar::Separator_Line ||
               sign.category() == QChar::Separator_Paragraph;
    });
}

std::optional<QString> impossibleName(const QString &name)
{
    if (hasLineBreaks(name)) return "A name can't contain line breaks.";
    if (trimBlanks(name).startsWith(u'.')) // the Finder doesn't show such files
        return "A name can't begin with a full stop.";
    return {};
}

std::optional<QString> profileNameProblem(const QString &name)
{
    if (trimBlanks(name).isEmpty()) return "Enter a name.";
    if (characterCount(name) > 64) return "Use 64 characters or fewer.";
    if (name.contains(u'/') || name.contains(u':')) return "A name can't contain “/” or “:”.";
    if (const auto why = impossibleName(name)) return why;
    if (sameIgnoringCase(name, ProfilePlaces::roomName))
        return "“" + name + "” is the Room Default's name.";
    return {};
}
