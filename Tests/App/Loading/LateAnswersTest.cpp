/*
 * Checks that a late answer saves its own part into the profile as it is by then, and doesn't
 * write back the state from when the question came up. Each test leaves a question open, changes
 * Anna's profile file through elsewhere(), lets the person come back and then looks for both
 * changes in the stored profile.
 */
#include "App/DayDesk.h"
#include "Studio/Samples/EuControlSample.h"

// While a question stands, another Mac saves something else in the profile that it is about.
class LateAnswersTest : public QObject {
    Q_OBJECT

    struct Desk : DayDesk {
        Desk()
        {
            installEuControl(studio);
            startProgram();
            putPrefs({0});
            putProfile("Anna", {0}, {});
            elsewhere([](Profile &profile) { profile.proToolsVersion = "2023.6.0"; });
            model->signedIn.become("Anna");
            model->signedIn.setKey("Anna");
        }
        // Starts from the profile as it is now and writes it with a writer of its own instead of
        // the model's, so the model has to notice the change on disk. The five seconds at the end
        // give it time for that.
        void elsewhere(const std::function<void(Profile &)> &change)
        {
            Profile now = profile("Anna");
            change(now);
            SafeWriter writer(mac);
            ProfileFile::write(writer, file("Anna"), now);
            pass(5s);
        }
        StoredProfile anna() const { return *model->library.storedProfile("Anna"); }
    };

private Q_SLOTS:
    void leaveWhatWasSavedMeanwhile_data()
    {
        QTest::addColumn<std::function<void(Desk &)>>("begin");
        const auto row = [](const char *name, std::function<void(Desk &)> begin) {
            QTest::newRow(name) << std::move(begin);
        };
        row("Live tab", [](Desk &desk) {
            desk.model->run(desk.model->live.updateProfile(desk.anna(), {}), "Update");
        });
        row("script", [](Desk &desk) {
            desk.studio.application.deliverUrl("kestovan://save?profile=Anna&preview=1&id=1");
        });
        row("new version", [](Desk &desk) {
            desk.putPrefs({0, 3});
            desk.studio.proTools.start(desk.annasSong);
            desk.pass(60s);
            desk.studio.proTools.quit();
        });
    }
    void leaveWhatWasSavedMeanwhile()
    {
        QFETCH(std::function<void(Desk &)>, begin);
        Desk desk;
        desk.person.replies = [](const Question &question) {
            // The offer to restart and load gets an empty reply, so that only the question under
            // test is left open for later.
            const bool isLate = question.buttons.first() != "Restart Pro Tools & Load";
            return isLate ? Person::Reply{question.buttons.first(), std::nullopt} : Person::Reply();
        };
        begin(desk);
        desk.pass(60s);
        desk.elsewhere([&](Profile &profile) {
            profile.settings[desk.toggles[2].label].spans = desk.other(desk.toggles[2]);
            profile.live->insert(desk.options[1].id, desk.other(desk.options[1]));
        });
        desk.person.comesBack();
        desk.pass(60s);
        // The other Mac's write is at least 65 seconds old here, 5 from elsewhere() and 60 from
        // the line above. A stamp less than 62 seconds old can therefore only come from the
        // answer.
        QVERIFY(desk.profile("Anna").updated > desk.studio.clock.now().addSecs(-62));
        QVERIFY(desk.flippedIn(desk.profile("Anna")).contains(2));
        QCOMPARE(desk.liveFlippedIn(desk.profile("Anna")), QSet<int>{1});
    }

    void leaveOtherPartsOfEuControl()
    {
        Desk desk;
        // Undoes the older version set by the constructor, so that the quit below asks about the
        // EuControl change and not about a new version.
        desk.elsewhere([](Profile &profile) { profile.proToolsVersion.reset(); });
        desk.studio.await(desk.model->surfaces.saveEuControl(desk.anna()));
        desk.studio.proTools.start(desk.annasSong);
        desk.pass(60s);
        const QString file = desk.studio.euControl.configuration();
        desk.studio.put(file, desk.studio.get(file).replace("Medium", "High"));
        desk.person.replies = [](const Question &) {
            return Person::Reply{"Update", std::nullopt};
        };
        desk.studio.proTools.quit();
        desk.pass(60s);
        // Changes the soft keys, while her open question is about an option. Saving all of her
        // EuControl settings at once would lose this mark.
        desk.elsewhere([](Profile &profile) { profile.eucon->softKeys.first() += "<!-- -->"; });
        desk.person.comesBack();
        desk.pass(60s);
        const EuControlSettings saved = *desk.profile("Anna").eucon;
        QVERIFY(saved.options.values().contains("High"));
        QVERIFY(saved.softKeys.first().endsWith("<!-- -->"));
    }
};

QTEST_GUILESS_MAIN(LateAnswersTest)
#include "LateAnswersTest.moc"
