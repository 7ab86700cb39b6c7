#include "ProfileOf.h"

#include <QJsonDocument>
#include <benchmark/benchmark.h>

// A library of 1,000 profiles of 300 settings each: reading it with both hashes may take at most
// five times as long as parsing its JSON alone.

namespace {

constexpr int profiles = 1000;

void parseAlone(benchmark::State &state)
{
    const QByteArray bytes = encode(profileOf("Anna", 300));
    for (auto _ : state)
        for (int i = 0; i < profiles; ++i)
            benchmark::DoNotOptimize(QJsonDocument::fromJson(bytes));
}

void readAndHash(benchmark::State &state)
{
    const QByteArray bytes = encode(profileOf("Anna", 300));
    for (auto _ : state)
        for (int i = 0; i < profiles; ++i) {
            const auto profile = decode<Profile>(bytes);
            benchmark::DoNotOptimize(profile.computedIntegrity());
            benchmark::DoNotOptimize(profile.contentHash());
        }
}

BENCHMARK(parseAlone)->Unit(benchmark::kMillisecond);
BENCHMARK(readAndHash)->Unit(benchmark::kMillisecond);

} // namespace
