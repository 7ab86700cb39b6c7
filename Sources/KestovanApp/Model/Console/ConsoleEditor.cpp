/*
 * Opens Pro Tools files in the console editor and builds the parts it works with. A chosen or
 * dropped file goes through open(), which reads it first, asks about unsaved changes after that,
 * and then hands it to show(). m_choice numbers the openings, so a slow read that was overtaken or
 * stopped is dropped when it returns.
 */
#include "KestovanApp/Model/Console/ConsoleEditor.h"

#include "KestovanApp/Model/Console/ConsoleQuestions.h"
#include "KestovanKit/Base/TextRules.h"

using S6Editor::SessionPointer;

// knobMaps and saving keep references to document, so it has to stay declared before them in the
// class: members are built in the order of their declaration.
ConsoleEditor::ConsoleEditor(Common &common, Library &library, Surfaces &surfaces)
    : common(common), library(library), surfaces(surfaces), document(common.mac),
      underway(common.mac.clock), import(common.mac, document),
      knobMaps(common, library, surfaces, document, underway), saving(common, document, underway),
      templates(common.mac), palette(common.mac)
{
}

void ConsoleEditor::start(QCoro::Task<> task)
{
    common.messages.start(m_scope, std::move(task), "S4/S6 Layouts & Locked Faders");
}

QCoro::Task<bool> ConsoleEditor::mayLeave(QString file)
{
    // Opening the file that is already open asks nothing, even with changes in it.
    if (!document.changed() || document.isOpen(file)) co_return true;
    const Answer answer = co_await common.messages.ask(
        m_scope, ConsoleQuestions::discardChanges(document.sessionName(), fileTitle(file),
                                                  saving.files.isWriting()));
    co_return answer.button == 1;
}

QCoro::Task<> ConsoleEditor::open(QString file)
{
    const int choice = ++m_choice;
    SessionPointer session;
    QString why;
    m_opening = underway.tell("Opening “" + fileTitle(file) + "”…");
    try {
        session = co_await common.reachability.atLength(
            m_scope, parentFolder(file),
            [&mac = common.mac, file] { return S6EditorModel::read(mac, file); });
    } catch (const Failure &failure) {
        why = failure.text();
    }
    // A newer open() or stopOpening() has raised m_choice. m_opening is left alone here, as it may
    // already tell of the newer opening.
    if (choice != m_choice) co_return;
    m_opening.reset();
    if (!session && (document.isOpen(file) || document.changed())) // what is open is still good
        co_return document.tellProblem("Couldn't read " + lastComponent(file) + ": " + why);
    // Only now: what was being saved or edited meanwhile counts.
    if (!co_await mayLeave(file) || choice != m_choice) co_return;
    knobMaps.closePreview();
    session ? show(session) : document.cannotOpen(file, why);
}

void ConsoleEditor::show(SessionPointer session)
{
    // Has to come before document.open(), after which the new file would count as the open one.
    if (!document.isOpen(session->file)) saving.files.stopWaiting();
    saving.files.opened(session->file);
    document.open(session);
}

void ConsoleEditor::stopOpening()
{
    // The read itself isn't stopped; its result no longer matches m_choice, so open() drops it.
    ++m_choice;
    m_opening.reset();
}

QCoro::Task<> ConsoleEditor::choose()
{
    const QStringList files = co_await common.mac.dialogs.open(
        m_scope, {.message = "Choose a Pro Tools session or template that has been on the S6.",
                  .extensions = {"ptx", "ptxt"}});
    if (!files.isEmpty()) co_await open(files.first());
}

void ConsoleEditor::dropped(const QStringList &files)
{
    if (files.isEmpty()) return;
    // The extension is compared in lower case, so “Mix.PTX” is taken too. Further files of the
    // same drop are ignored.
    const QString name = lastComponent(files.first()), extension = pathExtension(name).toLower();
    if (extension == u"ptx" || extension == u"ptxt") return start(open(files.first()));
    document.tellProblem(name + " isn't a Pro Tools session or template (.ptx / .ptxt).");
}
