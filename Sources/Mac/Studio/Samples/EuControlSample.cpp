/*
 * Puts sample EuControl files into a studio: a configuration, a soft key set and two knob maps.
 * configuration() and softKeySet() only build XML and return it as UTF-8, touching no files.
 * installEuControl() installs the program first, then asks it for the paths and stores the files
 * there.
 */
#include "Mac/Studio/Samples/EuControlSample.h"

#include "Mac/Studio/Samples/KnobMapSample.h"
#include "Mac/Studio/Studio.h"

namespace EuControlSample {

static const QString head = "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n";

// Names and values go into the XML as they are, so the caller must escape them. Duplicates aren't
// merged: each entry gives its own element, in list order.
QByteArray configuration(const QList<Section> &sections, const QString &version)
{
    QString text = head + "<Config>\n    <AppVersion>" + version + "</AppVersion>\n";
    for (const Section &section : sections) {
        text += "    <Section NAME=\"" + section.name + "\"";
        // A section without options, such as AppAssignments below, closes itself and must not get
        // an end tag.
        if (section.options.isEmpty()) {
            text += " />\n";
            continue;
        }
        text += ">\n";
        for (const auto &[name, value] : section.options)
            text += "        <Option NAME=\"" + name + "\">" + value + "</Option>\n";
        text += "    </Section>\n";
    }
    return (text + "</Config>\n").toUtf8();
}

// SIZE is derived from the list, 3 for the keys installed below, while the section and bank IDs
// are fixed. Text must arrive escaped here too, as the label of SK3 does.
QByteArray softKeySet(const QString &section, const QList<SoftKey> &keys)
{
    QString text = head + "<UserSet>\n    <ControlBindings>\n        <Section NAME=\"" + section +
                   "\" ID=\"1\">\n            <Bank SIZE=\"" + QString::number(keys.size()) +
                   "\" ID=\"0\">\n";
    for (const SoftKey &key : keys) {
        text += "                <Control TYPE=\"Switch\" ID=\"" + key.control +
                "\">\n                    <Label NAME=\"" + key.label + "\" />\n";
        // One key can carry several commands: SK3 gets two Command elements under its one label.
        for (const QString &command : key.commands)
            text += "                    <Command TYPE=\"EuCon\">" + command + "</Command>\n";
        text += "                </Control>\n";
    }
    return (text + "            </Bank>\n        </Section>\n    </ControlBindings>\n</UserSet>\n")
        .toUtf8();
}

} // namespace EuControlSample

void installEuControl(Studio &studio)
{
    using namespace EuControlSample;
    StudioEuControl &euControl = studio.euControl;
    euControl.install("2024.10");
    studio.files.put(
        euControl.configuration(),
        configuration(
            {{"General",
              {{"AutoConnect", "1"}, {"ShowMenuBarIcon", "1"}, {"MeterBallistics", "Peak"}}},
             {"Faders", {{"TouchSelectsTrack", "0"}, {"NudgeOnScroll", "1"}}},
             {"AppAssignments", {}},
             {"LinkedSurfaces", {{"Surface1", "S1 - Studio A Left"}}},
             {"TabletRoles", {{"Tablet1", "Meters"}}},
             {"Views", {{"LastVisibleView", "Tracks"}}}}));
    studio.files.put(
        euControl.softKeys() + "/Pro Tools.xml",
        softKeySet("Edit", {{"SK1", "Nudge -", {"Nudge Back"}},
                            {"SK2", "Nudge +", {"Nudge Forward"}},
                            {"SK3", "Tab &amp; Cut", {"Tab to Transient", "Separate"}}}));
    // A map's name becomes its file name, so two maps of the same name would share one path.
    for (const auto &map : {KnobMapSample::equalizer(), KnobMapSample::compressor()})
        studio.files.put(euControl.knobMaps() + u'/' + map.name + ".xml", KnobMapSample::file(map));
}
