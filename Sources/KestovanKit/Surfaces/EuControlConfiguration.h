#pragma once

#include "KestovanKit/Base/Markup.h"

// The text of "EuControl.cfg": options in sections. Names and values stay as they are written
// there, marked-up characters included.
class EuControlConfiguration {
public:
    explicit EuControlConfiguration(QByteArray text);

    QMap<QString, QString> options() const; // by "Section/Option"
    std::optional<QString> version() const; // of EuControl
    struct Key {
        QString section, option;
    };
    static Key parts(const QString &key);

    // The text with these values, every other byte as it was. Throws PrefsError.
    QByteArray with(const QMap<QString, QString> &values) const;

private:
    void place(Edits &edits, const QString &section, const QList<QByteArray> &options) const;

    Markup m_text;
    QMap<QString, Markup::Element> m_options;  // where a key occurs twice, the later one holds
    QMap<QString, Markup::Element> m_sections; // where options can be added
};
