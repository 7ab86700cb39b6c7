#pragma once

#include <QCoreApplication>
#include <ctime>

// Processor time, so that a busy machine changes little.
inline double mainThreadSeconds()
{
    timespec used{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    return double(used.tv_sec) + double(used.tv_nsec) / 1e9;
}

template <class Work>
double mainThreadSeconds(Work work)
{
    const double start = mainThreadSeconds();
    work();
    return mainThreadSeconds() - start;
}

// What a person feels of work that goes on behind the window: the longest turn of the event loop,
// in seconds of this thread alone, until `done`.
template <class Done>
double longestStall(Done done)
{
    double longest = 0;
    for (bool last = false; !last;) {
        last = done();
        longest = std::max(longest, mainThreadSeconds([] { QCoreApplication::processEvents(); }));
    }
    return longest;
}
