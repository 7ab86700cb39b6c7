#pragma once

#include <QString>
#include <exception>

// A failure whose text is a finished sentence for the person who uses the program.
class Failure : public std::exception {
public:
    explicit Failure(QString text) : m_text(std::move(text)), m_utf8(m_text.toUtf8()) {}
    const QString &text() const { return m_text; }
    const char *what() const noexcept override { return m_utf8.constData(); }

private:
    QString m_text;
    QByteArray m_utf8;
};

// The wait was given up: its owner is gone or the person cancelled.
class Cancelled : public Failure {
public:
    Cancelled() : Failure(QStringLiteral("Cancelled.")) {}
};
