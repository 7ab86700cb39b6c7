/*
 * Moves EuControl's settings between its files and profiles, and keeps what is needed to undo a
 * load. A load compares first, quits EuControl only when something differs, compares again, then
 * writes. The token from closeEuControl() has to live until the files are written, because
 * EuControl may start again once it goes. m_euControl caches what was read last and is refreshed
 * after each write, when EuControl quits, and when a profile is shown in a tab that needs it.
 */
#include "KestovanApp/Model/Surfaces/Surfaces.h"

#include "KestovanApp/Model/Profiles/SaveReport.h"
#include "KestovanApp/Model/Surfaces/EuControlText.h"
#include "KestovanKit/Base/Follow.h"
#include "KestovanKit/Base/TextRules.h"

using EuControl::Change;

Surfaces::Surfaces(Common &common, Library &library)
    : m_common(common), m_library(library), m_pause(common.mac)
{
    m_ended = common.mac.workspace.terminated.subscribe([this](const RunningApp &app) {
        if (app.bundleId == EuControl::bundleId) readAgain(); // it writes its files when it quits
    });
    const auto shown = [&common, &library] {
        const DetailTab tab = common.showing.page().tab;
        const bool isShown = tab == DetailTab::Eucon || tab == DetailTab::Preferences;
        return std::pair(tab, isShown ? library.selectedProfile() : std::nullopt);
    };
    // In other tabs the pair holds no profile, so the files aren't read for them.
    follow(&m_following, shown, [this](const auto &now) {
        if (now.second) readAgain();
    });
}

static EuControl::Paths paths(const Common &common)
{
    return EuControl::Paths::standard(common.mac.places);
}

std::optional<EuControlSettings> Surfaces::euControlNow() const
{
    return EuControl::read(m_common.mac.files, paths(m_common));
}

static QList<Change> changesOf(const Common &common, const Profile &profile,
                               const std::optional<EuControlSettings> &now,
                               const QList<EuControl::Part> &parts = EuControl::allParts)
{
    // A Mac without EuControl has no place for its settings.
    const bool isHere = now || EuControl::isInstalled(common.mac.workspace);
    // Settings that were read prove EuControl's place exists even if the application isn't found.
    // Installed but with nothing saved yet, it is compared with nothing.
    return profile.eucon && isHere ? EuControl::changes(*profile.eucon, now, parts)
                                   : QList<Change>();
}

// Reads the files anew, and falls back on the cache when that fails; changesAsRead() doesn't touch
// them at all.
QList<Change> Surfaces::changes(const Profile &profile) const
{
    try {
        return changesOf(m_common, profile, euControlNow());
    } catch (const Failure &) {
        return changesAsRead(profile);
    }
}

QList<Change> Surfaces::changesAsRead(const Profile &profile) const
{
    return changesOf(m_common, profile, m_euControl);
}

void Surfaces::readAgain()
{
    try {
        m_euControl = euControlNow();
    } catch (const Failure &) {
        // What was read last still holds.
    }
}

// Reads before it edits, so a failed read leaves the profile alone.
QCoro::Task<> Surfaces::saveEuControl(StoredProfile profile)
{
    std::optional<EuControlSettings> now;
    try {
        now = euControlNow();
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't read EuControl's settings", failure.text());
        co_return;
    }
    const Saved saved = co_await m_library.edit(profile, [now](Profile &changed) {
        // When EuControl has saved nothing, the settings already in the profile stay instead of
        // being cleared.
        if (now) changed.eucon = now;
    });
    if (!savedOrTold(m_common.messages, saved)) co_return;
    if (!now) {
        m_common.messages.showError("EuControl has saved nothing yet",
                                    "Open EuControl with a surface (or the Avid Control "
                                    "app) connected, make your settings, then try again.");
        co_return;
    }
    // The cache is set before the notice goes out, so whoever hears it compares with the settings
    // just saved.
    m_euControl = now;
    updated.notify(saved.profile);
    const QString note = EuControl::isRunning(m_common.mac.workspace)
                             ? " (soft-key edits count once EuControl's Save is clicked)"
                             : "";
    m_common.messages.say("Saved EuControl's settings into “" + profile.profile.name + "”" + note);
}

// An empty result has been told to the person already, so callers return a failure without text.
QCoro::Task<std::shared_ptr<void>> Surfaces::closeEuControl(QString label)
{
    const Subscription told = m_common.writing.tell("Quitting EuControl for " + label + "…");
    const auto closed = co_await m_pause.begin(
        m_scope, [this, label] { m_common.messages.say("Quitting EuControl for " + label + "…"); });
    if (!closed)
        m_common.messages.showError("EuControl didn't quit",
                                    "Its settings weren't changed. Quit EuControl (answer its "
                                    "question if it asks), then try again.");
    co_return closed;
}

// The backups kept and the receipts change together; an empty list leaves nothing to undo.
void Surfaces::setUndo(const SafeWriter::Receipts &receipts)
{
    m_keptBackups = m_common.writer.keep(receipts);
    m_undo = receipts;
}

