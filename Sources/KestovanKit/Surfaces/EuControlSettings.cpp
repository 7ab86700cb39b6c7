/*
 * Accepts visible names with an XML extension, in either case, without slashes or nulls.
 */
#include "KestovanKit/Surfaces/EuControlSettings.h"

#include "KestovanKit/Base/TextRules.h"

bool EuControlSettings::isFileName(const QString &name)
{
    return !name.startsWith(u'.') && !name.contains(u'/') && !name.contains(QChar(0)) &&
           pathExtension(name).toLower() == u"xml";
}
