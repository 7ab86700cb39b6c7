#pragma once

#include "Mac/Scripts.h"
#include "Studio/StudioFinder.h"

#include <QRegularExpression>

// One script addressed to the Finder. It is read whole before its first statement runs, so one
// with anything unknown in it does nothing.
class StudioFinderScript {
public:
    StudioFinderScript(Studio &studio, StudioFinder &finder) : m_studio(studio), m_finder(finder) {}
    Scripts::Result run(const QString &source);

private:
    struct Problem {
        int error;
        QString message;
    };
    using Words = QRegularExpressionMatch;
    using Step = std::function<void()>;                                       // throws Problem
    using Statement = std::pair<QString, std::function<void(const Words &)>>; // by its pattern

    QList<Statement> known();
    Step understood(const QString &line);
    QString runAll(const QStringList &lines);
    QString describeWindows() const;
    int existing(int id) const;
    int front() const;
    QString folder(const QString &quotedPath) const;

    Studio &m_studio;
    StudioFinder &m_finder;
    QString m_value;
    int m_window = 0; // what the script calls "w"
};
