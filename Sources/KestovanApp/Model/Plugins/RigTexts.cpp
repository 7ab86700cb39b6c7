/*
 * Words the lists and questions about rigs and plug-in moves. Each question has the button that
 * acts first and Cancel second; whoever asks tests for button 0, so that order must stay.
 * askMove() builds on names() and bulletList(), while the other two only fill in names and counts.
 */
#include "KestovanApp/Model/Plugins/RigTexts.h"

#include "KestovanKit/Base/TextRules.h"

QString RigTexts::bulletList(const QStringList &items, int most)
{
    QStringList lines;
    for (const QString &item : items.mid(0, most))
        lines << "• " + item;
    // With 15 items and `most` 12, twelve bullets are followed by "… and 3 more".
    if (items.size() > most) lines << "… and " + QString::number(items.size() - most) + " more";
    return lines.join('\n');
}

QStringList RigTexts::names(const QList<PluginMover::Move> &moves, const RigInventory *rig)
{
    QMap<QString, QString> known;
    // Without a rig nothing is known, and each move gets its file's name. If two plug-ins share a
    // file, the first one's name is used.
    for (const RigPlugin &plugin : rig ? rig->plugins : QList<RigPlugin>())
        if (!known.contains(plugin.file)) known.insert(plugin.file, plugin.name);
    QStringList names;
    // One name for each move, in the same order and with repeats kept: askMove() pairs the two
    // lists by index.
    for (const PluginMover::Move &move : moves)
        names << known.value(move.file, move.file);
    return names;
}

Question RigTexts::askMove(const QList<PluginMover::Move> &moves, const RigInventory *rig)
{
    const QStringList all = names(moves, rig);
    QStringList away, back;
    for (qsizetype i = 0; i < moves.size(); ++i)
        (moves[i].toUnused ? away : back) << all[i];
    QStringList paragraphs;
    if (!away.isEmpty())
        paragraphs << "To Plug-Ins (Unused) - Pro Tools won't load them:\n" + bulletList(away, 12);
    if (!back.isEmpty()) paragraphs << "Back to Plug-Ins:\n" + bulletList(back, 12);
    paragraphs << "Nothing is deleted, and Undo Move puts them back.";
    return {"Move " + counted(moves.size(), "plug-in") + '?',
            paragraphs.join("\n\n"),
            {"Move", "Cancel"}};
}

Question RigTexts::askRemove(const QString &rig, const QString &program)
{
    return {"Remove “" + rig + "” from the rigs?",
            "Its plug-in list is removed from the rigs file on every Mac. If it's still in use, it "
            "adds itself again the next time " +
                program + " runs there.",
            {"Remove", "Cancel"}};
}

Question RigTexts::askFolderChange(const FolderChange &change, const QString &program)
{
    // Ends in a space, as both texts below go on in the same paragraph.
    const QString held = counted(change.profiles, "profile") +
                         " and this rig's plug-in lists are in “" + change.from + "”. ";
    // Title, text and button change together, so that a copy is never announced as a move.
    if (!change.shared)
        return {"Move this rig's files to “" + change.to + "”?",
                held + "They move to the new folder, and " + program +
                    " uses only that folder from now on.",
                {"Move", "Cancel"}};
    return {"Copy this rig's files to “" + change.to + "”?",
            held +
                "Other rigs use that folder too, so everything there stays. Copies go to the new "
                "folder, and " +
                program + " uses only that folder from now on.",
            {"Copy", "Cancel"}};
}
