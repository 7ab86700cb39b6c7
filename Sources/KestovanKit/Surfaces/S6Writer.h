#pragma once

#include "KestovanKit/Surfaces/S6Session.h"

// Gives a session's document another surface. Only what differs is written; all else, and every
// strip that shows what it showed, keeps its text. Made for one rendering.
class S6Writer {
public:
    S6Writer(const S6Session &session, QString app, QDateTime local);

    // Throws PrefsError unless the new text reads back as this very surface.
    QByteArray render(const S6::Surface &surface);

private:
    using Element = Markup::Element;
    struct Ids {
        qint64 session = 0, app = 0, host = 0;
        QString wsIndex = "0";
    };

    void placeLayouts(const QList<S6::Layout> &layouts);
    void followOpenLayout(const QList<S6::Layout> &layouts);
    void placeLocks(const S6::Strips &locks);
    void addEntries();
    void prove(const QByteArray &text, S6::Surface wanted) const;

    QByteArray layoutText(const S6::Layout &layout, std::optional<qsizetype> origin,
                          const QByteArray &indent);
    S6::Strips byPosition(const S6::Layout &layout) const;
    S6XML alone(const QByteArray &indent, const QByteArray &element) const;
    // The section with its strips, which by position are to show `after` instead of `before`;
    // at least `count` of them, empty or not.
    QByteArray withStrips(const S6XML &text, const Element &section, const S6::Strips &before,
                          const S6::Strips &after, int count);
    QByteArray stripAsIs(const S6XML &text, const S6XML::Strip &strip, const S6::Assignment &shows);
    QByteArray strip(int pos, const S6::Assignment &shows, const QByteArray &context,
                     const QByteArray &line);
    QByteArray trackTag(const S6::Assignment &assignment);

    const Ids &ids();
    Ids pickIds();
    qint64 entryFor(const QByteArray &table, const QString &text);
    [[noreturn]] void refuse(const QString &why) const;

    const S6Session &m_session;
    const S6XML &m_document;
    const QString m_app;
    const QDateTime m_local;
    const QList<S6XML::Layout> m_layouts;
    const QMap<qint64, QString> m_uids;
    const QByteArray m_unit, m_newline;
    QByteArray m_context; // for a strip of a layout that has none of its own
    Edits m_edits;
    qint64 m_nextId = 1;
    QMap<QByteArray, QHash<QString, qint64>> m_known; // entries by table and text
    QMap<QByteArray, QList<QByteArray>> m_newEntries;
    std::optional<Ids> m_ids;
};
