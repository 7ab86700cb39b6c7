/*
 * Two views of one settings store. StudioDefaults holds the cache and the files; StudioOwnDefaults
 * keeps no settings itself and forwards to another Defaults, putting its own domain in place of
 * own. So several programs can share one cache, each with different settings under the same call.
 * The wrapped store must outlive the wrapper, which holds a reference.
 */
#pragma once

#include "Mac/Defaults.h"
#include "Studio/StudioFiles.h"

#include <QSet>

// Settings by domain, each domain a property list in the user's Preferences folder.
class StudioDefaults : public Defaults {
public:
    StudioDefaults(StudioFiles &files, QString preferences);

    std::optional<Value> value(const QString &key, const QString &domain = own,
                               Host host = Host::Any) const override;
    void set(const QString &key, std::optional<Value> value, const QString &domain = own,
             Host host = Host::Any) override;
    bool synchronize(const QString &domain = own, Host host = Host::Any) override;

    // The files that hold the domains.
    QString path(const QString &domain, Host host) const;
    QStringList stored() const;

    // What own stands for when the store is used directly; changing it later points own at another
    // file.
    QString ownDomain = "com.kestovan.Kestovan";

private:
    using Entries = Value::Dictionary;
    // Const because a plain read may have to fill the cache, which is mutable for that.
    Entries &entries(const QString &domain, Host host) const;

    StudioFiles &m_files;
    const QString m_folder;
    mutable QMap<QString, Entries> m_domains; // by path
    // Paths with changes that aren't on disk yet.
    QSet<QString> m_unsaved;
};

// The same store as one program sees it, with a domain of its own.
class StudioOwnDefaults : public Defaults {
public:
    StudioOwnDefaults(Defaults &all, QString domain) : m_all(all), m_domain(std::move(domain)) {}

    std::optional<Value> value(const QString &key, const QString &domain = own,
                               Host host = Host::Any) const override
    {
        return m_all.value(key, named(domain), host);
    }
    void set(const QString &key, std::optional<Value> value, const QString &domain = own,
             Host host = Host::Any) override
    {
        m_all.set(key, std::move(value), named(domain), host);
    }
    bool synchronize(const QString &domain = own, Host host = Host::Any) override
    {
        return m_all.synchronize(named(domain), host);
    }

private:
    QString named(const QString &domain) const { return domain == own ? m_domain : domain; }
    Defaults &m_all;
    const QString m_domain;
};
