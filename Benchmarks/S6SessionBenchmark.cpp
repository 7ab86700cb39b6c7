#include "Seconds.h"

#include "KestovanKit/Sessions/SessionFile.h"
#include "KestovanKit/Surfaces/S6Session.h"
#include "Studio/Samples/S6Sample.h"
#include "Studio/Samples/SessionSample.h"
#include "Studio/Studio.h"

#include <QTemporaryDir>

// A session of 200 MB with 99 layouts, beside reading and descrambling the same file: "times" is
// how many times that its editing costs.

namespace {

const QString path = "/Users/anna/Documents/Long.ptx";

struct LongSession {
    QTemporaryDir folder;
    Studio studio{folder.path()};
    SafeWriter writer{studio.mac};

    LongSession()
    {
        S6Sample::Song song = S6Sample::song();
        for (int number = 6; number < 100; ++number) {
            song.layouts << song.layouts[1];
            song.layouts.last().number = number;
        }
        QList<BlockFile::Block> blocks = S6Sample::trackBlocks(song.tracks);
        blocks << S6Sample::s6Block(S6Sample::document(song));
        for (int i = 0; i < 20'000; ++i)
            blocks << BlockFile::Block{1, quint16(0x3000 + i % 500), QByteArray(10'000, 'p')};
        studio.files.put(path, SessionSample::make({.blocks = blocks}));
        writer.setKeepCount(1);
    }
};

template <class Work>
void againstReading(benchmark::State &state, Work work)
{
    static LongSession session;
    double reading = 0, working = 0;
    for (auto _ : state) {
        reading += seconds([&] { return SessionFile::decode(session.studio.files.read(path)); });
        const double time = work(session);
        working += time;
        state.SetIterationTime(time);
    }
    state.counters["times"] = working / reading;
}

// At most 3 times.
void openS6Session(benchmark::State &state)
{
    againstReading(state, [](LongSession &session) {
        return seconds([&] { return S6Session::open(session.studio.mac, path); });
    });
}
BENCHMARK(openS6Session)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

// At most 4 times.
void saveS6Session(benchmark::State &state)
{
    againstReading(state, [](LongSession &session) {
        const S6Session opened = S6Session::open(session.studio.mac, path);
        S6::Surface wanted = opened.original;
        wanted.layouts[1].name += '!';
        session.studio.clock.advance(std::chrono::minutes(1));
        return seconds([&] { return opened.write(session.studio.mac, session.writer, wanted); });
    });
}
BENCHMARK(saveS6Session)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
