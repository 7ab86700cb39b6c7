/*
 * Times changes to a console editor's document together with the drawing they cause, and the
 * longest hold of the main thread while a session is saved. The short cases share changing(),
 * which builds a Desk before the loop, hands the document and a rising number to the change and
 * then draws. The save has a setup of its own around LongSession and takes its time from Busiest
 * instead.
 */
#include "KestovanApp/Features/Console/ConsoleWindow.h"
#include "LongSession.h"
#include "Stall.h"
#include "Studio/Samples/S6Sample.h"
#include "Studio/Samples/SessionSample.h"
#include "Studio/Studio.h"

#include <QAbstractEventDispatcher>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// The console editor's window with 500 tracks, 99 layouts and 64 faders: each change with all that
// is drawn anew stays below a frame, 16 ms.

namespace {

S6Sample::Song largeSong()
{
    S6Sample::Song song = S6Sample::song();
    for (int i = 0; song.tracks.size() < 500; ++i) {
        // The copies cycle through tracks 1 to 30, so the sample must have at least 31. The
        // running number keeps names and guids apart; the guid is padded to eight characters, as
        // gggg1000 for i = 0.
        song.tracks << song.tracks[1 + i % 30];
        song.tracks.last().name += ' ' + QString::number(i);
        song.tracks.last().guid = QByteArray::number(1000 + i).rightJustified(8, 'g');
    }
    song.layouts.resize(2);
    for (int number = 2; number < 100; ++number) {
        song.layouts << S6Sample::Layout{"Layout " + QString::number(number), number};
        // The 64 entries of a layout never collide, as 63 * 7 = 441 is below 480. Layout 99 has 99
        // at fader 0 and, after wrapping, 60 at fader 63.
        for (int fader = 0; fader < 64; ++fader)
            song.layouts.last().tracks.insert(fader, (fader * 7 + number) % 480);
    }
    return song;
}

// Later members are built from earlier ones, so their order must stay. The window is destroyed
// first, while the editor it was given still lives.
struct Desk {
    QTemporaryDir folder;
    Studio studio{folder.path()};
    Common common{studio.mac};
    SignedIn signedIn{common};
    Library library{common, signedIn};
    Surfaces surfaces{common, library};
    ConsoleEditor editor{common, library, surfaces};
    std::unique_ptr<ConsoleWindow> window;

    Desk()
    {
        studio.useResources(KESTOVAN_RESOURCES);
        const S6Sample::Song song = largeSong();
        const QString path = "/Users/anna/Large.ptx";
        studio.files.put(path, SessionSample::make(
                                   {.blocks = S6Sample::trackBlocks(song.tracks) +
                                              QList{S6Sample::s6Block(S6Sample::document(song))}}));
        editor.document.open(S6EditorModel::read(studio.mac, path));
        editor.document.setFaderCount(64);
        window = std::make_unique<ConsoleWindow>(editor);
        window->show();
        editor.document.selectLayout(3);
        draw();
    }
    static void draw()
    {
        for (int turn = 0; turn < 3; ++turn)
            QCoreApplication::processEvents();
    }
};

template <class Change>
void changing(benchmark::State &state, Change change)
{
    // Each change has a type of its own and so a count of its own, which starts at 1 and isn't
    // reset between runs.
    static int count = 0;
    Desk desk;
    for (auto _ : state)
        state.SetIterationTime(mainThreadSeconds([&] {
            change(desk.editor.document, ++count);
            Desk::draw();
        }));
}

void dragAcrossConsole(benchmark::State &state)
{
    changing(state, [](S6EditorModel &document, int i) {
        // The drag is begun once and stays open between iterations. As 5 and 64 share no factor,
        // 64 steps reach every fader: 5, 10, up to 60, then 1.
        if (document.drag().faders.isEmpty()) document.dragFaders(3);
        document.dragOver(i * 5 % 64);
    });
}
BENCHMARK(dragAcrossConsole)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

void moveFader(benchmark::State &state)
{
    changing(state,
             [](S6EditorModel &document, int i) { document.moveFaders({i % 64}, i * 5 % 64); });
}
BENCHMARK(moveFader)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

void chooseLayout(benchmark::State &state)
{
    changing(state, [](S6EditorModel &document, int i) { document.selectLayout(i % 99); });
}
BENCHMARK(chooseLayout)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

void undoChange(benchmark::State &state)
{
    changing(state, [](S6EditorModel &document, int i) {
        document.moveFaders({i % 64}, i * 5 % 64);
        document.undo();
    });
}
BENCHMARK(undoChange)->UseManualTime()->Iterations(100)->Unit(benchmark::kMillisecond);

// The longest that the main thread was busy without a look at what the person does.
class Busiest {
public:
    Busiest()
    {
        // The dispatcher is the current thread's, so this must be made on the main thread. It
        // signals just before it waits for events, where a busy stretch ends. With m_context the
        // connection ends along with this object.
        QObject::connect(QAbstractEventDispatcher::instance(),
                         &QAbstractEventDispatcher::aboutToBlock, &m_context, [this] { look(); });
    }
    double seconds()
    {
        // Closes the stretch since the last wait, which no signal has ended yet.
        look();
        return m_longest;
    }

private:
    void look()
    {
        const double now = mainThreadSeconds();
        // Looks at 0, 4, 20 and 23 ms give gaps of 4, 16 and 3, of which 16 is kept.
        m_longest = std::max(m_longest, now - std::exchange(m_since, now));
    }

    double m_since = mainThreadSeconds(), m_longest = 0;
    QObject m_context;
};

// While a long session is saved the window never stands still for longer than a frame, 16 ms, with
// all that is drawn and freed.
void saveLongSession(benchmark::State &state)
{
    LongSession song(StudioClock::Time::Real);
    song.studio.useResources(KESTOVAN_RESOURCES);
    Common common{song.studio.mac};
    common.writer.setKeepCount(1);
    SignedIn signedIn{common};
    Library library{common, signedIn};
    Surfaces surfaces{common, library};
    ConsoleEditor editor{common, library, surfaces};
    ConsoleWindow window(editor);
    window.show();
    song.studio.await(editor.open(LongSession::path));
    double all = 0;
    for (auto _ : state) {
        // A longer name gives each round something to save. It is drawn before Busiest starts, so
        // that this drawing isn't counted.
        editor.document.rename(1, editor.document.layout()->name + '!');
        Desk::draw();
        const double before = mainThreadSeconds();
        Busiest busiest;
        song.studio.await(editor.saving.save());
        Desk::draw();
        state.SetIterationTime(busiest.seconds());
        all += mainThreadSeconds() - before;
        if (editor.document.changed()) state.SkipWithError("not saved");
    }
    state.counters["allMs"] = benchmark::Counter(all * 1000, benchmark::Counter::kAvgIterations);
}
BENCHMARK(saveLongSession)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
