/*
 * Makes file names from profile names and tells why a name can't be used. Both kinds of file name
 * go through the same replacing and cutting.
 */
#include "KestovanApp/Model/Profiles/ProfileNames.h"

#include "KestovanApp/Model/Profiles/ProfilePlaces.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

// Only the name is cleaned and cut, never `rest`, so the date and extension survive whole and must
// hold nothing that a disk refuses. The limit is in bytes: ".kestovan" takes 9 of 255 and leaves
// 246 for the name. `rest` is counted in characters, which is the same while it is plain ASCII.
static QString fileName(QString name, const QString &rest)
{
    constexpr qsizetype longest = 255;
    for (const QChar sign : QStringView(u"/:\\?%*|\"<>"))
        name.replace(sign, u'-');
    return fittingUtf8(name, longest - rest.size()) + rest;
}

QString profileFileName(const Profile &profile, const QTimeZone &zone)
{
    return fileName(profile.name,
                    profile.created.toTimeZone(zone).toString(" yyyy-MM-dd HH.mm.ss.") +
                        AppName::profileExtension);
}

QString undatedFileName(const QString &name)
{
    return fileName(name, u'.' + AppName::profileExtension);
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

static std::optional<QString> impossibleName(const QString &name)
{
    if (hasLineBreaks(name)) return "A name can't contain line breaks.";
    if (trimBlanks(name).startsWith(u'.')) // the Finder doesn't show such files
        return "A name can't begin with a full stop.";
    return {};
}

// The first problem found is the only one told. Blanks around a name don't count for the tests of
// an empty name and a leading full stop, but do count towards the 64.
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
