#pragma once

#include "KestovanApp/Model/Base/Underway.h"
#include "KestovanApp/Model/Console/S6KnobMapEdits.h"
#include "KestovanApp/Model/Surfaces/Surfaces.h"

// The knob maps beside the open session's: where others come from, where these can go, and which
// one is looked at.
class ConsoleKnobMaps {
public:
    struct Source {
        enum Kind { EuControl, Profile, Session } kind = EuControl;
        QString file = {}; // of a profile or session
        bool operator==(const Source &) const = default;
    };
    struct Now {
        Source source;
        QList<KnobMap> inSession;          // of the source, read when it was chosen
        std::optional<KnobMap> fromSource; // looked at
        std::optional<QString> selected;   // of `edits.ids()`; goes before
        bool operator==(const Now &) const = default;
    };

    ConsoleKnobMaps(Common &common, Library &library, Surfaces &surfaces, S6EditorModel &document,
                    Underway &underway);

    const Now &now() const { return m_now.value(); }
    QString sourceName() const;
    QList<KnobMap> sourceMaps() const;
    bool hasEuControl() const;
    void setSource(const Source &source);
    QCoro::Task<> chooseSession();

    std::optional<KnobMap> preview() const;
    std::optional<KnobMap> selectedMap() const;
    void look(const KnobMap &map); // at one of the source
    void select(std::optional<QString> id);
    void closePreview();

    // Into the session; asks when it has a different one for the same.
    QCoro::Task<> request(KnobMap map);
    QCoro::Task<> toProfile(StoredProfile profile, QList<KnobMap> maps);
    QCoro::Task<> toEuControl(QList<KnobMap> maps);
    QCoro::Task<> removeFrom(StoredProfile profile, KnobMap map);

    S6KnobMapEdits edits;

private:
    template <class Change>
    void change(Change change)
    {
        ::change(m_now, change);
    }

    Common &m_common;
    Library &m_library;
    Surfaces &m_surfaces;
    S6EditorModel &m_document;
    Underway &m_underway;
    QProperty<Now> m_now;
    QObject m_following;
    Scope m_scope;
};

// "Faders, Knob Module"
QString surfaceNames(const QStringList &layouts);
// Names of maps that share their target with an earlier one.
QStringList doubled(const QList<KnobMap> &maps);
