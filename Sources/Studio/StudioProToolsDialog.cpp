/*
 * Draws a settings dialog as a tree of controls: the window, its tab buttons, the groups of the
 * current tab, then Cancel and OK. Page walks the settings and keeps a running position for what
 * it places. Drawing leaves the dialog as it is; presses and typed text become closures, made with
 * around.change or around.close, that run later. A value set in the dialog shows before the one
 * that around supplies.
 */
#include "Studio/StudioProToolsDialog.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/ProTools/PrefsControl.h"

#include <algorithm>

using Dialog = StudioProToolsDialog;
using Kind = PrefsReading::Kind;

namespace {

constexpr double line = 24, margin = 20, column = 320;

StudioControl framed(const StudioControl &control, double x, double y, double width, double height)
{
    return control.with("AXPosition", QPointF(x, y)).with("AXSize", QSizeF(width, height));
}

StudioControl text(const QString &value)
{
    return {"AXStaticText", "", {{"AXValue", value}}};
}

// As a field takes what was typed: within the limits, or not at all. A fader goes down to "-inf".
std::optional<QStringList> numberFrom(const Setting &setting, const QString &typed)
{
    // "-inf" means the lowest value only where the setting says so. Text that is no number gives
    // an empty result, and the field's confirm action then stores nothing.
    const QString text = trimWhite(typed);
    const auto number =
        setting.minIsMinusInfinity && text == u"-inf" ? setting.minValue : parseNumber(text);
    if (!number) return {};
    // A number outside both limits is pulled to the nearer one, not turned down: with limits of
    // -12 and 12, a typed 20 becomes 12.
    return setting.numberHex(std::clamp(*number, setting.minValue.value_or(*number),
                                        setting.maxValue.value_or(*number)));
}

// One page, drawn from top to bottom.
class Page {
public:
    Page(const Dialog &dialog, const Dialog::Surroundings &around)
        : m_dialog(dialog), m_around(around)
    {
    }

    QList<StudioControl> draw()
    {
        for (const Setting &setting : m_around.settings) {
            const auto place = PrefsReading::of(setting);
            if (place && setting.tab == m_dialog.tab) add(setting, *place);
        }
        return m_groups;
    }

private:
    QStringList value(const Setting &setting) const
    {
        const auto set = m_dialog.values.constFind(setting.label);
        return set != m_dialog.values.constEnd() ? *set : m_around.value(setting);
    }

    StudioControl::Act choose(const Setting &setting, const QStringList &value) const
    {
        // Whether the choice is refused is settled when the control is drawn. A refused choice
        // stores nothing but still closes the open menu.
        const bool refused = m_around.refused(setting);
        return m_around.change([label = setting.label, value, refused](Dialog &dialog) {
            if (!refused) dialog.values.insert(label, value);
            dialog.menu.clear();
        });
    }

    void put(const StudioControl &control, double x, double width, double height = line - 4)
    {
        m_groups.last().children << framed(control, x, m_y, width, height);
    }

    void add(const Setting &setting, const PrefsReading &place)
    {
        // A group begins whenever the title differs from the last group's, so settings that belong
        // together must be neighbours in the list. add() does this first because put() needs a
        // group to put into.
        if (m_groups.isEmpty() || m_groups.last().title != place.group.value_or(QString()))
            m_groups << StudioControl{"AXGroup", place.group.value_or(QString())};
        const double enabled = !m_around.greyedOut(setting);
        if (place.kind == Kind::Checkbox) {
            addCheckbox(setting, place, enabled);
        } else if (place.kind == Kind::Radio) {
            addRadio(setting, place, enabled);
        } else {
            put(text(place.label + u':'), margin, column - margin - 10);
            put((place.kind == Kind::Popup ? popup(setting) : field(setting))
                    .with("AXEnabled", enabled),
                column, 200);
            if (setting.unit) put(text(*setting.unit), column + 210, 60);
        }
        m_y += line;
    }

    // Those of one row stand side by side behind its text.
    void addCheckbox(const Setting &setting, const PrefsReading &place, double enabled)
    {
        if (place.row && place.row == m_row) {
            // Takes back the step that add() made after the previous box: it went from 60 to 84,
            // and this one returns to 60. The first box of a titled row stands at 20 + 110 = 130,
            // the next at 280.
            m_y -= line;
            m_x += 150;
        } else {
            m_x = margin;
            if (place.row) put(text(*place.row + u':'), margin, 100);
            if (place.row) m_x += 110;
        }
        m_row = place.row;
        const bool on = setting.valueName(value(setting)) == u"on";
        StudioControl box{"AXCheckBox", place.label, {{"AXValue", double(on)}}};
        box.actions.insert("AXPress", choose(setting, setting.values.value(on ? "off" : "on")));
        put(box.with("AXEnabled", enabled), m_x, 140);
    }

