/*
 * Builds the AppleScript text for reading, opening, arranging and closing Finder windows; nothing
 * is run here. listWindows writes the lines that FinderTabs::parse reads, so its field order and
 * separators must change together with that parser. Windows are addressed by the id which those
 * lines give, since their index changes with whichever is in front.
 */
#include "KestovanApp/Model/Finder/FinderScripts.h"

#include <QMap>

namespace FinderScripts {

static const QString address = QStringLiteral("tell application \"Finder\"");

static QString block(const QStringList &lines)
{
    return address + u'\n' + lines.join(u'\n') + "\nend tell";
}

// Backslashes are doubled before quotes are escaped; the other way round, the backslash put before
// a quote would be doubled too and the quote would end the string. The cast to alias makes the
// script fail for a folder that doesn't exist.
static QString place(QString folder)
{
    folder.replace(u'\\', "\\\\").replace(u'"', "\\\"");
    return "((POSIX file \"" + folder + "\") as alias)";
}

// The fields are id, path, the four edges, view and name, with the name last as it may hold the
// separator. The inner try leaves the view empty when it can't be read; the outer one turns a
// window that fails into a line with "#" and goes on to the next.
QString listWindows()
{
    return block({R"(set found to ""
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
return found)"});
}

QString countWindows()
{
    return address + " to count of Finder windows";
}

QString frontWindow()
{
    return address + " to id of Finder window 1";
}

// The gallery goes by the name "flow view" in scripts, which is why viewKey looks for both words.
static const QMap<QString, QString> &viewNames()
{
    static const QMap<QString, QString> names{{"icon", "icon view"},
                                              {"list", "list view"},
                                              {"column", "column view"},
                                              {"gallery", "flow view"}};
    return names;
}

std::optional<QString> viewKey(const QString &view)
{
    const QString text = view.toLower();
    for (const QString &key : {"icon", "list", "column"})
        if (text.contains(key)) return key;
    if (text.contains(u"flow") || text.contains(u"gallery")) return "gallery";
    return {};
}

// Uses the window with the id in `open`, or makes one for the folder; the folder isn't looked at
// when an id is given.
QString arrange(const WindowScript &window)
{
    const QRect &bounds = window.bounds;
    // The Finder wants left, top, right and bottom. The last two are added up here because
    // QRect::right() is one less: for x 0 and a width of 500 it gives 499.
    QStringList lines{"set w to " + (window.open
                                         ? "Finder window id " + QString::number(*window.open)
                                         : "make new Finder window to " + place(window.folder)),
                      QString("set bounds of w to {%1, %2, %3, %4}")
                          .arg(bounds.x())
                          .arg(bounds.y())
                          .arg(bounds.x() + bounds.width())
                          .arg(bounds.y() + bounds.height())};
    // Only names from the table get into the script. For a view that is unset or unknown the line
    // is left out, and the window keeps the view it has.
    if (const QString view = viewNames().value(window.view.value_or(QString())); !view.isEmpty())
        lines << "set current view of w to " + view;
    if (window.open) lines << "set index of w to 1";
    return block(lines);
}

QString bringToFront(int id)
{
    return address + " to set index of Finder window id " + QString::number(id) + " to 1";
}

QString setFolder(int id, const QString &folder)
{
    return address + " to set target of Finder window id " + QString::number(id) + " to " +
           place(folder);
}

QString openWindow(const QString &folder)
{
    return address + " to make new Finder window to " + place(folder);
}

QString close(const QList<int> &ids)
{
    QStringList lines;
    // Each has its own try, so that one already gone doesn't keep the others from being closed.
    for (const int id : ids)
        lines << "try"
              << "close Finder window id " + QString::number(id) << "end try";
    return block(lines);
}

} // namespace FinderScripts
