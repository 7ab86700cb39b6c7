/*
 * Finds profiles whose copies on this rig and elsewhere differ, lets a person choose which to
 * keep, and copies profiles to other folders. checkWhenQuiet goes through the pairs from
 * `differing`, and both it and `copy` leave the choice to `decide`. That one reads the two files
 * anew, asks, and has Library::replaceCopy do the writing. Pairs that were put off are kept in the
 * defaults by a key made from their contents, so they come up again once either copy changes.
 */
#include "KestovanApp/Model/Profiles/ProfileCopies.h"
#include "KestovanApp/Model/Profiles/SaveReport.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Profiles/ProfileFile.h"

using Relation = ProfileSync::Relation;
using Replace = CopyQuestion::Replace;

static const QString notNowKey = QStringLiteral("copiesNotNow");
// Keeps the list in the defaults from growing without end.
static constexpr qsizetype notNowKept = 200;

ProfileCopies::ProfileCopies(Common &common, SignedIn &signedIn, Library &library)
    : m_common(common), m_signedIn(signedIn), m_library(library),
      m_loader(common.mac.files, common.mac.application.bundle() + "/Contents/Resources/" +
                                     AppName::loaderName + ".app"),
      m_drives(common.mac.workspace)
{
}

// Only what lies here is this Mac's copy: the rig folder may be on a server.
static bool areSwapped(const QString &ours, const QString &other)
{
    // True only for a first file on a volume and a second one on this Mac. Two on volumes, or two
    // here, stay in the order given.
    return !Places::volume(ours).isEmpty() && Places::volume(other).isEmpty();
}

QString ProfileCopies::placeOf(const QString &file) const
{
    return placeName(parentFolder(file), m_common.mac.places.home());
}

QStringList ProfileCopies::notNow() const
{
    QStringList keys;
    for (const Value &value :
         m_common.mac.defaults.get<Value::List>(notNowKey).value_or(Value::List()))
        keys << value.as<QString>().value_or(QString());
    return keys;
}

void ProfileCopies::rememberNotNow(const QString &key)
{
    // Drops the oldest from the front. With 200 kept, the new key makes 201 and mid(1) leaves 200;
    // with 5 kept, the start would be negative and becomes 0, so nothing goes.
    const QStringList keys =
        (notNow() << key).mid(std::max<qsizetype>(notNow().size() + 1 - notNowKept, 0));
    m_common.mac.defaults.set(notNowKey, Value::List(keys.begin(), keys.end()));
}

// The key holds the name and both content hashes, so other contents on either side make a new
// pair.
ProfileCopies::Pair ProfileCopies::compared(const StoredProfile &ours, const StoredProfile &other)
{
    return {ours, other, ProfileSync::compare(ours.profile, other.profile),
            ProfileSync::pairKey(ours.profile.name, ours.profile.contentHash(),
                                 other.profile.contentHash())};
}

void ProfileCopies::check()
{
    m_common.messages.start(m_scope, m_checking.run(), "Couldn't compare the copies of profiles");
}

// By what is listed; whoever is asked about a pair reads it anew.
QCoro::Task<QList<ProfileCopies::Listed>> ProfileCopies::differing()
{
    m_library.refresh();
    co_await m_library.settled(m_scope);
    QHash<QString, QList<StoredProfile>> others; // by name
    QList<StoredProfile> here;
    // Copies of the Room Default that aren't on this rig are left out.
    for (const StoredProfile &profile : m_library.profiles())
        if (m_library.isOnThisRig(profile.file))
            here << profile;
        else if (!m_library.isRoom(profile.file))
            others[nameKey(profile.profile.name)] << profile;
    QList<Listed> differing;
    // Each profile on the rig meets each one elsewhere with its name, so copies on two drives make
    // two pairs.
    for (const StoredProfile &onRig : here)
        for (const StoredProfile &elsewhere : others.value(nameKey(onRig.profile.name))) {
            const auto &[ours, other] = areSwapped(onRig.file, elsewhere.file)
                                            ? std::tie(elsewhere, onRig)
                                            : std::tie(onRig, elsewhere);
            const QString content = m_library.contentOf(ours.file),
                          theirs = m_library.contentOf(other.file);
            if (theirs != content)
                differing << Listed{ours.ref(), other.file,
                                    ProfileSync::pairKey(ours.profile.name, content, theirs)};
        }
    co_return differing;
}

