#pragma once

#include <QByteArray>
#include <QFileInfo>
#include <QTemporaryDir>

// Gives the fuzzer good files to start from. For LLVMFuzzerInitialize.
inline int addSeeds(int *argc, char ***argv, const QList<QByteArray> &seeds)
{
    // One file is to be run again.
    if (std::any_of(*argv + 1, *argv + *argc,
                    [](const char *path) { return QFileInfo(path).isFile(); }))
        return 0;
    static QTemporaryDir folder;
    for (qsizetype i = 0; i < seeds.size(); ++i) {
        QFile file(folder.filePath(QString::number(i)));
        if (!file.open(QIODevice::WriteOnly) || file.write(seeds[i]) != seeds[i].size()) return 1;
    }
    static QByteArray path = folder.path().toLocal8Bit();
    static std::vector<char *> arguments(*argv, *argv + *argc);
    arguments.push_back(path.data());
    *argc = int(arguments.size());
    arguments.push_back(nullptr);
    *argv = arguments.data();
    return 0;
}
