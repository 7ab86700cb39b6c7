/*
 * Takes the pictures of the console window, all from one window and one document that is led from
 * state to state. It begins empty, opens a session, then goes through dragging, the locks, the
 * knob maps and an import. At the end it saves while Pro Tools has another session open and
 * playing. Each step builds on what the steps before it left, so their order matters.
 */
#include "KestovanApp/Features/Console/ConsoleWindow.h"
#include "Programs/Gallery/Gallery.h"
#include "Programs/Gallery/GalleryStudio.h"

using S6Editor::Click, S6Editor::Mode;

void consolePictures(Gallery &gallery)
{
    GalleryStudio studio;
    ConsoleEditor &editor = studio.app.console;
    S6EditorModel &document = editor.document;
    ConsoleWindow window(editor);
    window.resize(1440, 800);
    gallery.take("console-empty", window);

    document.open(
        S6EditorModel::read(studio.studio.mac, studio.studio.mac.places.documents() +
                                                   "/Pro Tools/Night Train/Night Train.ptx"));
    // A copy, from which tracks 5 and 7 are picked later; the session needs at least eight.
    const QList<S6::Track> tracks = document.session()->tracks;
    gallery.take("console-layout", window);

    document.selectLayout(2);
    document.clickFader(8);
    document.clickFader(9, Click::Range);
    document.dragFaders(8);
    document.dragOver(16);
    // Taken in the middle of the drag, with faders 8 and 9 held over 16. The move itself is made
    // by moveFaders once the drag has ended.
    gallery.take("console-dragging", window);
    document.endDrag();
    document.moveFaders({8, 9}, 16);
    document.setMode(Mode::Locks);
    document.pickTracks({tracks[5].guid, tracks[7].guid});
    gallery.take("console-locks", window);
    document.pickTracks({});

    document.setMode(Mode::KnobMaps);
    gallery.take("console-knob-maps", window);
    editor.knobMaps.select(document.document().surface.knobMaps.first().id());
    gallery.take("console-knobs", window);

    document.setMode(Mode::Layouts);
    editor.import.setSource(
        S6LayoutImport::Source{"Field Notes",
                               {{.name = "Strings & <b>Brass</b>",
                                 .strips = {{1, "Hat"}, {2, "Violins"}, {9, "Bass DI"}},
                                 .from = "Field Notes"},
                                {.name = "Choir"}},
                               {}});
    editor.showImport(true);
    gallery.take("console-import", window);
    document.preview(editor.import.source()->layouts.first());
    gallery.take("console-preview", window);
    document.preview({});
    document.clickFader(2);
    // The window keeps this smallest size for the last picture, too.
    window.resize(window.minimumSize());
    gallery.take("console-small", window);

    StudioProTools &proTools = studio.studio.proTools;
    proTools.start("/Volumes/TRAVEL/Sessions/Field Notes.ptx");
    studio.studio.runUntil([&] { return !proTools.session().isEmpty(); });
    proTools.play();
    // Started but not awaited, so that the picture can be taken while the save is still waiting
    // for its files.
    editor.start(editor.saving.save());
    studio.studio.runUntil([&] { return editor.saving.files.isWaiting(); });
    gallery.take("console-waiting", window);
}
