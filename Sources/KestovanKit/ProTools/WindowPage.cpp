/*
 * Turns a window's accessibility tree into a flat list and finds controls in it by what a user
 * sees: labels, sections and lines. Reading fills the list by asking Pro Tools; the lookups
 * afterwards use only what was stored. Nesting is known from order and depth alone, so whatever
 * changes the list must keep each control directly before its contents. Pointers and references
 * from the lookups lead into the page's own list and mustn't outlive it. Settings are translated
 * here, too, into the control to look for and the text it should show.
 */
#include "KestovanKit/ProTools/WindowPage.h"

#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/Setting.h"

std::optional<PrefsReading> PrefsReading::of(const Setting &setting)
{
    static const QMap<Setting::Control, Kind> kinds{{Setting::Control::Radio, Kind::Radio},
                                                    {Setting::Control::Checkbox, Kind::Checkbox},
                                                    {Setting::Control::Popup, Kind::Popup},
                                                    {Setting::Control::Number, Kind::TextField}};
    const auto kind = kinds.constFind(setting.control);
    // Nothing for a control of another sort, or for a number that has no window.
    if (kind == kinds.constEnd() || (setting.noWindow && *kind == Kind::TextField)) return {};
    PrefsReading reading{*kind, setting.tab, {}, setting.title, {}};
    // The last group that is neither empty nor the tab's own name wins.
    for (const QString &group : setting.groups)
        if (!group.isEmpty() && group != setting.tab) reading.group = group;
    // The label comes from `screen` if that has one, else from a name not starting with "?", else
    // from the title. The order of these steps makes it so.
    if (setting.name && !setting.name->startsWith(u'?')) reading.label = *setting.name;
    if (setting.screen) {
        reading.label = setting.screen->label.value_or(reading.label);
        reading.row = setting.screen->row;
    }
    return reading;
}

bool hasWindowOfItsOwn(const Setting &setting)
{
    static const QStringList tabs{"Peripherals", "Playback Engine", "MIDI Input Filter",
                                  "Bounce Mix"};
    return tabs.contains(setting.tab);
}

std::optional<PrefsControl> PrefsControl::of(const Setting &setting, const QStringList &hex)
{
    if (setting.noWindow || hasWindowOfItsOwn(setting)) return {};
    const auto control = PrefsReading::of(setting);
    if (!control) return {};
    std::optional<QString> value = setting.valueName(hex);
    // A text field takes the number from the first hex text, in place of the value's name. Without
    // hex, or when it yields no number, there is nothing to set.
    if (control->kind == PrefsReading::Kind::TextField) {
        const auto number = hex.isEmpty() ? std::nullopt : setting.number(hex.first());
        value = number ? std::optional(numberText(*number)) : std::nullopt;
    }
    const bool isSwitch = control->kind == PrefsReading::Kind::Checkbox;
    // A checkbox can be asked only for "on" or "off", the words `WindowPage::shown` uses for its
    // two plain states.
    if (!value || (isSwitch && *value != "on" && *value != "off")) return {};
    return PrefsControl{*control, *value};
}

static ShownControl described(const AppAccess &access, const Element &element, int depth)
{
    ShownControl control{element, depth};
    control.role = access.sure<QString>(element, "AXRole").value_or(QString());
    control.title = access.sure<QString>(element, "AXTitle");
    control.description = access.sure<QString>(element, "AXDescription");
    // The value may be text or a number. Both are kept as text, which lets `shown` compare a
    // checkbox's or radio button's state with "1"; other types leave it empty.
    const auto value = access.sure<Accessibility::Held>(element, "AXValue");
    if (value && std::holds_alternative<QString>(*value)) control.value = std::get<QString>(*value);
    if (value && std::holds_alternative<double>(*value))
        control.value = numberText(std::get<double>(*value));
    if (const auto enabled = access.sure<double>(element, "AXEnabled"))
        control.enabled = *enabled != 0;
    const auto place = access.sure<QPointF>(element, "AXPosition");
    const auto size = access.sure<QSizeF>(element, "AXSize");
    // A frame needs both answers. Without one the control counts as being on no line, so no label
    // leads to it.
    if (place && size) control.frame = QRectF(*place, *size).normalized();
    return control;
}

