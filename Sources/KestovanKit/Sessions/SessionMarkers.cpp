/*
 * Finds the profiles that a session names in its texts, such as "kestovan: Anna". A fast search
 * for the bare word goes over the descrambled bytes, and only where it hits is the surrounding
 * text cut out and matched against the full form of a marker. A hit without a proper text or name
 * is passed over. Names come out in the order of the bytes, and where just one is wanted the first
 * wins.
 */
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "KestovanKit/Sessions/SessionText.h"

#include <QSet>
#include <array>

namespace {

constexpr qsizetype longestName = 64;

uchar lower(char c)
{
    return c >= 'A' && c <= 'Z' ? c + 32 : c;
}

// Finds a word in any letter case. A session can be hundreds of megabytes long, so it steps as far
// as the word allows: by all of it past a byte that isn't in the word.
class WordSearch {
public:
    explicit WordSearch(const QByteArray &word) : m_word(word)
    {
        // For "kestovan" a k allows 7 bytes, an a only 1, and a byte not in the word all 8. The
        // last letter is left out of the loop, as it would give a step of 0 and the search would
        // stand still. The word must be in lower case and not empty.
        m_steps.fill(word.size());
        for (qsizetype i = 0; i < word.size() - 1; ++i)
            m_steps[uchar(word[i])] = word.size() - 1 - i;
    }

    qsizetype next(QByteArrayView bytes, qsizetype from) const
    {
        const qsizetype last = m_word.size() - 1;
        // Here `at` is where the word's last letter would lie, so the first place looked at is
        // `from` plus 7 for a word of 8.
        for (qsizetype at = from + last; at < bytes.size(); at += m_steps[lower(bytes[at])])
            if (std::equal(m_word.begin(), m_word.end(), bytes.begin() + at - last,
                           [](char word, char byte) { return uchar(word) == lower(byte); }))
                return at - last;
        return -1;
    }

private:
    const QByteArray m_word;
    std::array<qsizetype, 256> m_steps;
};

} // namespace

QString SessionFile::marker(const QString &profile)
{
    return markerPrefix + ": " + profile;
}

std::optional<QString> SessionFile::profileName(const QString &tag)
{
    // No letter or digit may stand before the word, so "mykestovan: Anna" doesn't count, while
    // "Kestovan = Anna" gives "Anna".
    static const QRegularExpression form = unicodePattern(
        "(?<![\\p{L}\\p{N}])(?:" + markerTags.join(u'|') + ")\\s*[:=](.*)",
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::DotMatchesEverythingOption);
    const QString name = trimWhite(form.match(tag).captured(1));
    static const QStringList sessions{"ptx", "ptxt", "ptf", "pts"};
    // No match also ends here, as its capture is empty. Names that look like paths or session
    // files are refused, so "kestovan: Song.ptx" marks nobody.
    if (name.isEmpty() || characterCount(name) > longestName || name.contains(u'/') ||
        name.contains(u':') || sessions.contains(pathExtension(name).toLower()))
        return {};
    return name;
}

QStringList SessionFile::markedProfiles(const FileOps &files, const QString &session)
{
    return profilesMarkedIn(decode(PrefsFile::readBytes(files, session)).bytes);
}

QStringList SessionFile::profilesMarkedIn(const QByteArray &plain)
{
    const WordSearch search(markerPrefix.toLatin1());
    QStringList names;
    QSet<QString> seen;
    for (qsizetype at = 0; (at = search.next(plain, at)) >= 0;) {
        const SessionText::Found found = SessionText::around(plain, at);
        // Going on behind the whole text means that a second marker within it isn't looked at. The
        // end lies beyond the hit, so the loop moves forward even without a text.
        at = found.end;
        const auto name = found.text ? profileName(*found.text) : std::nullopt;
        if (!name) continue;
        // Spellings with the same key count as one name, and the first one met is kept.
        const QString key = nameKey(*name);
        if (!seen.contains(key)) names << *name;
        seen << key;
    }
    return names;
}

std::optional<QString> SessionFile::markedProfile(const FileOps &files, const QString &session)
{
    const QStringList names = markedProfiles(files, session);
    return names.isEmpty() ? std::nullopt : std::optional(names.first());
}
