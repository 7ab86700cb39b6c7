#pragma once

#include "Studio/StudioWorkspace.h"

#include <QSocketNotifier>

// A way in from the real Mac's shell: each line written to this pipe is a URL that somebody opens
// in the studio.
class StudioUrls {
public:
    inline static const QString path = QStringLiteral("/private/open");

    StudioUrls(const StudioFiles &files, StudioWorkspace &workspace);
    ~StudioUrls();
    StudioUrls(const StudioUrls &) = delete;

private:
    void read();

    StudioWorkspace &m_workspace;
    int m_pipe = -1;
    QByteArray m_unread;
    std::unique_ptr<QSocketNotifier> m_readable;
};
