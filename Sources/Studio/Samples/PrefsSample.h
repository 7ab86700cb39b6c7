#pragma once

#include "Mac/Mac.h"

#include <QMap>

// Makes a file "Pro Tools Prefs". What isn't given is as in a fresh Pro Tools.
struct PrefsSample {
    QMap<QString, QStringList> settings; // by label: one hexadecimal text per span
    QMap<QString, QString> live;         // Options menu, by id: the value's name
    QStringList recentSessions;          // "/Users/anna/Music/Song.ptx"
    quint16 layout = 3;                  // of the blocks that hold settings
    int otherBlocks = 40;                // windows, I/O labels and the like
    int otherSize = 120;                 // bytes in each

    // 5 MB in 20,000 blocks.
    static PrefsSample large()
    {
        PrefsSample sample;
        sample.otherBlocks = 20'000;
        sample.otherSize = 250;
        return sample;
    }
    // Reads the maps that come with the program.
    QByteArray bytes(Mac &mac) const;

    // The preferences once a session was opened: it leads the recent ones.
    static QByteArray afterOpening(const QString &session, const QByteArray &prefs,
                                   const QString &startupVolume);
};

// Pro Tools' plain-text settings files.
namespace PrefsTexts {

QString hotkeys(const QMap<QString, QString> &keysByCommand);
QString tags(const QStringList &tags);

} // namespace PrefsTexts
