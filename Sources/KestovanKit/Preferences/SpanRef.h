#pragma once

#include "KestovanKit/Base/Record.h"

// Where a setting's bytes lie: in a field of a block of Pro Tools' preferences file.
struct SpanRef {
    QString block; // "2103#0"
    QString field; // "2103/options", a path of the block schema
    int at = 0;
    int length = 0; // `toFieldEnd` for what has no fixed length: a list of plug-ins, a text

    static constexpr int toFieldEnd = 0;

    template <class Members>
    static void members(Members &m)
    {
        m("block", &SpanRef::block);
        m("field", &SpanRef::field);
        m("at", &SpanRef::at);
        m("length", &SpanRef::length);
    }
    bool operator==(const SpanRef &) const = default;
};

// Where a setting's control lies in Pro Tools' Preferences window, when its own names don't say.
struct ScreenRef {
    std::optional<QString> label;
    std::optional<QString> row;

    template <class Members>
    static void members(Members &m)
    {
        m("label", &ScreenRef::label);
        m("row", &ScreenRef::row);
    }
    bool operator==(const ScreenRef &) const = default;
};