QCoro::Task<> ProfileCopies::checkWhenQuiet()
{
    co_await m_common.messages.idle(m_scope);
    QList<Listed> locked;
    for (const Listed &pair : co_await differing()) {
        // Read again for each pair, as an answer given during this round may have added to it.
        if (notNow().contains(pair.key)) continue;
        // Nobody can choose for a locked profile, so these are gathered for one notice at the end.
        if (m_signedIn.locked(pair.ours)) {
            locked << pair;
            continue;
        }
        co_await m_common.messages.idle(m_scope);
        // After each pause the messages must be idle again, since another may have come up
        // meanwhile.
        while (m_common.showing.sheet()) { // somebody reads what the question would cover
            co_await m_common.mac.clock.sleep(m_scope, std::chrono::seconds(1));
            co_await m_common.messages.idle(m_scope);
        }
        co_await decide(pair.ours.file, pair.other, Asked::ByItself);
    }
    // Passes a function instead of a finished text, so the wording can follow when a pair is
    // settled or unlocked.
    if (!locked.isEmpty())
        m_common.messages.keepSaying([this, locked] { return lockedText(locked); });
}

QString ProfileCopies::lockedText(const QList<Listed> &pairs) const
{
    QStringList names;
    for (const Listed &pair : pairs) {
        const QString ours = m_library.contentOf(pair.ours.file),
                      theirs = m_library.contentOf(pair.other), name = quoted(pair.ours.name);
        // Contents that are empty can't be compared and don't count as a difference.
        const bool differs = !ours.isEmpty() && !theirs.isEmpty() && ours != theirs;
        // A profile with copies on two drives is named once.
        if (differs && m_signedIn.locked(pair.ours) && !names.contains(name)) names << name;
    }
    if (names.isEmpty()) return {};
    std::sort(names.begin(), names.end(), plainLess);
    constexpr qsizetype told = 3;
    // Three names are written out; of four, it's the first “and 3 others”.
    const QString which = names.size() > told ? names.first() + " and " +
                                                    QString::number(names.size() - 1) + " others"
                                              : names.join(", ");
    const bool canChoose = m_common.settings.watchSessions.value();
    return "Another copy of " + which + " differs" +
           (canChoose ? " - open its session (or Load Key Session…) to choose which to keep" : "");
}

// Nothing: one can't be read. Whoever asked for it is told.
QCoro::Task<std::optional<ProfileCopies::Pair>>
ProfileCopies::asTheyAreNow(QString ours, QString other, Asked asked)
{
    // Both files are read in one go, so that the comparison rests on a single look at them.
    const auto look = [ours, other, &files = m_common.mac.files] {
        return compared({ours, ProfileFile::read(files, ours)},
                        {other, ProfileFile::read(files, other)});
    };
    try {
        co_return co_await m_common.reachability.on(m_scope, parentFolder(other), look);
    } catch (const Failure &failure) {
        if (asked == Asked::ByPerson)
            m_common.messages.showError("Couldn't compare the copies", failure.text());
        co_return std::nullopt;
    }
}

QCoro::Task<> ProfileCopies::decide(QString ours, QString other, Asked asked)
{
    Messages &messages = m_common.messages;
    // From here on `ours` is this Mac's copy wherever just one of them is, as the question and the
    // messages say.
    if (areSwapped(ours, other)) std::swap(ours, other);
    // Goes round again only if a file changed while the question was open.
    for (;;) {
        const auto pair = co_await asTheyAreNow(ours, other, asked);
        if (!pair) co_return;
        const QString name = pair->ours.profile.name, place = placeOf(other);
        if (pair->relation == Relation::Same) {
            if (asked == Asked::ByPerson)
                messages.say("“" + name + "” on " + place + " is already the same as this Mac's");
            co_return;
        }
        // The key from the listing was checked before, but this one comes from what the files hold
        // now.
        if (asked == Asked::ByItself && notNow().contains(pair->key)) co_return;
        if (const auto why = m_signedIn.locked(pair->ours.ref())) {
            if (asked == Asked::ByPerson) messages.showError("“" + name + "” is locked", *why);
            co_return;
        }

        const QTimeZone zone = m_common.mac.clock.zone();
        // Their files' dates only tell when each was put there.
        const CopyQuestion about{name, place, pair->relation, pair->ours.date().toTimeZone(zone),
                                 pair->other.date().toTimeZone(zone)};
        Question question = about.question(m_common.mac.system.locale());
        question.aside = asked == Asked::ByItself;
        const Answer answer = co_await messages.ask(m_drives.of(other), question);
        const Replace which = about.meaning(answer);
        if (which == Replace::None) {
            // Only a question that came by itself is remembered as put off. Someone who asked for
            // the comparison and then declined can still be asked by the next check.
            if (asked == Asked::ByItself) rememberNotNow(pair->key);
            co_return;
        }
        const Saved saved = co_await replace(*pair, which);
        if (saved.how == Saved::Changed) continue; // the answer was about other contents
        if (!savedOrTold(messages, saved, "update")) co_return;
        if (which == Replace::Ours)
            messages.say("Updated this Mac's “" + name + "” from " + place);
        else
            messages.say("Updated the copy of “" + name + "” on " + place);
        co_return;
    }
}