static void descend(const AppAccess &access, const Element &parent, int depth,
                    QList<ShownControl> &into)
{
    if (depth > 12) return;
    for (const Element &child : access.sureChildren(parent)) {
        // Appending before descending puts each control ahead of its contents, on which `inside`
        // relies.
        into << described(access, child, depth);
        descend(access, child, depth + 1, into);
    }
}

WindowPage WindowPage::read(const AppAccess &access, const Element &window)
{
    WindowPage page;
    descend(access, window, 1, page.m_controls);
    return page;
}

static void outlineBelow(const AppAccess &access, const Element &parent, int depth,
                         QList<ShownControl> &into)
{
    if (depth > 3) return;
    for (const Element &child : access.sureChildren(parent)) {
        const QString role = access.sure<QString>(child, "AXRole").value_or(QString());
        // Groups are walked through but not listed, while the depth still counts them: a tab in a
        // radio group at depth 1 gets depth 2, as `tab` expects. With neither groups nor texts in
        // the list, `find` fails on an outline.
        if (role == u"AXButton" || role == u"AXRadioButton")
            into << described(access, child, depth);
        else if (role.endsWith(u"Group"))
            outlineBelow(access, child, depth + 1, into);
    }
}

WindowPage WindowPage::outline(const AppAccess &access, const Element &window)
{
    WindowPage page;
    page.m_isOutline = true;
    outlineBelow(access, window, 1, page.m_controls);
    return page;
}

qsizetype WindowPage::indexOf(const Element &control) const
{
    for (qsizetype i = 0; i < m_controls.size(); ++i)
        if (m_controls[i].element == control) return i;
    return -1;
}

WindowPage WindowPage::withFresh(const AppAccess &access, const Element &control) const
{
    const qsizetype at = indexOf(control);
    // A control that isn't on the page leaves the copy unchanged.
    if (at < 0) return *this;
    const int depth = m_controls[at].depth;
    QList<ShownControl> fresh{described(access, control, depth)};
    descend(access, control, depth + 1, fresh);
    WindowPage page = *this;
    // Replaces the control together with its old contents, however many there are now. With the
    // control at 5 and its contents at 6 to 8, the first five entries stay, the fresh ones follow,
    // and the rest goes on from 9.
    page.m_controls = m_controls.first(at) + fresh + m_controls.sliced(inside(at).second);
    return page;
}

const ShownControl *WindowPage::button(const QString &title) const
{
    // `outline` goes down to the same depth, so both sorts of page give the same buttons.
    for (const ShownControl &control : m_controls)
        if (control.role == u"AXButton" && control.depth <= 3 && control.title == title)
            return &control;
    return nullptr;
}

const ShownControl *WindowPage::tab(const QString &title) const
{
    for (const ShownControl &control : m_controls)
        if (control.role == u"AXRadioButton" && control.depth <= 2 &&
            control.title.value_or(QString()).startsWith(title))
            return &control;
    return nullptr;
}

WindowPage::Range WindowPage::inside(qsizetype container) const
{
    qsizetype end = container + 1;
    // The contents end at the first control that isn't deeper. For depths 1, 2, 3, 2, 1 and
    // container 0 the result is {1, 4}, its end not included.
    while (end < m_controls.size() && m_controls[end].depth > m_controls[container].depth)
        ++end;
    return {container + 1, end};
}

WindowPage::Range WindowPage::section(const std::optional<QString> &title) const
{
    if (!title) return {0, m_controls.size()};
    for (qsizetype i = 0; i < m_controls.size(); ++i)
        if (m_controls[i].role == u"AXGroup" && m_controls[i].depth <= 4 &&
            m_controls[i].title == title)
            return inside(i);
    // Searching the whole page instead could find a control of the same name in another section.
    throw ControlsRefused("No “" + *title + "” section in Preferences.");
}

