#pragma once

#include "StudioPrograms/Kestovan.h"
#include "StudioPrograms/Ostrelle.h"

// One program on the studio Mac: there while it runs.
template <class Program>
class Started {
public:
    Started(Studio &studio, const QString &bundleId) : m_studio(studio)
    {
        StudioSeat::install(studio, bundleId, [this](const QString &bundle) { start(bundle); });
    }
    ~Started()
    {
        m_program.reset();
        // What answers this work may run on this very thread.
        m_studio.runUntil([this] { return !m_studio.background.busy(); });
    }
    Program *operator->() const { return m_program.get(); }
    explicit operator bool() const { return bool(m_program); }
    Event<> started;
    Event<QString> failed; // to start, and why

private:
    void start(const QString &bundle)
    {
        if (m_place) return;
        m_place = std::make_unique<OnScreen>(m_studio, bundle);
        m_place->application().onTerminate = [this] { end(); };
        try {
            m_program = std::make_unique<Program>(*m_place);
            started.notify();
        } catch (const Failure &failure) {
            const auto damage = damagedInstall(m_place->mac());
            failed.notify(damage.value_or(failure.text()));
        }
    }
    // What it still does in the background uses its place.
    QCoro::Task<> end()
    try {
        co_await m_studio.clock.sleep(m_scope, Clock::Duration(0)); // it is the caller
        m_program.reset();
        const auto place = std::move(m_place);
        if (place) place->leave();
        while (m_studio.background.busy())
            co_await m_studio.clock.sleep(m_scope, Clock::Duration(20));
    } catch (const Cancelled &) {
        // The studio is going.
    }

    Studio &m_studio;
    std::unique_ptr<OnScreen> m_place;
    std::unique_ptr<Program> m_program;
    Scope m_scope;
};

// The programs that people, URLs and other programs can start on the studio Mac.
struct StudioPrograms {
    explicit StudioPrograms(Studio &studio);
    Started<Kestovan> kestovan;
    Started<Ostrelle> ostrelle;
};
