/*
 * Walks through folders until a person has picked files, a folder or a name to save under. go()
 * starts read() for a folder, and sheet() describes the panel from the members as they stand, so
 * changes to them are followed by draw(). press() and the default button meet in choose(), which
 * enters a folder, starts save() or fills the answer and finishes. Saving over an existing file
 * takes two rounds through choose(), with m_replacing set between them.
 */
#include "KestovanApp/Layout/FilePanel.h"

#include "KestovanApp/Layout/Menus.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/Start.h"
#include "KestovanKit/Base/TextRules.h"

FilePanel::FilePanel(const Sheets::Disk &disk, OpenPanel panel)
    : m_disk(disk), m_open(std::move(panel))
{
    go(m_open.folder);
}

// Fills m_open for saving too, so that the code for both kinds can read it; whether m_save holds a
// value tells them apart. Members are initialised in the order of their declaration: m_open copies
// the extension before the panel is moved into m_save, and m_name then reads m_save.
FilePanel::FilePanel(const Sheets::Disk &disk, SavePanel panel)
    : m_disk(disk), m_open{.mayCreate = true, .extensions = {panel.extension}},
      m_save(std::move(panel)), m_name(m_save->name)
{
    go(m_save->folder);
}

// The entries and the choice belong to the folder that is left, so they go at once; m_name stays,
// and a name typed for saving survives the move.
void FilePanel::go(const QString &folder)
{
    m_folder = folder.isEmpty() ? m_disk.places.documents() : folder;
    m_entries.clear();
    m_chosen.clear();
    m_problem = "Reading…";
    // Before begin(), else the new reading would be cancelled too, and without it a slow answer
    // for the earlier folder could fill the list of this one.
    m_scope.cancel();
    begin(read(m_folder));
    draw();
}

void FilePanel::begin(QCoro::Task<> task)
{
    start(m_scope, std::move(task), [this](const QString &problem) {
        m_problem = problem;
        draw();
    });
}

// A drive takes its time.
QCoro::Task<> FilePanel::read(QString folder)
{
    FileOps *files = &m_disk.files;
    // The work has its own copy of the path and collects into its own list, so m_entries stays
    // empty until the whole folder is there. Names for which target() gives nothing are left out.
    auto entries = co_await m_disk.reachability.on(m_scope, folder, [files, folder] {
        QList<Entry> entries;
        for (const QString &name : files->list(folder))
            if (const auto info = files->target(folder + '/' + name)) entries << Entry{name, *info};
        return entries;
    });
    const FinderOrder order;
    std::stable_sort(entries.begin(), entries.end(),
                     [&](const Entry &a, const Entry &b) { return order(a.name, b.name); });
    m_entries = std::move(entries);
    m_problem.clear();
    draw();
}

// At the top, "a" becomes "/a" and not "//a"; in "/x" it becomes "/x/a".
QString FilePanel::path(const QString &name) const
{
    return m_folder == "/" ? '/' + name : m_folder + '/' + name;
}

// With the extension "pdf", "Plan" becomes "Plan.pdf" and "Plan.PDF" stays as it is. Without an
// extension the name is taken as typed.
QString FilePanel::savePath() const
{
    const QString ending = m_save->extension.isEmpty() ? QString() : '.' + m_save->extension;
    const bool has = m_name.endsWith(ending, Qt::CaseInsensitive);
    return path(has ? m_name : m_name + ending);
}

// Programs, for one, are folders with an extension.
bool FilePanel::isPackage(const Entry &entry) const
{
    // A dot at the very beginning marks a hidden folder, not an extension, so ".app" is no package
    // while "Tool.app" is one when "app" is asked for.
    const qsizetype dot = entry.name.lastIndexOf(u'.');
    return entry.info.isFolder() && dot > 0 && m_open.extensions.contains(entry.name.mid(dot + 1));
}

bool FilePanel::fits(const Entry &entry) const
{
    if (entry.info.isFolder()) return m_open.folders || isPackage(entry);
    const QString extension = entry.name.section(u'.', -1);
    return m_open.files && entry.info.isFile() &&
           (m_open.extensions.isEmpty() ||
            m_open.extensions.contains(extension, Qt::CaseInsensitive));
}

void FilePanel::press(const QString &name)
{
    // Loops over a copy, since go() empties m_entries.
    for (const Entry &entry : QList(m_entries))
        if (entry.name == name && entry.info.isFolder() && !isPackage(entry)) return go(path(name));
    if (m_save) {
        m_name = name;
        return draw();
    }
    // Opening one of several selected files takes them all; opening one outside the selection
    // takes that one alone.
    if (!m_chosen.contains(name)) m_chosen = {name};
    choose();
}

// The selected one, when it isn't what was asked for.
QString FilePanel::folderOnTheWay() const
{
    for (const Entry &entry : m_entries)
        if (m_chosen == QStringList{entry.name} && entry.info.isFolder() && !fits(entry))
            return path(entry.name);
    return {};
}

// Only what was asked for, or a folder on the way there.
bool FilePanel::isReady() const
{
    if (m_save) return !m_name.isEmpty();
    if (!folderOnTheWay().isEmpty()) return true;
    for (const QString &name : m_chosen)
        for (const Entry &entry : m_entries)
            if (entry.name == name && !fits(entry)) return false;
    // Where folders are asked for, an empty selection will do: choose() then answers with the open
    // folder itself.
    return m_open.folders || !m_chosen.isEmpty();
}

