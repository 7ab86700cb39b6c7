#include "KestovanKit/Profiles/Profile.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/TextRules.h"

#include <QCryptographicHash>

namespace {

QString hashOf(const QJsonObject &object)
{
    const QByteArray bytes = writeJson(object, JsonStyle::Compact);
    const QByteArray digest = QCryptographicHash::hash(bytes, QCryptographicHash::Sha256);
    return "sha256:" + QString::fromLatin1(digest.toHex());
}

} // namespace

QString Profile::computedIntegrity() const
{
    return hashOf({{"settings", toJson(settings)}, {"files", toJson(files)}});
}

Profile::Integrity Profile::integrityState() const
{
    if (!integrity) return Integrity::Unchecked;
    return *integrity == computedIntegrity() ? Integrity::Ok : Integrity::Changed;
}

QString Profile::contentHash() const
{
    QJsonObject content = toJson(*this).toObject();
    content.remove("integrity");
    content.remove("versions");
    return hashOf(content);
}

QStringList Profile::readableExtensions()
{
    return QStringList(AppName::profileExtension) + AppName::previousProfileExtensions;
}

bool Profile::isProfileFile(const QString &path)
{
    return readableExtensions().contains(pathExtension(path).toLower());
}
