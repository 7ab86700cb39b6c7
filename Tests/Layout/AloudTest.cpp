/*
 * Draws a pane with changing status and notice and checks which of them a screen reader announces.
 * Ears.h records the accessibility events, and hears() returns the alerts of one step. The steps
 * build on each other, since what is said depends on what the window showed before, so their order
 * matters.
 */
#include "KestovanApp/Layout/Pane.h"
#include "KestovanApp/Layout/Pieces.h"
#include "Layout/Ears.h"
#include "Layout/Hands.h"
#include "Layout/InStyle.h"

class AloudTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void resultsAreSaidOnceAsTheyCome()
    {
        Pane window;
        const auto hears = [&](const QString &status, const std::optional<Notice> &notice) {
            QList<Part> parts{Line{"Profiles: " + status}};
            if (notice) parts << Part(banner(*notice), "notice");
            if (!status.isEmpty())
                parts << Part(Action{.title = status, .look = Action::Note}, "status");
            // Throws away what was heard before this step.
            ears::take();
            // The second drawing changes nothing and so must add no alert; a repeated one would
            // show up in the joined text.
            for (int drawn = 0; drawn < 2; ++drawn) {
                window.set(column(parts));
                if (!window.isVisible()) present(window);
                turn();
            }
            // Focus and name changes are recorded as well, but only alerts count here.
            return ears::take().filter("Alert").join(", ");
        };
        const auto picked = [](const QString &text) {
            return Notice{.text = text, .aloud = Aloud::Once};
        };
        // What is already there when the window opens isn't announced.
        QCOMPARE(hears("Ready", Notice{"Editing"}), ""); // opens
        QCOMPARE(hears("Loading…", Notice{"Editing"}), "Alert: Loading…");
        QCOMPARE(hears("Loaded", {}), "Alert: Loaded");
        QCOMPARE(hears("", Notice{"Undone."}), "Alert: Undone.");
        QCOMPARE(hears("", Notice{"Redone."}), "Alert: Redone.");
        // Said again although it was said before, because the status was empty in between.
        QCOMPARE(hears("Loaded", {}), "Alert: Loaded");
        QCOMPARE(hears("Loaded", picked("1 track")), "Alert: 1 track");
        // A notice marked Once has been heard with "1 track", so its new text stays silent while
        // it is shown.
        QCOMPARE(hears("Loaded", picked("2 tracks")), "");
        window.hide();
        QCOMPARE(hears("Saved", Notice{"Redone."}), ""); // opens again
    }
};

int main(int argc, char **argv)
{
    return runInStyle<AloudTest>(argc, argv);
}
#include "AloudTest.moc"