void FilePanel::choose()
{
    // press() gets here without the button, so disabling that isn't enough to hold back an unfit
    // choice.
    if (!isReady()) return;
    if (m_save) {
        // The first round only looks whether the file exists. Once m_replacing is set, the person
        // has agreed, and the path is taken without another look.
        if (!m_replacing) return begin(save(savePath()));
        answer = {savePath()};
    } else if (const QString folder = folderOnTheWay(); !folder.isEmpty()) {
        return go(folder);
    } else {
        for (const QString &name : m_chosen)
            answer << path(name);
        if (answer.isEmpty()) answer << m_folder;
    }
    finish();
}

// Takes the path by value, because the caller's temporary is gone by the time the task resumes.
QCoro::Task<> FilePanel::save(QString file)
{
    m_replacing = co_await m_disk.reachability.on(
        m_scope, m_folder, [&files = m_disk.files, file] { return files.exists(file); });
    if (m_replacing) co_return draw();
    answer = {file};
    finish();
}

QCoro::Task<> FilePanel::makeFolder(QString name)
{
    // A slash would name a folder inside another one, not one folder here.
    if (name.isEmpty() || name.contains(u'/')) co_return;
    const QString folder = path(name);
    co_await m_disk.reachability.write(m_scope, m_folder,
                                       [&files = m_disk.files, folder] { files.makePath(folder); });
    // Comes last, because go() cancels the scope that this task itself runs in.
    go(folder);
}

QList<Row> FilePanel::rows() const
{
    QList<Row> rows;
    for (const Entry &entry : m_entries) {
        // Files are grey when saving, yet press() still takes over their names. Each row goes by
        // its entry's name, which is what m_chosen and press() compare.
        const bool folder = entry.info.isFolder(), quiet = !folder && (m_save || !fits(entry));
        Cell cell{.lines = {{entry.name, quiet ? Tone::Secondary : Tone::Normal}},
                  .icon = {folder ? "folder" : "doc.text"}};
        if (folder) cell.trailing = {{.tone = Tone::Secondary, .symbol = "chevron.right"}};
        rows << Row{entry.name, {cell}};
    }
    return rows;
}

QList<Row> FilePanel::places() const
{
    const Places &places = m_disk.places;
    QStringList folders{places.home(), places.desktop(), places.documents(), places.downloads()};
    QList<Row> rows;
    for (const QString &folder : folders + m_disk.workspace.volumes())
        rows << Row{folder, {{.lines = {{folder.section(u'/', -1)}}, .icon = {"folder"}}}};
    // Apart from the others, since the last section of "/" is empty and would leave the row
    // without words.
    rows << Row{"/", {{.lines = {{places.startupVolume()}}, .icon = {"folder"}}}};
    return rows;
}

Sheet FilePanel::sheet()
{
    if (m_replacing) return replaceSheet();
    QStringList above{m_folder};
    // From "/a/b/c" this makes "/a/b", "/a" and "/", each without the last section of the one
    // before.
    while (above.last() != "/")
        above << QString("/" + above.last().section(u'/', 1, -2));
    QStringList names;
    for (const QString &folder : above)
        names << (folder == "/" ? m_disk.places.startupVolume() : folder.section(u'/', -1));

    Sheet sheet{.title = m_save ? m_save->message : m_open.message,
                .cancel = [this] { finish(); },
                .width = 640};
    if (sheet.title.isEmpty()) sheet.title = m_save ? "Save" : "Open";
    // Follows each keystroke, so that isReady() can enable the button as soon as there is a name.
    if (m_save)
        sheet.content << Field{.label = "Save As", .text = m_name, .typed = [this](auto name) {
                                   m_name = name;
                                   draw();
                               }};
    // The names run parallel to the paths, with the open folder first, so 0 is the one that holds
    // and i finds its path.
    sheet.content << row({popUp("Folder", names, 0, [this, above](int i) { go(above[i]); }),
                          Line{m_problem, Tone::Secondary}});
    sheet.content << row({Group{.parts = {List{.name = "Places",
                                               .rows = places(),
                                               .look = List::Dense,
                                               .selected = QStringList{m_folder},
                                               .framed = true,
                                               .height = 300,
                                               .select =
                                                   [this](const QStringList &ids) {
                                                       if (!ids.isEmpty()) go(ids[0]);
                                                   }}},
                                .width = 170},
                          List{.name = "Files",
                               .rows = rows(),
                               .look = List::Dense,
                               .selected = m_chosen,
                               .several = m_open.several,
                               .framed = true,
                               .height = 300,
                               .select =
                                   [this](const QStringList &ids) {
                                       m_chosen = ids;
                                       draw();
                                   },
                               .open = [this](const QString &name) { press(name); }}});
    if (m_open.mayCreate)
        sheet.leading << Action{
            .title = "New Folder…",
            .popover = {row({Field{.label = "Name",
                                   .done = [this](auto name) { begin(makeFolder(name)); },
                                   .width = 220},
                             Action{.title = "Create", .isDefault = true}})}};
    // While a folder on the way is selected, the button enters it, so the panel's own prompt would
    // promise too much.
    const bool opens = m_open.prompt.isEmpty() || !folderOnTheWay().isEmpty();
    const QString prompt = m_save ? "Save" : opens ? "Open" : m_open.prompt;
    sheet.buttons = {
        {.title = "Cancel", .run = [this] { finish(); }},
        {.title = prompt, .run = [this] { choose(); }, .enabled = isReady(), .isDefault = true}};
    return sheet;
}

Sheet FilePanel::replaceSheet()
{
    // Goes back to the panel with its folder and name unchanged, instead of ending it as the
    // panel's own Cancel does.
    const auto back = [this] {
        m_replacing = false;
        draw();
    };
    return {.title = "“" + savePath().section(u'/', -1) + "” already exists. Replace it?",
            .text = "What it holds now will be gone.",
            .buttons = {{.title = "Cancel", .run = back},
                        {.title = "Replace", .run = [this] { choose(); }, .isDefault = true}},
            .cancel = back};
}
