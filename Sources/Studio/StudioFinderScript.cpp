/*
 * Plays the part of the Finder for AppleScript text by matching it against a fixed set of scripts
 * and statements. The run method sorts a source into three shapes: the window listing, which is
 * compared as a whole, the one-line "to" form, and a tell block that is split into lines. Lines
 * pass through understood, which finds their pattern in known and gives back a step; runAll then
 * carries out the steps on the StudioFinder. State passes between statements in m_window and
 * m_value. Errors travel as Problem and become a number and a message in the result.
 */
#include "Studio/StudioFinderScript.h"

#include "KestovanKit/Base/TextRules.h"
#include "Studio/Studio.h"

// The one script with a loop that this Finder knows.
static const QString listing = R"(set found to ""
repeat with i from 1 to (count of Finder windows)
try
set w to Finder window i
set thePath to POSIX path of (target of w as alias)
set b to bounds of w
set theView to ""
try
set theView to (current view of w) as text
end try
set found to found & (id of w) & tab & thePath & tab & (item 1 of b) & "," & (item 2 of b) & "," & (item 3 of b) & "," & (item 4 of b) & tab & theView & tab & (name of w) & linefeed
on error problem
set found to found & "#" & tab & problem & linefeed
end try
end repeat
return found)";

// Every tab is a window to a script, the one shown before those behind it.
static QList<std::pair<StudioFinder::Tab, QRect>> scriptWindows(const StudioFinder &finder)
{
    // A window with tabs A, B and C that shows B gives B, A, C, each with the bounds of the whole
    // window. The order matters, as front takes the first entry for the frontmost window.
    QList<std::pair<StudioFinder::Tab, QRect>> all;
    for (const StudioFinder::Window &window : finder.windows()) {
        all.append({window.tabs[window.shown], window.bounds});
        for (int i = 0; i < window.tabs.size(); ++i)
            if (i != window.shown) all.append({window.tabs[i], window.bounds});
    }
    return all;
}

QString StudioFinderScript::describeWindows() const
{
    // Gives what the listing script would return, one line to a tab, without interpreting its
    // loop. The columns and their order must stay in step with the script text above.
    QString text;
    for (const auto &[tab, bounds] : scriptWindows(m_finder)) {
        // Same form as the script's "on error" branch: a tab without a folder costs one "#" line
        // and the listing goes on with the next.
        if (tab.folder.isEmpty()) {
            text += "#\tFinder got an error: Can’t make target of Finder window into type alias.\n";
            continue;
        }
        // A POSIX path of a folder ends in a slash; the root already is one and must not become
        // "//".
        const QString slash = tab.folder.endsWith(u'/') ? "" : "/";
        // AppleScript bounds are left, top, right, bottom, not a size: a window at 100,50 that is
        // 800 wide and 600 high is written 100,50,900,650.
        text += QString("%1\t%2\t%3,%4,%5,%6\t%7\t")
                    .arg(QString::number(tab.id), tab.folder + slash)
                    .arg(bounds.x())
                    .arg(bounds.y())
                    .arg(bounds.x() + bounds.width())
                    .arg(bounds.y() + bounds.height())
                    .arg(tab.view) +
                tab.name(m_studio.places.startupVolume()) + u'\n';
    }
    return text;
}

int StudioFinderScript::existing(int id) const
{
    // Hands the id back so that a statement can wrap its argument in this check; a window that has
    // gone ends the statement with -1728 before the Finder is touched.
    for (const auto &[tab, bounds] : scriptWindows(m_finder))
        if (tab.id == id) return id;
    throw Problem{-1728, QString("Finder got an error: Can’t get Finder window id %1.").arg(id)};
}

int StudioFinderScript::front() const
{
    const auto all = scriptWindows(m_finder);
    if (all.isEmpty()) throw Problem{-1719, "Finder got an error: Can’t get Finder window 1."};
    return all.first().first.id;
}

QString StudioFinderScript::folder(const QString &quotedPath) const
{
    QString path;
    for (qsizetype i = 0; i < quotedPath.size(); ++i)
        path += quotedPath[i] == u'\\' ? quotedPath[++i] : quotedPath[i];
    // "/Music/Takes//" becomes "/Music/Takes", while "/" alone is kept by the size check.
    while (path.size() > 1 && path.endsWith(u'/'))
        path.chop(1);
    // What the path leads to must be a folder, but the path is returned as the script wrote it.
    const auto found = m_studio.files.target(path);
    if (!found || !found->isFolder()) throw Problem{-43, "File " + path + " wasn’t found."};
    return path;
}

