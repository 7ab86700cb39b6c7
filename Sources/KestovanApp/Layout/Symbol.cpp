/*
 * Turns symbol names into vector drawings, and into icons that take their colour when they are
 * painted. symbol() puts a name and a tone into an Engine; on painting, the engine asks for the
 * current theme and calls drawSymbol, which finds the file through symbolDrawings, sets the colour
 * and keeps the loaded drawing for the next call. The style's arrows go to drawSymbol directly.
 * The store of drawings is static and has no lock, so symbols have to be drawn on one thread.
 */
#include "KestovanApp/Layout/Symbol.h"

#include <QFile>
#include <QHash>
#include <QIconEngine>
#include <QPainter>
#include <QSharedPointer>
#include <QSvgRenderer>

// Maps each symbol name to the name of its SVG file, without the ending. The map is built on the
// first call and lives until the program ends, so the reference stays valid. QMap sorts by key, so
// going through it gives the names in order even if an entry is added out of place. A new symbol
// needs an entry here and a file under :/Symbols/.
const QMap<QString, QString> &symbolDrawings()
{
    static const QMap<QString, QString> drawings{
        {"arrow.clockwise", "arrow-clockwise"},
        {"arrow.clockwise.circle", "arrow-clockwise-circle"},
        {"arrow.counterclockwise", "arrow-counterclockwise"},
        {"arrow.down.circle", "arrow-down-circle"},
        {"arrow.down.right.and.arrow.up.left", "arrows-angle-contract"},
        {"arrow.down.to.line", "arrow-down-to-line"},
        {"arrow.left.arrow.right", "arrow-left-right"},
        {"arrow.right", "arrow-right"},
        {"arrow.triangle.2.circlepath", "arrow-repeat"},
        {"arrow.up.circle", "arrow-up-circle"},
        {"arrow.up.document", "file-earmark-arrow-up"},
        {"arrow.up.forward.app", "box-arrow-up-right"},
        {"arrow.uturn.backward", "arrow-uturn-left"},
        {"arrow.uturn.backward.circle", "arrow-uturn-left-circle"},
        {"arrow.uturn.backward.circle.fill", "arrow-uturn-left-circle-fill"},
        {"arrow.uturn.forward", "arrow-uturn-right"},
        {"building.2", "buildings"},
        {"checkmark", "check-lg"},
        {"checkmark.circle", "check-circle"},
        {"checkmark.circle.fill", "check-circle-fill"},
        {"chevron.down", "chevron-down"},
        {"chevron.right", "chevron-right"},
        {"chevron.up", "chevron-up"},
        {"chevron.up.chevron.down", "chevron-expand"},
        {"circle", "circle"},
        {"circle.fill", "circle-fill"},
        {"clock.arrow.circlepath", "clock-history"},
        {"desktopcomputer", "display"},
        {"dial.medium", "dial"},
        {"doc.badge.gearshape", "document-gear"},
        {"doc.text", "file-earmark-text"},
        {"ellipsis.circle", "ellipsis-circle"},
        {"exclamationmark.arrow.circlepath", "exclamation-cycle"},
        {"exclamationmark.circle", "exclamation-circle"},
        {"exclamationmark.triangle", "exclamation-triangle"},
        {"exclamationmark.triangle.fill", "exclamation-triangle-fill"},
        {"externaldrive", "drive"},
        {"externaldrive.badge.xmark", "drive-x"},
        {"eye", "eye"},
        {"eye.fill", "eye-fill"},
        {"folder", "folder"},
        {"folder.badge.plus", "folder-plus"},
        {"hand.point.up.left.fill", "hand-index-fill"},
        {"hand.raised", "hand-raised"},
        {"hourglass", "hourglass-split"},
        {"house", "house"},
        {"info.circle", "info-circle"},
        {"key", "key"},
        {"key.fill", "key-fill"},
        {"line.3.horizontal.decrease.circle", "filter-circle"},
        {"line.3.horizontal.decrease.circle.fill", "filter-circle-fill"},
        {"lock", "lock"},
        {"lock.fill", "lock-fill"},
        {"macwindow.on.rectangle", "window-stack"},
        {"magnifyingglass", "search"},
        {"minus.circle", "dash-circle"},
        {"minus.circle.fill", "dash-circle-fill"},
        {"pencil", "pencil"},
        {"pencil.circle.fill", "pencil-circle-fill"},
        {"person", "person"},
        {"person.2.fill", "people-fill"},
        {"person.crop.circle", "person-circle"},
        {"person.crop.square", "person-square"},
        {"person.fill", "person-fill"},
        {"play.circle", "play-circle"},
        {"plus", "plus-lg"},
        {"plus.circle", "plus-circle"},
        {"plus.rectangle.on.rectangle", "window-plus"},
        {"puzzlepiece.extension", "puzzle"},
        {"questionmark.square.dashed", "question-square"},
        {"rectangle.3.group", "columns-gap"},
        {"sidebar.left", "layout-sidebar"},
        {"sidebar.right", "layout-sidebar-reverse"},
        {"slider.horizontal.3", "sliders"},
        {"slider.vertical.3", "sliders2-vertical"},
        {"sparkles", "stars"},
        {"square.and.arrow.down", "square-arrow-down"},
        {"star", "star"},
        {"star.fill", "star-fill"},
        {"tray", "inbox"},
        {"wand.and.stars", "magic"},
        {"waveform.badge.magnifyingglass", "waveform-search"},
        {"xmark", "x-lg"},
        {"xmark.circle.fill", "x-circle-fill"},
    };
    return drawings;
}

