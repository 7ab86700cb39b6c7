/*
 * Describes the machine the program believes it runs on: its folders, its system and its screens.
 * Most of it sits in public fields that can be changed at any time and are read afresh by each
 * getter.
 */
#pragma once

#include "Mac/FileOps.h"
#include "Mac/Places.h"
#include "Mac/Screens.h"
#include "Mac/SystemInfo.h"

#include <atomic>

// The home folder is fixed when this is made, whereas the port can change later.
class StudioPlaces : public Places {
public:
    explicit StudioPlaces(QString home) : m_home(std::move(home)) {}
    QString home() const override { return m_home; }
    QString temporary() const override { return "/private/tmp"; }
    QString startupVolume() const override { return "Macintosh HD"; }
    quint16 scriptingPort() const override { return port; }
    // Atomic, so it can be set while another thread reads it.
    std::atomic<quint16> port = 0; // nobody listens there

private:
    const QString m_home;
};

class StudioSystem : public SystemInfo {
public:
    QString osVersion() const override { return version; }
    QString model() const override { return machine; }
    QString hostName() const override { return host; }
    std::optional<QString> computerName() const override { return name; }
    QLocale locale() const override { return language; }
    QString uuid() override;
    std::optional<QDateTime> bootTime() const override { return boot; }
    std::optional<QDateTime> consoleLogin() const override { return login; }

    QString version = "15.3.1", machine = "Mac14,13", host = "studio-a";
    std::optional<QString> name = "Studio A";
    QLocale language{QLocale::English, QLocale::UnitedStates};
    // Empty until StudioLogin reads back stored times or makes the first ones.
    std::optional<QDateTime> boot, login;
};

class StudioScreens : public Screens {
public:
    QList<Screen> all() const override { return screens; }
    // Both areas start at the same corner; the second is 25 less high, 1415 against 1440.
    QList<Screen> screens{{QRectF(0, 0, 2560, 1440), QRectF(0, 0, 2560, 1415)}};
};
