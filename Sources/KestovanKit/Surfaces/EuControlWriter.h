#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Surfaces/EuControl.h"
#include "KestovanKit/Surfaces/EuControlChanges.h"

namespace EuControl {

// Writes all the changes or none, and gives what undoes them, one for each file. Refuses
// EuControl's own files while it runs, and names that lead out of its folders. Throws Failure.
SafeWriter::Receipts write(const AnyThread &mac, SafeWriter &writer, const QList<Change> &changes,
                           const Paths &paths, const QString &backupLabel,
                           const SafeWriter::BackUp &backUp = {},
                           const SafeWriter::Ready &beforeReplacing = {});

} // namespace EuControl
