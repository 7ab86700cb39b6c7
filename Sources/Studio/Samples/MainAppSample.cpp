/*
 * Puts an Info.plist with a display name, an identifier and one URL scheme into the studio's
 * files, then registers a start callback that only logs a line. Both steps use bundleId, so the
 * plist and the workspace agree.
 */
#include "Studio/Samples/MainAppSample.h"

#include "Mac/Plist.h"
#include "Studio/Studio.h"

static const QString bundle = QStringLiteral("/Applications/Kestovan.app");
static const QString bundleId = QStringLiteral("com.kestovan.Kestovan");

void installMainApp(Studio &studio)
{
    const Value::Dictionary urls{{"CFBundleURLSchemes", Value::List{"kestovan"}}};
    studio.files.put(bundle + "/Contents/Info.plist",
                     writePlist(Value::Dictionary{{"CFBundleDisplayName", "Kestovan"},
                                                  {"CFBundleIdentifier", bundleId},
                                                  {"CFBundleURLTypes", Value::List{urls}}}));
    studio.workspace.install(
        bundleId, [](const QString &, const QString &) { qInfo("Kestovan was started"); });
}
