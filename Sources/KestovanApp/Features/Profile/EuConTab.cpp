/*
 * Builds the tab that sets the EuControl settings saved in a profile beside those on this Mac.
 * EuConTabState::of takes a comparable snapshot of the model, and euconTab turns it into commands,
 * a status line and a list. The differences are worked out once in euconTab and handed to both the
 * list and the status line, so the two agree. The save and load buttons keep only the profile's
 * file and look the profile up again when they are pressed.
 */
#include "KestovanApp/Features/Profile/EuConTab.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Surfaces/EuControlText.h"
#include "KestovanKit/Base/TextRules.h"

using EuControl::Change;
using Item = EuControl::Part;

// With no profile selected, the lock is still asked for, with an empty ProfileRef, so `locked`
// comes from the same call in both cases.
EuConTabState EuConTabState::of(const AppModel &model)
{
    EuConTabState now;
    now.profile = model.library.selectedProfile();
    now.locked = model.signedIn.locked(now.profile ? now.profile->ref() : ProfileRef());
    now.now = model.surfaces.euControl();
    now.isInstalled = EuControl::isInstalled(model.mac.workspace);
    return now;
}

namespace {

Trailing note(const QString &text, Tone tone = Tone::Secondary)
{
    return {.text = text, .tone = tone, .size = Theme::Text::Secondary};
}

// The constructor does all the work and leaves the result in `rows`. The settings and changes are
// held by reference, so an instance must not outlive the objects it was given; euconTab takes the
// rows from a temporary.
class Sections {
public:
    Sections(const EuControlSettings &saved, const std::optional<EuControlSettings> &now,
             const QList<Change> &changes)
        : m_saved(saved), m_now(now), m_changes(changes)
    {
        // Each call appends to `rows`, so the order here is the order of the sections in the list.
        options();
        softKeys();
        knobMaps();
        surfaces();
    }
    QList<Row> rows;

private:
    // Part and name must both match, so an option and a file that share a name aren't mistaken for
    // each other.
    bool differs(Item item, const QString &name) const
    {
        return std::ranges::any_of(m_changes, [&](const Change &change) {
            return change.part == item && change.name == name;
        });
    }
    // Callers start the id with the kind of row ("option ", "key ", "map ", "surface "), which
    // keeps rows of different sections apart when their names are the same.
    void add(const QString &id, const QString &title, const QList<Trailing> &trailing,
             const QString &help = {})
    {
        rows << Row{id, {Cell{.lines = {{title}}, .trailing = trailing}}, {}, help};
    }
    void options();
    void softKeys();
    void knobMaps();
    void surfaces();

