#pragma once

#include "Mac/Application.h"
#include "Mac/FileOps.h"

class StudioApplication : public Application {
public:
    explicit StudioApplication(FileOps &files, QString path = "/Applications/Kestovan.app")
        : path(std::move(path)), m_files(files)
    {
    }

    QString bundle() const override { return path; }
    std::optional<Value> info(const QString &key) const override;
    void activate() override;
    void terminate() override;
    [[nodiscard]] Subscription requestAttention() override;
    void copyText(const QString &text) override;
    [[nodiscard]] Subscription onUrl(std::function<void(QString)> handler) override;
    [[nodiscard]] Subscription onOpenFiles(std::function<void(QStringList)> handler) override;
    [[nodiscard]] Subscription onQuit(std::function<void()> handler) override;

    // The system has brought it to the front.
    void comeForward();
    void askToQuit();
    // What the system hands over; kept until somebody listens.
    void deliverUrl(const QString &url);
    void deliverFiles(const QStringList &paths);

    QString path;
    QString pasteboard;
    int attention = 0; // requests that still stand
    bool ended = false;
    // What a real program does on the real screen. It ends in `onTerminate`, but only once the
    // event loop has its turn again: the caller still uses it.
    std::function<void()> onTerminate, onRaise;
    std::function<void(bool wanted)> onAttention;
    std::function<void(const QString &text)> onCopy;
    std::function<void()> onActivate; // asks the system for the front; empty: it comes at once

private:
    FileOps &m_files;
    Event<QString> m_urls;
    Event<QStringList> m_opened;
    QStringList m_earlyUrls;
    QList<QStringList> m_earlyFiles;
    Event<> m_quit;
    int m_urlHandlers = 0, m_fileHandlers = 0, m_quitHandlers = 0;
    int m_timesInFront = 0;
};
