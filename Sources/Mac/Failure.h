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
// Not a Failure, so that a loop which shrugs off failures ends with its owner.
class Cancelled : public std::exception {
public:
    const char *what() const noexcept override { return "Cancelled."; }
};
