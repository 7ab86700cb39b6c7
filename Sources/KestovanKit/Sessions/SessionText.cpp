#include "KestovanKit/Sessions/SessionText.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/TextRules.h"

SessionText::Found SessionText::around(QByteArrayView bytes, qsizetype at)
{
    // A text has no zero byte, and the length before it ends with one.
    qsizetype start = at;
    while (start > 0 && bytes[start - 1] != 0)
        --start;
    const qsizetype zero = bytes.indexOf('\0', at);
    const qsizetype end = zero < 0 ? bytes.size() : zero;

    const auto length = Bytes(bytes).u32le(start - 4);
    if (length && *length > at - start && *length <= end - start)
        if (const auto text = decodeUtf8(bytes.sliced(start, *length).toByteArray()))
            return {text, start + *length};
    return {{}, end};
}
