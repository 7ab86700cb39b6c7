/*
 * Reads the knob maps of a session's document and puts a changed list back in their place. `edit`
 * compares the new list with what `read` finds, adds nothing to the edits when they are equal, and
 * otherwise replaces the section's children together, using the old text of a map wherever it
 * still reads the same.
 */
#include "KestovanKit/Surfaces/S6KnobMaps.h"

#include "KestovanKit/Base/PrefsError.h"

namespace S6KnobMaps {

QList<Entry> read(const Markup &document)
{
    QList<Entry> entries;
    const auto section = document.element("KnobMaps");
    if (!section) return entries;
    for (const auto &element : document.elements("KnobMap", section->inner))
        if (const auto map = KnobMap::parse(document.textWithIndent(element.all)))
            entries << Entry{*map, element.all};
    return entries;
}

void edit(Edits &edits, const Markup &document, const QList<KnobMap> &maps, const QString &fileName)
{
    const QList<Entry> entries = read(document);
    QList<Markup::Range> old;
    QList<KnobMap> current;
    for (const Entry &entry : entries) {
        old << entry.range;
        current << entry.map;
    }
    if (current == maps) return;

    const auto section = document.element("KnobMaps");
    if (!section)
        throw PrefsError::damaged(fileName +
                                  "'s S6 data has no knob-map section, so nothing was written.");
    // `read` passes over a map that it can't parse. Such a map shows only in this count, and would
    // be lost or left among the new ones if the edit went on.
    if (document.countOpenings("KnobMap", section->inner) != entries.size())
        throw PrefsError::damaged(
            fileName + "'s S6 data holds a knob map that can't be read, so nothing was written.");
    if (maps.isEmpty()) return edits.replace(section->all, "<KnobMaps />");

    const QByteArray outer = document.lineIndent(section->all.start), newline = document.newline();
    const bool inLine = !old.isEmpty() && !document.beginsLine(old.first().start);
    QByteArray indent =
        old.isEmpty() || inLine ? outer + ' ' : document.lineIndent(old.first().start);
    // What a map is indented beyond its section is one step: with one space before the section and
    // three before the map, the unit is two spaces.
    const QByteArray unit = indent.size() > outer.size() ? indent.sliced(outer.size()) : " ";
    if (inLine) indent.clear();

    QList<QByteArray> texts;
    for (const KnobMap &map : maps) {
        // Equal maps all take the text of the first one.
        const qsizetype had = current.indexOf(map);
        const QByteArray kept = had < 0 ? QByteArray() : document.text(old[had]);
        // In a new place its first line may be indented otherwise than it was.
        if (had >= 0 && KnobMap::parse(indent + kept) == map)
            texts << kept;
        else
            texts << KnobMap::reindent(map.xml, unit, indent)
                         .sliced(indent.size())
                         .replace("\n", newline);
    }
    document.setChildren(edits, *section, old, texts, unit);
}

} // namespace S6KnobMaps
