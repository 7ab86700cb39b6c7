#include "Studio/StudioUrls.h"

#include <QFile>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

StudioUrls::StudioUrls(const StudioFiles &files, StudioWorkspace &workspace)
    : m_workspace(workspace)
{
    const QByteArray pipe = QFile::encodeName(files.real(path));
    ::mkfifo(pipe.constData(), 0600); // one of an earlier run does as well
    // Also open for writing: it would count as ended whenever no writer is there.
    m_pipe = ::open(pipe.constData(), O_RDWR | O_NONBLOCK | O_CLOEXEC);
    if (m_pipe < 0) return;
    m_readable = std::make_unique<QSocketNotifier>(m_pipe, QSocketNotifier::Read);
    QObject::connect(m_readable.get(), &QSocketNotifier::activated, [this] { read(); });
}

StudioUrls::~StudioUrls()
{
    m_readable.reset();
    if (m_pipe >= 0) ::close(m_pipe);
}

void StudioUrls::read()
{
    QByteArray part(4096, Qt::Uninitialized);
    const auto count = ::read(m_pipe, part.data(), size_t(part.size()));
    if (count > 0) m_unread += part.left(count);
    for (qsizetype end; (end = m_unread.indexOf('\n')) >= 0;) {
        const QByteArray url = m_unread.left(end);
        m_unread.remove(0, end + 1);
        m_workspace.openUrl(QString::fromUtf8(url));
    }
}