QCoro::Task<Saved> ProfileCopies::replace(Pair pair, Replace which)
{
    const bool isOurs = which == Replace::Ours;
    // The target is the copy that gets overwritten: Replace::Ours means that this Mac's gives way
    // to the other.
    const StoredProfile target = isOurs ? pair.ours : pair.other;
    const Saved saved = co_await m_library.replaceCopy(target, isOurs ? pair.other : pair.ours);
    // Whether the loader could be put there doesn't change the result, as the profile is already
    // updated.
    if (saved) co_await putLoader(parentFolder(target.file), PortableLoader::Place::Always);
    co_return saved;
}

// One after the other on each drive: two at once would be in each other's way.
QCoro::Task<bool> ProfileCopies::putLoader(QString folder, PortableLoader::Place place)
{
    // Failures are told here; the result lets `copy` word its own message to match.
    try {
        co_await m_common.reachability.atLength(
            m_scope, folder, [loader = m_loader, folder, place] { loader.put(folder, place); });
        co_return true;
    } catch (const Failure &error) {
        m_common.messages.say("Couldn't put " + AppName::loaderName + " on “" +
                              lastComponent(folder) + "”: " + error.text());
        co_return false;
    }
}

// The copy that lies there already; nothing: it was made now.
QCoro::Task<std::optional<QString>> ProfileCopies::copyInto(StoredProfile profile, QString folder)
{
    const auto work = [profile, folder, &files = m_common.mac.files]() -> std::optional<QString> {
        files.makePath(folder);
        // Goes by the name in the profile, not the file's. If there's one already, nothing is
        // copied and its path is returned for `decide`.
        for (const auto &file : ProfileFolder::read(files, folder, {}).profiles)
            if (sameIgnoringCase(file.stored.profile.name, profile.profile.name))
                return file.stored.file;
        const QString name = lastComponent(profile.file);
        // The same file name can still belong to a profile with another name, or to something
        // else.
        if (files.exists(folder + u'/' + name))
            throw FileError(FileError::Kind::Exists,
                            "A file named " + name + " is already in that folder.");
        files.copy(profile.file, folder + u'/' + name);
        return {};
    };
    co_return co_await m_common.reachability.write(m_scope, folder, work);
}

QCoro::Task<> ProfileCopies::copy(StoredProfile profile, QString into)
{
    const QString folder = standardPath(into), name = profile.profile.name,
                  from =
                      Places::volume(profile.file).isEmpty() ? "this Mac" : placeOf(profile.file);
    std::optional<QString> there;
    try {
        // Just the target folder's lock matters, as the original stays unchanged.
        if (const auto why = m_library.lockedFolder(folder)) throw Failure(*why);
        there = co_await copyInto(profile, folder);
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't copy “" + name + "”", failure.text());
        co_return;
    }
    // With a copy there already, the loader waits until `decide` has updated something.
    // `hasLoader` is then true without meaning anything, as only the last message uses it.
    const bool hasLoader = there || co_await putLoader(folder, PortableLoader::Place::Always);
    m_library.addLocation(folder, true);
    // In the rig folder, the copy that was found is the rig's own and so comes first, as `ours`.
    if (there && sameText(folder, m_library.rigFolder()))
        co_await decide(*there, profile.file, Asked::ByPerson);
    else if (there)
        co_await decide(profile.file, *there, Asked::ByPerson);
    else
        m_common.messages.say("Copied “" + name + "” to " +
                              placeName(folder, m_common.mac.places.home()) + " - " +
                              (hasLoader ? "it's still on " + from + " too"
                                         : AppName::loaderName + " couldn't be put there"));
}
