#pragma once

#include "KestovanApp/Model/Console/S6EditorModel.h"

// The knob maps of the open session: brought in, edited knob by knob, removed.
class S6KnobMapEdits {
public:
    explicit S6KnobMapEdits(S6EditorModel &editor) : m_editor(editor) {}

    // The place of the one for the same plug-in's same function.
    std::optional<int> knobIndex(const KnobMap &map) const;
    // False: the session has a different one for it, so that the person must choose.
    bool request(const KnobMap &map);
    void replace(const KnobMap &map);
    void addLayouts(const KnobMap &from);
    void remove(const KnobMap &map);

    // Of the session's maps: `KnobMap::id`, but where two share it, each has its own.
    QStringList ids() const;
    std::optional<int> find(const QString &id) const;
    // A map by that id.
    void swap(const QString &id, const QString &layout, int page, KnobMap::Cell one,
              KnobMap::Cell other);
    void copy(const QString &id, const KnobMap::Place &from, const KnobMap::Place &to);
    void clear(const QString &id, const KnobMap::Place &place);

private:
    void put(int index, const KnobMap &map, const QString &message);

    S6EditorModel &m_editor;
};
