/*
 * Looks up name and width by code; the code is not the width, as 3 and 4 both have four channels,
 * and `any` has no entry.
 */
#include "KestovanKit/Preferences/StemFormat.h"

const QMap<qint64, StemFormat> &StemFormat::table()
{
    static const QMap<qint64, StemFormat> formats{
        {0, {"mono", 1}}, {1, {"stereo", 2}},   {2, {"LCR", 3}},       {3, {"Quad", 4}},
        {4, {"LCRS", 4}}, {5, {"5.0", 5}},      {6, {"5.1", 6}},       {7, {"6.0", 6}},
        {8, {"6.1", 7}},  {9, {"7.0 SDDS", 7}}, {10, {"7.1 SDDS", 8}}, {11, {"7.0", 7}},
        {12, {"7.1", 8}},
    };
    return formats;
}
