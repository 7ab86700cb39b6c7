#pragma once

#include "KestovanKit/Base/Record.h"
#include "Mac/Mac.h"

// The colours behind Pro Tools' colour numbers, from "pt-palette.json". Without the file no
// number has a colour.
class PTPalette {
public:
    struct Color {
        double red = 0, green = 0, blue = 0; // 0 to 1
        bool operator==(const Color &) const = default;
    };

    explicit PTPalette(const AnyThread &mac);

    std::optional<Color> trackList(int index) const { return find(m_tables.trackList, index); }
    std::optional<Color> swatch(int index) const { return find(m_tables.swatch, index); }
    // "FF8000" or "#FF8000"
    static std::optional<Color> rgb(const QString &text);

private:
    struct Tables {
        QMap<QString, QString> swatch, trackList;

        template <class Members>
        static void members(Members &m)
        {
            m("swatch", &Tables::swatch);
            m("trackList", &Tables::trackList);
        }
    };
    static std::optional<Color> find(const QMap<QString, QString> &table, int index);

    Tables m_tables;
};
