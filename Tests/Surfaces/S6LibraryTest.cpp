/*
 * Checks, without a GUI, how a layout joining a list of named layouts gets its name, and how a
 * color text and a track palette are read.
 */
#include "KestovanKit/Surfaces/S6Library.h"
#include "Fixtures/TestStudio.h"
#include "KestovanKit/Surfaces/PTPalette.h"

class S6LibraryTest : public QObject {
    Q_OBJECT

private Q_SLOTS:
    void keepsNamesApart()
    {
        const auto layout = [](const char *name) { return PortableLayout{.name = name}; };
        const auto namesAfter = [&](const char *added, bool replacing) {
            QStringList names;
            for (const auto &one :
                 S6Library::adding(layout(added), {layout("Mix"), layout("Mix 2")}, replacing))
                names << one.name;
            return names;
        };
        QCOMPARE(namesAfter("Mix", false), QStringList({"Mix", "Mix 2", "Mix 3"}));
        // The number is put after the whole name: "Mix 2" is taken and becomes "Mix 2 2", not "Mix
        // 3".
        QCOMPARE(namesAfter("Mix 2", false), QStringList({"Mix", "Mix 2", "Mix 2 2"}));
        // Upper and lower case count as different, so "mix" is free.
        QCOMPARE(namesAfter("mix", false), QStringList({"Mix", "Mix 2", "mix"}));
        const PortableLayout mine = layout("Mix");
        const auto replaced = S6Library::adding(mine, {layout("Mix"), layout("Mix 2")}, true);
        // Replacing keeps the list at two, with the new layout in the place of its namesake.
        QCOMPARE(replaced.size(), 2);
        QCOMPARE(replaced[0], mine);
    }

    void knowsColors()
    {
        using Color = PTPalette::Color;
        const Color orange{1, 128 / 255.0, 0};
        for (const char *text : {"#FF8000", "ff8000"})
            QCOMPARE(PTPalette::rgb(text), orange);
        // Too short, too long, no hex digits, a sign that a number parser might let pass, and a
        // doubled mark.
        for (const char *text : {"", "#FF800", "FF80000", "GG8000", "+F8000", "##FF8000"})
            QVERIFY2(!PTPalette::rgb(text), text);

        TestStudio studio;
        const PTPalette palette(studio.mac);
        for (int index = 0; index < 96; ++index)
            QVERIFY(palette.trackList(index) && palette.swatch(index));
        // Valid indices run from 0 to 95.
        QVERIFY(!palette.trackList(96) && !palette.trackList(-1));
        studio.application.path = "/Applications/Elsewhere.app";
        QVERIFY(!PTPalette(studio.mac).trackList(7));
    }
};

QTEST_GUILESS_MAIN(S6LibraryTest)
#include "S6LibraryTest.moc"
