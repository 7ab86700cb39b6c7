#pragma once

#include <QProcess>
#include <QTemporaryDir>
#include <clocale>

// While it lives, the program runs under a locale that writes 1.5 as "1,5".
class CommaLocale {
public:
    CommaLocale()
    {
        QProcess::execute("localedef", {"--no-archive", "-f", "UTF-8", "-i", "de_DE",
                                        m_folder.filePath("de_DE.UTF-8")});
        qputenv("LOCPATH", m_folder.path().toUtf8());
        setlocale(LC_ALL, "de_DE.UTF-8");
    }
    ~CommaLocale()
    {
        qunsetenv("LOCPATH");
        setlocale(LC_ALL, "C.UTF-8");
    }
    // False where the system has no such locale.
    bool works() const { return QByteArray(localeconv()->decimal_point) == ","; }

private:
    QTemporaryDir m_folder;
};
