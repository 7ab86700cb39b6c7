/*
 * Checks how the text file saved by the UAD control panel is found and read. Of the files in the
 * search folders the newest with a fitting name is taken, and its lines give a date, the software,
 * the devices and the status of each product. The products stand in a section that begins at a
 * heading and ends at a line of dashes, so what a line means depends on the lines before it. Dates
 * have no zone in the text, so the caller passes one.
 */
#include "KestovanKit/Plugins/UADProfile.h"
#include "Fixtures/TestStudio.h"
#include "Studio/Samples/UniversalAudioSamples.h"

class UADProfileTest : public QObject {
    Q_OBJECT

    const QTimeZone zone{"Europe/Stockholm"};

private Q_SLOTS:
    void readsWhatTheControlPanelSaves()
    {
        const auto text = UniversalAudioSamples::systemProfile(
            "5 Jan 2024 3:04:05PM",
            {{"UAD Room: Large", "Authorized"}, {"UAD Tape", "Demo not started"}});
        const auto profile = UADProfile::parse(QString::fromUtf8(text), zone);
        const QMap<QString, QString> products{{"UAD Room: Large", "Authorized"},
                                              {"UAD Tape", "Demo not started"}};
        QCOMPARE(profile->products, products);
        // Stockholm is one hour ahead of UTC in January, so 3:04:05PM becomes 14:04:05.
        QCOMPARE(profile->date, QDateTime(QDate(2024, 1, 5), QTime(14, 4, 5), Qt::UTC));
        QCOMPARE(profile->software, "11.4.0");
        QCOMPARE(profile->devices, QStringList({"UAD-2 Satellite Thunderbolt OCTO", "Apollo x8"}));
        QCOMPARE(decode<UADProfile>(encode(*profile)), *profile);
    }

    void followsTheLines_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("products");
        QTest::addColumn<bool>("dated");
        const QString list = "UAD-2 Plug-in Authorizations\n", date = "Date: 5 Jan 2024 15:04:05\n";
        // The line of dashes closes the list, so C is no product.
        QTest::newRow("ends at a rule") << list + "A: on\nB: off\n----\nC: on\n"
                                        << "A=on B=off" << false;
        QTest::newRow("ends at once") << list + "----\nC: on\n" + date << "" << true;
        // Inside the list a date line is a product like any other, and the profile stays undated.
        // The colons in the time don't split it.
        QTest::newRow("date within") << list + date << "Date=5 Jan 2024 15:04:05" << false;
        // A second heading opens the list again and the later status of A wins. Lines without a
        // name or a colon are skipped, and a blank line doesn't end the list.
        QTest::newRow("on again") << list + "A: on\n-----\n" + list + " : x\nno colon\n\nA: off"
                                  << "A=off" << false;
        // The later date line counts even if it can't be read, so the good one before it is lost.
        QTest::newRow("second date unreadable") << date + "Date: soon\n" + list << "" << false;
    }
    void followsTheLines()
    {
        QFETCH(QString, text);
        QFETCH(QString, products);
        QFETCH(bool, dated);
        const auto profile = UADProfile::parse(text, zone);
        QStringList found;
        for (auto it = profile->products.begin(); it != profile->products.end(); ++it)
            found << it.key() + '=' + *it;
        QCOMPARE(found.join(' '), products);
        QCOMPARE(profile->date.has_value(), dated);
        // Without the heading the text is no profile at all, even if it has a date.
        QVERIFY(!UADProfile::parse(text.remove("Plug-in Auth"), zone));
    }

    void readsDates()
    {
        const auto time = [&](const char *text) {
            const auto date = UADProfile::parseDate(text, QTimeZone::utc());
            return date ? date->toString("dd HH:mm:ss") : "-";
        };
        // 12 AM is the hour 0, while 12 PM in the next line stays 12.
        QCOMPARE(time("05 Jan 2024 12:00:01AM"), "05 00:00:01");
        QCOMPARE(time("5 Dec 2024 12:00:01PM"), "05 12:00:01");
        // With AM or PM the hour must be 1 to 12, so both 13 PM and 0 AM fail. Impossible days,
        // month names that aren't English and trailing text fail too.
        for (const char *text :
             {"2024-01-05", "5 Jan 2024 13:04:05PM", "5 Jan 2024 25:04:05", "31 Feb 2024 1:04:05AM",
              "5 Jän 2024 1:04:05AM", "5 Jan 2024 1:04:05AM x", "5 Jan 2024 0:04:05AM", ""})
            QCOMPARE(time(text), "-");
    }

    void findsTheNewest()
    {
        TestStudio studio;
        const auto put = [&](const QString &path, int minute) {
            studio.put(path, "");
            QFile file(studio.files.real(path));
            // Qt can set a file's time only while the file is open.
            QVERIFY(file.open(QIODevice::ReadWrite));
            const QDateTime time(QDate(2025, 1, 1), QTime(1, minute), Qt::UTC);
            QVERIFY(file.setFileTime(time, QFileDevice::FileModificationTime));
        };
        const QStringList folders = UADProfile::searchFolders(studio.places);
        QVERIFY(!UADProfile::newest(studio.files, folders));
        // The first two share the minute 5, and the earlier folder wins. The extension may be in
        // capitals.
        put(folders[0] + "/UADSystemProfile 2.TXT", 5);
        put(folders[1] + "/UADSystemProfile.txt", 5);
        put(folders[2] + "/UADSystemProfile-Studio.txt", 4);
        // This name and the next are four minutes newer but must not win: the start of the name is
        // matched with its case, and .bak is no text file.
        put(folders[0] + "/uadsystemprofile.txt", 9);
        put(folders[0] + "/UADSystemProfile.txt.bak", 9);
        QCOMPARE(UADProfile::newest(studio.files, folders)->path,
                 folders[0] + "/UADSystemProfile 2.TXT");
    }
};

QTEST_GUILESS_MAIN(UADProfileTest)
#include "UADProfileTest.moc"
