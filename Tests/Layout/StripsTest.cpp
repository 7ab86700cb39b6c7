/*
 * Draws a strip's name into a picture and measures the ink on its second line, at widths from 46
 * to 69, to find names broken so that a lone letter is left over.
 */
#include "KestovanApp/Layout/Strips.h"

#include "Layout/InStyle.h"

#include <QPainter>

class StripsTest : public QObject {
    Q_OBJECT

private:
    // How wide the second line of a name is.
    static int secondLine(const QString &name, int stripWidth)
    {
        const Theme theme = Theme::light();
        QImage picture(stripWidth, 120, QImage::Format_RGB32);
        QPainter painter(&picture);
        drawStrip(&painter, picture.rect(), {.number = 1, .name = name}, theme);
        painter.end();
        const int line = QFontMetrics(Theme::font(Theme::Text::Small)).height();
        // Starting with first beyond last marks "no ink", which returns 0. Ink from x = 10 to 18
        // gives 18 - 10 + 1 = 9.
        int first = stripWidth, last = -1;
        for (int y = 22 + line; y < 20 + 2 * line; ++y)
            for (int x = 3; x < stripWidth - 3; ++x)
                if (picture.pixelColor(x, y) != theme.panel) {
                    first = std::min(first, x);
                    last = std::max(last, x);
                }
        return last < first ? 0 : last - first + 1;
    }

private Q_SLOTS:
    void noLetterStandsAlone()
    {
        for (int width = 46; width < 70; ++width) {
            for (const QString name : {"GUITARS", "VOCALS", "Acoustic", "STRINGS", "Ambience"})
                QVERIFY2(!secondLine(name, width), qPrintable(name + QString::number(width)));
            // These may break, but what goes down must be wider than 9 pixels.
            for (const QString name : {"Overheads", "Percussion", "KEYBOARDS", "Synthesizer"})
                if (const int rest = secondLine(name, width))
                    QVERIFY2(rest > 9, qPrintable(name + QString::number(width)));
        }
    }
};

int main(int argc, char **argv)
{
    return runInStyle<StripsTest>(argc, argv);
}
#include "StripsTest.moc"
