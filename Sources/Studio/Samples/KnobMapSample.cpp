/*
 * Builds three knob maps as plain values and turns a map into XML. equalizer(), compressor() and
 * reverb() only fill in a Map; element() walks its layouts, pages and parameters to write one
 * element, and file() adds the XML declaration before it and a line break after it. Texts go into
 * the markup unescaped, so a name with an ampersand must hold the entity already.
 */
#include "Studio/Samples/KnobMapSample.h"

namespace KnobMapSample {

Map equalizer()
{
    QList<QByteArray> bands,
        more{"Input Gain",      "Output Gain",   "Phase Invert",   "High-Pass Freq",
             "High-Pass Slope", "Low-Pass Freq", "Low-Pass Slope", "Analyzer"};
    // The part is the outer loop, so all eight gains come first, then frequencies, Qs and types:
    // index 8 is "Band 1 Freq". The slices for Map_1x8 rely on this order.
    for (const char *part : {" Gain", " Freq", " Q", " Type"})
        for (int band = 1; band <= 8; ++band)
            bands << "Band " + QByteArray::number(band) + part;
    return {"Seven Bands &amp; Filters",
            "6f0b7f52-31c4-4d5e-9d0a-5d1f0c7a1101",
            "EQ",
            {"4C756D65-45513730-53746572", "4C756D65-45513730-4D6F6E6F"},
            {{"Map_4x8", 8, {{bands}, {more}}},
             {"Map_1x8", 8, {{bands.first(8)}, {bands.sliced(8, 8)}}},
             {"Map_Fader", 8, {{more}}}}};
}

Map compressor()
{
    const QList<QByteArray> knobs{"Threshold", "Ratio",   "Attack", "Release",
                                  "Knee",      "Make-Up", "Mix",    "Side-Chain"};
    return {"Bus Glue",
            "6f0b7f52-31c4-4d5e-9d0a-5d1f0c7a1102",
            "Dynamics",
            {"4C756D65-476C7565-53746572"},
            {{"Map_4x2", 2, {{knobs}}}, {"Map_1x8", 8, {{knobs}}}}};
}

Map reverb()
{
    return {"Plate 1962",
            "6f0b7f52-31c4-4d5e-9d0a-5d1f0c7a1103",
            "Inserts",
            {"4C756D65-506C6174-53746572"},
            {{"Map_4x8",
              8,
              {{{"Decay", "Pre-Delay", "Damping", "Width", "Low Cut", "High Cut", "Mod Depth",
                 "Mix"}}}}}};
}

QByteArray element(const Map &map, const QByteArray &indent)
{
    QByteArray text = "<KnobMap>";
    // Writes the line break first, so the element ends without one. "<KnobMap>" itself gets no
    // indent; the caller must have written it.
    const auto line = [&](int level, const QByteArray &content) {
        text += '\n' + indent + QByteArray("  ").repeated(level) + content;
    };
    line(1, "<KnobMapName>" + map.name + "</KnobMapName>");
    line(1, "<KnobMapUID>" + map.uid + "</KnobMapUID>");
    for (const QByteArray &pid : map.pids)
        line(1, "<PID>" + pid + "</PID>");
    line(1, "<KnobMapLayout FC=\"" + map.function + "\">");
    for (const Map::Layout &layout : map.layouts) {
        const bool rows = layout.element.startsWith("Map_4");
        line(2, '<' + layout.element + '>');
        for (const Map::Page &page : layout.pages) {
            line(3, "<Page>");
            for (int i = 0; i < page.parameters.size(); ++i) {
                // With 8 columns, parameter 10 gets COL 2 and ROW 1. Layouts outside Map_4 have no
                // ROW.
                QByteArray tag = "<Knob COL=\"" + QByteArray::number(i % layout.columns) + '"';
                if (rows) tag += " ROW=\"" + QByteArray::number(i / layout.columns) + '"';
                const QByteArray &parameter = page.parameters[i];
                // "Band 1 Gain" loses its last five characters and gets the peer "Band 1 On";
                // "Input Gain" likewise gets "Input On".
                const QByteArray peer =
                    parameter.endsWith(" Gain")
                        ? "<Peer PM=\"1\">" + parameter.chopped(5) + " On</Peer>"
                        : "";
                line(4, tag + " PM=\"1\">" + parameter + peer + "</Knob>");
            }
            line(3, "</Page>");
        }
        line(2, "</" + layout.element + '>');
    }
    line(1, "</KnobMapLayout>");
    line(0, "</KnobMap>");
    return text;
}

QByteArray file(const Map &map)
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n" + element(map) + '\n';
}

} // namespace KnobMapSample