void drawSymbol(QPainter *painter, const QString &name, const QRectF &where, const QColor &tint)
{
    // One renderer for each pair of name and colour, kept for good. The key leaves out the alpha,
    // so a faded tint shares the drawing of the full one.
    static QHash<std::pair<QString, QRgb>, QSharedPointer<QSvgRenderer>> known;
    // Creates an empty entry for a new pair. The reference holds only as long as nothing else is
    // added to the hash, so don't insert between here and the last use.
    auto &drawing = known[{name, tint.rgb()}];
    if (!drawing) {
        QFile file(":/Symbols/" + symbolDrawings().value(name) + ".svg");
        // Stored before the file is opened, so a failure is remembered too: the renderer stays
        // invalid, later calls draw nothing, and the warning comes once for each name and colour.
        drawing.reset(new QSvgRenderer);
        if (file.open(QIODevice::ReadOnly))
            drawing->load(file.readAll().replace("currentColor", tint.name().toLatin1()));
        else
            qWarning("There is no drawing for the symbol %s", qPrintable(name));
    }
    if (!drawing->isValid()) return;
    const double opacity = painter->opacity();
    // The alpha that the key and the file leave out comes in here, multiplied with the painter's
    // own: 0.5 on the painter and 0.4 in the tint give 0.2. The old value is put back afterwards
    // for the caller.
    painter->setOpacity(opacity * tint.alphaF());
    drawing->render(painter, where);
    painter->setOpacity(opacity);
}

namespace {

class Engine : public QIconEngine {
public:
    Engine(const QString &name, Tone tone) : m_name(name), m_tone(tone) {}

    void paint(QPainter *painter, const QRect &where, QIcon::Mode mode, QIcon::State) override
    {
        // Asked for at each painting and not stored, so an icon made earlier follows a change
        // between light and dark.
        const Theme &theme = Theme::of();
        // The drawing is stretched to the rect it gets, so the largest centred square keeps its
        // proportions: 30 by 16 gives a square of 16.
        const int side = qMin(where.width(), where.height());
        QRect square(0, 0, side, side);
        square.moveCenter(where.center());
        drawSymbol(painter, m_name, square,
                   mode == QIcon::Selected   ? theme.accentText
                   : mode == QIcon::Disabled ? theme.faint
                                             : theme.tone(m_tone));
    }
    QPixmap pixmap(const QSize &size, QIcon::Mode mode, QIcon::State state) override
    {
        QPixmap pixmap(size);
        // A new pixmap has undefined contents, and the symbol covers only part of it.
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        paint(&painter, QRect(QPoint(), size), mode, state);
        return pixmap;
    }
    // QIcon calls this when it needs an engine of its own; name and tone are all there is to copy.
    QIconEngine *clone() const override { return new Engine(*this); }

private:
    const QString m_name;
    const Tone m_tone;
};

} // namespace

QIcon symbol(const QString &name, Tone tone)
{
    // The QIcon takes ownership of the engine. An empty name gives a null icon, which is what the
    // style tests with isNull() before it sets space aside.
    return name.isEmpty() ? QIcon() : QIcon(new Engine(name, tone));
}
