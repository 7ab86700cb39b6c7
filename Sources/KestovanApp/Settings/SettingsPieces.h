#pragma once

#include "KestovanApp/Layout/Pieces.h"

// What the pages of the settings are made of.
namespace SettingsPieces {

Line caption(const QString &text, Tone tone = Tone::Secondary);
// A panel of rows under a heading, with a note below.
Part section(const QString &title, const QList<Part> &rows, const QString &note = {});
// A control with what it does below.
Part explained(const QString &key, const QList<Part> &parts);
// What something is, with its buttons at the trailing edge.
Part item(const QString &title, const QString &note, const QList<Part> &controls,
          const Cell::Mark &mark = {}, const QString &help = {});
Action toggle(const QString &title, bool on, std::function<void(bool)> set, bool enabled = true);

} // namespace SettingsPieces
