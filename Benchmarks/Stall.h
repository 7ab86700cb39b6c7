#pragma once

#include <QCoreApplication>
#include <ctime>

// What a person feels of work that goes on behind the window: the longest turn of the event loop,
// in seconds of this thread alone, until `done`.
template <class Done>
double longestStall(Done done)
{
    const auto now = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
    };
    double longest = 0;
    for (bool last = false; !last;) {
        last = done();
        const double start = now();
        QCoreApplication::processEvents();
        longest = std::max(longest, now() - start);
    }
    return longest;
}
