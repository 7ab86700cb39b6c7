/*
 * Turns a list of changes into file requests and hands them to the SafeWriter in one call. Changed
 * options are merged into the one configuration file, while each soft-key set or knob map is a
 * file of its own, replaced whole. The checks come first and all requests are built before
 * replaceAll() is called, so a throw on the way there leaves the files untouched.
 */
#include "KestovanKit/Surfaces/EuControlWriter.h"

#include "KestovanKit/Base/PrefsError.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/EuControlConfiguration.h"

namespace EuControl {

namespace {

void refuseOtherPlaces(const QList<Change> &changes)
{
    // An option's name is a key inside the configuration and never becomes part of a path, so it
    // isn't checked here.
    for (const Change &change : changes)
        if (change.part != Part::Options && !EuControlSettings::isFileName(change.name))
            throw PrefsError::damaged("“" + change.name +
                                      "” isn't a file of EuControl's, so nothing was written.");
}

} // namespace

SafeWriter::Receipts write(const AnyThread &mac, SafeWriter &writer, const QList<Change> &changes,
                           const Paths &paths, const QString &backupLabel,
                           const SafeWriter::BackUp &backUp,
                           const SafeWriter::Ready &beforeReplacing)
{
    // Only the standard configuration is guarded; with other paths, EuControl may be running.
    if (paths.configuration == Paths::standard(mac.places).configuration &&
        isRunning(mac.workspace))
        throw PrefsError::io("EuControl is running - quit it first.");
    refuseOtherPlaces(changes);

    QMap<QString, QString> options, files;
    for (const Change &change : changes) {
        if (change.part == Part::Options)
            options.insert(change.name, change.to);
        else
            files.insert((change.part == Part::SoftKeys ? paths.softKeys : paths.knobMaps) + u'/' +
                             change.name,
                         change.to);
    }
    QList<SafeWriter::Request> requests;
    if (!options.isEmpty()) {
        // The request carries the same bytes that the new text is worked out from.
        const auto text = writer.contents(paths.configuration);
        if (!text || !decodeUtf8(*text))
            throw PrefsError::io(
                "EuControl.cfg isn't there - open EuControl once, then load again.");
        requests.append({paths.configuration, text, EuControlConfiguration(*text).with(options),
                         backupLabel, backUp});
    }
    for (const auto &[path, text] : files.asKeyValueRange())
        requests.append({path, writer.contents(path), text.toUtf8(), backupLabel, backUp});
    return writer.replaceAll(requests, beforeReplacing);
}

} // namespace EuControl
