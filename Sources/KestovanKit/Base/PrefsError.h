/*
 * Pairs each failure's kind, which code can branch on, with a finished English sentence that goes
 * to Failure. The constructor is private, so errors are made by the static functions, which keep
 * kind and wording together. Some of these set a fragment from the caller into their sentence,
 * others need nothing.
 */
#pragma once

#include "Mac/Failure.h"

// The one error of everything that reads and writes Pro Tools' files and drives Pro Tools.
class PrefsError : public Failure {
public:
    enum class Kind {
        BlockMissing,
        SpanOutOfBounds,
        VerifyFailed,
        Damaged,
        Io,
        NotAPrefsFile,
        StructureChanged,
        ProToolsRunning,
    };
    // Being const, it rules out assigning one error to another.
    const Kind kind;

    static PrefsError blockMissing(const QString &key)
    {
        return {Kind::BlockMissing, "Block " + key + " is not in this file."};
    }
    static PrefsError spanOutOfBounds(const QString &what)
    {
        return {Kind::SpanOutOfBounds, "Setting location is outside its block (" + what + ")."};
    }
    static PrefsError verifyFailed(const QString &what)
    {
        return {Kind::VerifyFailed,
                "Safety check failed: " + what + " did not read back as written."};
    }
    static PrefsError damaged(const QString &why)
    {
        // Nothing is added after the reason, so it has to end the sentence itself.
        return {Kind::Damaged, "Safety check failed: " + why};
    }
    // The caller words the whole message here.
    static PrefsError io(const QString &sentence) { return {Kind::Io, sentence}; }
    static PrefsError notAPrefsFile()
    {
        return {Kind::NotAPrefsFile, "This doesn't look like a Pro Tools Prefs file."};
    }
    static PrefsError structureChanged()
    {
        return {Kind::StructureChanged,
                "Safety check failed: the file's block layout would change."};
    }
    static PrefsError proToolsRunning()
    {
        return {Kind::ProToolsRunning,
                "Quit Pro Tools first - it writes its preferences when it quits."};
    }

private:
    PrefsError(Kind kind, const QString &text) : Failure(text), kind(kind) {}
};
