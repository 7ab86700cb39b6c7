/*
 * Reads the program's names from its bundle's information and falls back on fixed ones where an
 * entry is missing or of another type, except for the main application's identifier, which is then
 * nothing.
 */
#include "KestovanKit/Base/AppName.h"

#include "KestovanKit/Base/TextRules.h"

std::optional<QString> AppName::text(const char *key) const
{
    const auto value = m_mac.application.info(QLatin1StringView(key));
    return value ? value->as<QString>() : std::nullopt;
}

QString AppName::display() const
{
    // Outside an app bundle, or with an empty display name, the program goes by its folder's name.
    if (pathExtension(m_mac.application.bundle()) == u"app")
        if (const auto name = text("CFBundleDisplayName"); name && !name->isEmpty()) return *name;
    return folder;
}

QString AppName::possessive() const
{
    const QString name = display();
    return name + (name.endsWith(u's') ? "'" : "'s");
}

// Takes the first scheme of the first URL type; a gap at any level, down to an empty string, ends
// at the fixed one.
QString AppName::urlScheme() const
{
    const auto types = m_mac.application.info("CFBundleURLTypes");
    const auto list = types ? types->as<Value::List>() : std::nullopt;
    const auto first =
        list && !list->isEmpty() ? list->first().as<Value::Dictionary>() : std::nullopt;
    const auto entry =
        first ? first->constFind("CFBundleURLSchemes") : Value::Dictionary::const_iterator();
    if (first && entry != first->constEnd()) {
        const auto schemes = entry->as<Value::List>();
        const auto scheme =
            schemes && !schemes->isEmpty() ? schemes->first().as<QString>() : std::nullopt;
        if (scheme && !scheme->isEmpty()) return *scheme;
    }
    return QStringLiteral("kestovan");
}

QString AppName::mainApp() const
{
    return text("KVMainAppName").value_or(display());
}

std::optional<QString> AppName::mainBundleId() const
{
    return text("KVMainBundleID");
}
