#pragma once

#include <optional>

// What follows from some facts, made anew when they are others.
template <class Facts, class T>
class Remembered {
public:
    template <class Make>
    const T &of(Facts facts, Make make)
    {
        if (m_facts != facts) {
            m_result = make();
            m_facts = std::move(facts);
        }
        return m_result;
    }
    void forget() { m_facts.reset(); }

private:
    std::optional<Facts> m_facts;
    T m_result;
};
