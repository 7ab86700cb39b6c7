#include "KestovanApp/Services/ProfileNames.h"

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
