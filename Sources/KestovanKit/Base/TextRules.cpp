/*
 * Compares, orders, trims, splits and measures texts, and takes paths apart as mere text, without
 * looking at the disk. Comparisons turn both sides into a key first: textKey composes, nameKey
 * folds case as well, and sameLabel strips blanks and colons before that. Texts for display pass
 * through splitLines and withClosedDirections. The path functions rest on lastComponent and
 * extensionDot. What is kept between calls is one collator a thread and the pattern for line
 * breaks.
 */
#include "KestovanKit/Base/TextRules.h"

#include <QDir>
#include <QStringDecoder>
#include <QTextBoundaryFinder>
#include <charconv>
#include <cmath>

QString textKey(const QString &text)
{
    return text.normalized(QString::NormalizationForm_C);
}

bool sameText(const QString &a, const QString &b)
{
    return a == b || textKey(a) == textKey(b);
}

QString nameKey(const QString &name)
{
    // Folding can undo the composed form, so the result is composed once more.
    return textKey(textKey(name).toCaseFolded());
}

bool sameIgnoringCase(const QString &a, const QString &b)
{
    return nameKey(a) == nameKey(b);
}

bool sameLabel(const QString &a, const QString &b)
{
    // "Tab: A & B" and "tab a and b" both end up as "tabaandb" once case is folded.
    const auto essence = [](QString text) {
        text.removeIf([](QChar c) { return c.isSpace() || c == u':'; });
        return text.replace(u'&', QStringLiteral("and"));
    };
    return sameIgnoringCase(essence(a), essence(b));
}

int plainCompare(const QString &a, const QString &b)
{
    // In UTF-16 the halves of characters above U+FFFF lie below U+E000.
    const auto place = [](QChar c) { return c.unicode() + (c.isSurrogate() ? 0x10000 : 0); };
    const QString left = textKey(a), right = textKey(b);
    // U+1F600 starts with the half D83D, which alone would sort before U+FB01; raised to 1D83D it
    // comes after, as its code point does.
    const auto order = std::lexicographical_compare_three_way(
        left.begin(), left.end(), right.begin(), right.end(),
        [&](QChar x, QChar y) { return place(x) <=> place(y); });
    return order < 0 ? -1 : order > 0 ? 1 : 0;
}

// Under the C locale a collator stops reading digits as numbers.
static QLocale sortingLocale()
{
    const QLocale own;
    return own.language() == QLocale::C ? QLocale(QLocale::English, QLocale::UnitedStates) : own;
}

FinderOrder::FinderOrder() : m_collator(sortingLocale())
{
    m_collator.setNumericMode(true);
    m_collator.setCaseSensitivity(Qt::CaseInsensitive);
}

int finderCompare(const QString &a, const QString &b)
{
    // One for each thread, since a FinderOrder can't be shared between them. It keeps the locale
    // that it was made with.
    thread_local const FinderOrder order;
    return order.compare(a, b);
}

int finderCompareTotal(const QString &a, const QString &b)
{
    // "Anna" and "anna" tie in the Finder's order; by code point "Anna" comes first.
    if (const int order = finderCompare(a, b)) return order;
    return plainCompare(a, b);
}

static QStringView trimmedWhere(QStringView text, bool (*drop)(QChar))
{
    while (!text.isEmpty() && drop(text.front()))
        text = text.sliced(1);
    while (!text.isEmpty() && drop(text.back()))
        text.chop(1);
    return text;
}

QStringView trimBlanks(QStringView text)
{
    // The result points into the caller's text and must not outlive it.
    return trimmedWhere(
        text, [](QChar c) { return c == u'\t' || c.category() == QChar::Separator_Space; });
}

QString trimBlanks(const QString &text)
{
    return trimBlanks(QStringView(text)).toString();
}

QString trimWhite(const QString &text)
{
    return trimmedWhere(text, [](QChar c) { return c.isSpace(); }).toString();
}

