#pragma once

#include "KestovanKit/Base/Record.h"
#include "Mac/FileOps.h"
#include "Mac/Places.h"

#include <QTimeZone>

// What is of use in a UAD System Profile: a text that Universal Audio's control panel saves, with
// a line for each product that says whether it is authorised.
struct UADProfile {
    std::optional<QDateTime> date;
    std::optional<QString> software;
    QStringList devices;
    QMap<QString, QString> products; // product: status as written

    // Nothing for a text without a list of authorisations. Its dates are in the Mac's own zone.
    static std::optional<UADProfile> parse(const QString &text, const QTimeZone &zone);
    static std::optional<QDateTime> parseDate(const QString &text, const QTimeZone &zone);

    struct File {
        QString path;
        QDateTime modified;
        bool operator==(const File &) const = default;
    };
    static QStringList searchFolders(const Places &places)
    {
        return {places.desktop(), places.downloads(), places.documents()};
    }
    // The latest profile saved in the folders; of two from one moment the first.
    static std::optional<File> newest(const FileOps &files, const QStringList &folders);

    template <class Members>
    static void members(Members &m)
    {
        m("date", &UADProfile::date);
        m("software", &UADProfile::software);
        m("devices", &UADProfile::devices);
        m("products", &UADProfile::products);
    }
    bool operator==(const UADProfile &) const = default;
};
