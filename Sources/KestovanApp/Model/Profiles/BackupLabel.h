#pragma once

#include "Mac/Mac.h"

// "Mar 14, 2025, 10:26 AM · before “Anna”": when a backup was made, and why.
QString backupLabel(Mac &mac, const QString &backup);
