/*
 * Keeps where other knob maps come from and which one is looked at, and moves maps between the
 * session, profiles and EuControl. The source and the preview live in one Now record that is
 * altered through change(). Maps enter the session by request(), which lets `edits` try first and
 * asks only if that is refused. The ways out go through Surfaces, and their results are told in
 * the document.
 */
#include "KestovanApp/Model/Console/ConsoleKnobMaps.h"

#include "KestovanApp/Model/Console/ConsoleQuestions.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"
#include "KestovanKit/Base/Follow.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/EuControl.h"

QString surfaceNames(const QStringList &layouts)
{
    QStringList names;
    for (const QString &layout : layouts)
        names << KnobMap::surfaceName(layout).brief;
    return names.isEmpty() ? "no layouts" : names.join(", ");
}

// Looks back from each map over those before it, so the first of a target is never listed. For
// maps named A, B, A, A, where the three A share a target, the result is A, once.
QStringList doubled(const QList<KnobMap> &maps)
{
    QStringList names;
    for (qsizetype i = 0; i < maps.size(); ++i) {
        const bool again = std::any_of(maps.begin(), maps.begin() + i, [&](const KnobMap &earlier) {
            return earlier.sameTarget(maps[i]);
        });
        if (again && !names.contains(maps[i].name)) names << maps[i].name;
    }
    return names;
}

// Also true for a map without layouts, as all_of() holds for an empty list.
static bool isOnlyFaders(const KnobMap &map)
{
    return std::all_of(map.layouts.begin(), map.layouts.end(), KnobMap::isFaders);
}

ConsoleKnobMaps::ConsoleKnobMaps(Common &common, Library &library, Surfaces &surfaces,
                                 S6EditorModel &document, Underway &underway)
    : edits(document), m_common(common), m_library(library), m_surfaces(surfaces),
      m_document(document), m_underway(underway)
{
    // Both the editor's mode and the source count, so EuControl's maps are read again when either
    // change brings them into view.
    const auto showsEuControl = [this, &document] {
        return document.console().mode == S6Editor::Mode::KnobMaps &&
               now().source.kind == Source::EuControl;
    };
    follow(&m_following, showsEuControl, [&surfaces](bool shows) {
        if (shows) surfaces.readAgain();
    });
}

bool ConsoleKnobMaps::hasEuControl() const
{
    return EuControl::isInstalled(m_common.mac.workspace);
}

QString ConsoleKnobMaps::sourceName() const
{
    const Source &source = now().source;
    if (source.kind == Source::EuControl) return "EuControl on This Mac";
    if (source.kind == Source::Session) return fileTitle(source.file);
    const auto profile = m_library.at(source.file);
    // A profile that has left the library still gets a title, “Profile (profile)”; sourceMaps()
    // gives an empty list for it.
    return (profile ? profile->profile.name : "Profile") + " (profile)";
}

QList<KnobMap> ConsoleKnobMaps::sourceMaps() const
{
    // A session's maps are the copy made when it was chosen. Those of EuControl and of a profile
    // are looked up at each call, so they follow later changes.
    const Source &source = now().source;
    if (source.kind == Source::Session) return now().inSession;
    if (source.kind == Source::EuControl) return m_surfaces.euControlKnobMaps();
    const auto profile = m_library.at(source.file);
    return profile ? Surfaces::knobMaps(profile->profile) : QList<KnobMap>();
}

void ConsoleKnobMaps::setSource(const Source &source)
{
    // Leaves inSession as it was, which does no harm for the other two kinds since sourceMaps()
    // doesn't use it there. A session has to come through chooseSession(), which sets its maps
    // too.
    change([&](Now &now) { now.source = source; });
}

QCoro::Task<> ConsoleKnobMaps::chooseSession()
{
    const QStringList files = co_await m_common.mac.dialogs.open(
        m_scope, {.message = "Choose a session or template whose knob maps you want.",
                  .extensions = {"ptx", "ptxt"}});
    if (files.isEmpty()) co_return;
    const QString file = files.first();
    const Subscription told = m_underway.tell("Opening “" + fileTitle(file) + "”…");
    try {
        const auto maps = co_await m_common.reachability.atLength(
            m_scope, parentFolder(file),
            [&mac = m_common.mac, file] { return S6Session::open(mac, file).original.knobMaps; });
        // The file and its maps change in one step, so the name of one session never stands over
        // the maps of another. After a failed read the former source stays.
        change([&](Now &now) {
            now.source = {Source::Session, file};
            now.inSession = maps;
        });
    } catch (const Failure &failure) {
        m_document.tellProblem("Couldn't read " + lastComponent(file) + ": " + failure.text());
    }
}

