/*
 * Times the comparison of a studio's rigs and the sorting of its rows on made-up inventories.
 * studio() builds the same 20 rigs at each call, outside the timed loops, so a run measures
 * RigComparison alone. compareRigs builds the whole comparison in each iteration, while sortRows
 * builds it once and sorts its rows anew.
 */
#include "KestovanKit/Plugins/RigComparison.h"

#include <benchmark/benchmark.h>

// 20 rigs of 1,500 plug-ins each, of which most rigs have most, in versions of their own.
static QList<RigInventory> studio()
{
    QList<RigInventory> rigs;
    for (int r = 0; r < 20; ++r) {
        RigInventory rig{
            .id = QString("6C0B6E52-3D0B-4C55-9B0E-%1").arg(r * 7919, 12, 16, QChar(u'0')),
            .name = "Studio " + QString::number(r)};
        for (int i = 0; i < 1500; ++i) {
            // Each rig starts 15 numbers after the one before: rig 0 holds 0 to 1499 and rig 19
            // holds 285 to 1784, so 1,215 plug-ins are in all of them.
            const int number = i + r * 15;
            // The multiplication scatters the names out of number order, yet no two numbers share
            // one, since 10007 is prime and larger than every number here.
            const QString name = "Plug-in " + QString::number(number * 7919 % 10007);
            rig.plugins << RigPlugin{.key = "aax:com.maker" + QString::number(number % 12) + u'.' +
                                            name,
                                     .name = name,
                                     .manufacturer = "Maker " + QString::number(number % 12),
                                     .version = "2." + QString::number((number + r) % 5) + ".1",
                                     .file = name + ".aaxplugin",
                                     .archs = {"x86_64", "arm64"},
                                     .unused = number % 17 == r,
                                     .inCache = true};
        }
        rigs << rig;
    }
    return rigs;
}

// Stays under 50 ms.
static void compareRigs(benchmark::State &state)
{
    const QList<RigInventory> rigs = studio();
    // Argument 0 compares without a reference, 1 against the first rig.
    const auto reference = state.range(0) ? std::optional(rigs.first().id) : std::nullopt;
    for (auto _ : state)
        benchmark::DoNotOptimize(RigComparison(rigs, reference));
}
BENCHMARK(compareRigs)->ArgName("reference")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

static void sortRows(benchmark::State &state)
{
    const RigComparison comparison(studio(), {});
    const RigComparison::SortKey keys[] = {
        {},
        {RigComparison::SortKey::Column::Manufacturer},
        {RigComparison::SortKey::Column::Rig, comparison.rigs().last().id},
    };
    for (auto _ : state)
        benchmark::DoNotOptimize(
            RigComparison::sorted(comparison.rows(), keys[state.range(0)], false));
}
BENCHMARK(sortRows)->ArgName("column")->DenseRange(0, 2)->Unit(benchmark::kMillisecond);
