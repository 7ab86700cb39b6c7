/*
 * Leaves JSON files for other programs: one reply per command id, and one file of facts about the
 * program. Both go through put, which makes the folder if needed and keeps failures to itself.
 * Writing the facts also clears out old replies, so these don't pile up as long as writeInfo is
 * called now and then.
 */
#include "KestovanApp/Model/Automation/ScriptReplies.h"

#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/Json.h"
#include "KestovanKit/Base/Readable.h"
#include "KestovanKit/Base/SafeWriter.h"

QString ScriptReplies::folder() const
{
    return AppName(m_mac).supportFolder() + "/SoundFlow";
}

QJsonObject ScriptReplies::program() const
{
    const auto version = m_mac.application.info("CFBundleShortVersionString");
    return {{"app", AppName(m_mac).display()},
            {"version", version ? version->as<QString>().value_or(QString()) : QString()}};
}

void ScriptReplies::write(const ScriptCommand &command, const ScriptResult &result) const
{
    QJsonObject reply = program();
    reply["id"] = command.id;
    reply["ok"] = result.ok;
    reply["message"] = result.message;
    reply["command"] = command.word();
    reply["profile"] = command.profile.value_or(QString());
    // Added last, so an extra of the same name replaces a standard entry such as “message”.
    for (auto extra = result.extra.begin(); extra != result.extra.end(); ++extra)
        reply[extra.key()] = extra.value();
    put("reply-" + command.id + ".json", reply);
}

// The program's own facts, the folder and the date are set over whatever the caller passed under
// these names.
void ScriptReplies::writeInfo(QJsonObject info) const
{
    const QJsonObject program = this->program();
    for (auto fact = program.begin(); fact != program.end(); ++fact)
        info[fact.key()] = fact.value();
    info["replyFolder"] = folder();
    info["written"] = jsonDate(m_mac.clock.now());
    prune();
    put("kestovan.json", info);
}

void ScriptReplies::put(const QString &name, const QJsonObject &object) const
{
    try {
        m_mac.files.makePath(folder());
        SafeWriter(m_mac).swapIn(folder() + u'/' + name, writeJson(object, JsonStyle::Pretty));
    } catch (const Failure &) {
        // Whoever asked finds no reply.
    }
}

void ScriptReplies::prune() const
{
    const QDateTime yesterday = m_mac.clock.now().addDays(-1);
    for (const QString &name : Readable::names(m_mac.files, folder())) {
        const QString path = folder() + u'/' + name;
        const auto info = m_mac.files.info(path);
        // The age goes by when the file was last modified. A reply whose info can't be had isn't
        // taken for old and stays.
        const bool isOld = name.startsWith("reply-") && info && info->modified < yesterday;
        if (!isOld && name != u"mac-table.json") continue; // which earlier versions wrote
        // A file that can't be removed doesn't keep the others from going; the next call tries it
        // again.
        try {
            m_mac.files.remove(path);
        } catch (const FileError &) {
        }
    }
}
