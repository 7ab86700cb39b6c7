/*
 * Brings the Mac's own settings together under one set of keys: natural scrolling and pointer
 * size, which go through the devices, three speeds, which are stored and also pushed to the
 * running system, and the table of MacInput. Loading goes from read to differences, which picks
 * what to change, then to set for each key and once to finish. A separate path, held and putBack,
 * works on the stored places beneath the settings and so can restore exact values, including those
 * that no option stands for.
 */
#include "KestovanKit/Profiles/MacSettings.h"

#include "KestovanKit/Profiles/MacDevices.h"
#include "KestovanKit/Profiles/MacInput.h"
#include "Mac/Plist.h"

#include <cmath>

namespace {

using MacInput::Place;

const QString naturalScrolling = QStringLiteral("mac.naturalScrolling");
const QString pointerSize = QStringLiteral("mac.pointerSize");

struct Step {
    const char *name;
    double value;
};
using Steps = QList<Step>;

// The names are what gets saved. Renaming a step makes set() refuse values that were saved under
// the old name.
const Steps sizes{{"Normal", 1}, {"1.5×", 1.5}, {"2×", 2}, {"2.5×", 2.5},
                  {"3×", 3},     {"3.5×", 3.5}, {"4×", 4}};
const Steps tracking{{"1 - Slow", 0}, {"2", 0.125}, {"3", 0.25},     {"4", 0.5},
                     {"5", 0.6875},   {"6", 0.875}, {"7", 1},        {"8", 1.5},
                     {"9", 2},        {"10", 2.5},  {"11 - Fast", 3}};
const Steps scrolling{{"1 - Slow", 0}, {"2", 0.125}, {"3", 0.3125}, {"4", 0.5},
                      {"5", 0.75},     {"6", 1},     {"7", 1.7},    {"8 - Fast", 5}};

struct Speed {
    QString key;
    QString name;
    QString note;
    // Refers to one of the lists above, which live as long as the program.
    const Steps &steps;
    QString stored; // in the global domain
    double unset;
    QStringList live; // what the running system calls it
};
// Each unset value is also a step of its list, so with nothing stored the tracking speeds read as
// "5" and the scrolling speed as "3".
const QList<Speed> speeds{
    {"mac.mouseTrackingSpeed",
     "Tracking speed (mouse)",
     "System Settings › Mouse › Tracking speed",
     tracking,
     "com.apple.mouse.scaling",
     0.6875,
     {"HIDMouseAcceleration", "HIDPointerAcceleration"}},
    {"mac.trackpadTrackingSpeed",
     "Tracking speed (trackpad)",
     "System Settings › Trackpad › Tracking speed",
     tracking,
     "com.apple.trackpad.scaling",
     0.6875,
     {"HIDTrackpadAcceleration"}},
    {"mac.mouseScrollingSpeed",
     "Scrolling speed (mouse)",
     "System Settings › Mouse › Scrolling speed",
     scrolling,
     "com.apple.scrollwheel.scaling",
     0.3125,
     {"HIDMouseScrollAcceleration", "HIDScrollAcceleration"}},
};

// Gives the name of the closest step, as the stored value may lie between two: a pointer scale of
// 1.2 is "Normal". On a tie the earlier step wins, so a tracking speed of 0.59375 is "4". The list
// must not be empty.
QString nearest(const Steps &steps, double value)
{
    const auto distance = [&](const Step &step) { return std::abs(step.value - value); };
    return std::min_element(steps.begin(), steps.end(),
                            [&](const Step &a, const Step &b) { return distance(a) < distance(b); })
        ->name;
}

std::optional<double> valueOf(const Steps &steps, const QString &name)
{
    for (const Step &step : steps)
        if (name == QString(step.name)) return step.value;
    return {};
}

LiveSetting choice(const QString &id, const QString &name, const QString &note, const Steps &steps)
{
    LiveSetting setting{.id = id,
                        .name = name,
                        .group = "Mac",
                        .kind = LiveSetting::Kind::Choice,
                        .options = QList<LiveOption>(),
                        .note = note};
    for (const Step &step : steps)
        setting.options->append(LiveOption{step.name, {}});
    return setting;
}

bool setNaturalScrolling(Devices &devices, const QString &value)
{
    // Without this, any other text would count as "off".
    if (value != u"on" && value != u"off") return false;
    const bool on = value == u"on";
    // Reads the setting back. When the system doesn't tell, that counts as a failure.
    return devices.setNaturalScrolling(on) && devices.naturalScrolling() == on;
}

bool setPointerSize(Devices &devices, const QString &value)
{
    const auto size = valueOf(sizes, value);
    return size && devices.setCursorScale(float(*size));
}

// Tells the running system about a speed. The first call takes it as fixed point with 16 bits for
// the fraction, so 0.6875 becomes 45056; the other takes the plain number.
void push(Devices &devices, const Speed &speed, double value)
{
    devices.pushAcceleration(speed.live, qint64(value * 65536));
    devices.pushLegacyAcceleration(speed.live, value);
}

bool setSpeed(Mac &mac, const Speed &speed, const QString &value)
{
    const auto step = valueOf(speed.steps, value);
    if (!step) return false;
    mac.defaults.set(speed.stored, *step, Defaults::global);
    // Pushes only what could be stored, so that a failure here leaves the speed in use as it was.
    if (!mac.defaults.synchronize(Defaults::global)) return false;
    push(mac.devices, speed, *step);
    return true;
}

// These two aren't stored settings.
const Place naturalPlace{"devices", "natural scrolling"};
const Place pointerPlace{"devices", "pointer size"};

// All the places that a setting is stored in, or none for an unknown key. Both held and putBack go
// by this, so they agree on what belongs to a setting.
QList<Place> placesOf(const QString &key)
{
    if (key == naturalScrolling) return {naturalPlace};
    if (key == pointerSize) return {pointerPlace};
    for (const Speed &speed : speeds)
        if (key == speed.key) return {{Defaults::global, speed.stored}};
    const auto *setting = MacInput::setting(key);
    return setting ? MacInput::places(*setting) : QList<Place>();
}

// Serves as the key in Held, so it has to differ for each place. The prefix is needed because Tap
// to click stores the same key in the same domain for both hosts.
QString nameOf(const Place &place)
{
    return (place.host == Defaults::Host::This ? "ByHost/" : "") + place.domain + u'/' + place.key;
}

// The value as it is stored, with its kind; an empty list where there is none.
QString textOf(const std::optional<Value> &value)
{
    // A property list keeps true, 1 and "1" apart, where reading by option treats them as the
    // same. Base64 makes plain text of it, so that two values can be compared as strings.
    const Value::List held = value ? Value::List{*value} : Value::List();
    return QString::fromLatin1(writePlist(held, PlistForm::Binary).toBase64());
}

// Nothing means that the text can't be read. An empty list is something else: it says that the
// place had no value.
std::optional<Value::List> valueIn(const QString &text)
{
    const auto held = parsePlist(QByteArray::fromBase64(text.toLatin1()));
    return held ? held->as<Value::List>() : std::nullopt;
}

} // namespace

