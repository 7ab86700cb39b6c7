/*
 * Decides what the markers of a session, or the choice of another profile, come to. Both decisions
 * are pure functions of their facts: the first rule that holds wins, so their order carries
 * meaning.
 */
#include "KestovanApp/Model/Following/MarkerDecision.h"

#include "KestovanKit/Base/TextRules.h"

static bool same(const std::optional<QString> &a, const std::optional<QString> &b)
{
    // Two empty values are the same; an empty one and a name are not.
    return a && b ? sameIgnoringCase(*a, *b) : a.has_value() == b.has_value();
}

// None: they don't tell.
static std::optional<QString> markerOf(const MarkerFacts &facts)
{
    // Whoever works here comes before a sole marker, and that before an earlier choice.
    for (const QString &marker : *facts.markers)
        if (same(marker, facts.current)) return facts.current;
    if (facts.markers->size() == 1) return facts.markers->first();
    return facts.chosen;
}

MarkerMeaning whatMarkersMean(const MarkerFacts &facts)
{
    if (!facts.markers) return UnreadableSession{};
    if (facts.markers->isEmpty()) return NoMarker{};
    const auto marker = markerOf(facts);
    if (!marker) return AskWhich{*facts.markers};
    if (!facts.current || same(marker, facts.current)) return FollowMarker{*marker};
    if (same(marker, facts.approved)) return FollowMarker{*marker, true};
    return WorkAsGuest{*marker};
}

Choosing whatChoosingMeans(const ChoosingFacts &facts)
{
    if (same(facts.name, facts.current)) return Choosing::Nothing;
    // Nobody chosen while nobody works here has already come out as Nothing.
    if (!facts.name) return Choosing::NoProfile;
    if (facts.marker && same(facts.name, facts.marker)) return Choosing::SessionsOwn;
    if (!facts.listed) return Choosing::NotListed;
    if (!facts.follows) return Choosing::Passive;
    if (!facts.running) return Choosing::LoadNow;
    if (facts.session) return Choosing::AskWithSession;
    return facts.differences ? Choosing::AskToLoad : Choosing::Switch;
}
