#pragma once

#include "KestovanApp/Model/Console/S6LayoutImport.h"
#include "KestovanKit/Surfaces/S6Repair.h"
#include "Mac/Dialogs.h"

// What the console editor asks: plain records, made from what they are about.
namespace ConsoleQuestions {

Question discardChanges(const QString &open, const QString &next, bool saving); // 1: discard

enum Clash { Rename, Replace, KeepOut };
Question nameTaken(const PortableLayout &layout, const S6TrackNames::Missing &missing);
Question importAs(const QString &name); // 0: import
// 0: import
Question tracksMissing(const S6TrackNames::Missing &missing, const QString &session);
// Layouts that lost track names are about to leave their session. 1: so be it
Question namesLost(int faders);

Question rename(const QString &name); // 0: do it
Question renumber(int number);        // 0: do it
// 0: replace the profile's, 1: keep both
Question inProfile(const QStringList &taken, const QString &profile);

enum KnobMapClash { AddLayouts, ReplaceMap }; // counted from 1 when nothing can be added
Question knobMapTaken(const QString &session, const QString &map, const QString &has,
                      const QString &brings, bool canAdd);

// `by`: what discards them. 1: discard
Question discardUnsaved(const QString &session, const QString &by);
// 0: repair, 1: choose a session to take the names from
Question repair(const S6RepairReport &report);

} // namespace ConsoleQuestions
