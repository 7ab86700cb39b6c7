/*
 * Keeps what the person enters for a new profile and describes the sheet from it. The form notes
 * the open session when it is made and starts looking in its file for a marker; state() gathers
 * everything into one value, from which newProfileSheet draws the fields and buttons. Their
 * handlers write back into the form, which changes the state and so the sheet. The handlers hold
 * the form by reference, so it has to live as long as the sheet.
 */
#include "KestovanApp/Features/Main/NewProfileSheet.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Sessions/SessionFile.h"

NewProfileForm::NewProfileForm(AppModel &model) : m_model(model)
{
    const Run run = model.proTools.now();
    // Without an open session m_session stays empty, the sheet leaves out the marker option, and
    // create() never asks for one.
    if (!run.running || !run.session) return;
    m_session = fileTitle(run.session->file);
    const auto followed = model.sessions.now(); // has read them when the session opened
    // A first answer from what is already known, so the box needn't wait for the file: ticked only
    // if the session was decided on and had no markers. The lookup below replaces it unless the
    // person has chosen by then.
    m_addMarker = followed && followed->decided && followed->markers.isEmpty();
    model.messages.start(m_scope, lookForMarker(run.session->file), "Couldn't read the session");
}

// Until it is known, the session is left alone.
QCoro::Task<> NewProfileForm::lookForMarker(QString file)
{
    // Takes the path by value and reaches only the file access, not the form, so the reading
    // itself doesn't touch the form's fields.
    const auto look = [file, &files = m_model.mac.files] {
        try {
            return SessionFile::markedProfile(files, file).has_value();
        } catch (const Failure &) {
            return false;
        }
    };
    m_isMarked = co_await m_model.reachability.atLength(m_scope, parentFolder(file), look);
    // Checked after the wait, because the person may have used the box in the meantime; their
    // choice stands, whatever the file says.
    if (!m_chosen) m_addMarker = !m_isMarked;
}

void NewProfileForm::setAddMarker(bool add)
{
    m_chosen = true;
    m_addMarker = add;
}

QString NewProfileForm::program() const
{
    return AppName(m_model.mac).display();
}

// The name goes back as typed, blanks included, so the field isn't altered under the cursor. Only
// the search for an existing profile uses the trimmed name, and an empty one isn't searched for.
// `taken` carries the stored profile's own spelling.
NewProfileForm::State NewProfileForm::state() const
{
    State state{m_name, m_session, m_isMarked, m_addMarker, {}};
    const QString name = trimBlanks(state.name);
    const auto other = name.isEmpty() ? std::nullopt : m_model.library.storedProfile(name);
    if (other) state.taken = other->profile.name;
    return state;
}

void NewProfileForm::create()
{
    const State now = state();
    // The Create button is already disabled for a taken name; this also stops a call that comes
    // another way.
    if (now.taken) return;
    const QString name = trimBlanks(now.name);
    // " Anna " is saved as "Anna", and a name of blanks only becomes "My Settings". The marker is
    // asked for only with both an open session and a ticked box.
    m_model.run(m_model.sessions.capture(name.isEmpty() ? "My Settings" : name,
                                         now.session && now.addMarker),
                "Couldn't save profile");
    // Doesn't wait for the capture to finish: the task was handed to the model together with the
    // words for a failure, so the sheet can go.
    close();
}

void NewProfileForm::close()
{
    m_model.showing.setSheet({});
}

Sheet newProfileSheet(NewProfileForm &form, const NewProfileForm::State &now)
{
    QList<Part> content{Part(Field{.label = {},
                                   .text = now.name,
                                   .typed = [&form](const QString &name) { form.setName(name); },
                                   .hint = "Name, e.g. Anna"},
                             "name")};
    if (now.taken)
        content << Line{.text = "“" + *now.taken +
                                "” already exists - pick another name. To change “" + *now.taken +
                                "”, use Load Key Session… or open a session with its marker.",
                        .tone = Tone::Attention,
                        .size = Theme::Text::Secondary,
                        .aloud = Aloud::Always};
    if (now.session) {
        const QString session = "“" + *now.session + "”", program = form.program();
        // The box is drawn from the state, and a press passes the opposite of the value it was
        // drawn with. That goes through setAddMarker, which also records that the person has
        // chosen.
        Group marker{
            .parts = {Action{.title = "Add " + program + " marker to session",
                             .run = [&form, add = !now.addMarker] { form.setAddMarker(add); },
                             .help = now.isMarked
                                         ? session + " already has a " + program + " marker"
                                         : "Tags " + session +
                                               " with this profile, so it opens as this profile",
                             .checked = now.addMarker}},
            .spacing = Theme::step};
        // The advice appears only while the box is clear, since it argues for ticking it.
        if (!now.addMarker)
            marker.parts << Group{.parts = {Line{.text = "Add a marker to use " + program +
                                                         " automatically and keep it up to date.",
                                                 .tone = Tone::Secondary,
                                                 .size = Theme::Text::Secondary}},
                                  .margins = {20, 0, 0, 0}};
        content << Part(marker, "marker");
    }
    return {.title = "New Profile from Pro Tools",
            .text =
                "Saves Pro Tools' current preferences (and live settings, if a session is open) "
                "as a new profile.",
            .content = content,
            .buttons = {{.title = "Cancel", .run = [&form] { form.close(); }},
                        {.title = "Create",
                         .run = [&form] { form.create(); },
                         .enabled = !now.taken,
                         .isDefault = true}},
            .cancel = [&form] { form.close(); },
            .width = 360};
}
