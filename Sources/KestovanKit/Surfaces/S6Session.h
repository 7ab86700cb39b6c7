#pragma once

#include "KestovanKit/Sessions/SessionEditor.h"
#include "KestovanKit/Surfaces/S6.h"
#include "KestovanKit/Surfaces/S6XML.h"

// A Pro Tools session or template opened for what it keeps for an S4 or S6 console: a value that
// stays as it was read. Any thread. All failures are PrefsError with a finished sentence.
class S6Session {
public:
    static constexpr const char *blockKey = "2302#0";
    static constexpr int documentAt = 45; // in the block

    static S6Session open(const AnyThread &mac, const QString &path);
    // From the bytes of the file, and what they are descrambled when the caller has that.
    static S6Session read(const AnyThread &mac, const QString &path, const QByteArray &data,
                          std::optional<QByteArray> descrambled = {});

    QString path;
    QString file; // the same with all links followed, as it was when read
    QList<S6::Track> tracks;
    S6::Surface original;
    QString system;                      // the console's, empty when the session names none
    std::optional<QString> host;         // the computer that the console knew
    bool isNew = false;                  // never on a console: the document is a blank one
    std::optional<QString> templateFrom; // the session that the blank one was learned from
    std::optional<int> openLayout;       // on the console
    S6XML document{{}};

    QString name() const; // without its extension
    QString fileName() const;
    const S6::Track *track(const QString &guid) const;
    QString nameOf(const S6::Assignment &assignment) const;
    // The console lost the names of the tracks; see S6Repair.
    bool hasBlankLookupTables() const { return document.hasBlankTables(); }

    // What the file would hold: all of it descrambled, and the document in it.
    struct Edited {
        QByteArray bytes;
        QByteArray document;
    };
    // Nothing when nothing changes. Checked: it reads back as asked, and all else is untouched.
    std::optional<Edited> edited(const AnyThread &mac, const S6::Surface &surface) const;
    std::optional<Edited> edited(const QByteArray &document) const;

    // Refuses a file that has changed since.
    SessionEditor::Written write(const AnyThread &mac, const SafeWriter &writer,
                                 const S6::Surface &surface) const;
    SessionEditor::Written save(const SafeWriter &writer, const Edited &edited,
                                const QString &label) const;
    // As it is after it was written.
    S6Session afterwards(const AnyThread &mac, const QByteArray &data) const;

    // Mending blank lookup tables; see S6Repair.h.
    struct Repair;
    // Session files that may still hold the names, the likeliest first: those opened last, then
    // what lies nearby. Never throws.
    static QStringList repairCandidates(const AnyThread &mac, const QString &session,
                                        const QStringList &recent, int limit);
    // Reads the candidates and writes nothing. What it gives can be applied as it is.
    Repair planRepair(const AnyThread &mac, const QStringList &candidates) const;
    static SessionEditor::Written apply(const SafeWriter &writer, const Repair &repair);

private:
    S6Session(QString path, QByteArray data, PrefsFile file);
    void readDocument(const AnyThread &mac);
    void check(const Edited &edited) const;

    QByteArray m_data; // the file as read, scrambled
    PrefsFile m_file;  // descrambled
    qint64 m_block = 0;
};
