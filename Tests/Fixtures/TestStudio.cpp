#include "Fixtures/TestStudio.h"

#include <QDir>

// The program's resources are those of the project.
TestStudio::TestStudio() : Studio(folder.path())
{
    const QString contents = files.real(application.path + "/Contents");
    QDir().mkpath(contents);
    QFile::link(QStringLiteral(KESTOVAN_RESOURCES), contents + "/Resources");
}

void TestStudio::put(const QString &path, const QByteArray &bytes)
{
    const QString real = files.real(path);
    QDir().mkpath(QFileInfo(real).path());
    QFile file(real);
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size())
        qFatal("can't write %s", qPrintable(real));
}
