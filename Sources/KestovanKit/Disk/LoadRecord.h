#pragma once

#include "KestovanKit/Base/SafeWriter.h"

// What puts this Mac back as it was before the first load since the last revert. It lies in the
// portable loader's own folder, with the backups it names. A cheap value. Any thread.
class LoadRecord {
public:
    // What the Mac's settings were.
    struct MacState {
        QMap<QString, QString> mac;  // by setting: the option in force, as a person knows it
        QMap<QString, QString> held; // to the letter, see MacSettings; earlier loaders had none
        void add(MacState later);

        template <class Members>
        static void members(Members &m)
        {
            m("mac", &MacState::mac);
            m.orElse("held", &MacState::held, {});
        }
    };
    struct State : MacState {
        QDateTime date; // of that first load
        QStringList profiles;
        QString prefsBackup;
        QMap<QString, std::optional<QString>> files; // path: backup; nothing: there was no file

        template <class Members>
        static void members(Members &m)
        {
            MacState::members(m);
            m("date", &State::date);
            m("profiles", &State::profiles);
            m("prefsBackup", &State::prefsBackup);
            m("files", &State::files);
        }
        QStringList backups() const;
    };

    explicit LoadRecord(const AnyThread &mac);

    static constexpr int backupsKept = 10;
    SafeWriter writer;

    QString folder() const;
    bool exists() const;
    // The bytes of the record. Throws FileError.
    std::optional<QByteArray> bytes() const { return writer.contents(path()); }
    // Nothing when no load is remembered, or the record is damaged. Throws FileError.
    std::optional<State> state() const;
    QStringList missingBackups(const State &state) const;

    // Before anything changes; `replaced` begins with the preferences. False when what was there
    // before the earlier loads can't be brought back any more: their record is set aside and a new
    // one begun. Throws FileError.
    bool remember(const SafeWriter::Receipts &replaced, const MacState &mac,
                  const QString &profile) const;
    // A load that came to nothing leaves the record as it found it.
    void restore(const std::optional<QByteArray> &earlier) const;
    void remove() const; // throws FileError
    // Keeps all that a revert may need.
    QString backup(const QString &path, const QString &label) const;

private:
    QString path() const { return folder() + "/last-load.json"; }
    QStringList neededBackups() const;

    const AnyThread m_mac;
};
