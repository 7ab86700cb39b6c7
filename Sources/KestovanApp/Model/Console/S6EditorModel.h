#pragma once

#include "KestovanApp/Model/Base/Change.h"
#include "KestovanApp/Model/Console/S6EditorState.h"
#include "KestovanApp/Model/Console/S6Placement.h"
#include "KestovanApp/Model/Console/S6Slots.h"
#include "Mac/Mac.h"

#include <QProperty>

// The S4/S6 data of one session or template while it is edited. Knows no window and writes no
// session; every change of the surface goes through `change`, so that it can be undone.
class S6EditorModel {
public:
    static constexpr int steps = 100; // that can be undone

    explicit S6EditorModel(Mac &mac);

    const S6Editor::Document &document() const { return m_document.value(); }
    const S6Editor::Console &console() const { return m_console.value(); }
    const S6Editor::TrackList &trackList() const { return m_trackList.value(); }
    const S6Editor::Drag &drag() const { return m_drag.value(); }
    const S6Editor::Notes &notes() const { return m_notes.value(); }

    // Worked out from these.
    const S6Editor::SessionPointer &session() const { return document().session; }
    bool changed() const { return document().changed(); }
    std::optional<S6::Layout> layout() const; // the one being edited
    S6::Strips current() const;               // its strips, or the locked faders
    S6Slots slots() const;                    // of `current`
    QString sessionName() const;              // "" without one
    QString nameOf(const S6::Assignment &assignment) const;

    // Reads a session, and learns from it how a new one begins. Any thread; throws PrefsError.
    static S6Editor::SessionPointer read(Mac &mac, const QString &path);
    // The same one after its file was written.
    static S6Editor::SessionPointer read(Mac &mac, const S6Session &before, const QByteArray &file);
    // Shows it. Reading the open session anew keeps its unsaved changes behind Undo.
    void open(S6Editor::SessionPointer session);
    void cannotOpen(const QString &path, const QString &why);
    bool isOpen(const QString &path) const;
    // After `written` was saved: the session as read back. Undo, mode, layout and selection stay;
    // so do changes made since.
    void saved(S6Editor::SessionPointer session, const S6::Surface &written);
    // Anew, as after the file was put back or repaired: nothing of before can be undone.
    void show(S6Editor::SessionPointer session);

    void change(S6::Surface surface, std::optional<QString> message = {});
    void undo();
    void redo();
    void revertInMemory();
    void say(std::optional<QString> message);
    void tellProblem(std::optional<QString> problem);

    void setMode(S6Editor::Mode mode);
    void setInsert(bool on);
    void setBankAround(bool on); // these three are kept for the next time
    void setShowLocked(bool on);
    void setFaderCount(int count);

    // Faders.
    void placeTracks(const QStringList &guids, int fader);
    void moveFaders(const QList<int> &faders, int to);
    void clear(const QList<int> &faders);
    int clearCount(const QList<int> &faders) const;
    QList<int> target(std::optional<int> fader) const; // what a command there concerns
    void clickFader(int fader, S6Editor::Click click = S6Editor::Click::Plain);
    S6Editor::StripInfo info(int fader) const;
    int offSurface() const; // strips of the layout that its way around the locks leaves no fader

    // Tracks.
    void clickTrack(const QString &guid, const QStringList &visible,
                    S6Editor::Click click = S6Editor::Click::Plain);
    void pickTracks(const QStringList &guids);
    void setQuery(const QString &query);
    void setKinds(const QSet<S6Editor::Filter> &kinds);
    void setShowType(bool on);
    QList<S6::Track> visibleTracks() const;
    QHash<QString, QString> whereTracksAre() const; // "3, 7*" by GUID

    // A drag ends with `drop` or `endDrag`.
    void dragTracks(const QString &guid); // with all that are picked when it is
    void dragFaders(int fader);           // with all that are selected when it is
    void dragLayout(const PortableLayout &layout);
    void dragOver(std::optional<int> fader);
    QList<int> landing() const; // the faders that a drop would fill
    void drop(int fader);
    void endDrag();

    // Layouts, by their place in the list.
    void selectLayout(int index);
    void newLayout();
    void renumber(int index, int number);
    std::optional<int> neighbour(int index, int step) const; // in the order of their numbers
    void rename(int index, const QString &name);
    void deleteLayout(int index);

    // Under that number or the next free one, and selected. Without a name it gets one.
    void append(const QString &name, const S6::Strips &strips, std::optional<QString> message,
                std::optional<int> number = {});
    void preview(std::optional<PortableLayout> layout);

private:
    template <class Record, class Change>
    static void edit(QProperty<Record> &property, Change change)
    {
        ::change(property, change);
    }
    void step(QList<S6Editor::Step> S6Editor::Document::*from,
              QList<S6Editor::Step> S6Editor::Document::*to);
    void setCurrent(const S6::Strips &strips, std::optional<QString> message = {});
    void select(const QList<int> &faders);
    void accept(const S6Placement::Placed &placed, const QStringList &notes, int fader);
    QStringList notesOn(const S6Placement::Placed &placed) const;
    QString names(const QList<S6::Assignment> &strips) const;
    S6Placement::Way way() const;
    bool goesAround() const;

    Mac &m_mac;
    QProperty<S6Editor::Document> m_document;
    QProperty<S6Editor::Console> m_console;
    QProperty<S6Editor::TrackList> m_trackList;
    QProperty<S6Editor::Drag> m_drag;
    QProperty<S6Editor::Notes> m_notes;
};
