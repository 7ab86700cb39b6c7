/*
 * Keeps the texts of work in the background and gives the latest one, but only for work that has
 * lasted 300 milliseconds, so that quick work doesn't flash up. The Subscription from tell stands
 * for the work: its end takes the text back. The count rises at once, so isAnything can be true
 * while now is still empty.
 */
#pragma once

#include "Mac/Clock.h"

#include <QProperty>
#include <QStringList>
#include <optional>

// What goes on in the background, told once it takes a while.
class Underway {
public:
    explicit Underway(Clock &clock) : m_clock(clock) {}

    std::optional<QString> now() const
    {
        const QStringList &texts = m_texts.value();
        return texts.isEmpty() ? std::nullopt : std::optional(texts.last());
    }
    // For as long as the subscription lives.
    [[nodiscard]] Subscription tell(const QString &text)
    {
        struct Telling {
            Subscription later;
            bool told = false;
        };
        const auto telling = std::make_shared<Telling>();
        // The callback holds Telling weakly, because Telling owns this timer's subscription and
        // the two could otherwise keep each other alive.
        telling->later = m_clock.after(std::chrono::milliseconds(300),
                                       [this, text, telling = std::weak_ptr(telling)] {
                                           m_texts = m_texts.value() + QStringList{text};
                                           telling.lock()->told = true;
                                       });
        ++m_count;
        return Subscription([this, text, telling] {
            // The timer goes first, so that it can't add the text after the removal below.
            telling->later.reset();
            if (telling->told) {
                QStringList left = m_texts;
                // Removes one entry only: other work may be telling the same text.
                left.removeOne(text);
                m_texts = left;
            }
            if (!--m_count) ended.notify();
        });
    }
    bool isAnything() const { return m_count > 0; } // told or not
    Event<> ended;                                  // the last of them

private:
    Clock &m_clock;
    QProperty<QStringList> m_texts;
    int m_count = 0;
};
