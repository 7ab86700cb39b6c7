#pragma once

#include <QByteArray>
#include <QStringList>
#include <optional>

// An EuCon knob map: which plug-in parameter each knob of a surface controls. Its XML is the
// truth; the fields are read from it, and every change changes the XML.
struct KnobMap {
    QByteArray xml; // the element, four blanks a level, LF
    QString name = "?";
    std::optional<QString> uid; // as written
    QStringList pids;           // of the plug-ins it is for
    QStringList layouts;        // "Map_4x8", each once
    int knobs = 0;
    std::optional<QString> function;

    // However they are indented: another place in a document may need another indentation.
    bool operator==(const KnobMap &other) const;

    // Nothing when the text holds no knob map.
    static std::optional<KnobMap> parse(const QByteArray &text);
    // The text with `unit` once a level after `base`, and LF line ends.
    static QByteArray reindent(const QByteArray &text, const QByteArray &unit,
                               const QByteArray &base);

    // The same before and after its knobs were changed. May be empty, or shared by two maps.
    QString id() const;
    QString kind() const; // "insert", "eq", "dyn" or another function's name in lower case
    std::optional<QString> functionName() const; // to be shown
    QString fileName() const;                    // in EuControl's folder
    QByteArray fileText() const;
    // Two maps with the same content drive the same knobs, whatever their names.
    QByteArray content() const;
    // Whether the two are for the same plug-in's same function, so that one replaces the other.
    bool sameTarget(const KnobMap &other) const;

    struct Knob {
        int row = 0, col = 0;
        QString parameter;
        std::optional<QString> pmValue; // page mode
        std::optional<QString> peer;    // the parameter that shares the knob
        std::optional<QString> peerPM;

        QString shownName() const;
        std::optional<QString> shownPeer() const;
        bool operator==(const Knob &) const = default;
    };
    struct Grid {
        QString name; // of the layout
        int rows = 1, cols = 8;
        QList<QList<Knob>> pages;

        // With one page, in the size that the name tells.
        static Grid empty(const QString &layout);
        bool operator==(const Grid &) const = default;
    };
    Grid grid(const QString &layout) const;
    QList<Grid> grids() const; // one for each of `layouts`

    struct SurfaceName {
        QString brief, full;
        bool operator==(const SurfaceName &) const = default;
    };
    static SurfaceName surfaceName(const QString &layout);
    static QStringList standardLayouts();
    static bool isFaders(const QString &layout) { return layout == u"Map_Fader"; }

    // The changed map; nothing when there is nothing to change.
    struct Cell {
        int row = 0, col = 0;
        bool operator==(const Cell &) const = default;
    };
    struct Place {
        QString layout;
        int page = 0;
        Cell cell;
        bool operator==(const Place &) const = default;
    };
    std::optional<KnobMap> swapping(const QString &layout, int page, Cell one, Cell other) const;
    // In place of what is there; into a layout that it lacks, too.
    std::optional<KnobMap> copying(const Place &from, const Place &to) const;
    std::optional<KnobMap> clearing(const Place &place) const;
    // With the other map's layouts that this one lacks.
    std::optional<KnobMap> adding(const KnobMap &layoutsOf) const;
};
