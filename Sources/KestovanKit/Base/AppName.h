#pragma once

#include "Mac/Mac.h"

// The program's names and folders. A value made where it is needed.
class AppName {
public:
    explicit AppName(const AnyThread &mac) : m_mac(mac) {}

    inline static const QString folder = QStringLiteral("Kestovan");
    inline static const QString loaderName = QStringLiteral("Ostrelle");
    inline static const QStringList previousLoaderNames{QStringLiteral("Kestovan Loader")};
    inline static const QString profileExtension = QStringLiteral("kestovan");
    inline static const QStringList previousProfileExtensions{QStringLiteral("json")};
    inline static const QString rigsExtension = QStringLiteral("kestovan-rigs");

    // Where SoundFlow's store offers the program's scripts; nothing while it doesn't.
    inline static const std::optional<QString> soundFlowStoreURL;

    QString display() const;
    QString possessive() const;
    QString urlScheme() const;
    // In the portable loader: the main application's name and identifier.
    QString mainApp() const;
    std::optional<QString> mainBundleId() const;

    // Neither is made by asking for it.
    QString documentsFolder() const { return m_mac.places.documents() + u'/' + folder; }
    QString supportFolder() const { return m_mac.places.applicationSupport() + u'/' + folder; }

private:
    std::optional<QString> text(const char *key) const;
    const AnyThread m_mac;
};
