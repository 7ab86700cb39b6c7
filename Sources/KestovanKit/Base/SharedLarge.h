#pragma once

#include "Mac/Background.h"

#include <QCoreApplication>
#include <QThread>

// For a value so large that freeing it takes a while: when the last reference to it goes on the
// main thread, a worker does that. `background` outlives it.
template <class T>
std::shared_ptr<const T> sharedLarge(Background &background, T value)
{
    return {new T(std::move(value)), [&background](const T *value) {
                const auto *program = QCoreApplication::instance();
                if (program && QThread::currentThread() == program->thread())
                    background.run(
                                  Background::Queue::General, [value] { delete value; }, [] {})
                        .reset();
                else
                    delete value;
            }};
}
