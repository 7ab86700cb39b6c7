#pragma once

#include "KestovanKit/Base/Reachability.h"
#include "KestovanKit/Base/TextRules.h"

// Work on one file, in turn with all else on its volume, and waited for to its end.
template <class Work, class T = std::invoke_result_t<Work>>
QCoro::Task<T> inTurn(Reachability &reachability, Scope &scope, QString file, Work work)
{
    return reachability.write(scope, parentFolder(file), std::move(work));
}
