/*
 * Compares the redraw of a pane with 500 rows with that of a pane with one, when just the first
 * row has changed. Each Window keeps its rows, replaces the first and hands the whole list to its
 * pane, so finding what is new is left to the pane. The counter "ratio" sets the best times of
 * both against each other.
 */
#include "KestovanApp/Layout/Pane.h"
#include "Seconds.h"

#include <QApplication>

// A list of 500 rows, of which one has changed, is shown anew: at most the cost of a list that has
// this row alone, twice over.

namespace {

Row setting(int number, const QString &value)
{
    const QString name = "Setting number " + QString::number(number);
    Cell cell{.lines = {{name}, {"Saved in each session", Tone::Secondary}},
              .capsules = {"Session"},
              .trailing = {{value, Tone::Secondary, 96, Qt::AlignRight},
                           {.tone = Tone::Accent, .symbol = "arrow.right"},
                           {"On", Tone::Normal, 110},
                           {.text = "Load",
                            .width = 92,
                            .menu = Handler<QList<Action>()>([] { return QList<Action>(); }),
                            .name = "When Loading",
                            .help = "Load: set in Pro Tools with this profile."}},
              .ticked = true};
    // The id comes from the number alone, so a row keeps it when its value changes.
    return {.id = name, .cells = {cell}, .help = "What the row has no room for."};
}

Group page(QList<Row> rows)
{
    return {.parts = {List{.name = "Preferences", .rows = std::move(rows), .look = List::Lined}}};
}

class Window {
public:
    explicit Window(int count)
    {
        for (int i = 0; i < count; ++i)
            m_rows << setting(i, "Off");
        m_pane.resize(800, 600);
        m_pane.show();
        // The first filling builds every row, so it is done here, ahead of the measured changes.
        change();
    }
    double change()
    {
        // The rising count makes the value new each time; there must be at least one row.
        m_rows.first() = setting(0, QString::number(++m_changes));
        return seconds([&] {
            m_pane.set(page(m_rows));
            QCoreApplication::processEvents();
            return true;
        });
    }

private:
    Pane m_pane;
    QList<Row> m_rows;
    int m_changes = 0;
};

void redrawOneOf500(benchmark::State &state)
{
    Window one(1), many(500);
    double shortest = 1, shown = 1;
    for (auto _ : state) {
        shortest = std::min(shortest, one.change());
        shown = std::min(shown, many.change());
        // Reports the best time so far, not this round's: 5, 4 and 6 ms are told as 5, 4 and 4.
        state.SetIterationTime(shown);
    }
    state.counters["ratio"] = shown / shortest;
}
BENCHMARK(redrawOneOf500)->UseManualTime()->Iterations(300)->Unit(benchmark::kMicrosecond);

} // namespace
