/*
 * Writes the settings, soft keys and knob maps of a studio's control surfaces as XML.
 * configuration() and softKeySet() join the text and turn it into UTF-8 at the end;
 * installEuControl() gives them sample data and puts the results at the paths that
 * studio.euControl names.
 */
#include "Studio/Samples/EuControlSample.h"

#include "Studio/Samples/KnobMapSample.h"
#include "Studio/Studio.h"

namespace EuControlSample {

static const QString head = "<?xml version=\"1.0\" encoding=\"UTF-8\" ?>\n";

QByteArray configuration(const QList<Section> &sections, const QString &version)
{
    QString text = head + "<Config>\n    <AppVersion>" + version + "</AppVersion>\n";
    for (const Section &section : sections) {
        text += "    <Section NAME=\"" + section.name + "\"";
        // A section without options closes itself, as AppAssignments does below, and needs no end
        // tag.
        if (section.options.isEmpty()) {
            text += " />\n";
            continue;
        }
        text += ">\n";
        // Names and values go in as they are, so a caller has to escape them first.
        for (const auto &[name, value] : section.options)
            text += "        <Option NAME=\"" + name + "\">" + value + "</Option>\n";
        text += "    </Section>\n";
    }
    return (text + "</Config>\n").toUtf8();
}

QByteArray softKeySet(const QString &section, const QList<SoftKey> &keys)
{
    // SIZE is the count of the keys given, also those without a label: the Edit bank below has 5.
    QString text = head + "<UserSet>\n    <ControlBindings>\n        <Section NAME=\"" + section +
                   "\" ID=\"1\">\n            <Bank SIZE=\"" + QString::number(keys.size()) +
                   "\" ID=\"0\">\n";
    for (const SoftKey &key : keys) {
        text += "                <Control TYPE=\"Switch\" ID=\"" + key.control +
                "\">\n                    <Label NAME=\"" + key.label + "\" />\n";
        // A key may have several commands, written in their order, or none: SoftKey5 gets its
        // label element alone, with an empty name.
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
    // Options refer to each other across sections: Position1 in ORDR names Surface1, which
    // LinkedSurfaces lists as the left one. Renaming a surface in one section means renaming it in
    // the other.
    studio.files.put(
        euControl.configuration(),
        configuration({
            {"General",
             {{"AutoConnect", "1"},
              {"ShowMenuBarIcon", "1"},
              {"MeterBallistics", "Peak"},
              {"DisplayBrightness", "80"}}},
            {"Faders",
             {{"TouchSelectsTrack", "0"}, {"NudgeOnScroll", "1"}, {"FaderSensitivity", "Medium"}}},
            {"Meters", {{"PeakHold", "3 s"}, {"ClipHold", "Infinite"}}},
            {"AppAssignments", {}},
            {"LinkedSurfaces",
             {{"Surface1", "S1 - Studio A Left"}, {"Surface2", "S1 - Studio A Right"}}},
            {"ORDR", {{"Position1", "Surface1"}, {"Position2", "Surface2"}}},
            {"TabletRoles", {{"Tablet1", "Meters"}}},
            {"Views", {{"LastVisibleView", "Tracks"}, {"AppSoftKeysPage-ProTools", "2"}}},
        }));
    // The ampersand in the third label is escaped here, since softKeySet() takes labels as they
    // are.
    studio.files.put(
        euControl.softKeys() + "/Pro Tools.xml",
        softKeySet("Edit", {{"SoftKey1", "Nudge -", {"Nudge Back"}},
                            {"SoftKey2", "Nudge +", {"Nudge Forward"}},
                            {"SoftKey3", "Tab &amp; Cut", {"Tab to Transient", "Separate"}},
                            {"SoftKey4", "Loop", {"Loop Playback"}},
                            {"SoftKey5", "", {}}}));
    studio.files.put(euControl.softKeys() + "/Video.xml",
                     softKeySet("Transport", {{"SoftKey1", "Next Cue", {"Next Memory Location"}},
                                              {"SoftKey2", "Online", {"Go Online"}}}));
    // The name of a map becomes its file name, so two of the same name would go to the same path.
    for (const auto &map :
         {KnobMapSample::equalizer(), KnobMapSample::compressor(), KnobMapSample::reverb()})
        studio.files.put(euControl.knobMaps() + u'/' + map.name + ".xml", KnobMapSample::file(map));
}
