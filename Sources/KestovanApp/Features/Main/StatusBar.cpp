/*
 * Builds the row of parts from what the model holds at the moment of the call: the selected
 * profile, if any, then whether Pro Tools runs, then the session status. Nothing is kept between
 * calls, so a changed model shows only once the bar is built again. The status doubles as the
 * button for the recent messages, whose list is made along with the bar and not at the click. The
 * Cancel action holds the model by reference, so the model must outlive the bar.
 */
#include "KestovanApp/Features/Main/StatusBar.h"

#include "KestovanApp/Layout/Pieces.h"
#include "KestovanKit/Base/AppName.h"
#include "KestovanKit/Base/DateText.h"

// Stays whole while the status line beside it is shortened.
static Line small(const QString &text, const QString &symbol = {}, std::optional<Tone> tint = {})
{
    Line line{text, Tone::Secondary, symbol, Theme::Text::Secondary, tint};
    line.keeps = 240;
    return line;
}

QString savedSummary(const Profile &profile, const QDateTime &now, const QLocale &locale)
{
    // A profile that was never updated counts from its creation. The date is moved to the zone of
    // `now` before the years are compared: 23:30 UTC on December 31 is already the new year in a
    // zone one hour ahead.
    const QDateTime saved = profile.updated.value_or(profile.created).toTimeZone(now.timeZone());
    const bool thisYear = saved.date().year() == now.date().year();
    QString text = "Saved " + (thisYear ? dayText(saved, locale) : dateText(saved, locale));
    // Keeps the first two parts of the version, so "2024.10.1" becomes "PT 2024.10"; a version
    // with fewer parts stays as it is.
    if (profile.proToolsVersion)
        text += " · PT " +
                profile.proToolsVersion->split(u'.', Qt::SkipEmptyParts).mid(0, 2).join(u'.');
    return text;
}

static Group selectedProfile(AppModel &model, const StoredProfile &selected)
{
    // Holds the reason when the profile is locked and is empty when it isn't, so it picks both the
    // symbol and the help.
    const auto locked = model.signedIn.locked(selected.ref());
    const QString help = locked ? *locked : "“" + selected.profile.name + "” can be changed";
    Line name = small(selected.profile.name);
    name.tone = Tone::Normal;
    Line profile = small("Profile:", locked ? "lock.fill" : "key.fill");
    profile.help = help;
    name.help = help;
    return row({profile, name,
                small(' ' + savedSummary(selected.profile, model.mac.clock.local(),
                                         model.mac.system.locale()))},
               4);
}

static QList<Part> recentMessages(AppModel &model)
{
    const auto recent = model.messages.recentMessages();
    Group list{.spacing = 6, .width = 392, .scrolls = true};
    if (recent.isEmpty()) list.parts << Line{.text = "Nothing yet", .tone = Tone::Secondary};
    for (const Messages::Said &said : recent) {
        const Line time{.text = timeText(said.date, model.mac),
                        .tone = Tone::Secondary,
                        .size = Theme::Text::Secondary,
                        .width = 64};
        // The key counts from the end of the list: three messages get keys starting with 3, 2 and
        // 1. One more at the front would leave those keys unchanged, and equal texts still get
        // different keys.
        list.parts << Part(row({time, Line{.text = said.text, .size = Theme::Text::Callout}}),
                           QString::number(recent.size() - list.parts.size()) + said.text);
    }
    return {Line{.text = "Recent Messages", .size = Theme::Text::Strong}, Part(list, "messages")};
}

Group statusBar(AppModel &model)
{
    QList<Part> parts;
    if (const auto selected = model.library.selectedProfile())
        parts << Part(selectedProfile(model, *selected), "profile") << Part(Rule{}, "rule");
    const bool running = model.proTools.now().running;
    parts << Part(running ? small("Pro Tools is open", "circle.fill", Tone::Waiting)
                          : small("Pro Tools is closed", "circle"),
                  "running");
    const QString status = model.messages.sessionStatus();
    // These two texts would only repeat the running part. They are compared word for word, so they
    // must change together with the texts that sessionStatus() returns.
    if (!status.isEmpty() && status != "Pro Tools is closed" &&
        status != "Pro Tools is open - no session yet") {
        // The title has to fit one line, so line breaks become spaces; the help keeps them.
        parts << Part(Rule{}, "status rule")
              << Part(Action{.title = QString(status).replace(u'\n', u' '),
                             .help = status + "\n\nClick to see recent messages",
                             .look = Action::Note,
                             .popover = recentMessages(model)},
                      "status");
        if (running && model.proTools.transportUnknown()) {
            Line warning{.text = {}, .tone = Tone::Attention, .symbol = "exclamationmark.triangle"};
            warning.help =
                "Pro Tools isn't answering over its scripting connection (PTSL), so " +
                AppName(model.mac).display() +
                " can't tell whether it is playing or recording. Actions aren't held back until "
                "playback stops - stop the transport yourself first.";
            parts << Part(warning, "unknown");
        }
        if (!model.proTools.transportWaits().isEmpty())
            parts << Action{.title = "Cancel",
                            .run = [&model] { model.proTools.cancelTransportWaits(); },
                            .help = "Stop waiting for playback to stop - the action won't run"};
    }
    parts << Space{};
    return bar(parts, Theme::statusBar, Group::Window, 10);
}