static bool onOneLine(const ShownControl &a, const ShownControl &b)
{
    if (!a.frame || !b.frame) return false;
    // The centre of `b` must lie between the edges of `a`, so the order of the arguments matters.
    // If `a` reaches from 100 to 120, a `b` from 105 to 117 is on its line (centre 111), but one
    // from 118 to 138 isn't (centre 128).
    const double centre = b.frame->center().y();
    return centre > a.frame->top() && centre < a.frame->bottom();
}

bool WindowPage::isOnLine(const ShownControl &control, const std::optional<QString> &text) const
{
    // No text means no condition. Otherwise the row's text may stand anywhere on the page, even
    // outside the section searched.
    return !text || std::any_of(m_controls.begin(), m_controls.end(), [&](const auto &other) {
        return other.role == u"AXStaticText" && other.value && sameLabel(*other.value, *text) &&
               onOneLine(control, other);
    });
}

// The nearest control to the right on the same line.
const ShownControl *WindowPage::after(const ShownControl &label) const
{
    const ShownControl *nearest = nullptr;
    // Left edges are compared, and the label drops out because its own isn't greater. For a label
    // at 20 with controls at 150 and 300, the one at 150 is taken. `onOneLine` has made sure of
    // both frames before they are used.
    for (const ShownControl &control : m_controls)
        if (!control.role.startsWith(u"AXMenu") && control.role != u"AXGroup" &&
            onOneLine(label, control) && control.frame->left() > label.frame->left() &&
            (!nearest || control.frame->left() < nearest->frame->left()))
            nearest = &control;
    return nearest;
}

const ShownControl &WindowPage::find(const PrefsReading &wanted) const
{
    using Kind = PrefsReading::Kind;
    static const QMap<Kind, QString> roles{{Kind::Radio, "AXRadioGroup"},
                                           {Kind::Checkbox, "AXCheckBox"},
                                           {Kind::Popup, "AXPopUpButton"},
                                           {Kind::TextField, "AXTextField"}};
    const QString role = roles[wanted.kind];
    // Radio groups and checkboxes carry the label as their title. Pop-ups and text fields are
    // reached from a static text with the label, by way of the control next to it.
    const bool ownTitle = wanted.kind == Kind::Radio || wanted.kind == Kind::Checkbox;
    const auto [start, end] = section(wanted.group);
    for (qsizetype i = start; i < end; ++i) {
        const ShownControl &at = m_controls[i];
        if (at.role != (ownTitle ? role : QStringLiteral("AXStaticText"))) continue;
        const auto &text = ownTitle ? at.title : at.value;
        if (!text || !sameLabel(*text, wanted.label)) continue;
        const ShownControl *control = ownTitle ? &at : after(at);
        // A wrong neighbour or row doesn't end the search: the same label may come again further
        // down, and `row` tells such namesakes apart.
        if (control && control->role == role && isOnLine(*control, wanted.row)) return *control;
    }
    throw ControlsRefused("No “" + wanted.label + "” in Preferences.");
}

QList<ShownControl> WindowPage::choices(const ShownControl &of) const
{
    // Looked up by element, so `of` may come from an earlier page; the choices are this page's.
    const qsizetype at = indexOf(of.element);
    if (at < 0) return {};
    const auto [start, end] = inside(at);
    QList<ShownControl> found;
    for (qsizetype i = start; i < end; ++i)
        if (const ShownControl &choice = m_controls[i];
            choice.role == u"AXRadioButton" || choice.role == u"AXMenuItem")
            found << choice;
    return found;
}

QString WindowPage::shown(const ShownControl &control) const
{
    if (control.role == u"AXRadioGroup") {
        for (const ShownControl &option : choices(control))
            if (option.value == u"1") return option.title.value_or(QString());
        // No option is chosen.
        return {};
    }
    const QString value = control.value.value_or(control.title.value_or(QString()));
    if (control.role != u"AXCheckBox") return value;
    // A checkbox with any other value, or none, is "mixed".
    return value == u"1" ? "on" : value == u"0" ? "off" : "mixed";
}