std::optional<KnobMap> ConsoleKnobMaps::selectedMap() const
{
    // The selection is an id, not a place, so it has to be looked up; there is no map if the id
    // isn't found.
    const auto place = now().selected ? edits.find(*now().selected) : std::nullopt;
    return place ? std::optional(m_document.document().surface.knobMaps[*place]) : std::nullopt;
}

std::optional<KnobMap> ConsoleKnobMaps::preview() const
{
    // A selected id whose map is gone previews nothing, rather than falling back to fromSource.
    return now().selected ? selectedMap() : now().fromSource;
}

void ConsoleKnobMaps::look(const KnobMap &map)
{
    change([&](Now &now) {
        now.fromSource = map;
        now.selected.reset();
    });
}

void ConsoleKnobMaps::select(std::optional<QString> id)
{
    change([&](Now &now) {
        now.selected = id;
        // Clearing the selection keeps a map of the source in view; selecting one drops it. look()
        // does the reverse, so the two are not set together.
        if (id) now.fromSource.reset();
    });
}

void ConsoleKnobMaps::closePreview()
{
    change([](Now &now) {
        now.selected.reset();
        now.fromSource.reset();
    });
}

QCoro::Task<> ConsoleKnobMaps::request(KnobMap map)
{
    // True means that nothing is left to ask. Otherwise the session has a different map for the
    // same target, and the lookup of `held` below relies on that.
    if (edits.request(map)) co_return;
    const auto session = m_document.session();
    const KnobMap held = m_document.document().surface.knobMaps[*edits.knobIndex(map)];
    const bool canAdd = held.adding(map).has_value();
    const Answer answer = co_await m_common.messages.ask(
        m_scope, ConsoleQuestions::knobMapTaken(quoted(m_document.sessionName()), quoted(map.name),
                                                surfaceNames(held.layouts),
                                                surfaceNames(map.layouts), canAdd));
    if (!m_document.isOpen(session->file)) co_return;
    // Without Add Missing Layouts the buttons start at Replace, so 1 is added to match the enum:
    // Replace goes from 0 to 1, and Cancel from 1 to 2, which does nothing. With it, the numbers
    // fit as they are.
    const int choice = answer.button + (canAdd ? 0 : 1);
    if (choice == ConsoleQuestions::AddLayouts) edits.addLayouts(map);
    if (choice == ConsoleQuestions::ReplaceMap) edits.replace(map);
}

QCoro::Task<> ConsoleKnobMaps::toProfile(StoredProfile profile, QList<KnobMap> maps)
{
    const Saved saved = co_await m_surfaces.addKnobMaps(profile, maps);
    if (!saved) {
        m_document.tellProblem(whyNotSaved(saved));
        co_return;
    }
    m_document.say("Added " +
                   (maps.size() == 1 ? "the " + quoted(maps.first().name) + " knob map"
                                     : QString::number(maps.size()) + " knob maps") +
                   " to " + quoted(profile.profile.name) + ".");
}

QCoro::Task<> ConsoleKnobMaps::removeFrom(StoredProfile profile, KnobMap map)
{
    const Saved saved = co_await m_surfaces.removeKnobMap(profile, map);
    if (!saved) m_document.tellProblem(whyNotSaved(saved));
}

QCoro::Task<> ConsoleKnobMaps::toEuControl(QList<KnobMap> maps)
{
    const Outcome outcome = co_await m_surfaces.sendKnobMapsToEuControl(maps);
    // An outcome without text has nothing to tell.
    if (outcome.text.isEmpty()) co_return;
    const auto faders = std::count_if(maps.begin(), maps.end(), isOnlyFaders);
    QString aside;
    // With 2 fader maps among 5 it says “2 of them are fader maps”, with a single map “It's a
    // fader map”, and with 3 of 3 “They're fader maps”. The aside is told only when the sending
    // worked.
    if (faders)
        aside = " " +
                (faders < maps.size() ? QString::number(faders) + " of them are fader maps"
                 : faders == 1        ? "It's a fader map"
                                      : "They're fader maps") +
                ": Avid Control doesn't show plug-ins on faders; an S3 might (not confirmed yet).";
    if (outcome.done)
        m_document.say(outcome.text + aside);
    else
        m_document.tellProblem(outcome.text);
}