// Built once. The order is also the one in which differences() and putBack() work.
const QList<LiveSetting> &MacSettings::settings()
{
    static const QList<LiveSetting> settings = [] {
        QList<LiveSetting> all{
            {.id = naturalScrolling,
             .name = "Natural scrolling",
             .group = "Mac",
             .note = "One setting for mouse and trackpad, as in System Settings"},
            choice(pointerSize, "Pointer size",
                   "Set again at login - macOS doesn't let apps save it", sizes)};
        for (const Speed &speed : speeds)
            all << choice(speed.key, speed.name, speed.note, speed.steps);
        return all + MacInput::settings();
    }();
    return settings;
}

QStringList MacSettings::groups()
{
    return QStringList("Mac") + MacInput::groups();
}

MacSettings::Values MacSettings::read() const
{
    Values values = MacInput::read(m_mac.defaults);
    // Left out when the system doesn't tell, so that no guess is saved.
    if (const auto on = m_mac.devices.naturalScrolling())
        values[naturalScrolling] = *on ? "on" : "off";
    if (const auto scale = m_mac.devices.cursorScale(); scale && *scale > 0)
        values[pointerSize] = nearest(sizes, *scale);
    for (const Speed &speed : speeds) {
        const auto stored = m_mac.defaults.search(speed.stored);
        // A value that is missing or isn't a number counts as the unset speed.
        values[speed.key] =
            nearest(speed.steps, (stored ? stored->number() : std::nullopt).value_or(speed.unset));
    }

    const QSet<QString> here = MacDevices::present(m_mac.devices);
    // keys() returns a list of its own, so removing from the map inside the loop is fine.
    for (const QString &key : values.keys())
        if (const auto device = MacDevices::device(key); device && !here.contains(*device))
            values.remove(key);
    // Written even if there are no devices, since shouldLoad treats a missing record differently:
    // it then goes by whether the values were saved on this Mac.
    values[MacDevices::key] = MacDevices::encode(here);
    return values;
}

