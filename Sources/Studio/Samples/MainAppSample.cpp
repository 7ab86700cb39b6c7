#include "Studio/Samples/MainAppSample.h"

#include "Mac/Plist.h"
#include "Studio/Studio.h"

static const QString bundle = QStringLiteral("/Applications/Kestovan.app");
static const QString scheme = QStringLiteral("kestovan");

void installMainApp(Studio &studio)
{
    studio.files.put(
        bundle + "/Contents/Info.plist",
        writePlist(Value::Dictionary{{"CFBundleDisplayName", "Kestovan"},
                                     {"CFBundleIdentifier", "com.kestovan.Kestovan"}}));
    studio.workspace.urlHandlers.insert(
        scheme, [](const QString &url) { qInfo("Kestovan was given %s", qPrintable(url)); });
}

void removeMainApp(Studio &studio)
{
    if (studio.files.exists(bundle)) studio.files.remove(bundle);
    studio.workspace.urlHandlers.remove(scheme);
}
