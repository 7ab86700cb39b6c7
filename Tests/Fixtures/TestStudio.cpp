#include "Fixtures/TestStudio.h"

// The program's resources are those of the project.
TestStudio::TestStudio() : Studio(folder.path())
{
    useResources(QStringLiteral(KESTOVAN_RESOURCES));
}

QByteArray fixture(const QString &name)
{
    QFile file(QStringLiteral(KESTOVAN_FIXTURES "/") + name);
    if (!file.open(QIODevice::ReadOnly)) qFatal("no fixture %s", qPrintable(name));
    return file.readAll();
}
