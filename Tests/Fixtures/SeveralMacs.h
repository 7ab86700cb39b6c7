#pragma once

#include "Fixtures/TestStudio.h"
#include "KestovanKit/Base/SafeWriter.h"

#include <QDeadlineTimer>
#include <future>

// Three Macs that save on one disk, each with backups of its own.
struct SeveralMacs {
    explicit SeveralMacs(const TestStudio &studio)
    {
        for (const char *name : {"/Users/A", "/Users/B", "/Users/C"})
            writers.emplace_back(studio.mac, name);
    }

    // All at the same time, a hundred rounds each if that takes no more than a few seconds.
    void save(const std::function<void(size_t mac, int round)> &save)
    {
        const QDeadlineTimer end(std::chrono::seconds(3));
        std::vector<std::future<void>> all;
        for (size_t mac = 0; mac < writers.size(); ++mac)
            all.push_back(std::async(std::launch::async, [&, mac] {
                for (int round = 0; round < 100 && !end.hasExpired(); ++round)
                    save(mac, round);
            }));
        for (auto &one : all)
            one.get();
    }

    std::vector<SafeWriter> writers;
};
