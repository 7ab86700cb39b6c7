#pragma once

#include <QThreadPool>
#include <memory>

// A value that windows share and that takes longer than a frame to free: whoever lets go of it last
// leaves that to a worker.
template <class T, class... From>
std::shared_ptr<const T> makeLarge(From &&...from)
{
    return {new T(std::forward<From>(from)...), [](const T *value) {
                QThreadPool::globalInstance()->start([value] { delete value; });
            }};
}
