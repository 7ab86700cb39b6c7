#pragma once

#include "KestovanApp/Model/Base/Common.h"
#include "KestovanKit/Updates/UpdateCheck.h"

// Looks for a newer version of the program: shortly after the start, then once a day.
class Updates {
public:
    explicit Updates(Common &common);

    std::optional<UpdateCheck::Latest> updateOffer() const { return m_offer; }
    std::optional<QString> updateTitle() const; // "Kestovan 1.4 is available"
    qint64 runningBuild() const;                // 0: unknown

    void startUpdateChecks();
    // A check that fails changes nothing, and nobody hears of it.
    QCoro::Task<> checkForUpdate();
    void dismissUpdate(); // this build isn't offered again
    void openUpdate();    // the page to download it from
    void openNotes();

private:
    QCoro::Task<> checkDaily();

    Common &m_common;
    QProperty<std::optional<UpdateCheck::Latest>> m_offer;
    Scope m_scope;
};
