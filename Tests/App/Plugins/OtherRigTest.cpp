/*
 * Checks how the difference between this rig and the one saved with a profile is told: as lines of
 * text, as a question that is cut when it gets long, and as a banner that can be hidden. The first
 * and last tests work on values made by hand, the middle one runs the dialog in a TestStudio. Each
 * test builds its own objects, so none leans on another.
 */
#include "KestovanApp/Model/Plugins/OtherRig.h"
#include "Fixtures/TestStudio.h"

class OtherRigTest : public QObject {
    Q_OBJECT

    static RigSnapshot::Plugin plugin(const QString &name, const std::optional<QString> &maker = {},
                                      const std::optional<QString> &version = {})
    {
        return {.key = name, .name = name, .manufacturer = maker, .version = version};
    }

private Q_SLOTS:
    void listsWhatThisRigLacks()
    {
        OtherRig other;
        other.rig.name = "Studio B";
        other.difference.older = {{plugin("Comp", {}, "3"), "2"}, {plugin("Gate"), "1"}};
        QCOMPARE(other.lines(), QStringList({"Older on this rig:", "  Comp: 2 here, 3 on Studio B",
                                             "  Gate: 1 here, ? on Studio B"}));
        // Names are ordered by number, so Verb 9 comes before Verb 10 although it was put in last.
        other.difference.missing = {plugin("Verb 10", "Halden", "1.2"), plugin("Verb 9")};
        QCOMPARE(other.lines().mid(0, 5),
                 QStringList({"Not on this rig:", "  Verb 9", "  Verb 10 - Halden 1.2", "",
                              "Older on this rig:"}));
    }

    void aLongListIsCopiedWhole()
    {
        TestStudio studio;
        Common common{studio.mac};
        OtherRig other;
        other.rig.name = "Studio B";
        for (int i = 0; i < 39; ++i)
            other.difference.missing << plugin("P" + QString::number(i));
        Scope scope;
        const auto shown = [&] {
            studio.dialogs.answers = {{1}};
            studio.await(showOtherRigList(common, scope, other));
            return studio.dialogs.asked.last().message.split('\n');
        };
        QCOMPARE(shown().size(), 40);
        other.difference.missing << plugin("P39");
        // The heading and 40 names make 41 lines, so 38 stay and one line stands for the other 3,
        // which gives 39. With 39 names the 40 lines were still shown whole.
        QCOMPARE(shown().size(), 39);
        QCOMPARE(shown().last(), "  …and 3 more (Copy List has them all)");
        QCOMPARE(studio.application.pasteboard.split('\n').size(), 42);
    }

    void aHiddenBannerComesBackWithTheNextSave()
    {
        TestStudio studio;
        AppSettings settings(studio.defaults, studio.system);
        Profile profile{.name = "A"}, other{.name = "AB"};
        profile.rig.emplace();
        // One minute into 2001 in UTC, stored below as 60.0: the seconds since that year began.
        profile.rig->saved = QDateTime({2001, 1, 1}, {0, 1}, Qt::UTC);
        other.rig = profile.rig;
        OtherRig::hideBanner(settings, other);
        // Hiding A twice leaves one entry, and AB keeps its own although its name begins with A.
        OtherRig::hideBanner(settings, profile);
        OtherRig::hideBanner(settings, profile);
        QCOMPARE(settings.hiddenRigBanners.value(), QStringList({"AB||60.0", "A||60.0"}));
        QVERIFY(OtherRig::isBannerHidden(settings, profile));
        profile.rig->saved = profile.rig->saved.addSecs(1);
        QVERIFY(!OtherRig::isBannerHidden(settings, profile));
        OtherRig::hideBanner(settings, profile);
        QCOMPARE(settings.hiddenRigBanners.value(), QStringList({"AB||60.0", "A||61.0"}));
    }
};

QTEST_GUILESS_MAIN(OtherRigTest)
#include "OtherRigTest.moc"