QStringList MacSettings::differences(const Values &saved, bool savedOnThisMac) const
{
    const Values now = read();
    const QSet<QString> here = MacDevices::decode(now[MacDevices::key]);
    QStringList keys;
    // Goes through the known settings, so the record of devices and unknown keys in saved are
    // never reported. A saved setting that can't be read now counts as different, but one whose
    // device is missing is then dropped by shouldLoad.
    for (const LiveSetting &setting : settings())
        if (saved.contains(setting.id) &&
            (!now.contains(setting.id) || now[setting.id] != saved[setting.id]) &&
            MacDevices::shouldLoad(setting.id, saved, here, savedOnThisMac))
            keys << setting.id;
    return keys;
}

// Sets only what differs and may be loaded here, limited to the given keys if there are any. The
// values are taken by copy because the coroutine can outlive the caller's own; scope is a
// reference and has to last until the end.
QCoro::Task<MacSettings::Applied> MacSettings::apply(Scope &scope, Values saved,
                                                     std::optional<QSet<QString>> only,
                                                     bool savedOnThisMac)
{
    Applied result;
    for (const QString &key : differences(saved, savedOnThisMac))
        if (!only || only->contains(key))
            (set(key, saved[key]) ? result.applied : result.failed) << key;
    // Once for all the settings, so the Dock restarts at most one time.
    co_await finish(scope, result.applied);
    co_return result;
}

QCoro::Task<> MacSettings::finish(Scope &scope, QStringList keys)
{
    // MacInput::finish waits for its tools, so it runs off the calling thread. The lambda has its
    // own copy of the keys but only a reference to the processes.
    co_await m_mac.background.off(
        scope, Background::Queue::General,
        [&processes = m_mac.processes, keys] { MacInput::finish(processes, keys); });
}

std::optional<Value> MacSettings::valueAt(const Place &place) const
{
    // The two places under "devices" are made up and have to be caught before the defaults are
    // asked.
    if (place == naturalPlace) {
        const auto on = m_mac.devices.naturalScrolling();
        return on ? std::optional<Value>(*on) : std::nullopt;
    }
    if (place == pointerPlace) {
        const auto scale = m_mac.devices.cursorScale();
        return scale ? std::optional<Value>(double(*scale)) : std::nullopt;
    }
    return m_mac.defaults.value(place.key, place.domain, place.host);
}

