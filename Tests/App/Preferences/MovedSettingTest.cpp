#include "App/DayDesk.h"

// A new Pro Tools keeps one preference in another place of its file. Nobody tells us.
class MovedSettingTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    // Checked, found to read differently, loaded through the window, its place learned; from then
    // on loaded with the others.
    void isSetThroughTheWindowOnceAndThenWritten()
    {
        DayDesk desk;
        auto &studio = desk.studio;
        const Setting moved = desk.toggles[1];
        const SpanRef place{"204b#0", "204B/options", 6, 1}; // holds 0 until it is changed
        studio.proToolsScreen->keepElsewhere({{moved.label, {place}}});
        const QByteArray on = QByteArray::fromHex("01"), off = QByteArray::fromHex("00");
        QCOMPARE(moved.factory, QStringList{"01"});
        studio.proTools.install("2031.6.0");

        desk.putProfile("Anna", {0}, {});
        desk.startProgram();
        desk.model->signedIn.setKey("Anna");
        desk.person.replies = [](const Question &question) {
            const auto is = [&](const char *words) { return question.title.contains(words); };
            return Person::Reply{is("hasn't been checked") ? "Check Now"
                                 : is("reads differently") ? "OK"
                                 : is("to load “Anna”")    ? "Restart"
                                 : is("Finish loading")    ? "Set Now"
                                                           : ""};
        };
        studio.proTools.start();
        desk.pass(60s);
        QCOMPARE(desk.takeAsked(),
                 (QStringList{"Pro Tools 2031.6.0 hasn't been checked yet",
                              "1 preference reads differently in this Pro Tools version"}));

        // The old place happens to hold what the profile wants.
        const StoredProfile anna = desk.model->library.storedProfile("Anna").value();
        studio.await(desk.model->loading.requestApply({.source = anna.ref()}));
        desk.pass(60s);
        QCOMPARE(desk.takeAsked(),
                 (QStringList{"Restart Pro Tools to load “Anna”?", "Finish loading “Anna”?"}));
        QCOMPARE(studio.proTools.held(place), on);
        QCOMPARE(desk.model->prefs.learned().value(moved.label), QList<SpanRef>{place});
        QVERIFY(desk.model->prefs.now()->doubtful.isEmpty());
        QCOMPARE(desk.model->messages.sessionStatus(),
                 "Set 1 preference from “Anna” in Pro Tools' Preferences window");

        // Somebody turns it off, and she loads her profile again.
        studio.proTools.hold(place, off);
        studio.await(studio.proTools.writePreferences());
        desk.model->prefs.reload();
        QCOMPARE(desk.model->prefs.compare()->changedByLoad(anna.profile).size(), 1);
        studio.await(desk.model->loading.requestApply({.source = anna.ref(), .count = 1}));
        desk.pass(60s);
        QCOMPARE(desk.takeAsked(), QStringList{"Restart Pro Tools to load “Anna”?"});
        QCOMPARE(studio.proTools.held(place), on);
        QVERIFY(!desk.model->prefs.windowQueue());
    }
};

QTEST_GUILESS_MAIN(MovedSettingTest)
#include "MovedSettingTest.moc"
