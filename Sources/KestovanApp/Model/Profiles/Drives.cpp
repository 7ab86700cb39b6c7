/*
 * Follows drives as they come and go and lists the profiles found on them while they are
 * connected. A mounted volume goes through driveCame: profilesOn searches it, its folders join the
 * library as temporary locations, and checkCopies looks at profiles that now exist twice. Waits
 * tied to a drive use that drive's scope and end when it goes; the others use m_scope.
 * offerToRemember can later turn a temporary folder into a lasting one.
 */
#include "KestovanApp/Model/Profiles/Drives.h"

#include "KestovanKit/Base/TextRules.h"

namespace {

struct Found {
    QStringList folders;
    qsizetype profiles = 0;
};

// Looks in four fixed places on the volume and keeps those that hold profiles. With two profiles
// at the top and three in "/Profiles", the result is two folders and a count of 5.
Found profilesOn(const FileOps &files, const QString &volume)
{
    Found found;
    for (const QString &folder :
         {volume, volume + u'/' + AppName::folder, volume + u'/' + AppName::folder + "/Profiles",
          volume + "/Profiles"}) {
        const auto profiles = ProfileFolder::read(files, folder, {}).profiles;
        if (profiles.isEmpty()) continue;
        found.folders << folder;
        found.profiles += profiles.size();
    }
    return found;
}

} // namespace

// m_copies is declared before m_unlocked, so it exists before the callback can use it and is
// destroyed after the subscription.
Drives::Drives(Common &common, SignedIn &signedIn, Library &library)
    : m_common(common), m_library(library), m_copies(common, signedIn, library),
      m_unlocked(signedIn.unlocked.subscribe([this](const QString &) { checkCopies(); })),
      m_drives(common.mac.workspace)
{
}

void Drives::startDriveWatching()
{
    Workspace &workspace = m_common.mac.workspace;
    const auto came = [this](const QString &volume) {
        m_common.messages.start(m_scope, driveCame(volume),
                                "Couldn't look for profiles on “" + lastComponent(volume) + "”");
    };
    // Subscribing comes before the loop over the volumes already there, so a drive that arrives in
    // between isn't missed.
    m_mounted = workspace.mounted.subscribe(came);
    m_unmounted = workspace.unmounted.subscribe([this](const QString &volume) {
        // The drive's folders leave the library first, so the check that follows no longer counts
        // them.
        m_library.removeTemporary(volume);
        checkCopies(); // a question that went with it may have held up others
    });
    for (const QString &volume : workspace.volumes())
        came(volume);
}

QCoro::Task<> Drives::driveCame(QString volume)
{
    // Held while the drive is searched, so the library knows more may come; leaving early lets it
    // go as well.
    Subscription expecting = m_library.expectMore();
    // The volume is copied into the search, which then doesn't depend on this coroutine's own
    // variable.
    const auto look = [volume, &files = m_common.mac.files] { return profilesOn(files, volume); };
    const Found found = co_await m_common.reachability.atLength(m_drives.of(volume), volume, look);
    if (found.folders.isEmpty()) co_return;
    for (const QString &folder : found.folders)
        m_library.addLocation(folder, true);
    expecting.reset();
    for (const QString &folder : found.folders)
        co_await m_copies.putLoader(folder, PortableLoader::Place::OnlyRefresh);
    co_await m_library.settled(m_drives.of(volume));
    const QString status = "“" + lastComponent(volume) +
                           "” connected: " + counted(found.profiles, "profile") +
                           " listed while it's connected";
    // found and status are captured by value because the message outlives this coroutine. The text
    // turns empty once none of the found folders is both listed and reachable.
    m_common.messages.keepSaying([this, found, status] {
        const auto isListed = [&found](const ProfileLocation &place) {
            return place.reachable && found.folders.contains(place.folder);
        };
        return std::ranges::any_of(m_library.locations(), isListed) ? status : QString();
    });
    checkCopies();
}

bool Drives::isTemporary(const QString &folder) const
{
    return std::ranges::any_of(m_library.locations(), [&](const ProfileLocation &location) {
        return location.kind == ProfileLocation::Temporary && sameText(location.folder, folder);
    });
}

void Drives::offerToRemember(const QString &file)
{
    const QString folder = parentFolder(standardPath(file));
    if (!isTemporary(folder) || m_askedToRemember.contains(folder)) return;
    // Noted before the question is asked, so a second file from the same folder, or an earlier
    // "Not Now", brings no new question.
    m_askedToRemember << folder;
    m_common.messages.start(m_scope, askToRemember(folder), "Couldn't remember the folder");
}

QCoro::Task<> Drives::askToRemember(QString folder)
{
    // The reference stays valid across the waits below, since a std::map doesn't move its entries
    // when others are added.
    Scope &scope = m_drives.of(folder);
    // Who chose a profile there may be about to load it.
    co_await m_common.mac.clock.sleep(scope, std::chrono::seconds(1));
    co_await m_common.messages.idle(scope);
    // The folder may have gone or been remembered during the waits.
    if (!isTemporary(folder)) co_return;
    const QString drive = Places::volume(folder);
    const QString what = drive.isEmpty() ? "“" + shortPath(folder, m_common.mac.places.home()) + "”"
                                         : "the removable device “" + drive + "”";
    const Answer answer = co_await m_common.messages.ask(
        scope,
        {.title = "Remember " + what + '?',
         .message = "Remembered, its profiles are listed whenever it's connected, and their names "
                    "stay in the list when it isn't. Otherwise they're listed only while it's "
                    "connected now.",
         .buttons = {"Remember", "Not Now"},
         .aside = true});
    // false makes the location a lasting one, where driveCame and useTemporarily pass true.
    if (answer.button == 0) m_library.addLocation(folder, false);
}

// Returns before the file is shown: show runs on its own and waits for the library there.
void Drives::useTemporarily(const QString &folder, const std::optional<QString> &select)
{
    m_library.addLocation(folder, true);
    if (select)
        m_common.messages.start(m_scope, show(*select),
                                "Couldn't show “" + lastComponent(*select) + "”");
}

QCoro::Task<> Drives::show(QString file)
{
    m_library.select(standardPath(file));
    co_await m_library.settled(m_scope);
    // The window opens only if the file really ended up in the list.
    if (m_library.at(standardPath(file))) m_common.showing.open(Window::Main);
}

QCoro::Task<> Drives::copy(StoredProfile profile, QString folder)
{
    // Passes on the task of m_copies instead of awaiting it, so the caller's co_await covers the
    // whole copy.
    return m_copies.copy(std::move(profile), std::move(folder));
}

QCoro::Task<> Drives::copyToOtherFolder(StoredProfile profile)
{
    const QStringList chosen = co_await m_common.mac.dialogs.open(
        m_scope, {.message = "Choose where to copy “" + profile.profile.name +
                             "” - your own drive, a synced folder or a server. It stays on this "
                             "Mac too.",
                  .prompt = "Copy Here",
                  .files = false,
                  .folders = true,
                  .mayCreate = true});
    // An empty list means no folder was chosen, and nothing is copied.
    if (!chosen.isEmpty()) co_await copy(profile, chosen.first());
}
