/*
 * Compares two states of a file and works out which bytes a setting lives in. The changed fields
 * are gathered once, then searched for each wanted value, where the bytes before must also have
 * been a possible value of that setting. Places known to belong to others are dropped. A setting
 * is learned only if a single place remains and no other wanted setting could claim any of its
 * bytes.
 */
#include "KestovanKit/Preferences/PositionLearner.h"

#include "KestovanKit/Base/Bytes.h"

namespace {

using Range = PrefsFile::Range;

// A stretch of a block that lay in the same field, as long, before and after.
struct Field {
    // The views point into the bytes of the two files, so a Field must not outlive them.
    QString block, path;
    QByteArrayView before, after;
    qint64 position = 0;
};

QByteArrayView cut(const PrefsFile &file, Range range)
{
    return QByteArrayView(file.bytes()).sliced(range.start, range.length());
}

BlockSchema::Fields fieldsOf(const PrefsFile &file, const QString &block)
{
    try {
        return file.fields(block);
    } catch (const PrefsError &) {
        return {}; // a place without a known layout can't be learned
    }
}

QList<Field> changedFields(const PrefsFile &before, const PrefsFile &after)
{
    QList<Field> changed;
    // Blocks are paired by key. One that is new, or whose layout number changed, is passed over,
    // since its fields can't be compared by path. Comparing the whole payload first saves laying
    // out blocks that stayed the same.
    for (const PrefsBlock &block : after.blocks()) {
        const QString key = block.key();
        const PrefsBlock *old = before.block(key);
        if (!old || old->blockType != block.blockType ||
            cut(before, {old->payload(), old->end()}) == cut(after, {block.payload(), block.end()}))
            continue;
        const auto was = fieldsOf(before, key), is = fieldsOf(after, key);
        for (auto it = is.begin(); it != is.end(); ++it) {
            const auto then = was.find(it.key());
            // With equal lengths an offset means the same in both views; placesOf() relies on this
            // when it slices `before` at an offset found in `after`.
            if (then == was.end() || then->length() != it->length()) continue;
            const Field field{key, it.key(), cut(before, *then), cut(after, *it), it->start};
            if (field.before != field.after) changed << field;
        }
    }
    return changed;
}

// Tells whether the bytes could have been this setting's earlier value. The limits count as
// inside, and they are tested only when both are set; otherwise being known is enough.
bool canHold(const Setting &setting, QByteArrayView bytes)
{
    const QString hex = hexText(bytes);
    if (!setting.isKnown({hex})) return false;
    if (!setting.minValue || !setting.maxValue) return true;
    const auto number = setting.number(hex);
    return number && *number >= *setting.minValue && *number <= *setting.maxValue;
}

// Every place that now holds the value and held another one of the setting's before, by its
// position in the file; of fields that lie inside one another, the innermost.
QMap<qint64, SpanRef> placesOf(const PositionLearner::Wanted &wanted, const QList<Field> &changed)
{
    // Only a setting of one span with one non-empty text can be searched for; others yield no
    // places and so are never learned.
    const auto value = bytesFromHex(wanted.toHex.value(0));
    if (!value || value->isEmpty() || wanted.toHex.size() != 1 || wanted.setting.spans.size() != 1)
        return {};
    QMap<qint64, SpanRef> places;
    for (const Field &field : changed) {
        // The search moves on by one byte, not by the value's length, so that overlapping hits
        // count too: 00 00 within 00 00 00 is found at 0 and at 1, which makes the place
        // ambiguous.
        for (qsizetype at = 0; (at = field.after.indexOf(*value, at)) >= 0; ++at) {
            const QByteArrayView old = field.before.sliced(at, value->size());
            if (old == *value || !canHold(wanted.setting, old)) continue;
            SpanRef &place = places[field.position + at];
            // The longer path is taken for the inner field. A place just created has an empty
            // path, so the first field with a path fills it. The offset kept is relative to the
            // field that wins.
            if (place.field.size() < field.path.size())
                place = {field.block, field.path, int(at), int(value->size())};
        }
    }
    return places;
}

QList<Range> rangesOf(const QList<SpanRef> &spans, const PrefsFile &file)
{
    QList<Range> ranges;
    for (const SpanRef &span : spans) {
        try {
            ranges << file.range(span);
        } catch (const PrefsError &) {
            // What isn't there holds no place.
        }
    }
    return ranges;
}

} // namespace

QMap<QString, SpanRef> PositionLearner::learn(const QList<Wanted> &wanted, const PrefsFile &before,
                                              const PrefsFile &after, const QList<SpanRef> &taken)
{
    const QList<Range> others = rangesOf(taken, after);
    // Ends are exclusive: a place at 10 of length 4 is free beside a taken range that starts at
    // 14, but not beside one that starts at 13.
    const auto isTaken = [&](const std::pair<const qint64 &, SpanRef &> &place) {
        return std::any_of(others.begin(), others.end(), [&](Range other) {
            return place.first < other.end && other.start < place.first + place.second.length;
        });
    };
    const QList<Field> changed = changedFields(before, after);
    QMap<QString, QMap<qint64, SpanRef>> places;
    for (const Wanted &each : wanted) {
        auto found = placesOf(each, changed);
        found.removeIf(isTaken);
        places.insert(each.setting.label, found);
    }

    // Looks only at the last place that begins before `end`. That is enough because the places of
    // one setting are equally long, so none before it reaches further. For 20 to 24, a place at 18
    // of length 4 ends at 22 and overlaps.
    const auto overlaps = [](const QMap<qint64, SpanRef> &places, qint64 start, qint64 end) {
        const auto next = places.lowerBound(end);
        return next != places.begin() && std::prev(next).key() + std::prev(next)->length > start;
    };
    QMap<QString, SpanRef> learned;
    for (auto it = places.begin(); it != places.end(); ++it) {
        if (it->size() != 1) continue;
        const qint64 start = it->firstKey(), end = start + it->first().length;
        // The setting's own place is counted, so 1 means that nobody else claims it. Others count
        // even when they have several places: if A fits only at 20 and B fits at 20 and 40,
        // neither is learned.
        const auto claims = std::count_if(places.begin(), places.end(), [&](const auto &other) {
            return overlaps(other, start, end);
        });
        if (claims == 1) learned.insert(it.key(), it->first());
    }
    return learned;
}
