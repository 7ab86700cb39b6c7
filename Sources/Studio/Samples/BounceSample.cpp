/*
 * Writes the bounce settings as one block whose end depends on which optional values are there.
 */
#include "Studio/Samples/BounceSample.h"

using namespace BlockFile;

Block BounceSample::block() const
{
    QList<QByteArray> parts;
    for (const QString &part : folder)
        parts += text(part);
    // Bytes of unknown meaning aren't zero, so that a change of them shows.
    QByteArray payload = "\x01\x07" + number(type, 1) + number(fileFormat, 1) +
                         number(bitDepth, 1) + "\x09" + number(sampleRate) +
                         QByteArray(16, '\x05') + number(destination, 1) + list(parts) +
                         text(fileName);
    // Each condition repeats those before it, so a value after a missing one is dropped even if it
    // is set.
    if (subfolder) payload += number(subfolder->size()) + *subfolder;
    if (subfolder && padToFrame) payload += number(*padToFrame, 1);
    if (subfolder && padToFrame && secondType) payload += "\x02\x06" + *secondType;
    return {12, 0x204B, payload};
}
