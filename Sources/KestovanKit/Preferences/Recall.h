#pragma once

#include <array>

// Whether a load writes a setting, or the profile only keeps it.
enum class Recall { Recall, Stored };
constexpr std::array<const char *, 2> jsonNames(Recall)
{
    return {"recall", "stored"};
}
