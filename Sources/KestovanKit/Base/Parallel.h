#pragma once

#include <atomic>
#include <future>
#include <thread>
#include <vector>

// Calls `work`, which mustn't throw, with each item, as many at once as there are processors.
// Returns when all is done.
template <class Item, class Work>
void inParallel(const std::vector<Item> &items, const Work &work)
{
    std::atomic<size_t> next = 0;
    const auto takeTurns = [&]() noexcept {
        for (size_t i = next++; i < items.size(); i = next++)
            work(items[i]);
    };
    std::vector<std::future<void>> helpers; // whose end waits for theirs
    while (helpers.size() + 1 < std::min<size_t>(std::thread::hardware_concurrency(), items.size()))
        helpers.push_back(std::async(std::launch::async, takeTurns));
    takeTurns();
}
