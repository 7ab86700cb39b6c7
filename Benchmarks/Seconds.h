#pragma once

#include <benchmark/benchmark.h>
#include <chrono>

// How long the work takes once, its result included.
template <class Work>
double seconds(Work work)
{
    const auto start = std::chrono::steady_clock::now();
    auto result = work();
    benchmark::DoNotOptimize(result);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
