#pragma once

#include <atomic>
#include <thread>
#include <vector>

// Calls `work`, which mustn't throw, with each item, as many at once as there are processors.
// Returns when all is done.
template <class Item, class Work>
void inParallel(const std::vector<Item> &items, const Work &work)
{
    std::atomic<size_t> next = 0;
    const auto takeTurns = [&] {
        for (size_t i = next++; i < items.size(); i = next++)
            work(items[i]);
    };
    std::vector<std::jthread> helpers;
    while (helpers.size() + 1 < std::min<size_t>(std::thread::hardware_concurrency(), items.size()))
        helpers.emplace_back(takeTurns);
    takeTurns();
}
