/*
 * Loads the colour tables once, when the palette is made, and turns a colour number into red,
 * green and blue by way of its hexadecimal text; an unknown number gives nothing.
 */
#include "KestovanKit/Surfaces/PTPalette.h"

#include "KestovanKit/Base/Bytes.h"
#include "KestovanKit/Base/PackageResources.h"

PTPalette::PTPalette(const AnyThread &mac)
{
    try {
        m_tables = decode<Tables>(PackageResources::read(mac, "pt-palette", "json"));
    } catch (const Failure &) {
        // Whoever draws has a grey of its own.
    }
}

std::optional<PTPalette::Color> PTPalette::find(const QMap<QString, QString> &table, int index)
{
    const auto found = table.constFind(QString::number(index));
    return found == table.constEnd() ? std::nullopt : rgb(*found);
}

std::optional<PTPalette::Color> PTPalette::rgb(const QString &text)
{
    const auto parts = bytesFromHex(text.startsWith(u'#') ? text.mid(1) : text);
    if (!parts || parts->size() != 3) return {};
    // Without the cast a byte above 127 could count as negative. "FF8000" gives 1, about 0.502,
    // and 0.
    const auto part = [&](int i) { return quint8((*parts)[i]) / 255.0; };
    return Color{part(0), part(1), part(2)};
}
