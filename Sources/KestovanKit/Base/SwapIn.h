#pragma once

#include "Mac/Mac.h"

// The atomic step of every save: the new contents lie beside the file, then change places with it.
// All throw FileError, with the file as it was.
class SwapIn {
public:
    SwapIn(const AnyThread &mac, QString path, QByteArray bytes); // writes them beside it
    ~SwapIn();
    SwapIn(const SwapIn &) = delete;

    bool readsBack() const;
    // Whatever is there.
    void replace();
    // Only these; nothing: only where there is no file. False: others had saved, and theirs stays.
    bool replaceOnly(const std::optional<QByteArray> &before);

private:
    FileError plain(const FileError &error) const;

    const AnyThread m_mac;
    const QString m_path;
    const QByteArray m_bytes;
    QString m_folder, m_beside;
    bool m_isThere = false;
    std::optional<QByteArray> m_expected; // what gave way, should it be; nothing: it is known
};

void swapIn(const AnyThread &mac, const QString &path, const QByteArray &bytes);
