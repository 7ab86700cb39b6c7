/*
 * Builds the strips shown above the page, each from what the model says at the moment of the call;
 * nothing is kept between calls. mainBanners asks the model's parts in a fixed order, has a helper
 * word each Notice, and wraps the results as keyed parts for one column. The buttons hold the
 * model by reference and call back into it when pressed, so the model must outlive the banners.
 * What a press changes shows up when the banners are described again.
 */
#include "KestovanApp/Features/Main/Banners.h"

#include "KestovanApp/Features/Updates/UpdateBanner.h"
#include "KestovanApp/Model/Base/Questions.h"
#include "KestovanApp/Model/Plugins/OtherRig.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"

namespace {

// Creating and switching share the same two actions and differ only in wording. Neither action
// passes asked.marker on: the marker is used for the text, and switchToSessionProfile is called
// without arguments in both cases.
Notice switchProfile(AppModel &model, const SwitchQuestion &asked)
{
    const QString working = "you're working as " + quoted(asked.current) + ".";
    const Action stay{.title = "Stay as " + asked.current,
                      .run = [&model] { model.sessions.stayAsCurrentProfile(); }};
    const auto change = [&model] {
        model.run(model.sessions.switchToSessionProfile(), "Couldn't switch the profile");
    };
    if (asked.create)
        return {"New marker " + quoted(asked.marker) + " — " + working +
                    " Switch user and create profile?",
                "person.2.fill",
                Tone::Accent,
                {stay,
                 {.title = "Switch & Create " + quoted(asked.marker),
                  .run = change,
                  .isDefault = true}}};
    return {"This session is tagged " + quoted(asked.marker) + " — " + working,
            "person.2.fill",
            Tone::Accent,
            {stay, {.title = "Switch to " + asked.marker, .run = change, .isDefault = true}}};
}

// Turns one PrefsAnswer into a button. The answer is captured by value because the button is
// pressed long after this call has returned, and nothing is asked of the model until then.
Action answer(AppModel &model, const QString &title, PrefsAnswer answer, const QString &help = {},
              bool isDefault = false)
{
    return {
        .title = title,
        .run = [&model, answer] { model.run(model.current.answer(answer), "Couldn't do that"); },
        .isDefault = isDefault,
        .help = help};
}

Notice waitingLoad(AppModel &model, const Waiting &waiting)
{
    Notice notice{.text = {}, .symbol = "clock.arrow.circlepath", .tone = Tone::Attention};
    // With no load there is only a restart under way: there is no profile to name and nothing
    // queued to cancel, so the notice goes out without buttons.
    if (!waiting.load) {
        notice.text = "Restarting Pro Tools…";
        return notice;
    }
    const QString name = loadLabel(*waiting.load);
    notice.text = waiting.restart ? "Restarting Pro Tools to load " + name + "…"
                                  : name + " will be loaded when Pro Tools quits.";
    // The same Cancel serves both wordings, whether Pro Tools is being restarted or the load waits
    // for it to quit.
    notice.actions = {{.title = "Cancel", .run = [&model] { model.loading.cancelQueuedApply(); }}};
    return notice;
}

// Words the three unsettled cases: a Choice between the profile and Pro Tools' own values, a load
// that is Waiting, and, for what remains, profile changes that need a restart to arrive. The first
// two return early, so everything after them is about the restart.
Notice pendingPrefs(AppModel &model, const OpenPrefs &open)
{
    const int count = open.count;
    const auto watched = model.current.watched();
    const QString name = watched ? quoted(watched->profile.name) : QString();
    const Action notNow = answer(model, "Not Now", PrefsAnswer::NotNow);
    if (open.what == OpenPrefs::Choice) {
        Notice notice{counted(count, "preference") + (count == 1 ? " doesn't" : " don't") +
                          " match " + name + ".",
                      "clock.arrow.circlepath",
                      Tone::Attention,
                      {notNow, answer(model, "View Changes…", PrefsAnswer::ViewChanges)}};
        // Saving into the profile is offered only with its key. It is added before Revert, so
        // Revert stays the last and default button with or without it.
        if (model.current.hasKey())
            notice.actions << answer(model, "Update " + name, PrefsAnswer::Update,
                                     "Keep Pro Tools' new preferences: save them into " + name);
        notice.actions << answer(
            model, "Revert to " + name, PrefsAnswer::Load,
            "Put Pro Tools' preferences back to " + name + " (a backup is made first)", true);
        return notice;
    }
    if (open.what == OpenPrefs::Waiting) return waitingLoad(model, model.loading.waiting());
    // The count in the banner covers what a load changes, but the list on the page can hold more.
    // The surplus is told in a sentence of its own, so that the two numbers don't seem to
    // contradict each other.
    const int extra = extraListedDifferences(model);
    const QString them = count == 1 ? "it" : "them";
    QString text = counted(count, "preference") + " changed from " + name +
                   ". Restart Pro Tools to load " + them + ", or make " + them + " by hand.";
    if (extra > 0)
        text += ' ' + QString::number(extra) + " more in the list won't change with a restart.";
    return {text,
            "clock.arrow.circlepath",
            Tone::Attention,
            {notNow,
             answer(model, "View Changes…", PrefsAnswer::ViewChanges,
                    "See what differs and where to change it in Pro Tools"),
             answer(model, "Load When Pro Tools Quits", PrefsAnswer::AtQuit),
             answer(model, "Restart Pro Tools & Load", PrefsAnswer::Restart,
                    "Pro Tools asks to save as usual, quits, the preferences are written, and it "
                    "reopens this session",
                    true)}};
}

// Says where the profile was saved and how that rig's plug-ins compare with this one's. With 2
// missing and 1 older there are two parts, joined by a comma: the first ends in "aren't on this
// rig", the second is "1 older here". A kind with a count of zero adds no part.
QString otherRigLine(const AppModel &model, const OtherRig &other)
{
    const auto &[rig, difference] = other;
    const QString saved = "Saved on " + rig.name + " (" + dateText(rig.saved, model.mac) + ")";
    if (difference.isEmpty()) return saved + ". This rig has all of its plug-ins.";
    const qsizetype missing = difference.missing.size();
    QStringList parts;
    if (missing)
        parts << counted(missing, "plug-in") + (missing == 1 ? " isn't" : " aren't") +
                     " on this rig";
    if (!difference.older.isEmpty())
        parts << QString::number(difference.older.size()) + " older here";
    return saved + ": " + parts.join(", ") + ".";
}

std::optional<Notice> otherRig(AppModel &model, const Profile &profile)
{
    const auto other = OtherRig::of(profile, model.settings.rigID(), model.rigs.thisRig());
    if (!other) return {};
    const QString line = otherRigLine(model, *other);
    // Comes before the test for hiding, so a rig that has everything is still reported as good
    // after the person has hidden the banner about differences.
    if (other->difference.isEmpty()) return Notice{line, "checkmark.circle.fill", Tone::Good};
    if (OtherRig::isBannerHidden(model.settings, profile)) return {};
    // The actions keep their own copies of the profile and the comparison, since both would
    // otherwise be gone when a button is pressed. Hiding is recorded through the settings for this
    // profile, and isBannerHidden reads it back on the next description.
    return Notice{
        line,
        "puzzlepiece.extension",
        Tone::Attention,
        {{.title = "Show List…",
          .run = [&model, other = *other] { model.run(model.showOtherRig(other), "Plug-ins"); }},
         {.title = "Plug-ins & Rigs…",
          .run = [&model] { model.showing.open(Window::Plugins); },
          .help = "Compare this rig with " + other->rig.name + ", side by side"},
         {.title = "Hide this until " + quoted(profile.name) + " is saved on another rig",
          .run = [&model, profile] { OtherRig::hideBanner(model.settings, profile); },
          .symbol = "xmark",
          .look = Action::Symbol}}};
}

} // namespace

