#pragma once

#include <QCollator>
#include <QRegularExpression>
#include <QString>
#include <QStringList>
#include <algorithm>
#include <numeric>
#include <optional>
#include <vector>

// How texts compare, split and read as numbers on the Mac. Qt's own operations differ in small
// ways that nobody notices until a name is missed, so everything in the library comes here.

// Equal as people read them: é counts the same composed and decomposed.
bool sameText(const QString &a, const QString &b);
bool sameIgnoringCase(const QString &a, const QString &b);
// As the texts in windows stand for names: blanks and colons aside too, "&" being "and".
bool sameLabel(const QString &a, const QString &b);
// The form in which a text is a key of a map; keep the original for showing and for paths.
QString textKey(const QString &text);
QString nameKey(const QString &name); // whatever its letter case
// By code point after normalisation: the order of keys and ids. < 0, 0 or > 0.
int plainCompare(const QString &a, const QString &b);
inline bool plainLess(const QString &a, const QString &b)
{
    return plainCompare(a, b) < 0;
}

// The order in which the Finder lists names: letter case aside, digits by their value, letters as
// the user's language has them.
// Not for several threads at once.
class FinderOrder {
public:
    FinderOrder();
    int compare(const QString &a, const QString &b) const { return m_collator.compare(a, b); }
    bool operator()(const QString &a, const QString &b) const { return compare(a, b) < 0; }
    // For long lists: made once a name, compares much faster.
    QCollatorSortKey sortKey(const QString &text) const { return m_collator.sortKey(text); }

private:
    QCollator m_collator;
};
int finderCompare(const QString &a, const QString &b);
// The same, with a fixed order for names that differ only in case: 0 for equal texts alone.
int finderCompareTotal(const QString &a, const QString &b);

// Spaces and tabs at both ends; line breaks stay.
QString trimBlanks(const QString &text);
QStringView trimBlanks(QStringView text);
// Line breaks too.
QString trimWhite(const QString &text);
// At every line break there is (CR LF is one).
QStringList splitLines(const QString &text);

// Whole text, optional sign, digits, within 64 bits.
std::optional<qint64> parseInt64(QStringView text);
// Whole text, no blanks, a point whatever the locale; finite.
std::optional<double> parseNumber(QStringView text);
// 3 for 3.0; else six digits as "%g" gives them, without an exponent below a million million.
QString numberText(double value);

QString counted(qsizetype count, const QString &noun); // "1 tab", "2 tabs"
QString quoted(const QString &name);                   // “Anna”, on one line whatever it holds

// What names from files can't disguise: direction marks are dropped where their line doesn't close
// them, so that the program's own words stay as they are.
QString asMessage(const QString &text);
QString asTitle(const QString &text); // the same, on one line

qsizetype characterCount(const QString &text); // as a person counts them
QString firstCharacters(const QString &text, qsizetype count);
inline constexpr qsizetype longestFileName = 255; // bytes, on every disk that we may meet
// The longest beginning that fits, cut between characters.
QString fittingUtf8(const QString &text, qsizetype bytes);

// Nothing when the bytes aren't UTF-8. A leading byte-order mark stays in the text.
std::optional<QString> decodeUtf8(const QByteArray &bytes);

// Of a path's last component. ".json" is a name without an extension.
QString lastComponent(const QString &path);
QString parentFolder(const QString &path);
QString pathExtension(const QString &path);
QString withoutExtension(const QString &name);
QString fileTitle(const QString &path); // its name without the extension, as people say it
// Without "//", "/./" and "/../"; no link is followed.
QString standardPath(const QString &path);
// With a leading "~" for the home folder, and back.
QString abbreviatedPath(const QString &path, const QString &home);
QString expandedPath(const QString &path, const QString &home);

// "." and "$" stop at every kind of line break; \d and \w are Unicode's.
QRegularExpression unicodePattern(const QString &pattern,
                                  QRegularExpression::PatternOptions options = {});

// Stable, and safe with an order that isn't strict (rows without a version, names equal but for
// case): such rows keep their place among their neighbours.
template <class List, class Less>
void tolerantStableSort(List &list, Less less)
{
    std::vector<typename List::value_type> items(std::make_move_iterator(list.begin()),
                                                 std::make_move_iterator(list.end()));
    const size_t count = items.size();
    std::vector<size_t> from(count), to(count); // places of the items
    std::iota(from.begin(), from.end(), 0);
    for (size_t width = 1; width < count; width *= 2) {
        for (size_t start = 0; start < count; start += 2 * width) {
            const size_t middle = std::min(start + width, count);
            const size_t end = std::min(start + 2 * width, count);
            size_t left = start, right = middle;
            for (size_t out = start; out < end; ++out) {
                const bool takeRight =
                    left == middle || (right < end && less(items[from[right]], items[from[left]]));
                to[out] = takeRight ? from[right++] : from[left++];
            }
        }
        std::swap(from, to);
    }
    std::transform(from.begin(), from.end(), list.begin(),
                   [&](size_t place) { return std::move(items[place]); });
}
