#pragma once

#include <QList>
#include <QString>

class Studio;

// Makes EuControl's files as it writes them. Texts go in as they are, so marked-up ones must be
// escaped already.
namespace EuControlSample {

struct Section {
    QString name;
    QList<std::pair<QString, QString>> options; // none: an empty element
};
QByteArray configuration(const QList<Section> &sections, const QString &version = "2024.10.0.12");

struct SoftKey {
    QString control; // "SoftKey1"
    QString label;
    QStringList commands;
};
// One section with one bank.
QByteArray softKeySet(const QString &section, const QList<SoftKey> &keys);

} // namespace EuControlSample

// EuControl as it has been used in this studio for a while.
void installEuControl(Studio &studio);
