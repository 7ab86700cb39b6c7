/*
 * Brings profile files from elsewhere into use, whether they were opened or picked in the import
 * dialog. Both ways read each file first, refresh the library and wait until it has settled, and
 * then decide: a file that is already listed, or whose name is already stored, is used where it
 * lies, and a new one can be copied to the rig by copyToThisRig. read reports its own errors, so
 * its callers just skip a file that gives nothing.
 */
#include "KestovanApp/Model/Profiles/Drives.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/ProfileFile.h"

// Nothing: the person was told why not.
QCoro::Task<std::optional<StoredProfile>> Drives::read(QString file)
{
    const QString path = standardPath(file), program = AppName(m_common.mac).display();
    try {
        // The file is read through reachability, so a folder that doesn't respond ends in NoAnswer
        // rather than holding up the program.
        co_return StoredProfile{
            path, co_await m_common.reachability.on(m_scope, parentFolder(path),
                                                    [path, &files = m_common.mac.files] {
                                                        return ProfileFile::read(files, path);
                                                    })};
    } catch (const NoAnswer &failure) {
        m_common.messages.showError("Couldn't open “" + lastComponent(path) + "”", failure.text());
        co_return std::nullopt;
    } catch (const ProfileFile::NameTooLong &failure) {
        m_common.messages.showError("Couldn't open “" + lastComponent(path) + "”", failure.text());
        co_return std::nullopt;
    } catch (const Failure &) {
        m_common.messages.showError(
            "“" + lastComponent(path) + "” isn't a profile " + program + " can read",
            "It may be damaged, or from a newer version of " + program + ".");
        co_return std::nullopt;
    }
}

QCoro::Task<> Drives::openProfileFiles(QStringList files)
{
    // One file at a time, so the questions about several files follow each other. Files that
    // aren't profiles are skipped without a message.
    for (const QString &file : files)
        if (Profile::isProfileFile(file)) co_await open(file);
}

QCoro::Task<> Drives::open(QString file)
{
    if (m_opening.contains(file)) co_return; // it is asked about already
    m_opening << file;
    // Takes the file out again on every way out, early returns and exceptions included; otherwise
    // it could not be opened a second time.
    const auto over = qScopeGuard([&] { m_opening.remove(file); });
    const auto opened = co_await read(file);
    if (!opened) co_return;
    // The lookups below need the library's current state, so it is refreshed and has to settle
    // first.
    m_library.refresh();
    co_await m_library.settled(m_scope);
    const QString folder = parentFolder(opened->file), name = opened->profile.name;
    const bool isListed = m_library.at(opened->file).has_value();
    // Nothing is asked here when the file is listed or its name is taken: the folder is listed for
    // this run, and checkCopies deals with the two copies.
    if (isListed || m_library.storedProfile(name)) {
        useTemporarily(folder, opened->file);
        checkCopies();
        co_return;
    }

    Mac &mac = m_common.mac;
    QString savedOn;
    // The text brings its own leading space, so the message reads well with or without a known
    // rig.
    if (const auto &rig = opened->profile.rig)
        savedOn = " Saved on " + rig->name + ", " + dateText(rig->saved, mac) + '.';
    const Answer answer = co_await m_common.messages.ask(
        m_drives.of(folder),
        {"Open “" + name + "”?",
         "It's in “" + shortPath(folder, mac.places.home()) +
             "”, which isn't one of this rig's profile locations." + savedOn +
             " Copy it to this rig, or keep using it where it is.",
         {"Copy to This Rig", "Use from “" + lastComponent(folder) + "”", "Cancel"}});
    // Cancel, the third button, matches neither branch and changes nothing.
    if (answer.button == 0)
        co_await copyToThisRig({opened->file}, lastComponent(folder));
    else if (answer.button == 1)
        useTemporarily(folder, opened->file);
}

