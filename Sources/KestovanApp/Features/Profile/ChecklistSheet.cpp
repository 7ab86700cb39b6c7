/*
 * Builds the sheet that lists which preferences differ from the watched profile, for changing them
 * by hand. The items are compared afresh at each call, while the ticks come in with the sheet's
 * own state. A tick puts a changed copy of that state in place of the old one; Restart and Done
 * close the sheet and pass on an answer.
 */
#include "KestovanApp/Features/Profile/ProfileSheets.h"
#include "KestovanApp/Layout/Pieces.h"
#include "KestovanApp/Model/Preferences/Checklist.h"
#include "KestovanKit/Base/AppName.h"

namespace {

// Gives no items if nothing is watched or the library no longer has the profile, and the sheet
// then shows its panel for nothing to change.
QList<ChecklistItem> itemsNow(const AppModel &model)
{
    const auto watched = model.current.watched();
    const auto profile = watched ? model.library.at(watched->profile.file) : std::nullopt;
    return profile ? checklist(*model.prefs.compare(), profile->profile) : QList<ChecklistItem>();
}

Row itemRow(const ChecklistItem &item, bool done)
{
    Cell cell{.lines = {{item.title}, {item.location, Tone::Secondary}},
              .trailing = fromTo(item.current, item.wanted),
              .ticked = done,
              .struck = done};
    return {.id = item.id, .cells = {cell}};
}

} // namespace

Sheet checklistSheet(AppModel &model, const ChecklistSheet &now)
{
    const QList<ChecklistItem> items = itemsNow(model);
    const auto close = [&model] { model.showing.setSheet({}); };
    // Makes a handler for each answer. The sheet is closed first, so it is gone before the
    // answer's task starts and can't be clicked twice.
    const auto answering = [&model, close](PrefsAnswer answer) {
        return [&model, close, answer] {
            close();
            model.run(model.current.answer(answer), "Couldn't do that");
        };
    };
    const auto again = [&model] { model.prefs.reload(); };
    // Holds the state by value, since the handler runs after this call has returned, and changes a
    // copy of it. Each tick thus starts from the state that its sheet was made with.
    const auto tick = [&model, now](const QString &id, bool on) {
        ChecklistSheet next = now;
        if (on)
            next.ticked.insert(id);
        else
            next.ticked.remove(id);
        model.showing.setSheet(next);
    };
    QList<Row> rows;
    // Counts ticks among the items still listed. If three were ticked and one of those no longer
    // differs, done is 2, though its id is still in the set.
    qsizetype done = 0;
    for (const ChecklistItem &item : items) {
        const bool ticked = now.ticked.contains(item.id);
        rows << itemRow(item, ticked);
        done += ticked;
    }
    const qsizetype count = items.size();
    // With 1 of 4 ticked the button reads "Done (1 of 4 ticked)". With all ticked, or no items at
    // all, it is plain "Done".
    const QString ticked =
        done == count ? QString()
                      : " (" + QString::number(done) + " of " + QString::number(count) + " ticked)";
    // Both branches are wrapped in Part because a conditional needs one common type.
    const Part list = rows.isEmpty()
                          ? Part(emptyPanel({"Nothing to change", "checkmark.circle",
                                             "Pro Tools' preferences match the profile."}))
                          : Part(List{.name = "Changes",
                                      .rows = rows,
                                      .look = List::Lined,
                                      .framed = true,
                                      .height = 300,
                                      .tick = Handler<void(QString, bool)>(tick)});
    Sheet sheet{
        .title =
            QString::number(count) + " preference" + (count == 1 ? " has" : "s have") + " changed",
        .content = {Line{.text = "To skip restarting Pro Tools, change these by hand in Pro Tools "
                                 "(where to find each one is shown below), tick them off, and "
                                 "click Done. " +
                                 AppName(model.mac).display() +
                                 " checks again when Pro Tools quits.",
                         .tone = Tone::Secondary,
                         .size = Theme::Text::Callout},
                    list},
        .leading = {{.title = "Close", .run = close},
                    {.title = "Check Again",
                     .run = again,
                     .help = "Read Pro Tools' preferences again"}},
        .cancel = close,
        .width = 680};
    // Offered only while Pro Tools runs, as there is nothing to restart otherwise. Added before
    // Done, so that Done stays last.
    if (model.proTools.now().running)
        sheet.buttons << Action{.title = "Restart Pro Tools & Load All",
                                .run = answering(PrefsAnswer::Restart)};
    // Not held back by open items: the title only tells how many are ticked, and the answer is the
    // same either way.
    sheet.buttons << Action{.title = "Done" + ticked,
                            .run = answering(PrefsAnswer::DoneByHand),
                            .isDefault = true,
                            .help = "Hides the warning. If anything still differs when Pro Tools "
                                    "quits, you'll be asked then."};
    return sheet;
}
