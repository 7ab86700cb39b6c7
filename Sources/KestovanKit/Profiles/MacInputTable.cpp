/*
 * Builds the table of trackpad, mouse and hot-corner settings that the rest of MacInput reads and
 * writes. Small helpers turn a key and a value into the writes for a domain; toggle, choice and
 * each combine these into settings, and all() joins the three groups and adds to each setting its
 * group and its page. The order of writes matters, because reading probes the first write of a
 * setting's first option. The ids matter too: MacDevices goes by their beginnings to tell which
 * device a setting belongs to.
 */
#include "KestovanKit/Profiles/MacInput.h"

using namespace MacInput;

namespace {

using Writes = QList<Write>;

// Gives the same value to both trackpad domains and, with a mirror name, to a per-host copy in the
// global domain: "rotateGesture" becomes "com.apple.trackpad.rotateGesture".
// AppleMultitouchTrackpad has to stay first, since it is the one that counts when the setting is
// read.
Writes trackpad(const char *key, const Value &value, const char *mirror = nullptr)
{
    Writes writes{{"com.apple.AppleMultitouchTrackpad", key, value},
                  {"com.apple.driver.AppleBluetoothMultitouch.trackpad", key, value}};
    if (mirror)
        writes.append({Defaults::global, QString("com.apple.trackpad.") + mirror, value,
                       Defaults::Host::This});
    return writes;
}

// The order of the domains is the reverse of the trackpad's: here the Bluetooth one counts when
// reading and the other is a copy, so the Bluetooth one has to come first.
Writes mouse(const char *key, const Value &value)
{
    return {{"com.apple.driver.AppleBluetoothMultitouch.mouse", key, value},
            {"com.apple.AppleMultitouchMouse", key, value}};
}

// A list of one, so that it can be joined to others with +. Tap to click uses it twice, once for
// each host.
Writes global(const char *key, const Value &value, Defaults::Host host = Defaults::Host::Any)
{
    return {{Defaults::global, key, value, host}};
}

// Takes a QString because the names of the corner keys are put together at run time.
Writes dock(const QString &key, const Value &value)
{
    return {{"com.apple.dock", key, value}};
}

// The value that a toggle stores for its other state. A flag stays a flag, so false becomes true;
// with numbers 0 becomes 1 and any other number becomes 0, so 2 and 3 both turn into 0.
Value opposite(const Value &value)
{
    if (const auto flag = value.as<bool>()) return !*flag;
    return value == Value(0) ? 1 : 0;
}

// Takes only the writes for "on" and derives those for "off" by turning each value round, with
// keys, hosts and order unchanged. Force Click has ForceSuppressed false and forceClick 1 for
// "on", so "off" gets true and 0. This also works where "on" is the lower value: Quiet click
// stores ActuationStrength 0, and 1 when off. A setting whose other state isn't the plain opposite
// needs choice() instead.
Setting toggle(const char *id, const char *name, const char *note, const char *unset,
               const Writes &on)
{
    Writes off = on;
    for (Write &write : off)
        write.value = opposite(write.value);
    return {id,   name,  QString("System Settings › ") + note,
            true, unset, {{"on", on}, {"off", off}}};
}

// Nothing checks that unset is one of the options' names. It has to be spelled exactly like one of
// them, since reading returns it as it is and set() refuses names that it doesn't find.
Setting choice(const char *id, const char *name, const char *note, const char *unset,
               const QList<Option> &options)
{
    return {id, name, QString("System Settings › ") + note, false, unset, options};
}

// Options that differ in one value.
template <class Make>
QList<Option> each(const QList<std::pair<QString, Value>> &values, Make writes)
{
    // Calls the function once for each value, so all options write the same keys in the same
    // order, and the probe of the first key suits each of them.
    QList<Option> options;
    for (const auto &[name, value] : values)
        options.append({name, writes(value)});
    return options;
}

QList<Setting> trackpadSettings()
{
    const auto rightClick = [](int on) {
        return trackpad("TrackpadRightClick", on, "enableSecondaryClick");
    };
    const auto corner = [](int which) { return trackpad("TrackpadCornerSecondaryClick", which); };
    const auto swipe = [](const char *key, const char *mirror) {
        // Captures by copy, since this function is called after swipe has returned and its
        // parameters are gone.
        return [=](const Value &value) { return trackpad(key, value, mirror); };
    };
    // Only for four fingers. The swipe with three fingers has a further choice, "Between pages",
    // and so lists its own values.
    const QList<std::pair<QString, Value>> apps{{"Off", 0}, {"Between full-screen apps", 2}};
    const QList<std::pair<QString, Value>> missionControl{{"Off", 0},
                                                          {"Mission Control and App Exposé", 2}};

    // Each option of the secondary click writes both of its keys, so that choosing one clears the
    // other: the bottom right corner stores TrackpadCornerSecondaryClick 2 and TrackpadRightClick
    // 0. Leaving one out would let an earlier choice live on beside the new one.
    return {
        toggle("mac.tp.tapToClick", "Tap to click", "Trackpad › Tap to click", "off",
               trackpad("Clicking", 1) + global("com.apple.mouse.tapBehavior", 1) +
                   global("com.apple.mouse.tapBehavior", 1, Defaults::Host::This)),
        choice("mac.tp.secondaryClick", "Secondary click", "Trackpad › Secondary click",
               "Click or tap with two fingers",
               {{"Click or tap with two fingers", rightClick(1) + corner(0)},
                {"Click in bottom right corner", corner(2) + rightClick(0)},
                {"Click in bottom left corner", corner(1) + rightClick(0)},
                {"Off", rightClick(0) + corner(0)}}),
        choice("mac.tp.clickPressure", "Click", "Trackpad › Click (pressure)", "Medium",
               each({{"Light", 0}, {"Medium", 1}, {"Firm", 2}},
                    [](const Value &value) {
                        // Both thresholds move together: "Firm" stores 2 under each key in both
                        // domains, four writes in all.
                        return trackpad("FirstClickThreshold", value) +
                               trackpad("SecondClickThreshold", value);
                    })),
        toggle("mac.tp.silentClicking", "Quiet click", "Trackpad › Quiet click", "off",
               trackpad("ActuationStrength", 0)),
        toggle("mac.tp.forceClick", "Force Click and haptic feedback",
               "Trackpad › Force Click and haptic feedback", "on",
               trackpad("ForceSuppressed", false) + global("com.apple.trackpad.forceClick", 1)),
        toggle("mac.tp.lookUp", "Look up: tap with three fingers",
               "Trackpad › Look up & data detectors", "off",
               trackpad("TrackpadThreeFingerTapGesture", 2, "threeFingerTapGesture")),
        toggle("mac.tp.threeFingerDrag", "Three-finger drag",
               "Accessibility › Pointer Control › Trackpad Options", "off",
               trackpad("TrackpadThreeFingerDrag", 1, "threeFingerDragGesture")),
        toggle("mac.tp.pinch", "Zoom in or out (pinch)", "Trackpad › Zoom in or out", "on",
               trackpad("TrackpadPinch", 1, "pinchGesture")),
        toggle("mac.tp.smartZoom", "Smart zoom", "Trackpad › Smart zoom", "off",
               trackpad("TrackpadTwoFingerDoubleTapGesture", 1, "twoFingerDoubleTapGesture")),
        toggle("mac.tp.rotate", "Rotate", "Trackpad › Rotate", "on",
               trackpad("TrackpadRotate", 1, "rotateGesture")),
        toggle("mac.tp.swipePages", "Swipe between pages with two fingers",
               "Trackpad › Swipe between pages", "on",
               global("AppleEnableSwipeNavigateWithScrolls", 1)),
        choice("mac.tp.threeHoriz", "Three-finger swipe left or right",
               "Trackpad › Swipe between pages / full-screen apps", "Off",
               each({{"Off", 0}, {"Between pages", 1}, {"Between full-screen apps", 2}},
                    swipe("TrackpadThreeFingerHorizSwipeGesture", "threeFingerHorizSwipeGesture"))),
        choice("mac.tp.fourHoriz", "Four-finger swipe left or right",
               "Trackpad › Swipe between full-screen apps", "Between full-screen apps",
               each(apps,
                    swipe("TrackpadFourFingerHorizSwipeGesture", "fourFingerHorizSwipeGesture"))),
        choice("mac.tp.threeVert", "Three-finger swipe up or down",
               "Trackpad › Mission Control / App Exposé", "Mission Control and App Exposé",
               each(missionControl,
                    swipe("TrackpadThreeFingerVertSwipeGesture", "threeFingerVertSwipeGesture"))),
        choice("mac.tp.fourVert", "Four-finger swipe up or down",
               "Trackpad › Mission Control / App Exposé", "Mission Control and App Exposé",
               each(missionControl,
                    swipe("TrackpadFourFingerVertSwipeGesture", "fourFingerVertSwipeGesture"))),
        toggle("mac.tp.appExpose", "App Exposé (swipe down)", "Trackpad › App Exposé", "off",
               dock("showAppExposeGestureEnabled", true)),
        toggle("mac.tp.notificationCentre", "Notification Centre (swipe from right edge)",
               "Trackpad › Notification Centre", "on",
               trackpad("TrackpadTwoFingerFromRightEdgeSwipeGesture", 3,
                        "twoFingerFromRightEdgeSwipeGesture")),
        toggle("mac.tp.pinchLaunchpad", "Launchpad and Show Desktop (pinch / spread)",
               "Trackpad › Launchpad, Show Desktop", "on",
               trackpad("TrackpadFourFingerPinchGesture", 2, "fourFingerPinchSwipeGesture") +
                   trackpad("TrackpadFiveFingerPinchGesture", 2, "fiveFingerPinchSwipeGesture")),
        toggle("mac.tp.mouseStops", "Ignore trackpad when a mouse is connected",
               "Accessibility › Pointer Control", "off",
               {{"com.apple.AppleMultitouchTrackpad", "USBMouseStopsTrackpad", 1}}),
    };
}

// Settings for the mouse, some of them only for a Magic Mouse. An id that begins with "mac.mouse."
// is loaded only where there is a mouse, apart from double-click speed and spring-loading, which
// MacDevices exempts by name. A new setting that any Mac has would need the same exemption. The
// values of the secondary click are words, not numbers, and are compared as text when read.
QList<Setting> mouseSettings()
{
    return {
        choice("mac.mouse.secondaryClick", "Secondary click (Magic Mouse)",
               "Mouse › Secondary click", "Off",
               each({{"Click right side", "TwoButton"},
                     {"Click left side", "TwoButtonSwapped"},
                     {"Off", "OneButton"}},
                    [](const Value &value) { return mouse("MouseButtonMode", value); })),
        toggle("mac.mouse.smartZoom", "Smart zoom (Magic Mouse)", "Mouse › Smart zoom", "off",
               mouse("MouseOneFingerDoubleTapGesture", 1)),
        toggle("mac.mouse.swipePages", "Swipe between pages (Magic Mouse)",
               "Mouse › Swipe between pages", "on",
               global("AppleEnableMouseSwipeNavigateWithScrolls", 1)),
        toggle("mac.mouse.swipeApps", "Swipe between full-screen apps (Magic Mouse)",
               "Mouse › Swipe between full-screen apps", "on",
               mouse("MouseTwoFingerHorizSwipeGesture", 2)),
        toggle("mac.mouse.missionControl", "Mission Control: double-tap with two fingers",
               "Mouse › Mission Control", "on", mouse("MouseTwoFingerDoubleTapGesture", 3)),
        choice("mac.mouse.doubleClick", "Double-click speed", "Mouse › Double-click speed", "7",
               each({{"1 - Slow", 5.0},
                     {"2", 3.0},
                     {"3", 2.0},
                     {"4", 1.5},
                     {"5", 1.0},
                     {"6", 0.75},
                     {"7", 0.5},
                     {"8", 0.35},
                     {"9", 0.25},
                     {"10 - Fast", 0.15}},
                    [](const Value &value) {
                        // The stored value falls as the speed rises: "1 - Slow" is 5.0, "7", which
                        // also holds when nothing is stored, is 0.5, and "10 - Fast" is 0.15.
                        return global("com.apple.mouse.doubleClickThreshold", value);
                    })),
        toggle("mac.mouse.springLoading", "Spring-loading (folders open while dragging)",
               "Accessibility › Pointer Control", "on",
               global("com.apple.springing.enabled", true)),
    };
}

// Makes two settings for each of the four corners, eight in all: what the corner does, and the key
// to hold. They are stored under separate keys of the Dock's domain, so one can be changed without
// the other.
QList<Setting> cornerSettings()
{
    // The numbers have gaps. A stored 7 matches no option and reads as "—", the same as a corner
    // with nothing stored.
    const QList<std::pair<QString, Value>> actions{{"—", 1},
                                                   {"Mission Control", 2},
                                                   {"Application Windows", 3},
                                                   {"Desktop", 4},
                                                   {"Start Screen Saver", 5},
                                                   {"Disable Screen Saver", 6},
                                                   {"Put Display to Sleep", 10},
                                                   {"Launchpad", 11},
                                                   {"Notification Centre", 12},
                                                   {"Lock Screen", 13},
                                                   {"Quick Note", 14}};
    // One bit for each key, so Shift is 131072 and Control 262144. A stored combination such as
    // 393216, for both of them, matches no option and reads as "None".
    const QList<std::pair<QString, Value>> keys{{"None", 0},
                                                {"⇧ Shift", 1 << 17},
                                                {"⌃ Control", 1 << 18},
                                                {"⌥ Option", 1 << 19},
                                                {"⌘ Command", 1 << 20}};

    QList<Setting> settings;
    // The first pair names its type, from which the type of the whole braced list is deduced.
    for (const auto &[code, name] : {std::pair<QString, QString>{"tl", "Top left"},
                                     {"tr", "Top right"},
                                     {"bl", "Bottom left"},
                                     {"br", "Bottom right"}}) {
        // Puts the name of the key together: "tl" with "-corner" gives "wvous-tl-corner". Both
        // lambdas hold copies, as the inner one is called after the outer has returned.
        const auto stored = [code = code](const char *what) {
            return [=](const Value &value) { return dock("wvous-" + code + what, value); };
        };
        // Built directly, as the names and ids are QStrings and the second note isn't a path in
        // System Settings, which choice() would make of it.
        settings << Setting{"mac.corner." + code,
                            name + " corner",
                            "System Settings › Desktop & Dock › Hot Corners",
                            false,
                            "—",
                            each(actions, stored("-corner"))}
                 << Setting{"mac.corner." + code + ".key",
                            name + " corner: hold",
                            "Hot Corners: a key to hold so the corner only works with it",
                            false,
                            "None",
                            each(keys, stored("-modifier"))};
    }
    return settings;
}

} // namespace

// Built on the first call and then kept unchanged, so pointers and references into it stay valid.
// C++ guards the first call against others on other threads, which matters because finish() also
// comes here from a background queue.
const QList<Setting> &MacInput::all()
{
    static const QList<Setting> settings = [] {
        QList<Setting> all;
        // Takes the list by value, so that it can fill in the group and page that the functions
        // above leave empty.
        const auto add = [&](const char *group, const char *page, QList<Setting> settings) {
            for (Setting &setting : settings) {
                setting.group = group;
                // "Trackpad" becomes "com.apple.Trackpad-Settings.extension".
                setting.page = QString("com.apple.") + page + "-Settings.extension";
            }
            all += settings;
        };
        // This order is also the one in which groups() and settings() list them.
        add("Mac · Trackpad", "Trackpad", trackpadSettings());
        add("Mac · Mouse", "Mouse", mouseSettings());
        add("Mac · Hot Corners", "Desktop", cornerSettings());
        return all;
    }();
    return settings;
}