QCoro::Task<> Drives::importProfiles()
{
    Mac &mac = m_common.mac;
    const QString program = AppName(mac).display(), home = mac.places.home();
    QStringList chosen = co_await mac.dialogs.open(
        m_scope, {.message = "Choose " + program + " profiles to copy into this rig's folder (" +
                             shortPath(m_library.rigFolder(), home) + ").",
                  .prompt = "Import",
                  .several = true});
    if (chosen.isEmpty()) co_return;
    // Drops other files quietly; only when none is left is the person told. Of "a profile and a
    // picture", the profile is imported without a word about the picture.
    chosen.removeIf([](const QString &file) { return !Profile::isProfileFile(file); });
    if (chosen.isEmpty())
        co_return m_common.messages.showError("No profiles chosen",
                                              program + " profiles end in ." +
                                                  Profile::readableExtensions().first() + '.');
    m_library.refresh();
    co_await m_library.settled(m_scope);
    QStringList fresh, copies;
    for (const QString &file : chosen) {
        const auto profile = co_await read(file);
        if (!profile) continue;
        // Three outcomes: a file the library lists is only shown, one whose name is stored under
        // another file goes to copies, and the rest go to fresh. The conditional picks the list
        // itself, so the append lands in the right one.
        if (m_library.at(profile->file))
            useTemporarily(parentFolder(profile->file), profile->file);
        else
            (m_library.storedProfile(profile->profile.name) ? copies : fresh) << profile->file;
    }
    // The folder of the first file names the source for all of them in the message.
    if (!fresh.isEmpty())
        co_await copyToThisRig(fresh, placeName(parentFolder(fresh.first()), home));
    for (const QString &file : copies)
        useTemporarily(parentFolder(file), file);
    // Checked once, after all the folders have been added, rather than for each file.
    if (!copies.isEmpty()) checkCopies();
}

QCoro::Task<> Drives::copyToThisRig(QStringList files, QString from)
{
    struct Outcome {
        QStringList copied, known, failed;
    };
    // Names are compared by nameKey on both sides, so the set must be filled with keys, not with
    // the names as shown.
    QSet<QString> names;
    for (const StoredProfile &profile : m_library.profiles())
        names << nameKey(profile.profile.name);
    // Files, names and the folder are copied into the work, which then needs nothing from the
    // library while it runs; only the file access is a reference.
    const auto work = [files, names, folder = m_library.rigFolder(), &disk = m_common.mac.files] {
        Outcome outcome;
        for (const QString &file : files) {
            // Starts as the file name and becomes the profile's name once it is read, so a file
            // that can't be read is still reported by a name the person knows.
            QString name = lastComponent(file);
            // The try is inside the loop, so one file that fails doesn't keep the others from
            // being copied.
            try {
                name = ProfileFile::read(disk, file).name;
                if (names.contains(nameKey(name))) {
                    outcome.known << name;
                    continue;
                }
                // The rig's folder may not exist before the first copy.
                disk.makePath(folder);
                const QString target = folder + u'/' + lastComponent(file);
                disk.copy(file, target);
                outcome.copied << target;
            } catch (const Failure &) {
                outcome.failed << name;
            }
        }
        return outcome;
    };
    const Outcome outcome =
        co_await m_common.reachability.atLength(m_scope, parentFolder(files.first()), work);
    // The copies were made behind the library's back, so it has to look again before one can be
    // shown.
    m_library.refresh();
    const QString copied = "Copied " + counted(outcome.copied.size(), "profile");
    // Only a single copy is selected and shown; with several there is no one file to pick.
    if (outcome.copied.size() == 1) co_await show(outcome.copied.first());
    m_common.messages.say(copied + " from " + from);
    QStringList report;
    if (!outcome.known.isEmpty())
        report << "Already on this rig (not copied): " + outcome.known.join(", ") + '.';
    if (!outcome.failed.isEmpty()) report << "Couldn't copy: " + outcome.failed.join(", ") + '.';
    // The title tells a partial result from none: with two copied and one failed it repeats the
    // count, and with none copied it is "Nothing copied".
    if (!report.isEmpty())
        m_common.messages.showError(outcome.copied.isEmpty() ? "Nothing copied" : copied,
                                    report.join(' '));
}
