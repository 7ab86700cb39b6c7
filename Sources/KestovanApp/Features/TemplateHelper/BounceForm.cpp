/*
 * Lays out the two panels in which Bounce Mix settings are chosen: where bounces go and what
 * format they have. The mix tells what the file holds and so which rows and entries are offered,
 * while the choices tell what the controls show. Nothing is kept here: a control passes its new
 * value to the helper, and the window describes the form again from the state that results.
 */
#include "KestovanApp/Features/TemplateHelper/BounceForm.h"

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"

using Destination = BounceMix::Destination;
using FileType = BounceMix::FileType;

namespace {

// Gathers what the row builders share. It holds references and lives for one call of bounceForm,
// so callbacks made here must not capture it.
struct Form {
    TemplateHelperState &helper;
    const BounceMix &mix;
    const BounceChoices &chosen;

    template <class T>
    auto setting(T BounceChoices::*member) const
    {
        // Binds the state that the reference names, not this Form, so the callback still works
        // once the Form is gone. The helper has to outlive it.
        return [&helper = helper, member](const T &value) { helper.choose(member, value); };
    }

    // A value that isn't among those offered shows as nothing, and stays.
    template <class T>
    Action picker(const QString &name, T BounceChoices::*member,
                  const QList<std::pair<T, QString>> &offered) const
    {
        QStringList titles;
        // Stays -1 when nothing matches. With WAV and AIFF offered and AIFF chosen it becomes 1,
        // as titles holds one entry when the match is found.
        int holds = -1;
        for (const auto &[value, title] : offered) {
            if (value == chosen.*member) holds = int(titles.size());
            titles << title;
        }
        // The offered list is copied into the callback, which has to turn the index back into a
        // value after this call has returned.
        return popUp(name, titles, holds,
                     [offered, set = setting(member)](int i) { set(offered[i].first); });
    }

    Action destination() const;
    Group savedFolder() const;
    Action fileType() const;
    Action fileFormat() const;
    Action sampleRate() const;
};

Action Form::destination() const
{
    QList<std::pair<Destination, QString>> offered{{Destination::SessionFolder, "Session Folder"},
                                                   {Destination::Prompt, "Prompt For Location"}};
    // Goes by what the file holds rather than by what is chosen, so that after a change to Session
    // Folder the way back to Directory is still in the list.
    if (mix.destination() == Destination::Directory)
        offered << std::pair(Destination::Directory, "Directory (as saved)");
    return picker("File Destination", &BounceChoices::destination, offered);
}

Action Form::fileType() const
{
    QList<std::pair<std::optional<FileType>, QString>> offered{{FileType::Wav, "WAV"},
                                                               {FileType::Aiff, "AIFF"}};
    // A file type without a FileType value is offered under its own name, as nullopt. It comes
    // first, which moves WAV to 1 and AIFF to 2.
    if (!mix.fileType()) offered.prepend({std::nullopt, mix.fileTypeName() + " (as saved)"});
    Action type = picker("Export Type", &BounceChoices::fileType, offered);
    type.enabled = mix.canChangeFileType();
    return type;
}

Action Form::fileFormat() const
{
    QList<std::pair<quint8, QString>> offered;
    for (const BounceMix::Code &format : BounceMix::fileFormats)
        offered << std::pair(format.code, format.name);
    return picker("File Format", &BounceChoices::fileFormat, offered);
}

Action Form::sampleRate() const
{
    QList<std::pair<quint32, QString>> offered;
    for (const quint32 rate : BounceMix::sampleRates)
        offered << std::pair(rate, rateName(rate));
    return picker("Sample Rate", &BounceChoices::sampleRate, offered);
}

Group labelled(const QString &name, const QList<Part> &value)
{
    return row(QList<Part>{Line{.text = name, .wraps = false}, Space{}} + value);
}

// A value at the trailing edge, with a note below it.
Group explained(const QString &name, Line value, const QString &note,
                const QList<Part> &beside = {})
{
    value.tone = Tone::Secondary;
    value.trailing = true;
    const Line below{
        .text = note, .tone = Tone::Secondary, .size = Theme::Text::Secondary, .trailing = true};
    const Part words = note.isEmpty() ? Part(value, "value")
                                      : Part(Group{.parts = {value, below}, .spacing = 2}, "words");
    return row(QList<Part>{Line{.text = name, .wraps = false}, words} + beside);
}

Group Form::savedFolder() const
{
    const bool held = mix.hasSavedFolder();
    const bool removed = held && chosen.removeSavedFolder;
    const bool used = chosen.destination == Destination::Directory;
    const QString note =
        removed         ? "Removed when you save."
        : !held || used ? ""
                        : "Not used unless File Destination is Directory, but still stored in the "
                          "file.";
    QList<Part> button;
    // Without a saved folder there is nothing to remove and no button. The value to set is worked
    // out now, so a repeated press on the same button sets the same value instead of flipping it.
    // While Directory is chosen the folder is in use, and the button is disabled.
    if (held)
        button << Part(Action{.title = chosen.removeSavedFolder ? "Keep" : "Remove",
                              .run = [set = setting(&BounceChoices::removeSavedFolder),
                                      to = !chosen.removeSavedFolder] { set(to); },
                              .enabled = !used},
                       "remove");
    return explained("Saved folder", {.text = savedFolderText(mix), .struck = removed}, note,
                     button);
}

Group panel(const QString &title, const QList<Group> &rows)
{
    Group panel{.spacing = 10, .margins = {14, 12, 14, 12}, .ground = Group::Panel};
    for (const Group &row : rows) {
        if (!panel.parts.isEmpty()) panel.parts << Rule{};
        panel.parts << row;
    }
    return {.parts = {Line{.text = title, .size = Theme::Text::Strong}, panel}};
}

} // namespace

