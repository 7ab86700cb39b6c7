/*
 * Wraps Qt's Fusion style and overrides the parts whose look or size the theme decides. Qt calls
 * the metric and rectangle methods to lay a control out and the draw methods to paint it. The
 * drawing asks the same rectangle methods where the check box's indicator and the scroll bar's
 * handle are, so a change of geometry there moves the picture too.
 */
#pragma once

#include <QPointer>
#include <QProxyStyle>

class QFocusFrame;
class QStyleOptionButton;

// Draws the controls that the pieces are made of, in the theme that goes with the system:
// QApplication::setStyle(new Style). Others look as plain as Qt makes them.
class Style : public QProxyStyle {
public:
    Style() : QProxyStyle("Fusion") {}

    void polish(QPalette &palette) override;
    void polish(QApplication *application) override;
    void polish(QWidget *widget) override;
    int pixelMetric(PixelMetric metric, const QStyleOption *option,
                    const QWidget *widget) const override;
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                  QStyleHintReturn *result) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &size,
                           const QWidget *widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption *option,
                         const QWidget *widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part,
                         const QWidget *widget) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                       const QWidget *widget) const override;
    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                     const QWidget *widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option,
                            QPainter *painter, const QWidget *widget) const override;
    bool event(QEvent *event) override;

private:
    // Asked for the bevel as well as for the label, so that both treat a button the same way.
    static bool isLink(const QWidget *widget, const QStyleOptionButton &button);
    // A QPointer, because widgets can be deleted by their parents: it turns null then instead of
    // dangling.
    QPointer<QFocusFrame> m_ring;
};
