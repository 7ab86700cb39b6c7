#pragma once

#include "Mac/Value.h"

// Stored settings by domain; every value keeps its kind. Main thread.
class Defaults {
public:
    enum class Host { Any, This };
    inline static const QString own; // this program's
    inline static const QString global = QStringLiteral("NSGlobalDomain");

    virtual ~Defaults() = default;

    virtual std::optional<Value> value(const QString &key, const QString &domain = own,
                                       Host host = Host::Any) const = 0;
    // Nothing removes the key.
    virtual void set(const QString &key, std::optional<Value> value, const QString &domain = own,
                     Host host = Host::Any) = 0;
    // Whether what was set has reached the store.
    virtual bool synchronize(const QString &domain = own, Host host = Host::Any) = 0;
    // As an application looks a key up: global for this host first, then for any.
    std::optional<Value> search(const QString &key) const
    {
        if (auto here = value(key, global, Host::This)) return here;
        return value(key, global, Host::Any);
    }

    // Of another kind counts as absent.
    template <class T>
    std::optional<T> get(const QString &key) const
    {
        const auto stored = value(key);
        return stored ? stored->template as<T>() : std::nullopt;
    }
};
