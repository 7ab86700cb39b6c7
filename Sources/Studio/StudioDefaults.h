#pragma once

#include "Mac/Defaults.h"
#include "Mac/FileOps.h"

#include <QSet>

// Settings by domain, each domain a property list in the user's Preferences folder.
class StudioDefaults : public Defaults {
public:
    StudioDefaults(FileOps &files, QString preferences);

    std::optional<Value> value(const QString &key, const QString &domain = own,
                               Host host = Host::Any) const override;
    void set(const QString &key, std::optional<Value> value, const QString &domain = own,
             Host host = Host::Any) override;
    bool synchronize(const QString &domain = own, Host host = Host::Any) override;

    // The files that hold the domains.
    QString path(const QString &domain, Host host) const;
    QStringList stored() const;

    QString ownDomain = "com.kestovan.Kestovan";

private:
    using Entries = Value::Dictionary;
    Entries &entries(const QString &domain, Host host) const;

    FileOps &m_files;
    const QString m_folder;
    mutable QMap<QString, Entries> m_domains; // by path
    QSet<QString> m_unsaved;
};
