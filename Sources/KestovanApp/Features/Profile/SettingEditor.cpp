/*
 * Describes the control that edits one setting of the draft inside its row: a switch, a menu, a
 * plug-in menu, a list of favorites or a number field with steppers. The setting decides which
 * one, and a setting that ProfileEdits doesn't let be edited becomes locked text. What is shown
 * comes from the comparison and draft passed in. Edits run later, through handlers that change the
 * model's draft and hold their own copies, since the editor object is gone by then.
 */
#include "KestovanApp/Features/Profile/SettingEditor.h"

#include "KestovanApp/Features/Profile/PluginOptions.h"
#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Model/Preferences/ProfileEdits.h"
#include "KestovanKit/Base/TextRules.h"

using Control = Setting::Control;

namespace {

constexpr int width = settingEditorWidth;

// Undoes the edits to one setting only. It is removed first, so a setting that the earlier values
// lack ends up absent instead of keeping the new value. The unused comparison gives it the
// signature that changing expects.
void putBack(Profile &profile, const Comparison &, const Setting &setting,
             const QMap<QString, CapturedSetting> &before)
{
    profile.settings.remove(setting.label);
    if (before.contains(setting.label))
        profile.settings.insert(setting.label, before[setting.label]);
}

// Holds only references, so it must not outlive what it was given; settingEditor uses it as a
// temporary.
class Editor {
public:
    AppModel &model;
    const Comparison &compare;
    const Setting &setting;
    const Profile &draft;

    QList<Trailing> describe() const
    {
        if (!ProfileEdits::isEditable(setting)) return readOnly();
        switch (setting.control) {
        case Control::Plugin:
            return {pluginSlot()};
        case Control::PluginList:
            return {favorites()};
        case Control::Number:
            return number();
        default:
            return {isSwitch() ? toggle() : choice()};
        }
    }

private:
    // With what the preferences are then: they may be read again meanwhile.
    template <class... Value>
    auto changing(void (*change)(Profile &, const Comparison &, const Setting &, Value...)) const
    {
        // The setting is copied, as the handler runs after the editor is gone. Decayed types let
        // change functions that take a value or a const reference be called in the same way.
        return [&model = model, setting = setting, change](const std::decay_t<Value> &...value) {
            const auto compare = model.prefs.compare();
            model.draft.change(
                [&](Profile &profile) { change(profile, *compare, setting, value...); });
        };
    }
    Action pickerOpener(const QString &title, const QString &help) const
    {
        return {.title = title,
                .run = [&model = model,
                        label = setting.label] { model.showing.setSheet(PluginPicker{label}); },
                .help = help};
    }

    QList<Trailing> readOnly() const
    {
        const QString note = ProfileEdits::editNote(setting).value_or("Not editable");
        // The text takes 220 - 24 = 196 and leaves the rest of the editor's width to the lock.
        return {{.text = compare.savedValue(setting, draft),
                 .tone = Tone::Secondary,
                 .width = width - 24,
                 .help = note},
                {.tone = Tone::Faint, .symbol = "lock", .help = note}};
    }

    bool isSwitch() const
    {
        // A checkbox whose choices aren't exactly on and off, in that order, gets the menu, where
        // its own words can be read.
        return setting.control == Control::Checkbox &&
               ProfileEdits::choices(setting) == QStringList{"on", "off"};
    }

    Trailing toggle() const
    {
        // A setting without a choice compares unequal to "on", so it shows unchecked and the first
        // press sets "on".
        const bool on = ProfileEdits::choice(compare, setting, draft) == "on";
        const auto set = changing(ProfileEdits::setChoice);
        return {.width = width,
                .run = [set, on] { set(on ? "off" : "on"); },
                .checked = on,
                .name = compare.displayTitle(setting)};
    }

    Trailing choice() const
    {
        // Without a current choice the saved value is the text, and the menu gets -1 in place of a
        // current index.
        const auto now = ProfileEdits::choice(compare, setting, draft);
        const QStringList names = ProfileEdits::choices(setting);
        const auto set = changing(ProfileEdits::setChoice);
        const Handler<void(int)> choose([=](int chosen) { set(names[chosen]); });
        return {.text = now.value_or(compare.savedValue(setting, draft)),
                .width = width,
                .menu = Handler<QList<Action>()>(
                    [=] { return choices(names, now ? int(names.indexOf(*now)) : -1, choose); }),
                .name = compare.displayTitle(setting)};
    }