// The receipts are noted in m_unfinished when EuControl::write() reports them, and the note ends
// on each way out, also by an exception. The undo is replaced only when the write returns, so
// after a failure the earlier one stands.
void Surfaces::write(const QList<Change> &changes, const QString &backupLabel,
                     const SafeWriter::BackUp &backUp)
{
    const Subscription over([this] { m_unfinished.end(); });
    setUndo(EuControl::write(
        m_common.mac, m_common.writer, changes, paths(m_common), backupLabel, backUp,
        [this](const SafeWriter::Receipts &replaced) { m_unfinished.begin(replaced); }));
    readAgain();
}

// Deals with a write that was cut short. Files may be put back only while EuControl isn't running;
// if they weren't, the receipts become the undo, so the person can still do it.
void Surfaces::putRight()
{
    const auto found = m_unfinished.putRight(!EuControl::isRunning(m_common.mac.workspace));
    if (!found) return;
    if (!found->isPutBack) setUndo(found->replaced);
    readAgain();
    m_common.messages.showCutShort("EuControl's settings", found->isPutBack);
}

void Surfaces::forgetUndo()
{
    setUndo({});
}

QCoro::Task<> Surfaces::loadEuControlNow(Profile profile)
{
    const Turn turn = co_await m_common.proTools.whenTransportStopped(
        m_scope, QStringLiteral("loading EuControl settings"));
    if (turn != Turn::Go) co_return;
    const Outcome loaded = co_await loadEuControl(profile);
    // Done without a text means that nothing differed. Failures were shown further down already.
    if (loaded.done && loaded.text.isEmpty())
        m_common.messages.say("EuControl already matches “" + profile.name + "”");
}

QCoro::Task<Outcome> Surfaces::loadEuControl(Profile profile, std::optional<QSet<QString>> only)
{
    QList<EuControl::Part> parts = EuControl::allParts;
    // Without a set all parts are loaded; with one, those whose item name is in it, and an empty
    // set leaves none.
    if (only) parts.removeIf([&](auto part) { return !only->contains(EuControl::itemName(part)); });
    try {
        co_return co_await writeEuControl(profile, parts);
    } catch (const Failure &failure) {
        m_common.messages.showError("Couldn't load “" + profile.name + "”'s EuControl settings",
                                    failure.text());
        co_return Outcome{false, failure.text()};
    }
}

QCoro::Task<Outcome> Surfaces::writeEuControl(Profile profile, QList<EuControl::Part> parts)
{
    // Compared before quitting, so EuControl isn't closed for a profile that already matches.
    if (!profile.eucon || changesOf(m_common, profile, euControlNow(), parts).isEmpty())
        co_return Outcome{};
    const QString name = "“" + profile.name + "”";
    const auto closed = co_await closeEuControl("loading " + name);
    if (!closed) co_return Outcome{false, {}};
    // EuControl has written its files when it quit.
    const QList<Change> changes = changesOf(m_common, profile, euControlNow(), parts);
    if (changes.isEmpty()) co_return Outcome{};
    SafeWriter &writer = m_common.writer;
    write(changes, "EuControl · before loading " + profile.name,
          [&](const QString &path, const QString &label) {
              return writer.backupForLoad(path, label);
          });
    loaded.notify(profile.name);
    const QString text = "Loaded " + euconSummary(changes) + " from " + name + " into EuControl";
    m_common.messages.say(text);
    co_return Outcome{true, text};
}

QCoro::Task<Outcome> Surfaces::undoEuControlLoad()
{
    if (!canUndo()) co_return Outcome{};
    const auto closed = co_await closeEuControl(QStringLiteral("putting its settings back"));
    if (!closed) co_return Outcome{false, {}};
    // Counted after the wait, from the same receipts that the loop starts with.
    const qsizetype count = m_undo.value().size();
    QString problem;
    const Subscription over([this] { m_unfinished.end(); });
    try {
        m_unfinished.beginUndo(m_undo);
        // The undo shrinks only after a file is put back, so the one that fails stays in it. With
        // three receipts and a failure at the second, two remain: 3 - 2 = 1, and the message says
        // “1 file is put back already”.
        for (SafeWriter::Receipts left = m_undo; !left.isEmpty(); setUndo(left))
            m_common.writer.putBack(left.takeFirst(), "EuControl · before undo");
    } catch (const Failure &failure) {
        problem = failure.text();
        if (const qsizetype done = count - m_undo.value().size())
            problem = causeOf(failure) + " " + counted(done, "file") +
                      (done == 1 ? " is" : " are") + " put back already. Undo again for the rest.";
    }
    // Needed after a failure too, since some files may have changed by then.
    readAgain();
    if (!problem.isEmpty()) {
        m_common.messages.showError("Couldn't restore EuControl's settings", problem);
        co_return Outcome{false, problem};
    }
    const QString text = QStringLiteral("EuControl settings restored");
    m_common.messages.say(text);
    co_return Outcome{true, text};
}
