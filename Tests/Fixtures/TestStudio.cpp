#include "Fixtures/TestStudio.h"

// The program's resources are those of the project.
TestStudio::TestStudio() : Studio(folder.path())
{
    useResources(QStringLiteral(KESTOVAN_RESOURCES));
}
