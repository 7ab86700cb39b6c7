/*
 * Renames and renumbers layouts of the open session, and copies them out to a layouts file or a
 * profile. What leaves the session passes mayLack() first, because layouts are kept by track name
 * and faders with lost names would arrive empty. Changes to a profile are saved through surfaces,
 * and if that profile is the source of imports it is loaded again.
 */
#include "KestovanApp/Model/Console/ConsoleEditor.h"
#include "KestovanApp/Model/Console/ConsoleQuestions.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/S6Library.h"

QCoro::Task<> ConsoleEditor::renameLayout(int index)
{
    // Copied to compare with after the answer. The index is just a place in the list, and another
    // layout may stand there by then; in that case nothing is renamed.
    const S6::Layout layout = document.document().surface.layouts.value(index);
    const Answer answer =
        co_await common.messages.ask(m_scope, ConsoleQuestions::rename(layout.name));
    if (answer.button == 0 && document.document().surface.layouts.value(index) == layout)
        document.rename(index, answer.text);
}

QCoro::Task<> ConsoleEditor::renumberLayout(int index)
{
    const S6::Layout layout = document.document().surface.layouts.value(index);
    const Answer answer =
        co_await common.messages.ask(m_scope, ConsoleQuestions::renumber(layout.pos));
    // As in renameLayout(): the answer is dropped if the layout at this place is no longer the one
    // that was asked about.
    if (answer.button != 0 || document.document().surface.layouts.value(index) != layout) co_return;
    const auto number = parseInt64(trimBlanks(answer.text));
    // Compared at 64 bits, before the cast to int below. Otherwise 4294967301 would turn into 5
    // and pass as a layout number.
    if (!number || *number < S6::firstLayout || *number > S6::lastLayout)
        document.tellProblem("Layout numbers go from 1 to 99.");
    else
        document.renumber(index, int(*number));
}

// Whether these may leave the session though the console lost names in them.
QCoro::Task<bool> ConsoleEditor::mayLack(QList<PortableLayout> layouts)
{
    const int unnamed = S6LayoutImport::unnamed(layouts);
    if (!unnamed) co_return true;
    const Answer answer =
        co_await common.messages.ask(m_scope, ConsoleQuestions::namesLost(unnamed));
    // Button 1 is Continue Anyway; Cancel comes first in this question.
    co_return answer.button == 1;
}

QCoro::Task<> ConsoleEditor::exportLayouts()
{
    // Without a session nothing is asked. The question about lost names comes before the save
    // dialog, so nobody picks a file in vain.
    if (!document.session() || !co_await mayLack(import.layoutsForProfile(true))) co_return;
    const auto file = co_await common.mac.dialogs.save(
        m_scope, {.message = "Layouts are saved by track name, to import into other sessions.",
                  .name = document.sessionName() + " S6 Layouts.json",
                  .extension = "json"});
    if (!file) co_return;
    try {
        // The count and the data are both taken before the write is awaited, so edits made while
        // it runs change neither the file nor the number that is told.
        const qsizetype count = document.document().surface.layouts.size();
        const Subscription told = underway.tell("Exporting layouts…");
        co_await common.reachability.write(
            m_scope, parentFolder(*file),
            [writer = common.writer, file = *file, data = import.exportData()] {
                writer.swapIn(file, data);
            });
        document.say("Exported " + QString::number(count) + " layouts to " + lastComponent(*file) +
                     ".");
    } catch (const Failure &failure) {
        document.tellProblem("Couldn't export: " + failure.text());
    }
}

std::optional<StoredProfile> ConsoleEditor::currentProfile() const
{
    return library.storedProfile(common.settings.currentProfileName.value());
}

QCoro::Task<> ConsoleEditor::addToProfile(bool all)
{
    const auto profile = currentProfile();
    QList<PortableLayout> layouts = import.layoutsForProfile(all);
    QSet<QString> names; // each has its own: none takes another's place
    // The first layout of a name keeps it and later ones are renamed. uniqueName() gets the whole
    // list, which holds the names changed so far as well as those still to come.
    for (PortableLayout &layout : layouts)
        if (names.contains(textKey(layout.name)))
            layout.name = S6Library::uniqueName(layout.name, layouts);
        else
            names << textKey(layout.name);
    if (!profile || layouts.isEmpty() || !co_await mayLack(layouts)) co_return;

    // Names are compared by textKey(), while `taken` keeps them as written, because the question
    // shows them.
    QStringList held, taken;
    for (const PortableLayout &layout :
         profile->profile.s6Layouts.value_or(QList<PortableLayout>()))
        held << textKey(layout.name);
    for (const PortableLayout &layout : layouts)
        if (held.contains(textKey(layout.name))) taken << layout.name;
    bool replacing = false;
    // With no name taken there is nothing to ask, and replacing stays false.
    if (!taken.isEmpty()) {
        const Answer answer = co_await common.messages.ask(
            m_scope, ConsoleQuestions::inProfile(taken, profile->profile.name));
        // Buttons are Replace (0), Keep Both (1) and Cancel (2), so anything above 1 leaves the
        // profile as it is.
        if (answer.button > 1) co_return;
        replacing = answer.button == 0;
    }
    // The one that was asked about, whoever works here by now.
    if (const auto now = library.at(profile->file))
        co_await addTo(*now, layouts, replacing);
    else
        document.tellProblem("“" + profile->profile.name + "” isn't there any more.");
}

QCoro::Task<> ConsoleEditor::addTo(StoredProfile profile, QList<PortableLayout> layouts,
                                   bool replacing)
{
    const Saved saved = co_await surfaces.addS6Layouts(profile, layouts, replacing);
    if (!saved) {
        document.tellProblem(whyNotSaved(saved));
        co_return;
    }
    // The source holds its own copy of the profile's layouts, which is out of date once the
    // profile was saved. It is matched by file, not by name.
    if (const auto &source = import.source(); source && source->profile == saved.profile.file)
        loadSource(saved.profile);
    document.say("Added " +
                 (layouts.size() == 1 ? "“" + layouts.first().name + "”"
                                      : QString::number(layouts.size()) + " layouts") +
                 " to “" + saved.profile.profile.name +
                 "”. Import them into other sessions from … › Import from Session… › Profiles.");
}

QCoro::Task<> ConsoleEditor::removeFrom(StoredProfile profile, QString layout)
{
    const Saved saved = co_await surfaces.removeS6Layout(profile, layout);
    if (!saved) {
        document.tellProblem(whyNotSaved(saved));
        co_return;
    }
    // The import source would go on offering the removed layout if it weren't loaded again.
    if (const auto &source = import.source(); source && source->profile == saved.profile.file)
        loadSource(saved.profile);
    document.say("Removed “" + layout + "” from “" + profile.profile.name + "”.");
}