void MacSettings::setAt(const Place &place, const std::optional<Value> &value)
{
    if (place == naturalPlace) {
        // Without a value there is nothing to go back to, so the present state stays.
        if (value) m_mac.devices.setNaturalScrolling(value->as<bool>().value_or(true));
        return;
    }
    if (place == pointerPlace) {
        if (value) m_mac.devices.setCursorScale(float(value->number().value_or(1)));
        return;
    }
    m_mac.defaults.set(place.key, value, place.domain, place.host);
    // Storing a speed doesn't change the one in use, so it is pushed as well. Where the value is
    // being cleared, the unset speed is pushed: 0.6875 for tracking.
    for (const Speed &speed : speeds)
        if (place == Place{Defaults::global, speed.stored})
            push(m_mac.devices, speed,
                 (value ? value->number() : std::nullopt).value_or(speed.unset));
}

// Takes a snapshot for putBack. Places with nothing stored are recorded too, so that they can be
// emptied again.
MacSettings::Held MacSettings::held(const QStringList &keys) const
{
    Held held;
    for (const QString &key : keys)
        for (const Place &place : placesOf(key))
            held.insert(nameOf(place), textOf(valueAt(place)));
    return held;
}

QCoro::Task<QStringList> MacSettings::putBack(Scope &scope, Held held)
{
    QStringList touched, left;
    // Held knows places but not settings, so each setting is asked for its places and those that
    // weren't held are passed over.
    for (const LiveSetting &setting : settings())
        for (const Place &place : placesOf(setting.id)) {
            const auto text = held.constFind(nameOf(place));
            if (text == held.constEnd()) continue;
            // Noted even if the value is already right, so that the check below covers each
            // setting that was held.
            if (!touched.contains(setting.id)) touched << setting.id;
            const auto value = valueIn(*text);
            // Text that can't be read changes nothing, and its setting then shows up among those
            // left.
            if (value && textOf(valueAt(place)) != *text)
                setAt(place, value->isEmpty() ? std::nullopt : std::optional(value->first()));
        }
    co_await finish(scope, touched);
    // Compares only after finish, place by place. A setting is listed once, however many of its
    // places differ.
    for (const QString &key : touched)
        for (const Place &place : placesOf(key))
            if (held.contains(nameOf(place)) && textOf(valueAt(place)) != held[nameOf(place)] &&
                !left.contains(key))
                left << key;
    co_return left;
}

// Stores one setting but doesn't call finish, which settings from the table still need afterwards.
// Unknown keys reach MacInput::set and give false.
bool MacSettings::set(const QString &key, const QString &value)
{
    if (key == naturalScrolling) return setNaturalScrolling(m_mac.devices, value);
    if (key == pointerSize) return setPointerSize(m_mac.devices, value);
    for (const Speed &speed : speeds)
        if (key == speed.key) return setSpeed(m_mac, speed, value);
    return MacInput::set(m_mac.defaults, key, value);
}

std::optional<QString> MacSettings::settingsPage(const QString &key) const
{
    const QString trackpad = "com.apple.Trackpad-Settings.extension";
    const QString mouse = "com.apple.Mouse-Settings.extension";
    // The keys that aren't in the table have to be answered here. Natural scrolling belongs to
    // both devices, so a MacBook gets the trackpad's page and other Macs the mouse's. The mouse
    // speeds have no page while no mouse is connected.
    const auto page = [&]() -> std::optional<QString> {
        if (key == naturalScrolling)
            return m_mac.system.model().startsWith(u"MacBook") ? trackpad : mouse;
        if (key == pointerSize) return "com.apple.Accessibility-Settings.extension?Display";
        if (key == u"mac.trackpadTrackingSpeed") return trackpad;
        if (key == u"mac.mouseTrackingSpeed" || key == u"mac.mouseScrollingSpeed")
            return MacDevices::mouseConnected(m_mac.devices) ? std::optional(mouse) : std::nullopt;
        const auto *setting = MacInput::setting(key);
        return setting ? std::optional(setting->page) : std::nullopt;
    }();
    return page ? std::optional("x-apple.systempreferences:" + *page) : std::nullopt;
}
