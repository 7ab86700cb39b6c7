/*
 * Captures the text a widget paints, so that a layout test can compare strings. in() makes a
 * device of the widget's own size, renders the widget into it and returns what the engine has
 * gathered from the text items; pixmaps, paths and polygons are dropped.
 */
#pragma once

#include <QPaintDevice>
#include <QPaintEngine>
#include <QWidget>

// The words that a widget really draws, in order: what is cut off ends in "…".
class Words : public QPaintDevice {
public:
    static QString in(QWidget &widget)
    {
        Words words(widget.size());
        widget.render(&words);
        return words.m_engine.text;
    }

private:
    struct Engine : QPaintEngine {
        QString text;
        Engine() : QPaintEngine(AllFeatures) {}
        bool begin(QPaintDevice *) override { return true; }
        bool end() override { return true; }
        Type type() const override { return User; }
        void updateState(const QPaintEngineState &) override {}
        void drawPixmap(const QRectF &, const QPixmap &, const QRectF &) override {}
        void drawPath(const QPainterPath &) override {}
        void drawPolygon(const QPointF *, int, PolygonDrawMode) override {}
        // Items are joined with nothing between them: labels that draw "A" and then "B" give "AB".
        void drawTextItem(const QPointF &, const QTextItem &item) override { text += item.text(); }
    };

    explicit Words(QSize size) : m_size(size) {}
    QPaintEngine *paintEngine() const override { return &m_engine; }
    int metric(PaintDeviceMetric metric) const override
    {
        switch (metric) {
        case PdmWidth:
            return m_size.width();
        case PdmHeight:
            return m_size.height();
        case PdmDevicePixelRatio:
            return 1;
        case PdmDevicePixelRatioScaled:
            // Qt divides this by the same scale, so the ratio comes out as 1, in line with the
            // case above.
            return int(devicePixelRatioFScale());
        case PdmNumColors:
            return INT_MAX;
        case PdmDepth:
            return 32;
        default:
            return 96;
        }
    }

    const QSize m_size;
    // Mutable because paintEngine() is const but has to hand out a pointer that can be written
    // through.
    mutable Engine m_engine;
};
