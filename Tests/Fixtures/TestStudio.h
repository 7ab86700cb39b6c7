#pragma once

#include "Studio/Studio.h"

#include <QTemporaryDir>
#include <QTest>

// A studio Mac of a test's own, gone with it.
struct TestFolder {
    QTemporaryDir folder;
};

class TestStudio : private TestFolder, public Studio {
public:
    TestStudio();

    void put(const QString &path, const QByteArray &bytes) { files.put(path, bytes); }
    // What was begun in the background comes to its end, and what follows from it.
    void finishWork()
    {
        do {
            runUntil([this] { return !background.busy(); });
            clock.advance({});
        } while (background.busy());
    }
    void pass(Clock::Duration time)
    {
        bool over = false;
        const Subscription end = clock.after(time, [&over] { over = true; });
        runUntil([&over] { return over; });
    }
    QByteArray get(const QString &path) const { return files.read(path); }
};

// A file kept in Tests/Fixtures.
QByteArray fixture(const QString &name);

// The text of the failure that `work` throws; empty when it doesn't.
template <class Work>
QString failureOf(Work work)
{
    try {
        work();
    } catch (const Failure &failure) {
        return failure.text();
    }
    return {};
}