// Pairs each pattern with what it does. A pattern has to fit a whole line, so a new statement
// needs its own entry, and its groups are numbered by their opening brackets.
QList<StudioFinderScript::Statement> StudioFinderScript::known()
{
    // Brings one group of its own, the path with its escapes still in it. It is therefore group 1
    // where it stands alone and group 2 behind the optional window id.
    const QString place = R"~(\(\(POSIX file "((?:[^"\\]|\\["\\])*)"\) as alias\))~";
    const auto number = [](const Words &words, int i) { return words.captured(i).toInt(); };
    return {
        {"count of Finder windows",
         [this](auto &) { m_value = QString::number(scriptWindows(m_finder).size()); }},
        {"id of Finder window 1", [this](auto &) { m_value = QString::number(front()); }},
        {"set w to Finder window id (\\d+)",
         [=, this](auto &words) { m_window = existing(number(words, 1)); }},
        {"set w to make new Finder window to " + place,
         [this](auto &words) { m_window = m_finder.open(folder(words.captured(1))); }},
        {"make new Finder window to " + place,
         [this](auto &words) { m_finder.open(folder(words.captured(1))); }},
        {R"(set bounds of w to \{(-?\d+), (-?\d+), (-?\d+), (-?\d+)\})",
         [=, this](auto &words) {
             // The script gives two corners, the Finder takes a corner and a size: {100, 50, 900,
             // 650} becomes 800 by 600 at 100,50.
             const QPoint corner(number(words, 1), number(words, 2));
             const QSize size(number(words, 3) - corner.x(), number(words, 4) - corner.y());
             // The window is looked up again at each use of w, as it may have been closed since w
             // was set.
             m_finder.place(existing(m_window), {corner, size});
         }},
        {"set current view of w to ((?:icon|list|column|flow) view)",
         [this](auto &words) { m_finder.setView(existing(m_window), words.captured(1)); }},
        {"set index of w to 1", [this](auto &) { m_finder.show(existing(m_window)); }},
        {"set index of Finder window id (\\d+) to 1",
         [=, this](auto &words) { m_finder.show(existing(number(words, 1))); }},
        {"set target of Finder window (?:1|id (\\d+)) to " + place,
         [=, this](auto &words) {
             // An empty first group means the script said "window 1". The window is settled before
             // the folder, so when both are missing the error is about the window.
             const int id = words.captured(1).isEmpty() ? front() : existing(number(words, 1));
             m_finder.setTarget(id, folder(words.captured(2)));
         }},
        {"close Finder window id (\\d+)",
         [=, this](auto &words) { m_finder.close(existing(number(words, 1))); }},
    };
}

StudioFinderScript::Step StudioFinderScript::understood(const QString &line)
{
    // The first pattern that fits wins. The step takes copies of the action and the match, because
    // the list from known lives no longer than this loop.
    for (const auto &[pattern, run] : known())
        if (const auto words =
                QRegularExpression(QRegularExpression::anchoredPattern(pattern)).match(line);
            words.hasMatch())
            return [run, words] { run(words); };
    throw Problem{-2741, "Expected end of line but found “" + line + "”."};
}

QString StudioFinderScript::runAll(const QStringList &lines)
{
    // Lines are turned into steps before the first one runs; an unknown line throws here, while
    // the Finder is still as it was.
    QList<std::pair<Step, bool>> steps; // and whether a failure is passed over
    bool trying = false;
    for (const QString &line : lines) {
        // Inside a try the one word looked for is "end try", so a nested "try" goes to understood
        // and is refused as unknown.
        if (line == (trying ? u"end try" : u"try"))
            trying = !trying;
        else
            steps.append({understood(line), trying});
    }
    // A failure within a try skips that one statement and goes on with the next. Outside one it
    // ends the script, and what earlier statements did stays done.
    for (const auto &[run, forgiven] : steps) {
        try {
            run();
        } catch (const Problem &) {
            if (!forgiven) throw;
        }
    }
    // The value of the last statement that yields one, or an empty text if none did.
    return m_value;
}

Scripts::Result StudioFinderScript::run(const QString &source)
{
    const QString address = "tell application \"Finder\"";
    const QString begin = address + u'\n', end = "\nend tell";
    try {
        // Has to come before the tell block below, which would split the listing into lines and
        // stop at its loop.
        if (source == begin + listing + end) return {describeWindows(), 0, {}};
        if (source.startsWith(address + " to "))
            return {runAll({source.sliced(address.size() + 4)}), 0, {}};
        if (source.startsWith(begin) && source.endsWith(end))
            return {runAll(source.sliced(begin.size()).chopped(end.size()).split(u'\n')), 0, {}};
        return {{}, -2740, "This Finder doesn’t know that script."};
    } catch (const Problem &problem) {
        return {{}, problem.error, problem.message};
    }
}
