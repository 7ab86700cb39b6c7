/*
 * Turns the text of a system profile into a `UADProfile` and finds the newest such file. `parse`
 * walks the lines once with a small state: inside the list of authorizations a line is a product
 * with its status, outside it is looked at for the date, the software version or a device.
 * `newest` only picks a path; reading the file and handing its text to `parse` is up to the
 * caller.
 */
#include "KestovanKit/Plugins/UADProfile.h"

#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/TextRules.h"

// "5 Jan 2024 3:04:05PM" or "5 Jan 2024 15:04:05".
std::optional<QDateTime> UADProfile::parseDate(const QString &text, const QTimeZone &zone)
{
    static const QRegularExpression form(
        "\\A(\\d\\d?) ([a-z]{3}) (\\d{4}) (\\d\\d?):(\\d\\d):(\\d\\d)(am|pm)?\\z",
        QRegularExpression::CaseInsensitiveOption);
    static const QStringList months{"jan", "feb", "mar", "apr", "may", "jun",
                                    "jul", "aug", "sep", "oct", "nov", "dec"};
    const auto match = form.match(text);
    const auto number = [&](int group) { return match.captured(group).toInt(); };
    int hour = number(4);
    if (match.hasCaptured(7)) {
        if (hour < 1 || hour > 12) return {};
        // 12 AM becomes 0, 12 PM stays 12 and 3 PM becomes 15.
        hour = hour % 12 + (match.captured(7).toLower() == u"pm" ? 12 : 0);
    }
    // An unknown month has index -1 and so becomes month 0, which makes the day invalid. A text
    // that doesn't fit the form gives zeros here and is turned away below.
    const QDate day(number(3), int(months.indexOf(match.captured(2).toLower())) + 1, number(1));
    const QTime time(hour, number(5), number(6));
    if (!match.hasMatch() || !day.isValid() || !time.isValid()) return {};
    return QDateTime(day, time, zone).toUTC();
}

std::optional<UADProfile> UADProfile::parse(const QString &text, const QTimeZone &zone)
{
    UADProfile profile;
    bool listSeen = false, inList = false;
    const auto rest = [](const QString &line, const QString &start) -> std::optional<QString> {
        // A label with nothing after it counts as absent, so it neither sets a version nor adds an
        // empty device.
        const QString rest =
            line.startsWith(start) ? trimBlanks(line.mid(start.size())) : QString();
        return rest.isEmpty() ? std::nullopt : std::optional(rest);
    };
    for (const QString &untrimmed : splitLines(text)) {
        const QString line = trimBlanks(untrimmed);
        // Asked before all else, so that a heading opens a list in any state. A later list adds to
        // the same products.
        if (line.contains(u"Plug-in Authorizations")) {
            listSeen = inList = true;
        } else if (line.startsWith(u"----")) {
            inList = false;
        } else if (inList) {
            // The last colon divides, so that a product's name may have one: "Comp: Mk II:
            // Authorized" is the product "Comp: Mk II". Without a colon the product is empty and
            // the line is skipped.
            const qsizetype colon = line.lastIndexOf(u": ");
            const QString product = trimBlanks(line.left(std::max<qsizetype>(colon, 0)));
            const QString status = trimBlanks(line.mid(colon + 2));
            if (!product.isEmpty() && !status.isEmpty()) profile.products.insert(product, status);
        } else if (const qsizetype date = line.indexOf(u"Date:"); date >= 0) {
            profile.date = parseDate(trimBlanks(line.mid(date + 5)), zone);
        } else if (const auto software = rest(line, "UAD Software Release Version:")) {
            profile.software = software;
        } else if (const auto device = rest(line, "Device Type:")) {
            profile.devices << *device;
        }
    }
    // A heading is enough: a list without products still makes a profile.
    return listSeen ? std::optional(profile) : std::nullopt;
}

std::optional<UADProfile::File> UADProfile::newest(const FileOps &files, const QStringList &folders)
{
    std::optional<File> newest;
    for (const QString &folder : folders) {
        for (const QString &name : Readable::names(files, folder)) {
            if (!name.startsWith(u"UADSystemProfile") || pathExtension(name).toLower() != u"txt")
                continue;
            // The date of change decides, not the name. A folder with a fitting name is passed
            // over.
            const auto info = files.target(folder + u'/' + name);
            if (info && info->isFile() && (!newest || info->modified > newest->modified))
                newest = File{folder + u'/' + name, info->modified};
        }
    }
    return newest;
}
