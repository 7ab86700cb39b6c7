#pragma once

#include "Mac/Application.h"
#include "Mac/FileOps.h"

class StudioApplication : public Application {
public:
    explicit StudioApplication(FileOps &files) : m_files(files) {}

    QString bundle() const override { return path; }
    std::optional<Value> info(const QString &key) const override;
    void activate() override { becameActive.notify(); }
    void terminate() override;
    [[nodiscard]] Subscription requestAttention() override;
    void copyText(const QString &text) override { pasteboard = text; }
    [[nodiscard]] Subscription onUrl(std::function<void(QString)> handler) override;
    [[nodiscard]] Subscription onOpenFiles(std::function<void(QStringList)> handler) override;

    // What the system hands over; kept until somebody listens.
    void deliverUrl(const QString &url);
    void deliverFiles(const QStringList &paths);

    QString path = "/Applications/Kestovan.app";
    QString pasteboard;
    int attention = 0; // requests that still stand
    bool ended = false;
    std::function<void()> onTerminate; // the real program ends itself here

private:
    FileOps &m_files;
    Event<QString> m_urls;
    Event<QStringList> m_opened;
    QStringList m_earlyUrls;
    QList<QStringList> m_earlyFiles;
    int m_urlHandlers = 0, m_fileHandlers = 0;
};
