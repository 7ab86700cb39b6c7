/*
 * Brings layouts from a profile or file into the open session. loadSource() sets where they come
 * from, with m_sourceChoice letting the last choice win; requestImport() then adds one of them,
 * asking first about a taken name or missing tracks. The session can change while a question is
 * open, so an answer counts only if the same file is still open.
 */
#include "KestovanApp/Model/Console/ConsoleEditor.h"
#include "KestovanApp/Model/Console/ConsoleQuestions.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

QCoro::Task<> ConsoleEditor::requestImport(PortableLayout layout)
{
    const auto session = document.session();
    if (!session) co_return;
    // Worked out before either question, because the one about a taken name also tells of missing
    // tracks. That branch then ends without asking about them a second time.
    const S6TrackNames::Missing missing = import.missing(layout);
    if (import.hasLayout(layout.name)) {
        const Answer answer =
            co_await common.messages.ask(m_scope, ConsoleQuestions::nameTaken(layout, missing));
        if (!document.isOpen(session->file)) co_return;
        if (answer.button == ConsoleQuestions::Replace) import.replace(layout);
        if (answer.button == ConsoleQuestions::Rename) co_await importAs(layout);
        co_return;
    }
    if (!missing.isEmpty()) {
        const Answer answer = co_await common.messages.ask(
            m_scope, ConsoleQuestions::tracksMissing(missing, session->name()));
        if (answer.button != 0 || !document.isOpen(session->file)) co_return;
    }
    import.add(layout, layout.name);
}

// Needs an open session, which requestImport() checks just before it calls this.
QCoro::Task<> ConsoleEditor::importAs(PortableLayout layout)
{
    const auto session = document.session();
    const Answer answer = co_await common.messages.ask(
        m_scope, ConsoleQuestions::importAs(import.uniqueName(layout.name)));
    // Trimmed first, so a name of nothing but blanks is refused as empty. The suggested name was
    // free, but the typed one may not be, hence the check with hasLayout() below.
    const QString name = trimBlanks(answer.text);
    if (answer.button != 0 || !document.isOpen(session->file)) co_return;
    if (name.isEmpty())
        document.tellProblem("“" + layout.name + "” wasn't imported: it needs a name of its own.");
    else if (import.hasLayout(name))
        document.tellProblem("There's already a layout called “" + name +
                             "”. Choose another name.");
    else
        import.add(layout, name);
}

void ConsoleEditor::loadSource(const StoredProfile &profile)
{
    // A profile is there at once, but it still takes a number: a file that is being read at this
    // moment must not replace it later.
    ++m_sourceChoice;
    document.tellProblem({});
    import.setSource(S6LayoutImport::Source{
        profile.profile.name + " (profile)",
        profile.profile.s6Layouts.value_or(QList<PortableLayout>()), profile.file});
}

QCoro::Task<> ConsoleEditor::loadSource(QString file)
{
    const int choice = ++m_sourceChoice;
    document.tellProblem({});
    const Subscription told = underway.tell("Opening “" + fileTitle(file) + "”…");
    try {
        const auto source = co_await common.reachability.atLength(
            m_scope, parentFolder(file),
            [&mac = common.mac, file] { return S6LayoutImport::read(mac, file); });
        // An overtaken read changes nothing, and its failure below isn't told either, since it
        // would be about a file that no longer matters.
        if (choice == m_sourceChoice) import.setSource(source);
    } catch (const Failure &failure) {
        if (choice == m_sourceChoice) document.tellProblem(failure.text());
    }
}

QCoro::Task<> ConsoleEditor::chooseSource(bool layoutsFile)
{
    OpenPanel panel{.message = "Choose a session or template whose S6 layouts you want.",
                    .extensions = {"ptx", "ptxt"}};
    if (layoutsFile)
        panel = {.message =
                     "Choose a layouts file exported from " + AppName(common.mac).display() + ".",
                 .extensions = {"json"}};
    const QStringList files = co_await common.mac.dialogs.open(m_scope, panel);
    if (files.isEmpty()) co_return;
    // Shown before the read, so the panel is there while the file loads and stays if that fails.
    showImport(true);
    co_await loadSource(files.first());
}

void ConsoleEditor::showImport(bool on)
{
    ConsolePanels now = panels();
    now.import = on;
    setPanels(now);
}
