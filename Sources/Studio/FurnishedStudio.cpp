/*
 * Fills an empty studio Mac with sample sessions, preferences, plug-ins, profiles and rigs.
 * furnish() runs the steps in an order that matters: the preferences list the paths that
 * putSessions() returns, and the profiles are captured from those preferences. Its last step
 * installs the program whose presence makes later calls return early. The helpers above it build
 * session bytes from tracks, a console block, memory locations and bounce settings.
 */
#include "Studio/FurnishedStudio.h"

#include "KestovanKit/Preferences/ProTools.h"
#include "Studio/Samples/BounceSample.h"
#include "Studio/Samples/DriveSample.h"
#include "Studio/Samples/EuControlSample.h"
#include "Studio/Samples/PluginSamples.h"
#include "Studio/Samples/PrefsSample.h"
#include "Studio/Samples/RigSamples.h"
#include "Studio/Samples/S6Sample.h"
#include "Studio/Samples/SessionSample.h"
#include "Studio/Samples/UniversalAudioSamples.h"

static QByteArray session(const QList<S6Sample::Track> &tracks, const BlockFile::Block &console,
                          const QStringList &memoryLocations, const BounceSample &bounce = {},
                          int scrambling = 5)
{
    // The console and bounce blocks follow those of the tracks. A session without a console still
    // passes a block, the one from neverOnAConsole().
    return SessionSample::make({scrambling, 0x25, memoryLocations,
                                S6Sample::trackBlocks(tracks) + QList{console, bounce.block()}});
}

static QList<S6Sample::Track> speech()
{
    QList<S6Sample::Track> tracks;
    // Each guid gets exactly 8 bytes: "Music" is padded to "...Music", and "Dialogue 1" is cut to
    // "alogue 1". The ends are kept because they tell the two dialogue tracks apart.
    for (const QString &name : {"Dialogue 1", "Dialogue 2", "Room Tone", "Effects", "Music"})
        tracks << S6Sample::Track{.name = name,
                                  .guid = name.toUtf8().rightJustified(8, '.').right(8)};
    return tracks;
}

// The sessions among them, newest first.
static QStringList putSessions(Studio &studio)
{
    const S6Sample::Song song = S6Sample::song(), other = S6Sample::otherSong();
    const BlockFile::Block noConsole = S6Sample::neverOnAConsole();
    const QString home = studio.places.documents() + "/Pro Tools/";
    const QString templates = home + "Session Templates/";
    const QStringList annas{"Verse", "Chorus", "kestovan: Anna"};
    studio.files.put(templates + "Music/Band Tracking.ptxt",
                     session(song.tracks, noConsole, annas,
                             {.folder = {"Users", "anna", "Music", "Demos"},
                              .fileName = "Band Demo",
                              .sampleRate = 44100}));
    studio.files.put(templates + "Post/Dialogue Edit.ptxt",
                     session(speech(), noConsole, {},
                             {.destination = 2,
                              .folder = {"Volumes", "TRAVEL", "For Editing"},
                              .type = 4,
                              .fileFormat = 2,
                              .padToFrame = true,
                              .secondType = QByteArray("\x04\x02")}));
    // Made by an older Pro Tools, and bounced as MP3.
    studio.files.put(templates + "Music/Piano Sketch.ptxt",
                     session({}, noConsole, {}, {.destination = 1, .type = 8, .subfolder = {}}));

    // The console lost this one's track names; the copy beside it still has them.
    S6Sample::Song blank = song;
    blank.name = "Last Call";
    // The song is captured by reference, so each call takes its state of that moment: the backup
    // is made before the tables are set to Lost, the session after.
    const auto lastCall = [&] {
        return session(song.tracks, S6Sample::s6Block(S6Sample::document(blank)), {"Intro"});
    };
    studio.files.put(home + "Last Call/Session File Backups/Last Call.bak.001.ptx", lastCall());
    blank.tables = S6Sample::Tables::Lost;
    studio.files.put(home + "Last Call/Last Call.ptx", lastCall());

    // These are the ones that get into the recent sessions, in this order; the templates and Last
    // Call are written but not returned.
    const QList<std::pair<QString, QByteArray>> sessions{
        {home + "Night Train/Night Train.ptx",
         session(song.tracks, S6Sample::s6Block(S6Sample::document(song)), annas)},
        {home + "Glass Harbour/Glass Harbour.ptx", session(other.tracks, noConsole, {"Intro"})},
        {"/Volumes/TRAVEL/Sessions/Field Notes.ptx",
         session(speech(), noConsole, {"kestovan: Ben"}, {}, 1)},
    };
    QStringList paths;
    for (const auto &[path, bytes] : sessions) {
        studio.files.put(path, bytes);
        paths << path;
    }
    return paths;
}

// Adds small text files in the preferences folder: PrefsTexts builds two of them, and the presets
// are written as they stand.
static void putTextFiles(Studio &studio)
{
    const QString folder = ProTools::prefsFolder(studio.places) + u'/';
    studio.files.put(folder + "PTCustomHotkeys.txt",
                     PrefsTexts::hotkeys({{"Bounce Mix", "Shift-Command-B"},
                                          {"Consolidate Clip", "Control-K"},
                                          {"Memory Locations", "F5"}})
                         .toUtf8());
    studio.files.put(folder + "PTCustomTags.txt",
                     PrefsTexts::tags({"Drums", "Voice", "Guitars", "To Do"}).toUtf8());
    studio.files.put(folder + "Quick Presets/Fades 1.txt", "Linear\n10 ms\n");
    studio.files.put(folder + "Quick Presets/Fades 2.txt", "Equal Power\n250 ms\n");
}

void furnish(Studio &studio)
{
    // This runs on every call, also on a Mac that is furnished already.
    studio.login.begin();
    if (studio.workspace.application(ProTools::bundleId)) return;
    // A session and the guest profiles go to this drive, so it is mounted before them.
    studio.workspace.mount("TRAVEL");
    PrefsSample prefs;
    prefs.recentSessions = putSessions(studio);
    studio.files.put(ProTools::defaultPrefs(studio.places), prefs.bytes(studio.mac));
    installPlugins(studio);
    installUniversalAudio(studio);
    installEuControl(studio);
    putTextFiles(studio);
    // A folder of profiles that exists is left as it is, so if an earlier run broke off halfway,
    // this one fills in the rest around it.
    putProfiles(studio);
    putGuestProfiles(studio, "/Volumes/TRAVEL/Profiles");
    installRigs(studio);
    studio.proTools.install("2024.10.2"); // last: its presence says that all the rest is there
}
