#pragma once

#include "Studio/StudioProgram.h"

// The studio's EuControl. What it reads when it starts (its configuration, soft keys and knob
// maps) it writes again when it quits.
class StudioEuControl : public StudioProgram {
public:
    explicit StudioEuControl(Studio &studio);
    ~StudioEuControl() override { m_scope.cancel(); }

    QString configuration() const;
    QString softKeys() const; // a folder
    QString knobMaps() const; // a folder

    QMap<QString, QByteArray> memory;   // its files as it holds them, by path
    std::optional<Alert> asksBeforeEnd; // "Cancel" keeps it up

protected:
    void readFiles() override;
    void openDocument(const QString &) override {}
    QCoro::Task<bool> mayQuit() override;
    QCoro::Task<> writeFiles() override;
};
