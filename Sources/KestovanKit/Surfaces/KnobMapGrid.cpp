/*
 * Turns a layout's pages into a grid of knobs for display, with unescaped names in place of
 * markup. grid() starts from the size in the layout's name, reads each page's knobs through
 * readKnob() and widens the grid for knobs that stand outside it. The shown names of knobs and
 * layouts are worked out here too; the map's XML is only read.
 */
#include "KestovanKit/Base/Markup.h"
#include "KestovanKit/Base/TextRules.h"
#include "KestovanKit/Surfaces/KnobMap.h"
#include "KestovanKit/Surfaces/KnobMapPages.h"

namespace {

// More than any surface has; a damaged map can't ask for millions of knobs.
constexpr int mostKnobs = 64;

KnobMap::Knob readKnob(const KnobMapPage::Knob &element)
{
    KnobMap::Knob knob{element.row, element.col, {}, {}, {}, {}};
    const auto pageMode = [](const QMap<QString, QString> &attributes) {
        return attributes.contains("PM") ? std::optional(attributes["PM"]) : std::nullopt;
    };
    knob.pmValue = pageMode(Markup::attributes(element.tag));

    const Markup inner(element.inner);
    Edits withoutPeers;
    for (const auto &peer : inner.elements("Peer", inner.all())) {
        // Each peer is cut out, so that what remains is the knob's own parameter, but only the
        // first one with content is kept: `Gain<Peer PM="3">Low Freq</Peer>` gives the parameter
        // "Gain" and the peer "Low Freq".
        withoutPeers.replace(peer.all, {});
        if (knob.peer || peer.isEmptyTag()) continue;
        knob.peer = trimWhite(Markup::unescape(inner.view(peer.inner)));
        knob.peerPM = pageMode(inner.attributes(peer.tag));
    }
    knob.parameter = trimWhite(Markup::unescape(withoutPeers.applied(element.inner)));
    return knob;
}

// Such a knob controls the band's Q in this page mode, though it is named after its frequency.
QString shown(const QString &parameter, const std::optional<QString> &pageMode)
{
    // Taking off four characters leaves the blank: "Low Freq" becomes "Low Q".
    return pageMode == u"3" && parameter.endsWith(" Freq") ? parameter.chopped(4) + 'Q' : parameter;
}

} // namespace

QString KnobMap::Knob::shownName() const
{
    return shown(parameter, pmValue);
}

std::optional<QString> KnobMap::Knob::shownPeer() const
{
    return peer ? std::optional(shown(*peer, peerPM)) : std::nullopt;
}

KnobMap::Grid KnobMap::Grid::empty(const QString &layout)
{
    // "Map_4x8" gives 4 rows and 8 columns. "Map_Fader" holds no numbers and keeps the default of
    // 1 by 8, and "Map_100x8" is held to 64 rows.
    QList<int> numbers;
    for (const QString &piece : QString(layout).remove("Map_").split(u'x'))
        if (const auto number = parseInt64(piece))
            numbers << int(std::clamp<qint64>(*number, 1, mostKnobs));
    Grid grid{layout, 1, 8, {{}}};
    if (numbers.size() == 2) {
        grid.rows = numbers[0];
        grid.cols = numbers[1];
    }
    return grid;
}

KnobMap::Grid KnobMap::grid(const QString &layout) const
{
    const auto pages = KnobMapPage::read(xml, layout);
    // A layout that can't be read has no pages at all, unlike Grid::empty(), which has one.
    if (!pages) return {layout, 1, 8, {}};
    Grid grid = Grid::empty(layout);
    grid.pages.clear();
    for (const KnobMapPage &page : *pages) {
        QList<Knob> knobs;
        for (const auto &element : page.knobs) {
            knobs << readKnob(element);
            // The size only grows: a knob in row 4, counted from 0, makes a grid of 4 rows one of
            // 5. Grid::empty() stays within mostKnobs, so the lower bound can't pass the upper
            // one.
            grid.rows = std::clamp(element.row + 1, grid.rows, mostKnobs);
            grid.cols = std::clamp(element.col + 1, grid.cols, mostKnobs);
        }
        grid.pages << knobs;
    }
    return grid;
}

QList<KnobMap::Grid> KnobMap::grids() const
{
    QList<Grid> all;
    for (const QString &layout : layouts)
        all << grid(layout);
    return all;
}

QStringList KnobMap::standardLayouts()
{
    return {"Map_4x2", "Map_4x8", "Map_1x8", "Map_Fader"};
}

KnobMap::SurfaceName KnobMap::surfaceName(const QString &layout)
{
    static const QMap<QString, SurfaceName> known{
        {"Map_Fader", {"Faders", "Fader Module faders (Expand Faders)"}},
        {"Map_4x8", {"Knob Module", "Knob Module, Expand: 4 knobs on each of 8 strips"}},
        {"Map_4x2", {"Master Module", "Master Module: two columns of 4 knobs (also the Dock)"}},
        {"Map_1x8",
         {"8 in a row", "8 knobs in a row: S6 Process Module Expand; S1, S3, Avid Control"}},
        {"Map_4x1",
         {"4 on a strip", "4 knobs on one strip - probably a Knob Module strip (not confirmed)"}},
        {"Map_1x1", {"1 knob", "1 knob - probably a Process Module strip (not confirmed)"}},
    };
    if (const auto found = known.constFind(layout); found != known.constEnd()) return *found;
    // A layout that isn't listed is named after its size: "Map_2x3" becomes "2 × 3".
    const QString brief = QString(layout).remove("Map_").replace("x", " × ");
    return {brief, brief + " knobs (where it shows isn't known yet)"};
}
