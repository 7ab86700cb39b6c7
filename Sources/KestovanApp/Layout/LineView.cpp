/*
 * Shows words that either wrap or are cut to one line, with an optional symbol in the margin
 * before them. set() turns a Line into the label's properties and write() hands the words to
 * QLabel, which paints them only when they wrap; paintEvent() draws a single line and the symbol
 * itself. Heights are remembered by width until the line or the font changes, since layouts ask
 * for them often.
 */
#include "KestovanApp/Layout/LineView.h"

#include "KestovanApp/Layout/Aloud.h"
#include "KestovanApp/Layout/Symbol.h"

#include <QHelpEvent>
#include <QPainter>
#include <QRegularExpression>
#include <QTextBoundaryFinder>
#include <QToolTip>

// The span makes Qt take the text as rich text, which wraps. Escaping comes first, else the line
// breaks put in would be escaped too.
QString helpText(const QString &text)
{
    return text.isEmpty() ? text
                          : "<span>" + text.toHtmlEscaped().replace("\n", "<br>") + "</span>";
}

bool showHelp(QEvent *event, QWidget *widget, const QString &help)
{
    if (event->type() != QEvent::ToolTip) return false;
    QToolTip::showText(static_cast<QHelpEvent *>(event)->globalPos(), helpText(help), widget);
    return true;
}

// The only markup in it is our own.
static QString withStrong(const Line &line)
{
    QString text = line.text.toHtmlEscaped();
    // The words are escaped like the text, or "A & B" wouldn't be found in it.
    for (const QString &words : line.strong)
        text.replace(words.toHtmlEscaped(), "<b>" + words.toHtmlEscaped() + "</b>");
    return text;
}

// Sets up what an empty Line needs, because set() returns early when it is given one equal to
// m_now.
LineView::LineView()
{
    setTextFormat(Qt::PlainText);
    setFont(Theme::font(m_now.size));
    setForegroundRole(QPalette::WindowText);
}

int LineView::symbolSize() const
{
    if (m_now.symbol.isEmpty()) return 0;
    if (m_now.symbolSize) return m_now.symbolSize;
    return m_now.size == Theme::Text::Secondary ? 12 : m_now.size == Theme::Text::Callout ? 14 : 16;
}

void LineView::set(const Line &line)
{
    if (std::exchange(m_now, line) == line) return;
    QFont font = Theme::font(line.size);
    font.setStrikeOut(line.struck);
    setFont(font);
    tint();
    setWordWrap(line.wraps);
    // A label in a column stands beside the first line of its value.
    setAlignment((line.centred    ? Qt::AlignHCenter
                  : line.trailing ? Qt::AlignRight
                                  : Qt::AlignLeft) |
                 (line.width ? Qt::AlignTop : Qt::AlignVCenter));
    // The symbol stands in the left margin: one of 14 takes 20, one of 16 takes 26. Without words
    // there is no margin, and paintEvent() centres it.
    const int symbol = symbolSize();
    setContentsMargins(symbol && !line.text.isEmpty() ? symbol + (symbol < 16 ? 6 : 10) : 0, 0, 0,
                       0);
    setMinimumWidth(line.width);
    setMaximumWidth(line.width ? line.width : QWIDGETSIZE_MAX);
    setTextFormat(line.strong.isEmpty() ? Qt::PlainText : Qt::RichText);
    // Only after the font, the wrapping and the margins, which fitting() measures by.
    write();
    setTextInteractionFlags(line.wraps ? Qt::TextSelectableByMouse : Qt::NoTextInteraction);
    setFocusPolicy(Qt::NoFocus);
    tellName(this, line.text.isEmpty() ? line.help : line.text, line.aloud);
    // Without words the help has already become the name, so it isn't given a second time.
    setAccessibleDescription(line.text.isEmpty() ? QString() : line.help);
    m_heights.clear();
    updateGeometry();
    update();
}

void LineView::write()
{
    const QString words = m_now.strong.isEmpty() ? fitting() : withStrong(m_now);
    if (text() != words) setText(words); // else a selection in it would go
}

