/*
 * Builds the two lists between which knob maps are moved: those of a chosen source, and those of
 * the session. The source side looks at a map or requests it for the session; the session side
 * selects maps, removes them, or copies them to a profile or EuControl. Both panes follow the same
 * snapshot from shown() and rebuild from the editor, because what one list says depends on the
 * other side too. Callbacks hold copies of the maps or files they act on, since they run after the
 * building functions have returned.
 */
#include "KestovanApp/Features/Console/KnobMapPanes.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Follow.h"

using Source = ConsoleKnobMaps::Source;

namespace {

Line caption(const QString &text)
{
    return {.text = text, .tone = Tone::Secondary, .size = Theme::Text::Secondary};
}

Cell mapCell(const KnobMap &map)
{
    const auto function = map.functionName();
    return {.lines = {{map.name},
                      {(function ? *function + " · " : QString()) + surfaceNames(map.layouts) +
                           " · " + QString::number(map.knobs) + " set",
                       Tone::Secondary}},
            .icon = {"dial.medium"}};
}

// By its place, too: two maps may share an id.
QString rowId(const KnobMap &map, qsizetype place)
{
    return QString::number(place) + ' ' + map.id();
}

// The EuControl entry is listed even when it can't be used, but disabled. A default Source stands
// for it.
QList<Action> sourceEntries(ConsoleEditor &editor)
{
    ConsoleKnobMaps &knobs = editor.knobMaps;
    QList<Action> entries{{.title = "EuControl on This Mac",
                           .run = [&knobs] { knobs.setSource({}); },
                           .enabled = knobs.hasEuControl()}};
    const QList<StoredProfile> profiles = editor.surfaces.profilesWithKnobMaps();
    if (!profiles.isEmpty()) entries << Action{.title = "Profiles", .look = Action::Heading};
    for (const StoredProfile &profile : profiles)
        entries << Action{.title = nameAmong(profiles, profile, editor.common.mac.places.home()),
                          .run = [&knobs, file = profile.file] {
                              knobs.setSource({Source::Profile, file});
                          }};
    return entries << Action()
                   << Action{.title = "Another Session or Template…",
                             .run = [&editor, &knobs] { editor.start(knobs.chooseSession()); }};
}

Action sourceMenu(ConsoleEditor &editor)
{
    return {.title = editor.knobMaps.sourceName(),
            .name = "Bring in from",
            .look = Action::PopUp,
            .menu = [&editor] { return sourceEntries(editor); }};
}

// Offers removal only when the source is a profile still in the library and that profile holds
// this very map.
QList<Action> sourceRowMenu(ConsoleEditor &editor, const KnobMap &map)
{
    const Source &source = editor.knobMaps.now().source;
    const auto profile =
        source.kind == Source::Profile ? editor.library.at(source.file) : std::nullopt;
    if (!profile) return {};
    // A profile may have no knob maps at all; that counts as an empty list, so the menu stays
    // empty.
    const QStringList texts = profile->profile.knobMaps.value_or(QStringList());
    // The profile keeps its maps as text, so each is parsed and compared as a map; differences in
    // the text that parsing ignores don't matter.
    const bool own = std::any_of(texts.begin(), texts.end(), [&](const QString &text) {
        return KnobMap::parse(text.toUtf8()) == map;
    });
    if (!own) return {};
    return {
        {.title = "Remove from “" + profile->profile.name + "”", .run = [&editor, profile, map] {
             editor.start(editor.knobMaps.removeFrom(*profile, map));
         }}};
}

// Rows are made in the order of the maps, and their ids carry that position, so a callback can
// find its map again even where two share an id.
List sourceList(ConsoleEditor &editor, const QList<KnobMap> &maps)
{
    ConsoleKnobMaps &knobs = editor.knobMaps;
    QStringList selected;
    List list{.name = "Knob maps to bring in"};
    for (qsizetype i = 0; i < maps.size(); ++i) {
        const KnobMap &map = maps[i];
        Cell cell = mapCell(map);
        const QString help =
            knobs.edits.knobIndex(map)
                ? "The session has a map for this plug-in: add its missing layouts, or "
                  "replace it"
                : "Add this map to the session";
        // The button captures a copy of its own map, so it works whichever row is selected.
        cell.trailing << Trailing{
            .text = "Add",
            .tone = Tone::Accent,
            .width = 28,
            .run = [&editor, map] { editor.start(editor.knobMaps.request(map)); },
            .name = "Add",
            .help = help};
        list.rows << Row{.id = rowId(map, i), .cells = {cell}};
        // Compares whole maps rather than ids, so a map that merely shares an id with the one
        // looked at is not selected.
        if (map == knobs.now().fromSource) selected << list.rows.last().id;
    }
    // Undoes rowId(): from "3 abc" it takes the part before the first space, 3, and returns the
    // fourth map. A position outside the list gives a default map.
    const auto at = [maps](const QString &id) { return maps.value(id.section(' ', 0, 0).toInt()); };
    list.selected = selected;
    list.select = [&knobs, at](const QStringList &ids) {
        // An emptied selection is ignored, so the map last looked at stays.
        if (!ids.isEmpty()) knobs.look(at(ids.first()));
    };
    list.menu = [&editor, at](const QStringList &ids) {
        return sourceRowMenu(editor, at(ids.first()));
    };
    return list;
}

// Where maps can be copied to at present: the current profile, if there is one, and EuControl, if
// it is there.
struct Copying {
    std::optional<StoredProfile> profile;
    bool euControl = false;
};

// Shared by the row menu, which passes one map, and by Copy Out, which may pass them all. The
// first action dereferences the profile when run, so it must stay disabled without one.
QList<Action> copyActions(ConsoleEditor &editor, const Copying &to, const QList<KnobMap> &maps)
{
    return {{.title = "Add to " +
                      (to.profile ? "“" + to.profile->profile.name + "”" : QString("Profile")),
             .run = [&editor, profile = to.profile,
                     maps] { editor.start(editor.knobMaps.toProfile(*profile, maps)); },
             .enabled = to.profile.has_value()},
            {.title = "Send to EuControl",
             .run = [&editor, maps] { editor.start(editor.knobMaps.toEuControl(maps)); },
             .enabled = to.euControl}};
}

List sessionList(ConsoleEditor &editor, const Copying &to)
{
    ConsoleKnobMaps &knobs = editor.knobMaps;
    const S6Editor::Document &document = editor.document.document();
    const QList<KnobMap> maps = document.surface.knobMaps;
    // Runs parallel to the maps: all[i] is the row id of maps[i]. Both are taken together here and
    // captured together below, so that an id still leads to the right map later.
    const QStringList all = knobs.edits.ids();
    List list{.name = "Knob maps in this session", .selected = QStringList()};
    for (qsizetype i = 0; i < maps.size(); ++i) {
        Cell cell = mapCell(maps[i]);
        // A map counts as saved only if the session's original holds an equal one. One that was
        // edited since is marked as well, and without a session file all of them are.
        if (!document.session || !document.session->original.knobMaps.contains(maps[i]))
            cell.trailing << Trailing{
                .text = "not saved", .tone = Tone::Attention, .size = Theme::Text::Secondary};
        list.rows << Row{.id = all[i], .cells = {cell}};
        if (all[i] == knobs.now().selected) list.selected->append(all[i]);
    }
    list.select = [&knobs](const QStringList &ids) {
        if (!ids.isEmpty()) knobs.select(ids.first());
    };
    list.menu = [&editor, to, all, maps](const QStringList &ids) {
        // An id that isn't in the list has index -1, for which value() gives a default map instead
        // of reading out of range.
        const KnobMap map = maps.value(all.indexOf(ids.first()));
        return copyActions(editor, to, {map})
               << Action() << Action{.title = "Remove from Session", .run = [&editor, map] {
                                         editor.knobMaps.edits.remove(map);
                                     }};
    };
    return list;
}

// The selected map decides what the buttons below the list act on, so it is read once here and
// captured by them.
Group sessionPanel(ConsoleEditor &editor)
{
    ConsoleKnobMaps &knobs = editor.knobMaps;
    const QList<KnobMap> maps = editor.document.document().surface.knobMaps;
    const Copying to{editor.currentProfile(), knobs.hasEuControl()};
    const auto selected = knobs.selectedMap();
    QList<Part> parts{
        row({Line{.text = "In This Session", .size = Theme::Text::Strong, .wraps = false}, Space{},
             Line{.text = QString::number(maps.size()), .tone = Tone::Secondary, .wraps = false}}),
        Part(caption("Save to Session writes these into " + editor.document.sessionName() + "."),
             "where")};
    // Only warns; both maps stay in the list, and the user chooses which to remove.
    if (const QStringList twice = doubled(maps); !twice.isEmpty())
        parts << Part(Line{.text = "Two maps for “" + twice.join("”, “") +
                                   "”. The S6 uses only one - remove the one you don't want "
                                   "(right-click > Remove).",
                           .tone = Tone::Attention,
                           .symbol = "exclamationmark.triangle",
                           .size = Theme::Text::Secondary},
                      "doubled");
    if (maps.isEmpty())
        parts << emptyPanel({"No knob maps", "dial.medium", "Add maps from the list on the left."})
              << Space{};
    else
        parts << sessionList(editor, to);
    // With one of five maps selected the submenu copies that one; with none selected it copies all
    // five. An empty session disables it.
    const Action copy{.title = "Copy Out",
                      .enabled = !maps.isEmpty(),
                      .help = "Copy the selected map (or all, with none selected) to the current "
                              "profile or to EuControl on this Mac",
                      .submenu = copyActions(editor, to, selected ? QList{*selected} : maps)};
    // The callback dereferences the selection, so the button is enabled only when there is one.
    const Action remove{.title = "Remove",
                        .run = [&knobs, selected] { knobs.edits.remove(*selected); },
                        .enabled = selected.has_value()};
    parts << row({copy, Space{}, remove})
          << Part(Line{.text =
                           "A map holds one layout per place it can show - Faders, Knob Module, "
                           "Master Module, 8 in a row - and each surface uses the ones that fit "
                           "it. Which parameter a control has is set on the S6 or in EuControl.",
                       .tone = Tone::Secondary,
                       .size = Theme::Text::Secondary},
                  "explanation");
    return {.parts = parts,
            .margins = {Theme::gap, Theme::gap, Theme::gap, Theme::gap},
            .ground = Group::Panel};
}

// The heading and source menu are there even when the source has no maps, so another can be
// chosen.
Group sourcePane(ConsoleEditor &editor)
{
    const QList<KnobMap> maps = editor.knobMaps.sourceMaps();
    Group pane{.parts = {Group{.parts = {Line{.text = "Bring In From", .size = Theme::Text::Strong},
                                         Part(sourceMenu(editor), "source")},
                               .margins = {Theme::gap, Theme::gap, Theme::gap, 0}}},
               .ground = Group::Sidebar};
    // An empty list has two causes, and the text tells them apart: EuControl is the source but
    // isn't on this Mac, or the source simply has no maps.
    const bool noEuControl =
        editor.knobMaps.now().source.kind == Source::EuControl && !editor.knobMaps.hasEuControl();
    if (maps.isEmpty())
        pane.parts << Group{.parts = {caption(noEuControl ? "EuControl isn't installed on this Mac."
                                                          : "No knob maps there.")},
                            .margins = {Theme::gap, 0, Theme::gap, 0}}
                   << Space{};
    else
        pane.parts << sourceList(editor, maps);
    return pane;
}

// What both lists are made from.
struct Shown {
    ConsoleKnobMaps::Now knobs;
    QList<KnobMap> session, source;
    S6Editor::SessionPointer file;
    QList<ProfileRef> profiles;
    std::optional<QString> current;
    bool operator==(const Shown &) const = default;
};

Shown shown(const ConsoleEditor &editor)
{
    // In the other modes the snapshot is the same empty value whatever is edited, and the source
    // maps and profiles are not read.
    if (editor.document.console().mode != S6Editor::Mode::KnobMaps) return {}; // out of sight
    const S6Editor::Document &document = editor.document.document();
    Shown now{editor.knobMaps.now(), document.surface.knobMaps, editor.knobMaps.sourceMaps(),
              document.session};
    // References stand in for the profiles, so the snapshot doesn't carry their full contents.
    for (const StoredProfile &profile : editor.library.profiles())
        now.profiles << profile.ref();
    now.current = editor.common.settings.currentProfileName.value();
    return now;
}

} // namespace

KnobSourcePane::KnobSourcePane(ConsoleEditor &editor)
{
    follow(
        this, [&editor] { return shown(editor); },
        [this, &editor](const Shown &) { set(sourcePane(editor)); });
}

KnobSessionPane::KnobSessionPane(ConsoleEditor &editor)
{
    // Follows the source side too, though it lists only the session's maps: the copy actions
    // depend on the current profile, and the selection is part of the knob map state.
    follow(
        this, [&editor] { return shown(editor); },
        [this, &editor](const Shown &) { set(sessionPanel(editor)); });
}
