/*
 * Reads a layout's pages as knobs with the raw text around them, and writes such pages back into
 * the map. A knob's tag and inner text are carried as bytes, so attributes and children that mean
 * nothing here survive a move. write() replaces, adds or removes the layout, and gives the new
 * text only if it reads back as the same pages.
 */
#include "KestovanKit/Surfaces/KnobMapPages.h"

#include "KestovanKit/Base/Markup.h"
#include "KestovanKit/Base/TextRules.h"

namespace {

int positionIn(const QMap<QString, QString> &attributes, const QString &name)
{
    // A missing or unreadable position counts as 0, and a negative one is raised to 0.
    return int(std::clamp<qint64>(parseInt64(attributes.value(name)).value_or(0), 0, 9999));
}

std::optional<Markup::Element> layoutIn(const Markup &map, const QString &layout)
{
    const auto element = map.element(layout.toUtf8());
    // write() gives the layout a bare tag, which would lose attributes, so an element that has
    // some isn't taken.
    return element && map.attributes(element->tag).isEmpty() ? element : std::nullopt;
}

KnobMapPage readPage(const Markup &map, const Markup::Element &page)
{
    KnobMapPage read;
    if (page.isEmptyTag()) {
        read.before = Markup::opened(map.text(page.tag));
        return read;
    }
    // Without knobs this range is empty and lies at the end of the content, so `before` takes all
    // of it and `after` just the closing tag. Otherwise the range runs from the first knob to the
    // last.
    Markup::Range knobs{page.inner.end, page.inner.end};
    for (const auto &knob : map.elements("Knob", page.inner)) {
        const auto attributes = map.attributes(knob.tag);
        knobs = {read.knobs.isEmpty() ? knob.all.start : knobs.start, knob.all.end};
        read.knobs << KnobMapPage::Knob{positionIn(attributes, "ROW"),
                                        positionIn(attributes, "COL"), map.text(knob.tag),
                                        map.text(knob.inner)};
    }
    read.before = map.text({page.all.start, knobs.start}).trimmed();
    read.after = map.text({knobs.end, page.all.end}).trimmed();
    return read;
}

QByteArray textOf(KnobMapPage &page)
{
    // By column, then by row. This sorts the caller's page itself, and write() relies on that when
    // it compares its pages with those read back in the written order.
    std::stable_sort(page.knobs.begin(), page.knobs.end(), [](const auto &a, const auto &b) {
        return std::pair(a.col, a.row) < std::pair(b.col, b.row);
    });
    const QByteArray line = '\n' + QByteArray(12, ' ');
    QByteArray text = line + page.before;
    for (const auto &knob : page.knobs) {
        text += line + "    " + knob.tag;
        if (!knob.tag.endsWith("/>")) text += knob.inner + "</Knob>";
    }
    return text + line + page.after;
}

} // namespace

void KnobMapPage::Knob::moveTo(int newRow, int newCol, bool hasRows)
{
    row = newRow;
    col = newCol;
    tag = Markup::withAttribute(tag, "COL", QString::number(col));
    // In a layout with a single row, a knob without a ROW stays without one as long as its row is
    // 0.
    if (hasRows || row > 0 || Markup::attributes(tag).contains("ROW"))
        tag = Markup::withAttribute(tag, "ROW", QString::number(row), "COL");
}

void KnobMapPage::Knob::leaveOutRow()
{
    // Only the tag changes; `row` keeps its value until moveTo() sets it.
    tag = Markup::withoutAttribute(tag, "ROW");
}

std::optional<QList<KnobMapPage>> KnobMapPage::read(const QByteArray &map, const QString &layout)
{
    const Markup markup(map);
    const auto element = layoutIn(markup, layout);
    if (!element) return {};
    QList<KnobMapPage> pages;
    for (const auto &page : markup.elements("Page", element->inner))
        pages << readPage(markup, page);
    return pages;
}

std::optional<QByteArray> KnobMapPage::write(const QByteArray &map, const QString &layout,
                                             QList<KnobMapPage> pages)
{
    const Markup markup(map);
    const auto parent = markup.element("KnobMapLayout");
    if (!parent) return {};
    QList<Markup::Range> old;
    // `old` and `now` hold one element or none: with both the layout is replaced, with `now` alone
    // it is added, and with `old` alone it is removed.
    if (const auto element = layoutIn(markup, layout)) old << element->all;
    QList<QByteArray> now;
    if (!pages.isEmpty()) {
        const QByteArray name = layout.toUtf8();
        QByteArray text = '<' + name + '>';
        for (KnobMapPage &page : pages)
            text += textOf(page);
        now << text + "\n        </" + name + '>';
    }
    Edits edits;
    markup.setChildren(edits, *parent, old, now, "    ");
    const QByteArray written = edits.applied(map);
    // A removed layout reads back as nothing, which counts as equal to an empty list of pages.
    return read(written, layout).value_or(QList<KnobMapPage>()) == pages ? std::optional(written)
                                                                         : std::nullopt;
}