// The list on the page belongs to the selected profile, while the pending banner speaks of the
// watched one. Unless both are the same file the two can't be compared, and the answer is 0.
int extraListedDifferences(const AppModel &model)
{
    const auto selected = model.library.selectedProfile();
    const auto watched = model.current.watched();
    if (!selected || !watched || selected->file != watched->profile.file) return 0;
    // While there is a draft, the list is made from it and not from the stored profile; the load
    // is still measured against the stored one below.
    const Profile shown = model.draft.shownProfile().value_or(selected->profile);
    // With 5 suggested ticks and 3 preferences changed by a load, 2 are extra. With 2 and 3 the
    // difference is -1, which is raised to 0.
    return std::max<qsizetype>(0, model.prefs.suggestedTicks(shown).size() -
                                      model.prefs.changedByLoad(selected->profile).size());
}

QList<Part> mainBanners(AppModel &model)
{
    QList<Part> banners;
    // Every banner in the column gets a different key.
    const auto add = [&banners](const Notice &notice, const char *key) {
        banners << Part(banner(notice), key);
    };
    if (const auto followed = model.sessions.now(); followed && followed->question)
        add(switchProfile(model, *followed->question), "switch");
    if (const OpenPrefs open = model.current.openPrefs(); !open.isSettled())
        add(pendingPrefs(model, open), "pending");
    const auto selected = model.library.selectedProfile();
    const auto update = updateBanner(model.updates);
    // The banners below describe the selected profile. Without one, the update banner is the only
    // one that can still follow those already added.
    if (!selected) return update ? banners << Part(*update, "update") : banners;
    const QString name = quoted(selected->profile.name);
    if (model.draft.editing())
        add({"Editing " + name +
                 ". Changes are saved to the profile; if it's the current profile you're then "
                 "asked whether to load them into Pro Tools.",
             "pencil.circle.fill", Tone::Accent},
            "editing");
    // Shown in addition to the profile's page, not in place of it: the profile could be read, and
    // the person is asked to check it before loading.
    if (model.library.isAltered(selected->file))
        add({name + "'s Pro Tools settings were changed outside " + AppName(model.mac).display() +
                 ", or the file is damaged. Check them before loading.",
             "exclamationmark.triangle.fill", Tone::Attention},
            "integrity");
    if (auto notice = otherRig(model, selected->profile)) {
        notice->aloud = Aloud::Once; // not for each profile that one looks at
        add(*notice, "rig");
    }
    if (update) banners << Part(*update, "update");
    return banners;
}