    void addRadio(const Setting &setting, const PrefsReading &place, double enabled)
    {
        StudioControl group{"AXRadioGroup", place.label, {{"AXEnabled", enabled}}};
        const auto now = setting.valueName(value(setting));
        double y = m_y;
        for (const QString &name : setting.values.keys()) {
            StudioControl option{"AXRadioButton", name, {{"AXValue", double(name == now)}}};
            option.actions.insert("AXPress", choose(setting, setting.values.value(name)));
            group.children << framed(option.with("AXEnabled", enabled), column, y, 200, line - 4);
            y += line;
        }
        put(group, margin, column + 200, y - m_y);
        // add() still moves on by one row, so m_y stops at the last option. Three options from 60
        // stand at 60, 84 and 108; y ends at 132, m_y becomes 108, and add() makes it 132.
        m_y = y - line;
    }

    StudioControl popup(const Setting &setting) const
    {
        const auto shows = [&](const QString &menu) {
            return m_around.change([menu](Dialog &dialog) { dialog.menu = menu; });
        };
        const QString now = setting.valueName(value(setting)).value_or(QString());
        StudioControl popup{"AXPopUpButton", "", {{"AXValue", now}}};
        popup.actions = {{"AXPress", shows(setting.label)}, {"AXCancel", shows({})}};
        // The menu is there only while the dialog names this label as the open one. That is a
        // single string, so opening one pop-up closes another.
        if (m_dialog.menu != setting.label) return popup;
        StudioControl menu{"AXMenu", ""};
        for (const QString &name : setting.values.keys()) {
            StudioControl item{"AXMenuItem", name};
            item.actions.insert("AXPress", choose(setting, setting.values.value(name)));
            menu.children << item;
        }
        popup.children << menu;
        return popup;
    }

    StudioControl field(const Setting &setting) const
    {
        const auto number = setting.number(value(setting).value(0));
        const QString typed = m_dialog.typed.value(setting.label);
        // A field without typed text gives a null string, one that was emptied by typing may give
        // an empty one; isNull keeps an emptied field from jumping back to the held number.
        const QString shown = !typed.isNull() ? typed : number ? numberText(*number) : QString();
        StudioControl field{"AXTextField", "", {{"AXValue", shown}}};
        // Copies the surroundings, because m_around refers to an object that lives only as long as
        // the drawing.
        field.typed = [label = setting.label, around = m_around](const QString &text) {
            around.change([=](Dialog &dialog) { dialog.typed.insert(label, text); })();
        };
        const bool refused = m_around.refused(setting);
        field.actions.insert("AXConfirm", m_around.change([setting, refused](Dialog &dialog) {
            // take() drops the typed text whether it can be used or not, so after confirming the
            // field shows the number in force again.
            const auto value = numberFrom(setting, dialog.typed.take(setting.label));
            if (value && !refused) dialog.values.insert(setting.label, *value);
        }));
        return field;
    }

    const Dialog &m_dialog;
    const Dialog::Surroundings &m_around;
    QList<StudioControl> m_groups;
    double m_x = 0, m_y = 60;
    std::optional<QString> m_row;
};

} // namespace

StudioControl Dialog::draw(const Surroundings &around) const
{
    StudioControl window{"AXWindow", title};
    window.attributes = {{"AXModal", 1.0}, {"AXSubrole", "AXStandardWindow"}};
    window.actions.insert("AXCancel", [=] { around.close(false); });
    // Switching tabs changes only the tab's name. Values are kept by label, so what was set on one
    // tab still counts when OK is pressed on another.
    if (tabs.size() > 1) {
        StudioControl bar{"AXTabGroup", ""};
        for (const QString &name : tabs) {
            StudioControl button{"AXRadioButton", name, {{"AXValue", double(name == tab)}}};
            button.actions.insert("AXPress",
                                  around.change([name](Dialog &dialog) { dialog.tab = name; }));
            bar.children << button;
        }
        window.children << bar;
    }
    window.children << Page(*this, around).draw();
    for (const QString &name : {QString("Cancel"), QString("OK")}) {
        StudioControl button{"AXButton", name};
        button.actions.insert("AXPress", [=] { around.close(name == u"OK"); });
        window.children << button;
    }
    return window;
}
