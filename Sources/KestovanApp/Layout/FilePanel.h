/*
 * Holds the state of one panel for opening or saving, from which its sheet is built; the answer is
 * to be read once the panel has finished.
 */
#pragma once

#include "KestovanApp/Layout/Sheets.h"

// Chooses files or folders, or a place for a new file.
class FilePanel : public Sheets::Asked {
public:
    FilePanel(const Sheets::Disk &disk, OpenPanel panel);
    FilePanel(const Sheets::Disk &disk, SavePanel panel);
    Sheet sheet() override;

    QStringList answer; // empty: cancelled

private:
    struct Entry {
        QString name;
        FileInfo info;
    };
    void go(const QString &folder);
    void begin(QCoro::Task<> task);
    QCoro::Task<> read(QString folder);
    void press(const QString &name);
    void choose();
    QString folderOnTheWay() const;
    bool isReady() const;
    QCoro::Task<> save(QString file);
    QCoro::Task<> makeFolder(QString name);
    bool isPackage(const Entry &entry) const;
    bool fits(const Entry &entry) const;
    QString path(const QString &name) const;
    QString savePath() const;
    QList<Row> rows() const;
    QList<Row> places() const;
    Sheet replaceSheet();

    const Sheets::Disk m_disk;
    const OpenPanel m_open;
    // Has a value only when saving. It stands after m_open and before m_name, whose initialisers
    // rely on that order.
    const std::optional<SavePanel> m_save;
    QString m_folder, m_name, m_problem;
    QList<Entry> m_entries;
    QStringList m_chosen;
    bool m_replacing = false;
    // Declared last and so destroyed first, while the members that its tasks use still exist.
    Scope m_scope;
};
