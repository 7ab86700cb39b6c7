/*
 * Throws a Failure with a fixed message and never returns.
 */
#pragma once

#include "Mac/Failure.h"

[[noreturn]] inline void notBuilt()
{
    throw Failure(QStringLiteral("This isn't built yet."));
}
