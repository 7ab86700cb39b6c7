#pragma once

#include "KestovanKit/Base/SafeWriter.h"
#include "KestovanKit/Plugins/RigInventory.h"

// The folder in which all studio Macs keep their plug-in inventories. It is shared through a sync
// service or a server: a file may be half there, there twice, or from a newer version.
class RigsPackage {
public:
    struct Settings {
        std::optional<QString> referenceRig; // its id

        template <class Members>
        static void members(Members &m)
        {
            m("referenceRig", &Settings::referenceRig);
        }
        bool operator==(const Settings &) const = default;
    };
    // A rig file that wasn't used.
    struct Problem {
        QString file;
        QString reason;
        bool operator==(const Problem &) const = default;
    };
    struct Contents {
        QList<RigInventory> rigs; // by name
        QList<Problem> problems;  // by file
    };

    // Inside the rig folder that the user chose. Makes nothing on disk.
    static RigsPackage in(const AnyThread &mac, const QString &folder);
    RigsPackage(const AnyThread &mac, QString path) : m_mac(mac), m_path(std::move(path)) {}

    QString path() const { return m_path; }
    QString rigsFolder() const { return m_path + "/rigs"; }
    QString rigPath(const QString &id) const { return rigsFolder() + u'/' + id + ".json"; }
    QString movesPath(const QString &id) const { return m_path + "/moves/" + id + ".log"; }

    // Never throws.
    Contents rigs() const;
    Settings settings() const;

    // The file that this rig would write is that of another Mac, whose disk was copied.
    class Taken : public Failure {
    public:
        Taken() : Failure("Another Mac has the same rig id.") {}
    };
    // Throws FileError, and says so when the rig folder isn't connected.
    void makeRigsFolder();
    // Whether the file was written: without `force` one that says the same stays untouched, so
    // that the other Macs have nothing to read again. Throws Failure, and writes over no other
    // Mac's.
    bool write(const RigInventory &rig, bool force = false);
    // What else stands in the shared settings stays, and so does what others save meanwhile.
    // `insteadOf`: only if that is the reference still.
    void setReference(const SafeWriter &writer, const std::optional<QString> &rig,
                      const std::optional<QString> &insteadOf = {});
    // Its log of moves stays.
    void remove(const QString &rig);

private:
    std::optional<QByteArray> replaceable(const QString &path);

    const AnyThread m_mac;
    QString m_path;
};
