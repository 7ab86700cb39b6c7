#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QList>
#include <QMap>
#include <QString>
#include <optional>

class Edits;

// XML that belongs to another program: searched for the few elements that we know, and changed
// by replacing exact stretches, so that everything else stays as it is, byte for byte. UTF-8 with
// or without a byte-order mark; no tree, and no attention to nesting.
class Markup {
public:
    struct Range {
        qsizetype start = 0, end = 0;
        qsizetype length() const { return end - start; }
        bool holds(Range other) const { return start <= other.start && other.end <= end; }
        bool operator==(const Range &) const = default;
    };
    struct Element {
        Range all;                                             // through its closing tag
        Range tag;                                             // the opening one
        Range inner;                                           // between the two
        bool isEmptyTag() const { return all.end == tag.end; } // <Name />
        bool operator==(const Element &) const = default;
    };

    Markup() = default;
    explicit Markup(QByteArray bytes) : m_bytes(std::move(bytes)) {}

    const QByteArray &bytes() const { return m_bytes; }
    Range all() const { return {0, m_bytes.size()}; }
    QByteArrayView view(Range range) const;
    QByteArray text(Range range) const { return view(range).toByteArray(); }
    // With the blanks before it, when it begins its line.
    QByteArray textWithIndent(Range range) const;

    // The next opening tag of exactly this name; "Map_4x1" doesn't find "<Map_4x10>".
    std::optional<Range> findOpen(QByteArrayView name, Range in) const;
    std::optional<Range> findOpen(QByteArrayView name, qsizetype from = 0) const
    {
        return findOpen(name, {from, m_bytes.size()});
    }
    // The element that begins there; nothing when it isn't closed within the range.
    std::optional<Element> elementAt(QByteArrayView name, Range tag, Range in) const;
    // The first one, which must be closed.
    std::optional<Element> element(QByteArrayView name, Range in) const;
    std::optional<Element> element(QByteArrayView name) const { return element(name, all()); }
    // One after another; openings without a closing tag are passed over.
    QList<Element> elements(QByteArrayView name, Range in) const;
    qsizetype countOpenings(QByteArrayView name, Range in) const;

    // Of one opening tag, unescaped. Of two with the same name the later one holds.
    static QMap<QString, QString> attributes(QByteArrayView tag);
    QMap<QString, QString> attributes(Range tag) const { return attributes(view(tag)); }
    // The tag with the attribute changed where it stands, or added after that one or all others.
    static QByteArray withAttribute(const QByteArray &tag, QByteArrayView name,
                                    const QString &value, QByteArrayView after = {});
    static QByteArray withoutAttribute(const QByteArray &tag, QByteArrayView name);
    static QByteArray opened(const QByteArray &tag); // <Name> for <Name />

    bool isWellFormed() const; // as every reader of XML sees it

    qsizetype lineStart(qsizetype at) const; // after the line feed before it
    // The blanks and tabs that begin its line; other markup before it doesn't count.
    QByteArray lineIndent(qsizetype at) const;
    // Whether only blanks and tabs stand before it on its line.
    bool beginsLine(qsizetype at) const;
    QByteArray newline() const; // the one that the text uses

    // Gives an element these children in place of the old ones, each on a line of its own when the
    // old ones were. What stands between them stays.
    void setChildren(Edits &edits, const Element &parent, const QList<Range> &old,
                     const QList<QByteArray> &now, const QByteArray &unit) const;
    // After the last of its children, or after all that it holds.
    void addChildren(Edits &edits, const Element &parent, std::optional<Range> last,
                     const QList<QByteArray> &added, const QByteArray &unit) const;

    // Leaves out the characters that XML can't hold.
    static QByteArray escape(const QString &text);
    static QString unescape(QByteArrayView text);
    static QString allowed(const QString &text); // what `unescape` gives back of an escaped text

private:
    qsizetype withoutWhite(qsizetype at, qsizetype from) const;

    QByteArray m_bytes;
};

// Changes to one text, all in positions of the text as it was.
class Edits {
public:
    void replace(Markup::Range range, QByteArray with);
    void insert(qsizetype at, QByteArray text) { replace({at, at}, std::move(text)); }
    bool isEmpty() const { return m_edits.isEmpty(); }
    // Throws PrefsError when two changes touch the same stretch, or one lies outside.
    QByteArray applied(const QByteArray &text) const;

private:
    struct Edit {
        Markup::Range range;
        QByteArray with;
    };
    QList<Edit> m_edits;
};
