#pragma once

#include "KestovanApp/Model/LogSummary.h"

// One zip file with all that helps to find out what went wrong, made when the person asks for it.
class Diagnostics {
public:
    Diagnostics(Common &common, Library &library, ProToolsPrefs &prefs);

    QCoro::Task<> exportLogs();
    // An earlier file at that place stays until the new one is complete. Throws Failure.
    QCoro::Task<> writeLogs(QString zip);
    // Reads the preferences anew.
    QString logSummary();

private:
    // Copies what can be copied into the folder.
    QCoro::Task<> gather(QString folder);
    QCoro::Task<> copyInto(QString folder, QString file);
    QStringList filesIn(const QString &folder) const;
    QStringList recentReports() const;
    LogFacts facts() const;

    Common &m_common;
    Library &m_library;
    ProToolsPrefs &m_prefs;
    Scope m_scope;
};
