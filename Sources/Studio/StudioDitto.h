#pragma once

#include "Studio/StudioFiles.h"

// "/usr/bin/ditto -c -k --keepParent FOLDER ZIP": its exit status.
int ditto(const StudioFiles &files, const QStringList &arguments);