// A word that is longer than a line breaks where it may, as paths and Japanese do. What is still
// too long ends in an ellipsis.
QString LineView::fitting() const
{
    // Splits on either side of a blank without using it up, so the pieces joined again keep their
    // blanks.
    static const QRegularExpression blank("(?<=\\s)|(?=\\s)");
    const int room = contentsRect().width();
    if (!m_now.wraps || fontMetrics().horizontalAdvance(m_now.text) <= room) return m_now.text;
    QString text;
    for (const QString &word : m_now.text.split(blank)) {
        QTextBoundaryFinder breaks(QTextBoundaryFinder::Line, word);
        for (qsizetype from = 0, to; (to = breaks.toNextBoundary()) > from; from = to)
            text += fontMetrics().elidedText(word.mid(from, to - from), Qt::ElideRight, room);
    }
    return text;
}

void LineView::resizeEvent(QResizeEvent *event)
{
    QLabel::resizeEvent(event);
    write();
}

bool LineView::event(QEvent *event)
{
    // Without a help text of its own, a line that doesn't wrap offers its whole text, and one that
    // wraps does so only when fitting() had to shorten it.
    const bool isCut = m_now.help.isEmpty() && (!m_now.wraps || fitting() != m_now.text);
    return showHelp(event, this, isCut ? m_now.text : m_now.help) || QLabel::event(event);
}

void LineView::tint()
{
    QPalette tinted = palette();
    tinted.setColor(QPalette::WindowText, Theme::of().tone(m_now.tone));
    // setPalette() brings a PaletteChange, which leads back here; the comparison ends that circle.
    if (tinted != palette()) setPalette(tinted);
}

void LineView::changeEvent(QEvent *event)
{
    QLabel::changeEvent(event);
    if (event->type() == QEvent::FontChange) m_heights.clear();
    if (event->type() == QEvent::ApplicationPaletteChange || event->type() == QEvent::PaletteChange)
        tint();
}

// QLabel would lay out its document each time that a layout asks, and be painted anew for it.
int LineView::heightForWidth(int width) const
{
    if (!m_now.wraps || m_now.text.isEmpty()) return -1;
    const auto known = m_heights.constFind(width);
    if (known != m_heights.constEnd()) return *known;
    const QMargins edges = contentsMargins();
    const QRect room(0, 0, width - edges.left() - edges.right(), QWIDGETSIZE_MAX);
    return m_heights[width] =
               fontMetrics().boundingRect(room, Qt::TextWordWrap, m_now.text).height();
}

// In one line as long as it is readable. Qt would make it a block.
QSize LineView::sizeHint() const
{
    const int edge = contentsMargins().left(), symbol = symbolSize();
    if (m_now.text.isEmpty()) return {symbol, symbol};
    const int words = fontMetrics().horizontalAdvance(m_now.text) + 2 + edge;
    // Words that need 900 ask for a width of 600 and the height that they wrap to there.
    const int width = m_now.wraps ? qMin(words, 600) : words;
    return {width, qMax(symbol, m_now.wraps ? heightForWidth(width) : fontMetrics().height())};
}

// A short text asks for no more than it fills: with 80 to keep and words 50 wide, that is 52 and
// the margin.
QSize LineView::minimumSizeHint() const
{
    const int symbol = symbolSize();
    if (m_now.text.isEmpty()) return {symbol, symbol};
    return {contentsMargins().left() +
                qMin(m_now.keeps, fontMetrics().horizontalAdvance(m_now.text) + 2),
            qMax(symbol, fontMetrics().height())};
}

void LineView::paintEvent(QPaintEvent *event)
{
    if (m_now.wraps) QLabel::paintEvent(event);
    QPainter painter(this);
    if (!m_now.wraps) {
        const QRect place = contentsRect();
        painter.setPen(palette().color(QPalette::WindowText));
        painter.drawText(place, int(alignment()) | Qt::TextSingleLine,
                         fontMetrics().elidedText(m_now.text, Qt::ElideRight, place.width()));
    }
    const int size = symbolSize();
    if (!size) return;
    QRectF symbol(0, 0, size, size);
    if (m_now.text.isEmpty()) {
        symbol.moveCenter(QRectF(rect()).center());
        if (m_now.width) symbol.moveTop(0);
    } else { // beside the first line
        const int line = fontMetrics().height();
        const int text = m_now.wraps ? qMin(height(), heightForWidth(width())) : line;
        // For a height of 60, text of 40, lines of 20 and a symbol of 16 this gives 12: both the
        // symbol and the first line have their middle at 20.
        symbol.moveTop(qMax(0, (height() - text + line - size) / 2));
    }
    drawSymbol(&painter, m_now.symbol, symbol, Theme::of().tone(m_now.tint.value_or(m_now.tone)));
}
