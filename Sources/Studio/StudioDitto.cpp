/*
 * Packs a folder into a ZIP archive and answers as an exit status, 0 for success and 1 for
 * anything else. ditto checks the arguments, opens the archive and walks the folder, while add
 * writes one entry per item. The first failure ends the walk, and the archive's error is read
 * after closing, which writes its directory.
 */
#include "Studio/StudioDitto.h"

#include "KestovanKit/Base/TextRules.h"

#include <QDirIterator>
#include <quazip/quazip.h>
#include <quazip/quazipfile.h>

static bool add(QuaZip &zip, const QFileInfo &file, const QString &name)
{
    // In a ZIP a trailing slash marks a folder, which has no data of its own.
    const QString entry = file.isDir() ? name + u'/' : name;
    QuaZipNewInfo about(entry, file.filePath());
    about.setPermissions(file.permissions());
    QuaZipFile packed(&zip);
    if (!packed.open(QIODevice::WriteOnly, about)) return false;
    if (!file.isDir()) {
        QFile from(file.filePath());
        if (!from.open(QIODevice::ReadOnly)) return false;
        while (!from.atEnd())
            if (packed.write(from.read(1 << 20)) <= 0) return false;
    }
    packed.close();
    return packed.getZipError() == 0;
}

int ditto(const StudioFiles &files, const QStringList &arguments)
{
    const QStringList paths = arguments.mid(arguments.size() - 2);
    if (paths.size() < 2 || !arguments.contains("-c") || !arguments.contains("-k")) return 1;
    const QString folder = files.real(paths[0]);
    if (!QFileInfo(folder).isDir()) return 1;
    // For /a/Show, the file x becomes Show/x with --keepParent and plain x without.
    const QString above = arguments.contains("--keepParent") ? lastComponent(paths[0]) : QString();

    QuaZip zip(files.real(paths[1]));
    zip.setUtf8Enabled(true);
    if (!zip.open(QuaZip::mdCreate)) return 1;
    bool good = above.isEmpty() || add(zip, QFileInfo(folder), above);
    QDirIterator all(folder,
                     QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks,
                     QDirIterator::Subdirectories);
    while (good && all.hasNext()) {
        all.next();
        const QString below = QDir(folder).relativeFilePath(all.filePath());
        good = add(zip, all.fileInfo(), above.isEmpty() ? below : above + u'/' + below);
    }
    zip.close();
    return good && zip.getZipError() == 0 ? 0 : 1;
}
