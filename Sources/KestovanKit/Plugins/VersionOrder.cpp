#include "KestovanKit/Plugins/VersionOrder.h"

#include "KestovanKit/Base/TextRules.h"

// How many units of the text the number sign at `at` takes; 0: there is none.
static int numberSign(const QString &text, qsizetype at)
{
    if (text[at].isHighSurrogate() && at + 1 < text.size() && text[at + 1].isLowSurrogate())
        return QChar::isNumber(QChar::surrogateToUcs4(text[at], text[at + 1])) ? 2 : 0;
    return text[at].isNumber() ? 1 : 0;
}

// A run with other signs than 0 to 9, or beyond 64 bits, says nothing.
VersionNumbers versionNumbers(const QString &text)
{
    VersionNumbers numbers;
    for (qsizetype at = 0; at < text.size(); ++at) {
        const qsizetype start = at;
        while (at < text.size() && numberSign(text, at))
            at += numberSign(text, at);
        if (at == start) continue;
        if (const auto number = parseInt64(QStringView(text).mid(start, at - start)))
            numbers.append(*number);
    }
    return numbers;
}

int compareVersions(const QString &a, const QString &b)
{
    return a == b ? 0 : compareVersions(versionNumbers(a), versionNumbers(b));
}

int compareVersions(const VersionNumbers &left, const VersionNumbers &right)
{
    for (qsizetype i = 0; i < std::max(left.size(), right.size()); ++i) {
        const qint64 l = i < left.size() ? left[i] : 0, r = i < right.size() ? right[i] : 0;
        if (l != r) return l < r ? -1 : 1;
    }
    return 0;
}
