#pragma once

#include "KestovanKit/Plugins/RigSnapshot.h"
#include "Mac/Clock.h"

#include <QLocale>

// The plug-ins of several rigs side by side, each judged against the reference rig or, without
// one, against the other rigs.
class RigComparison {
public:
    struct Issue {
        enum class Kind {
            Older,
            Newer,
            Missing,
            NotOnReference,
            VersionsDiffer,
            UnusedHere,
            IntelOnly,
            NotScanned,
        };
        Kind kind;
        QString have = {}, reference = {}; // of older and newer
        QString label() const;
        bool operator==(const Issue &) const = default;
    };

    struct Row {
        QString key;
        QString name;
        std::optional<QString> manufacturer;
        RigPlugin::Kind kind = RigPlugin::Kind::Aax;
        QMap<QString, RigPlugin> cells;     // by rig id; none where it isn't installed
        QMap<QString, QList<Issue>> issues; // by the id of each rig that has any
        int place = 0;                      // among all rows of the comparison
        int namePlace = 0, makerPlace = 0;  // the same for equal ones
        bool hasIssues() const { return !issues.isEmpty(); }
        bool operator==(const Row &) const = default;
    };

    struct SortKey {
        enum class Column { Name, Manufacturer, Type, Rig };
        Column column = Column::Name;
        QString rig = {}; // its id
        QString stored() const;
        static SortKey fromStored(const QString &text);
        bool operator==(const SortKey &) const = default;
    };

    // A reference that is none of the rigs is dropped.
    RigComparison(QList<RigInventory> rigs, const std::optional<QString> &reference);

    const QList<RigInventory> &rigs() const { return m_rigs; }
    const std::optional<QString> &reference() const { return m_reference; }
    // By name, then by key.
    const QList<Row> &rows() const { return m_rows; }

    QList<Row> differences() const;
    // Rows of one comparison.
    static QList<Row> sorted(QList<Row> rows, const SortKey &by, bool ascending);
    QString report(const Clock &clock, const QLocale &locale) const;

    // For each profile the names of those of its plug-ins, given by their AAX ids, that the rig
    // doesn't have in use. Of a rig whose ids nobody knows, as from a profile, none is missing.
    static QList<QStringList> missingProfilePlugins(const QList<QMap<QString, QString>> &profiles,
                                                    const RigInventory &on);

    // What the rig that a profile was saved on had in use, and this one hasn't.
    struct ProfileRigDifference {
        struct Older {
            RigSnapshot::Plugin plugin;
            QString have; // this rig's version
            bool operator==(const Older &) const = default;
        };
        QList<RigSnapshot::Plugin> missing;
        QList<Older> older;
        bool isEmpty() const { return missing.isEmpty() && older.isEmpty(); }
        bool operator==(const ProfileRigDifference &) const = default;
    };
    static ProfileRigDifference difference(const RigSnapshot &from, const RigInventory &to);

private:
    QList<RigInventory> m_rigs;
    std::optional<QString> m_reference;
    QList<Row> m_rows;
};
