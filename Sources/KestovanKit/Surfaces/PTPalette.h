#pragma once

#include "Mac/Mac.h"

#include <QHash>

// The colours behind Pro Tools' colour numbers, from "pt-palette.json". Without the file no
// number has a colour.
class PTPalette {
public:
    struct Color {
        double red = 0, green = 0, blue = 0; // 0 to 1
        bool operator==(const Color &) const = default;
    };

    explicit PTPalette(Mac &mac);

    std::optional<Color> trackList(int index) const { return find(m_trackList, index); }
    std::optional<Color> swatch(int index) const { return find(m_swatch, index); }
    // "FF8000" or "#FF8000"
    static std::optional<Color> rgb(const QString &text);

private:
    using Table = QMap<QString, QString>;
    static std::optional<Color> find(const Table &table, int index);

    Table m_trackList, m_swatch;
};
