#pragma once

#include "KestovanApp/Model/Console/ConsoleKnobMaps.h"
#include "KestovanApp/Model/Console/ConsoleSaving.h"
#include "KestovanApp/Model/Console/S6LayoutImport.h"
#include "KestovanKit/Sessions/SessionTemplates.h"
#include "KestovanKit/Surfaces/PTPalette.h"

// Which parts of the console editor's window are shown.
struct ConsolePanels {
    bool tracks = true, inspector = true, import = false;
    int trackWidth = 240;
    bool operator==(const ConsolePanels &) const = default;
};

// What the console editor's window shows and does, with its questions. It outlives the window.
class ConsoleEditor {
public:
    ConsoleEditor(Common &common, Library &library, Surfaces &surfaces);

    Common &common;
    Library &library;
    Surfaces &surfaces;
    S6EditorModel document;
    Underway underway;
    S6LayoutImport import;
    ConsoleKnobMaps knobMaps;
    ConsoleSaving saving;
    const SessionTemplates templates;
    const PTPalette palette;

    ConsolePanels panels() const { return m_panels; }
    void setPanels(ConsolePanels panels) { m_panels = panels; }

    // Asks before unsaved changes of another session are given up.
    QCoro::Task<> open(QString file), choose();
    void stopOpening(); // when it takes too long
    void dropped(const QStringList &files);
    // Into the open session; asks about a taken name and tracks that it lacks.
    QCoro::Task<> requestImport(PortableLayout layout);
    // Layouts of another session, template or layouts file become the source of imports.
    QCoro::Task<> loadSource(QString file);
    void loadSource(const StoredProfile &profile);
    QCoro::Task<> chooseSource(bool layoutsFile); // and shows the import panel
    void showImport(bool on);

    // A layout by its place in the list.
    QCoro::Task<> renameLayout(int index), renumberLayout(int index);
    QCoro::Task<> exportLayouts();
    std::optional<StoredProfile> currentProfile() const;
    QCoro::Task<> addToProfile(bool all); // else the chosen layout

    QCoro::Task<> removeFrom(StoredProfile profile, QString layout);

    // Begins one of these; a failure is told.
    void start(QCoro::Task<> task);

private:
    void show(S6Editor::SessionPointer session);
    QCoro::Task<bool> mayLeave(QString file);
    QCoro::Task<bool> mayLack(QList<PortableLayout> layouts);
    QCoro::Task<> importAs(PortableLayout layout);
    QCoro::Task<> addTo(StoredProfile profile, QList<PortableLayout> layouts, bool replacing);

    QProperty<ConsolePanels> m_panels;
    Subscription m_opening;
    int m_choice = 0, m_sourceChoice = 0; // of a file: the last one counts
    Scope m_scope;
};
