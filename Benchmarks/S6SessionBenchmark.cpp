/*
 * Times opening and saving an S6 session against reading and decoding the same file.
 * againstReading measures both in each iteration, hands only the work's own seconds to the
 * benchmark, and reports the ratio of the two sums as "times".
 */
#include "LongSession.h"
#include "Seconds.h"

#include "KestovanKit/Sessions/SessionFile.h"
#include "KestovanKit/Surfaces/S6Session.h"

// A long session, beside reading and descrambling the same file: "times" is
// how many times that its editing costs.

namespace {

struct Song : LongSession {
    SafeWriter writer{studio.mac};
    Song() { writer.setKeepCount(1); }
};

template <class Work>
void againstReading(benchmark::State &state, Work work)
{
    // Every lambda has a type of its own, so each benchmark gets its own Song, made at the first
    // call and kept for the later ones.
    static Song session;
    double reading = 0, working = 0;
    for (auto _ : state) {
        reading +=
            seconds([&] { return SessionFile::decode(session.studio.files.read(Song::path)); });
        const double time = work(session);
        working += time;
        state.SetIterationTime(time);
    }
    state.counters["times"] = working / reading;
}

// At most 3 times.
void openS6Session(benchmark::State &state)
{
    againstReading(state, [](Song &session) {
        return seconds([&] { return S6Session::open(session.studio.mac, Song::path); });
    });
}
BENCHMARK(openS6Session)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

// At most 4 times.
void saveS6Session(benchmark::State &state)
{
    againstReading(state, [](Song &session) {
        const S6Session opened = S6Session::open(session.studio.mac, Song::path);
        S6::Surface wanted = opened.original;
        // Without a change there would be nothing new to save; the session needs at least two
        // layouts for this.
        wanted.layouts[1].name += '!';
        session.studio.clock.advance(std::chrono::minutes(1));
        return seconds([&] { return opened.write(session.studio.mac, session.writer, wanted); });
    });
}
BENCHMARK(saveS6Session)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

} // namespace
