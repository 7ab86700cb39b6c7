/*
 * Checks the ground that the other studio tests stand on: waits that end with their owner, work on
 * other threads, files that are not written over, and settings that keep their type. Waits and
 * background work are tied to a Scope, and await() brings their results or failures back to the
 * test. File errors are compared by kind through kindOf().
 */
#include "Fixtures/TestStudio.h"

using namespace std::chrono_literals;
using Kind = FileError::Kind;

// Gives the kind of the FileError that work throws, or nothing if it throws none; other exceptions
// pass through. Nothing is unequal to every kind, so a check also fails when the operation went
// through.
static std::optional<Kind> kindOf(const std::function<void()> &work)
{
    try {
        work();
    } catch (const FileError &error) {
        return error.kind;
    }
    return {};
}

// What coroutines, files and settings may rely on.
class StudioTest : public QObject {
    Q_OBJECT

    struct Owner {
        QStringList &log;
        Clock &clock;
        // When it is destroyed, a wait begun with it ends in Cancelled. Declared last, it goes
        // first, while the other members are still there for the catch block.
        Scope scope;
        QCoro::Task<> work()
        {
            try {
                co_await clock.sleep(scope, 1s);
                log << "slept";
                co_await clock.sleep(scope, 1h);
            } catch (const Cancelled &) {
                log << "cancelled";
            }
        }
    };

private Q_SLOTS:
    void endsWaitsWithTheirOwner()
    {
        TestStudio studio;
        QStringList log;
        {
            Owner owner{log, studio.clock};
            owner.work();
            // Five seconds cover the first sleep of one second but not the second of an hour,
            // which the end of the block cancels.
            studio.clock.advance(5s);
        }
        QCOMPARE(log, (QStringList{"slept", "cancelled"}));
        // No timer of the cancelled sleep may be left on the clock.
        QVERIFY(!studio.clock.step());
    }

    void runsBlockingWorkElsewhere()
    {
        TestStudio studio;
        Scope scope;
        const auto here = QThread::currentThread();
        const bool elsewhere =
            studio.await(studio.background.off(scope, Background::Queue::Accessibility, [here] {
                return QThread::currentThread() != here;
            }));
        QVERIFY(elsewhere);
        // The exception is thrown on another thread and has to come out of await() on this one.
        const auto fails = [&] {
            studio.await(studio.background.off(scope, Background::Queue::General,
                                               [] { throw Failure("As expected."); }));
        };
        QCOMPARE(failureOf(fails), "As expected.");
    }

    void neverWritesOver()
    {
        TestStudio studio;
        auto &files = studio.files;
        studio.put("/Users/anna/a", "1");
        studio.put("/Users/anna/b", "2");
        studio.workspace.mount("TRAVEL");
        QVERIFY(kindOf([&] { files.create("/Users/anna/a", "x"); }) == Kind::Exists);
        QVERIFY(kindOf([&] { files.move("/Users/anna/a", "/Users/anna/b"); }) == Kind::Exists);
        QVERIFY(kindOf([&] { files.copy("/Users/anna/a", "/Users/anna/b"); }) == Kind::Exists);
        QVERIFY(kindOf([&] { files.move("/Users/anna/a", "/Volumes/TRAVEL/a"); }) ==
                Kind::OtherVolume);
        // SERVER is not mounted, so makePath() must not make up a folder in its place.
        QVERIFY(kindOf([&] { files.makePath("/Volumes/SERVER/Rigs"); }) == Kind::NotFound);
        QVERIFY(kindOf([&] { files.read("/Users/anna"); }) == Kind::NotRegular);
        // The file has one byte and the limit is zero.
        QVERIFY(kindOf([&] { files.read("/Users/anna/a", 0); }) == Kind::TooLarge);
        // A C string would end at the null character and name the existing file a, so the path has
        // to be refused as a whole.
        QVERIFY(kindOf([&] { files.read(QString("/Users/anna/a") + QChar(0) + "b"); }) ==
                Kind::NotFound);
        // Three steps up from a folder two levels deep stop at the studio's root and do not leave
        // it.
        QCOMPARE(studio.get("/Users/anna/../../../Users/anna/b"), "2");
        QCOMPARE(files.trash("/Users/anna/a"), "/Users/anna/.Trash/a");
    }

    void keepsTheKindOfASetting()
    {
        TestStudio studio;
        // Values that are easily mixed up in storage: a boolean, an integer, a floating-point
        // number, and text.
        const QList<Value> values{true, 1, 1.0, "1", -1, QString(QChar(1))};
        for (qsizetype i = 0; i < values.size(); ++i)
            studio.defaults.set(QString::number(i), values[i], Defaults::global,
                                Defaults::Host::This);
        // A second object reads the settings back from the files, so the types must survive there
        // and not just in memory.
        const StudioDefaults again(studio.files, studio.places.preferences());
        for (qsizetype i = 0; i < values.size(); ++i)
            QCOMPARE(again.search(QString::number(i)), std::optional(values[i]));
        QVERIFY(!(values[0] == values[1]) && !(values[1] == values[2]));
    }
};

QTEST_GUILESS_MAIN(StudioTest)
#include "StudioTest.moc"