QStringList splitLines(const QString &text)
{
    // CR LF stands first, or the pair would count as two breaks. An empty text gives one empty
    // line.
    static const QRegularExpression breaks(
        QStringLiteral("\\r\\n|[\\n\\x0b\\x0c\\r\\x{85}\\x{2028}\\x{2029}]"));
    return text.split(breaks);
}

std::optional<qint64> parseInt64(QStringView text)
{
    const bool plus = text.startsWith(u'+');
    const QByteArray bytes = (plus ? text.mid(1) : text).toLatin1();
    // from_chars knows "-" but not "+", so the plus is taken off by hand; without this test "+-5"
    // would pass as -5.
    if (plus && bytes.startsWith('-')) return {};
    qint64 value = 0;
    const auto end = bytes.constData() + bytes.size();
    const auto [read, error] = std::from_chars(bytes.constData(), end, value);
    // An empty text and 9223372036854775808 fail by the error, "12a" by the unread rest.
    if (error != std::errc() || read != end) return {};
    return value;
}

std::optional<double> parseNumber(QStringView text)
{
    bool valid = false;
    const double value = text.toLatin1().toDouble(&valid); // takes spaces around it, too
    if (!valid || !std::isfinite(value) || text.trimmed() != text) return {};
    return value;
}

QString numberText(double value)
{
    // Whole numbers go through an integer because "%g" would write 1234567 as 1.23457e+06. The
    // limit keeps the cast within range.
    if (std::isfinite(value) && value == std::floor(value) && std::fabs(value) < 1e12)
        return QString::number(qint64(value));
    return QString::asprintf("%g", value); // Qt's own, which knows no locale
}

QString counted(qsizetype count, const QString &noun)
{
    return QString::number(count) + u' ' + noun + (count == 1 ? "" : "s");
}

QString quoted(const QString &name)
{
    return "“" + asTitle(name) + "”";
}

static bool isOpenedBy(QChar closing, QChar opening)
{
    // U+2069 closes only what U+2066 or a later mark opened, U+202C only what an earlier one did.
    constexpr QChar firstIsolate(0x2066), popIsolate(0x2069);
    return (closing == popIsolate) == (opening >= firstIsolate);
}

// Unicode's embeddings and overrides end with a mark of their own, its isolates with another.
static QString withClosedDirections(QString line)
{
    static constexpr QStringView opens = u"\u202a\u202b\u202d\u202e\u2066\u2067\u2068";
    static constexpr QStringView closes = u"\u202c\u2069";
    // Places in the line: openings still waiting for their end, and marks to be dropped.
    QList<qsizetype> open, unclosed;
    for (qsizetype i = 0; i < line.size(); ++i) {
        if (opens.contains(line[i])) open << i;
        if (!closes.contains(line[i])) continue;
        // From the innermost opening outwards, passing over those of the other kind.
        const auto opening = std::find_if(open.rbegin(), open.rend(), [&](qsizetype place) {
            return isOpenedBy(line[i], line[place]);
        });
        if (opening == open.rend()) {
            unclosed << i;
            continue;
        }
        // Openings inside the matched pair never got their own end. In U+202A U+2066 U+202C the
        // last closes the first: kept is 0, and the isolate at place 1 is dropped.
        const qsizetype kept = open.rend() - opening - 1;
        unclosed << open.mid(kept + 1);
        open.resize(kept);
    }
    unclosed << open;
    // From the back, so that a removal doesn't shift the places still to come.
    std::sort(unclosed.begin(), unclosed.end(), std::greater<>());
    for (const qsizetype place : unclosed)
        line.remove(place, 1);
    return line;
}

QString asMessage(const QString &text)
{
    QStringList lines = splitLines(text);
    // Each line by itself: a mark closed only on a later line counts as unclosed.
    for (QString &line : lines)
        line = withClosedDirections(line);
    return lines.join(u'\n');
}

QString asTitle(const QString &text)
{
    QStringList lines = splitLines(text);
    // Without the empty lines, "a", "", "b" becomes "a b" with a single space. Directions are
    // matched after joining, so here a pair may span former lines.
    lines.removeAll(QString());
    return withClosedDirections(lines.join(u' '));
}