Group bounceForm(TemplateHelperState &helper, const BounceMix &mix, const BounceChoices &chosen)
{
    const Form form{helper, mix, chosen};
    QList<Group> saves{labelled("File Destination", {form.destination()})};
    // Left out when the mix has no subfolder setting, even if Session Folder is chosen.
    if (chosen.destination == Destination::SessionFolder && mix.subfolder)
        saves << labelled("Folder in the session",
                          {Field{.label = {},
                                 .text = chosen.subfolder,
                                 .typed = form.setting(&BounceChoices::subfolder),
                                 .hint = BounceMix::defaultSubfolder,
                                 .width = 220,
                                 .name = "Folder in the session"}});
    saves << form.savedFolder();

    QList<Group> format{labelled("Export Type", {form.fileType()}),
                        labelled("File Format", {form.fileFormat()}),
                        explained("Bit Depth", {.text = mix.bitDepth()},
                                  "Pro Tools doesn't take the bit depth from a template, so it "
                                  "isn't changed here."),
                        labelled("Sample Rate", {form.sampleRate()})};
    // Whether the switch is there depends on the mix, its position on the choice. The title is
    // empty as the row already shows the words; the name gives them to screen readers.
    if (mix.padToFrame)
        format << labelled("Pad To Frame Boundary",
                           {Action{.title = {},
                                   .run = [set = form.setting(&BounceChoices::padToFrame),
                                           to = !chosen.padToFrame] { set(to); },
                                   .name = "Pad To Frame Boundary",
                                   .look = Action::Switch,
                                   .checked = chosen.padToFrame}});
    return {.parts = {panel("Where Bounce Mix saves", saves), panel("Bounce format", format)},
            .spacing = Theme::margin,
            .margins = {Theme::margin, Theme::margin, Theme::margin, Theme::margin},
            .scrolls = true};
}

QString savedFolderText(const BounceMix &mix)
{
    // With both set this gives the path, a comma and then the quoted file name; with just one,
    // that part alone. Choices don't matter here, so a folder marked for removal is still named.
    QStringList parts;
    if (!mix.folder.isEmpty()) parts << mix.folderPath();
    if (!mix.fileName.isEmpty()) parts << "file name \"" + mix.fileName + "\"";
    return parts.isEmpty() ? "None" : parts.join(", ");
}
