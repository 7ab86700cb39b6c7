#include "KestovanKit/Profiles/Profile.h"

#include <QJsonDocument>
#include <benchmark/benchmark.h>

// A library of 1,000 profiles of 300 settings each: reading it with both hashes may take at most
// five times as long as parsing its JSON alone.

namespace {

constexpr int profiles = 1000;

QByteArray sample()
{
    Profile profile{
        .name = "Anna", .created = QDateTime::fromSecsSinceEpoch(0, Qt::UTC), .mapVersion = 7};
    for (int i = 0; i < 300; ++i)
        profile.settings.insert(QString("Display / Basics / Setting number %1").arg(i),
                                {.spans = {"01", "00000000", "3f800000"},
                                 .value = QString("Value %1").arg(i % 7),
                                 .layouts = QMap<QString, int>{{"2103#0", 12}, {"2107#0", 4}}});
    return encode(profile);
}

void parseAlone(benchmark::State &state)
{
    const QByteArray bytes = sample();
    for (auto _ : state)
        for (int i = 0; i < profiles; ++i)
            benchmark::DoNotOptimize(QJsonDocument::fromJson(bytes));
}

void readAndHash(benchmark::State &state)
{
    const QByteArray bytes = sample();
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
