#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <optional>

// The pages of one layout as they stand in a knob map's XML, to be read or changed and written
// again.
struct KnobMapPage {
    struct Knob {
        int row = 0, col = 0;
        QByteArray tag, inner;

        // `hasRows`: the layout has more than one, so that a knob must tell its own.
        void moveTo(int row, int col, bool hasRows);
        void leaveOutRow();
        bool operator==(const Knob &) const = default;
    };
    QByteArray before = "<Page>"; // up to the first knob
    QList<Knob> knobs;
    QByteArray after = "</Page>";
    bool operator==(const KnobMapPage &) const = default;

    // Nothing when the layout isn't there, or carries what we don't know.
    static std::optional<QList<KnobMapPage>> read(const QByteArray &map, const QString &layout);
    // Without pages, the layout goes. Nothing when the map has no place for it, or is so damaged
    // that it would read otherwise than was meant.
    static std::optional<QByteArray> write(const QByteArray &map, const QString &layout,
                                           QList<KnobMapPage> pages);
};
