#pragma once

#include <QProperty>
#include <optional>

// Changes a record that views follow: they see it whole, before and after.
template <class Record, class How>
void change(QProperty<Record> &property, How how)
{
    Record now = property.value();
    how(now);
    property = std::move(now);
}

// Nothing happens while there is none.
template <class Record, class How>
void change(QProperty<std::optional<Record>> &property, How how)
{
    auto now = property.value();
    if (!now) return;
    how(*now);
    property = std::move(now);
}
