#pragma once

#include <QMap>
#include <QString>

// Pro Tools' codes for channel widths.
struct StemFormat {
    QString name;
    int channels = 0;

    static constexpr qint64 any = 4294967295;
    static const QMap<qint64, StemFormat> &table();
};