    const EuControlSettings &m_saved;
    const std::optional<EuControlSettings> &m_now;
    const QList<Change> &m_changes;
};

void Sections::options()
{
    if (!m_saved.options.isEmpty()) rows << section("Options");
    for (const auto &[key, value] : m_saved.options.asKeyValueRange()) {
        // A value of up to five characters gets the fixed width 44 and a longer one gets 0: "Off"
        // takes 44, "Enabled" takes 0.
        QList<Trailing> trailing;
        // Without any current settings, or without this key among them, the note reads "not set".
        if (differs(Item::Options, key))
            trailing << note("EuControl now: " +
                                 (m_now ? m_now->options.value(key, "not set") : "not set"),
                             Tone::Attention);
        // Short values stand in a column of their own.
        trailing << Trailing{.text = value,
                             .tone = Tone::Secondary,
                             .width = value.size() > 5 ? 0 : 44,
                             .align = Qt::AlignRight};
        add("option " + key, euconOptionTitle(key), trailing, key);
    }
}

// Soft keys are compared a whole file at a time, so a difference is marked on the file's header
// and not on single keys. The header is added even if each key in the file is blank.
void Sections::softKeys()
{
    for (const auto &[file, text] : m_saved.softKeys.asKeyValueRange()) {
        rows << section("Soft keys - " + QString(file).remove(".xml"));
        // rows.last() is the header added just above, so this has to come before any key row is
        // appended.
        if (differs(Item::SoftKeys, file)) rows.last().note = "differs from EuControl now";
        int number = 0;
        for (const EuControl::SoftKey &key : EuControl::softKeys(text)) {
            // Blank keys are counted before they are skipped, so ids follow the position in the
            // file. With keys 1 and 3 filled in and 2 blank, the ids end in 1 and 3, and filling
            // in key 2 later leaves them as they are.
            ++number;
            if (key.label.isEmpty() && key.commands.isEmpty()) continue;
            // The bank is named from 2 up: bank 1 adds nothing, bank 2 adds " bank 2".
            const QString bank = key.bank >= 2 ? " bank " + QString::number(key.bank) : QString();
            add("key " + file + u' ' + QString::number(number),
                key.label.isEmpty() ? "(no label)" : key.label,
                {note(key.section + bank + " · key " + QString(key.key).remove("SoftKey"))},
                key.commands.join('\n'));
        }
    }
}

void Sections::knobMaps()
{
    if (!m_saved.knobMaps.isEmpty()) rows << section("Knob maps");
    for (const auto &[file, text] : m_saved.knobMaps.asKeyValueRange()) {
        const EuControl::KnobMapSummary map = EuControl::knobMapSummary(text);
        QList<Trailing> trailing;
        // A differing map has two wordings: one when EuControl has a file of that name with other
        // content, one when it has none. Having no current settings at all counts as the second.
        if (differs(Item::KnobMaps, file))
            trailing << note(m_now && m_now->knobMaps.contains(file) ? "differs from EuControl now"
                                                                     : "not in EuControl now",
                             Tone::Attention);
        Trailing knobs = note(counted(map.knobs, "knob"));
        knobs.width = 80;
        knobs.align = Qt::AlignRight;
        add("map " + file, map.name, trailing << knobs);
    }
}

void Sections::surfaces()
{
    // A profile without stored surfaces and one with an empty map are treated alike: neither gets
    // the header or the closing note. Surfaces aren't checked against `m_changes`, so they carry
    // no difference mark.
    const auto surfaces = m_saved.surfaces.value_or(QMap<QString, QString>());
    if (!surfaces.isEmpty()) rows << section("Linked surfaces - Store Only");
    for (const auto &[key, value] : surfaces.asKeyValueRange())
        add("surface " + key, euconOptionTitle(key),
            {Trailing{.text = value, .tone = Tone::Secondary}});
    if (!surfaces.isEmpty())
        rows << Row{"note",
                    {Cell{.lines = {{.text = "The surfaces linked to the Mac this profile was "
                                             "saved on. Kept for reference, never loaded.",
                                     .tone = Tone::Secondary,
                                     .size = Theme::Text::Secondary}}}}};
}

// Saving into the profile needs a profile that isn't locked. Loading doesn't look at the lock,
// because it changes EuControl and not the profile; the caller decides it through `mayLoad`.
QList<Part> commands(AppModel &model, const EuConTabState &state, bool mayLoad)
{
    const QString file = state.profile ? state.profile->file : QString();
    const bool may = state.profile && !state.locked;
    const QString use = "Use Current EuControl Settings";
    return {Action{.title = use,
                   .run = Handler<void()>([&model, file] {
                       // The profile may have gone from the library since the button was built;
                       // then the lookup gives nothing and the press does nothing.
                       if (const auto profile = model.library.at(file))
                           model.run(model.surfaces.saveEuControl(*profile), "Couldn't save");
                   }),
                   .enabled = may,
                   .help = may ? "Save EuControl's options, soft keys and knob maps as they are "
                                 "now into this profile"
                               : use + " - " + state.locked.value_or(QString()),
                   .symbol = "square.and.arrow.down"},
            Action{.title = "Load into EuControl",
                   .run = Handler<void()>([&model, file] {
                       if (const auto profile = model.library.at(file))
                           model.run(model.surfaces.loadEuControlNow(profile->profile),
                                     "Couldn't load into EuControl");
                   }),
                   .enabled = mayLoad,
                   .help = "Quits EuControl, loads these settings and opens it again. They also "
                           "load with the rest of the profile.",
                   .symbol = "arrow.down.to.line",
                   .look = Action::Main}};
}

Line status(const std::optional<EuControlSettings> &saved, const QList<Change> &changes)
{
    const auto line = [](const QString &text, const QString &symbol) {
        return Line{.text = text, .tone = Tone::Secondary, .symbol = symbol};
    };
    // This test must come first: with nothing saved, `changes` is empty too and would otherwise be
    // reported as a match.
    if (!saved)
        return line("EuControl's settings load with this profile once they're saved in it.",
                    "info.circle");
    QString version;
    // Only the first word of the stored version is shown, so "1.2 b7" gives "1.2". Leading spaces
    // are skipped, and value(0) gives an empty string instead of reading out of range when the
    // version is blank.
    if (saved->version)
        version =
            " · saved with EuControl " + saved->version->split(u' ', Qt::SkipEmptyParts).value(0);
    if (changes.isEmpty())
        return line("EuControl matches this profile" + version, "checkmark.circle");
    return line(euconSummary(changes) + (euconIsOne(changes) ? " differs" : " differ") +
                    " from EuControl now" + version,
                "arrow.triangle.2.circlepath");
}

// The steps for saving settings are of use only where EuControl is installed; elsewhere the text
// says where such profiles come from.
Group nothingSaved(bool isInstalled)
{
    return {.parts = {emptyPanel(
                          {.title = "No EuControl settings in this profile",
                           .symbol = "slider.horizontal.3",
                           .text = isInstalled
                                       ? "Set up EuControl - soft keys, knob maps, options - with "
                                         "your surface or the Avid Control app, click Save in "
                                         "EuControl's Soft Keys page, then choose Use Current "
                                         "EuControl Settings. Updating the profile saves them too."
                                       : "EuControl isn't installed on this Mac. Profiles saved "
                                         "where it is carry its settings for S1, S3, Dock, Avid "
                                         "Control and Artist surfaces."}),
                      Space{}},
            .margins = {Theme::margin, Theme::margin, Theme::margin, Theme::margin}};
}

} // namespace

Group euconTab(AppModel &model, const EuConTabState &now)
{
    // Empty both when no profile is selected and when the selected one holds no EuControl
    // settings; either way the explanatory panel takes the place of the list.
    const auto saved = now.profile ? now.profile->profile.eucon : std::nullopt;
    const QList<Change> changes = saved ? EuControl::changes(*saved, now.now) : QList<Change>();
    QList<Part> content;
    if (saved) {
        content << List{.name = "EuControl settings",
                        .rows = Sections(*saved, now.now, changes).rows,
                        .look = List::Lined};
    } else {
        content << nothingSaved(now.isInstalled);
    }
    // Load stays disabled while changesAsRead returns an empty list. The profile is tested first
    // because it is dereferenced in the second half.
    const bool mayLoad =
        now.profile && !model.surfaces.changesAsRead(now.profile->profile).isEmpty();
    return tabPage(commands(model, now, mayLoad), status(saved, changes), content);
}