    Trailing pluginSlot() const
    {
        const auto now = ProfileEdits::plugin(setting, draft);
        const auto set = changing(ProfileEdits::setPlugin);
        const Action other = pickerOpener("Other…", "Choose any installed plug-in");
        // The choices are gathered when the menu is asked for, not whenever the row is described.
        // Names and values are filled in step, so the chosen index fits both; "Other…" comes after
        // them with its own handler.
        const auto menu = [&model = model, setting = setting, now, set, other] {
            QStringList names, values;
            for (const PluginChoice &choice : PluginOptions(model).choices(setting)) {
                names << choice.name;
                values << choice.hex;
            }
            const Handler<void(int)> choose([=](int chosen) { set(values[chosen]); });
            return choices(names, now ? int(values.indexOf(*now)) : -1, choose)
                   << Action{} << other;
        };
        // The dash stands both for no plug-in and for one whose value gives no name.
        return {.text = now ? Setting::pluginName(*now).value_or("—") : "—",
                .width = width,
                .menu = Handler<QList<Action>()>(menu),
                .name = compare.displayTitle(setting),
                .help = "Plug-ins Pro Tools has used for this slot on this Mac or in any profile"};
    }

    // A list that can't be read is never replaced by a new one.
    Trailing favorites() const
    {
        const auto entries = ProfileEdits::favorites(setting, draft);
        if (!entries)
            return {.text = compare.savedValue(setting, draft),
                    .tone = Tone::Secondary,
                    .width = width,
                    .help = "This list can't be read, so it is left as it is"};
        // Each action carries its position in the list as read here, which tells two equal
        // favorites apart.
        const auto remove = changing(ProfileEdits::removeFavorite);
        QList<Action> actions;
        for (qsizetype i = 0; i < entries->size(); ++i)
            actions << Action{.title = compare.describe(entries->at(i).plugin),
                              .run = [remove, i] { remove(i); },
                              .help = "Remove from favorites",
                              .symbol = "minus.circle.fill",
                              .destructive = true};
        if (entries->isEmpty()) actions << Action{.title = "None", .look = Action::Heading};
        Action add = pickerOpener(
            "Add Favorite…", "Any plug-in installed on this Mac, or one used as a favorite before");
        add.symbol = "plus.circle";
        actions << Action{} << add;
        return {.text = entries->isEmpty() ? "None" : compare.savedValue(setting, draft),
                .width = width,
                .menu = Handler<QList<Action>()>([actions] { return actions; }),
                .name = compare.displayTitle(setting)};
    }

    double step() const
    {
        // A format wins over the scale and steps by 0.1. Otherwise a scale below 1 is the step
        // itself, so 0.5 steps by 0.5, while a scale of 10 or none at all steps by 1.
        if (setting.format) return 0.1;
        return setting.scale && *setting.scale < 1 ? *setting.scale : 1;
    }

    // The exact value stays until the person types another.
    QList<Trailing> number() const
    {
        const double least = setting.minValue.value_or(0);
        const double now = ProfileEdits::number(compare, setting, draft).value_or(least);
        const double by = step();
        QLocale locale = model.mac.system.locale();
        // In "1,000" a digit more or less would leave the comma where it can't be.
        locale.setNumberOptions(QLocale::OmitGroupSeparator);
        const auto set = changing(ProfileEdits::setNumber);
        const QString range = ProfileEdits::rangeText(setting);
        const QString help = setting.limitsNote.value_or("Allowed: " + range +
                                                         " - the limits Pro Tools itself accepts");
        // The small tolerance lets a value that rounding has moved slightly off the minimum still
        // show as -∞.
        const bool infinite = setting.minIsMinusInfinity && now <= least + 1e-9;
        // The target is fixed when the row is described: a value of 10 with a step of 1 gives 9
        // and 11. From -∞, "More" counts up from the minimum.
        const auto stepper = [&](const QString &title, const QString &symbol, double to) {
            return Trailing{.width = 20,
                            .symbol = symbol,
                            .run = [set, to] { set(to); },
                            .name = title,
                            .help = help};
        };
        // A step of 1 shows no decimals, steps below 0.01 show three and the others one. The range
        // text gets the width that the field, the two steppers and 30 more leave: 220 - 68 - 40 -
        // 30 = 82.
        return {{.text = infinite ? "-∞"
                                  : locale.toString(now, 'f',
                                                    by == 1     ? 0
                                                    : by < 0.01 ? 3
                                                                : 1),
                 .width = 68,
                 .align = Qt::AlignRight,
                 .edit = Handler<void(QString)>([=, before = draft.settings,
                                                 putBack = changing(putBack)](const QString &text) {
                     // The text is read with the same locale that wrote it. If it isn't a number,
                     // the setting returns to what it was when the row was described.
                     bool isNumber = false;
                     const double number = locale.toDouble(trimBlanks(text), &isNumber);
                     isNumber ? set(number) : putBack(before);
                 }),
                 .name = compare.displayTitle(setting),
                 .help = help},
                stepper("Less", "minus.circle", now - by),
                stepper("More", "plus.circle", (infinite ? least : now) + by),
                {.text = range,
                 .tone = Tone::Secondary,
                 .width = width - 68 - 40 - 30,
                 .size = Theme::Text::Secondary,
                 .help = help}};
    }
};

} // namespace

QList<Trailing> settingEditor(AppModel &model, const Comparison &compare, const Setting &setting,
                              const Profile &draft)
{
    return Editor{model, compare, setting, draft}.describe();
}
