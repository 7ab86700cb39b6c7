#include "Seconds.h"

#include "KestovanKit/Preferences/PrefsFile.h"
#include "KestovanKit/Sessions/SessionFile.h"
#include "Studio/Samples/SessionSample.h"

namespace {

const QByteArray &session(int scrambling)
{
    static QMap<int, QByteArray> made;
    QByteArray &file = made[scrambling];
    if (file.isEmpty()) {
        SessionSample::Content content{.scrambling = scrambling};
        const QByteArray payload(10'000, 'p');
        for (int i = 0; i < 20'000; ++i)
            content.blocks.append({1, quint16(0x3000 + i % 500), payload});
        file = SessionSample::make(content);
    }
    return file;
}

// Times the work beside a plain copy of the same bytes: "copies" is how many copies it costs, by
// the fastest of each, so that a busy machine doesn't change it.
template <class Work>
void againstACopy(benchmark::State &state, const QByteArray &bytes, Work work)
{
    double copying = 1e9, working = 1e9;
    for (auto _ : state) {
        copying =
            std::min(copying, seconds([&] { return QByteArray(bytes.constData(), bytes.size()); }));
        const double time = seconds(work);
        working = std::min(working, time);
        state.SetIterationTime(time);
    }
    state.counters["copies"] = working / copying;
}

// At most 1.5 copies.
void descramble(benchmark::State &state)
{
    const QByteArray &file = session(int(state.range(0)));
    againstACopy(state, file, [&] { return SessionFile::decode(file); });
}
BENCHMARK(descramble)
    ->Arg(1)
    ->Arg(5)
    ->UseManualTime()
    ->Iterations(15)
    ->Unit(benchmark::kMillisecond);

// At most 1 copy.
void parseBlocks(benchmark::State &state)
{
    const QByteArray &plain = session(0);
    againstACopy(state, plain, [&] { return PrefsFile(plain); });
}
BENCHMARK(parseBlocks)->UseManualTime()->Iterations(15)->Unit(benchmark::kMillisecond);

} // namespace