qsizetype characterCount(const QString &text)
{
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    qsizetype count = 0;
    while (finder.toNextBoundary() != -1)
        ++count;
    return count;
}

QString firstCharacters(const QString &text, qsizetype count)
{
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    qsizetype end = 0;
    // A count of zero or less gives an empty text; one beyond the end gives all of it.
    while (count-- > 0 && finder.toNextBoundary() != -1)
        end = finder.position();
    return text.left(end);
}

QString fittingUtf8(const QString &text, qsizetype bytes)
{
    if (text.toUtf8().size() <= bytes) return text;
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    qsizetype end = 0, used = 0;
    while (finder.toNextBoundary() != -1) {
        used += QStringView(text).mid(end, finder.position() - end).toUtf8().size();
        if (used > bytes) break;
        // Moves on only once the whole character has fitted: an e with a combining accent takes 3
        // bytes, so with 2 left neither part is taken.
        end = finder.position();
    }
    return text.left(end);
}

std::optional<QString> decodeUtf8(const QByteArray &bytes)
{
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless |
                                                     QStringDecoder::Flag::ConvertInitialBom);
    // The assignment is what runs the decoder, so errors can be asked for only after it. Being
    // stateless, it counts a sequence cut off at the end as an error.
    QString text = decoder(bytes);
    if (decoder.hasError()) return {};
    return text;
}

QString lastComponent(const QString &path)
{
    qsizetype end = path.size();
    while (end > 1 && path[end - 1] == u'/')
        --end;
    const qsizetype slash = end > 0 ? path.lastIndexOf(u'/', end - 1) : -1;
    // "/a/b//" gives "b", and "/" gives itself.
    return end == 1 && slash == 0 ? path.left(1) : path.mid(slash + 1, end - slash - 1);
}

QString parentFolder(const QString &path)
{
    qsizetype end = path.size();
    while (end > 1 && path[end - 1] == u'/')
        --end;
    const qsizetype slash = end > 0 ? path.lastIndexOf(u'/', end - 1) : -1;
    // "/a/b/" gives "/a", "/a" gives "/", and a bare "a" gives an empty text.
    return slash <= 0 ? (slash == 0 ? QStringLiteral("/") : QString()) : path.left(slash);
}

static qsizetype extensionDot(const QString &name)
{
    const qsizetype dot = name.lastIndexOf(u'.');
    // Neither ".json", "name." nor "Dr. Anna" has an extension: the dot may be neither first nor
    // last, nor have a space after it.
    return dot > 0 && dot < name.size() - 1 && !name.mid(dot).contains(u' ') ? dot : -1;
}

QString pathExtension(const QString &path)
{
    const QString name = lastComponent(path);
    const qsizetype dot = extensionDot(name);
    return dot < 0 ? QString() : name.mid(dot + 1);
}

QString withoutExtension(const QString &name)
{
    const qsizetype dot = extensionDot(lastComponent(name));
    // The dot was counted within the last component, so its place in the whole path is looked up
    // anew.
    return dot < 0 ? name : name.left(name.lastIndexOf(u'.'));
}

QString fileTitle(const QString &path)
{
    return withoutExtension(lastComponent(path));
}

QString standardPath(const QString &path)
{
    return QDir::cleanPath(path);
}

QString abbreviatedPath(const QString &path, const QString &home)
{
    if (path == home) return QStringLiteral("~");
    // The slash keeps "/home/ab" from passing as a part of "/home/a".
    return path.startsWith(home + u'/') ? u'~' + path.mid(home.size()) : path;
}

QString expandedPath(const QString &path, const QString &home)
{
    return path == u"~" || path.startsWith(u"~/") ? home + path.mid(1) : path;
}

QRegularExpression unicodePattern(const QString &pattern,
                                  QRegularExpression::PatternOptions options)
{
    // PCRE takes this setting only at the very start of a pattern.
    return QRegularExpression("(*ANY)" + pattern,
                              options | QRegularExpression::UseUnicodePropertiesOption);
}
