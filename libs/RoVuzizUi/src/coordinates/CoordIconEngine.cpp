#include "coordinates/CoordIconEngine.h"

#include "theme/SuiteTheme.h"

#include <QApplication>
#include <QPainter>
#include <QPainterPath>

namespace RoVuzizUi {
namespace {

using enum IconKind;

/// Shapes on a grid of 24 × 24.
struct Canvas {
    QPainter& painter;
    QColor ink;
    QColor accent;
    QColor warning;
    QColor dotFill;

    void use(const QColor& color) const
    {
        painter.setPen(QPen(color, 1.65, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    }
    void line(std::initializer_list<QPointF> points) const
    {
        painter.drawPolyline(points.begin(), int(points.size()));
    }
    void box(const QRectF& rect, double radius) const
    {
        painter.drawRoundedRect(rect, radius, radius);
    }
    void dot(QPointF centre, double radius) const { painter.drawEllipse(centre, radius, radius); }
    void arrow(double from, double to, double y) const
    {
        const double back = to > from ? to - 3 : to + 3;
        line({{from, y}, {to, y}});
        line({{back, y - 3}, {to, y}, {back, y + 3}});
    }
};

void DrawDocument(const Canvas& c, IconKind kind)
{
    c.box({4, 3, 13, 18}, 1.5);
    c.line({{7, 7}, {13, 7}});
    c.line({{7, 10}, {11, 10}});
    c.use(c.accent);
    if (kind == Save)
        c.line({{8, 16}, {11, 19}, {19, 11}});
    else if (kind == Export)
        c.arrow(12, 21, 16);
    else
        c.arrow(21, 12, 16);
    if (kind == ImportPoints)
        c.dot({7, 15}, 1);
    if (kind == ImportParameters)
        c.line({{7, 13}, {9, 13}});
}

void DrawCalculator(const Canvas& c, IconKind kind)
{
    c.box({4, 3, 15, 18}, 2);
    c.use(c.accent);
    c.box({7, 6, 9, 4}, 0.5);
    c.line({{8.5, 12.5}, {8.5, 15.5}});
    for (const QPointF key : {QPointF(7, 14), {13, 14}, {7, 18}, {13, 18}})
        c.line({key, key + QPointF(3, 0)});
    if (kind == ToCalculation)
        c.arrow(15, 22, 11);
}

void DrawApply(const Canvas& c)
{
    c.box({3, 4, 18, 16}, 2);
    c.use(c.accent);
    c.line({{7, 12}, {11, 16}, {18, 8}});
}

void DrawOnePoint(const Canvas& c, bool on)
{
    c.use(on ? c.accent : c.ink);
    c.box({4, 4, 16, 16}, 3);
    if (on)
        return c.line({{7, 12}, {11, 16}, {17, 8}});
    c.dot({9, 15}, 1.5);
    c.line({{11, 13}, {16, 8}});
    c.line({{12, 8}, {16, 8}, {16, 12}});
}

void DrawAxes(const Canvas& c, IconKind kind)
{
    c.line({{4, 4}, {4, 20}, {20, 20}});
    c.line({{2, 7}, {4, 4}, {6, 7}});
    c.use(c.accent);
    kind == Inverse ? c.arrow(20, 8, 10) : c.arrow(8, 20, 10);
    c.dot({10, 16}, 1.5);
}

void DrawRoute(const Canvas& c, IconKind kind)
{
    if (kind == MultiSegment)
        c.line({{14, 21}, {17, 21}, {20, 18}});
    const std::initializer_list<QPointF> stations{{4, 17}, {9, 8}, {15, 16}, {21, 6}};
    c.use(c.accent);
    c.line(stations);
    c.painter.setBrush(c.dotFill);
    for (const QPointF station : stations)
        c.dot(station, 1.6);
}

void DrawTable(const Canvas& c, IconKind kind)
{
    c.box({3, 4, 17, 16}, 1);
    c.line({{3, 9}, {20, 9}});
    c.line({{3, 14}, {11, 14}});
    c.line({{8, 4}, {8, 20}});
    c.use(kind == DeleteRow || kind == ClearTable ? c.warning : c.accent);
    if (kind == ImportTable)
        return c.arrow(22, 12, 17);
    if (kind == SaveTable)
        return c.arrow(12, 22, 17);
    if (kind == ClearTable) {
        c.line({{14, 13}, {21, 20}});
        return c.line({{21, 13}, {14, 20}});
    }
    c.line({{13, 16}, {21, 16}});
    if (kind == AddRow)
        c.line({{17, 12}, {17, 20}});
}

void DrawSign(const Canvas& c, IconKind kind)
{
    c.use(c.accent);
    if (kind == About) {
        c.dot({12, 12}, 9);
        c.line({{12, 11}, {12, 17}});
        c.painter.drawPoint(QPointF(12, 7));
    } else if (kind == Update) {
        c.painter.drawArc(QRectF(4, 4, 16, 16), 45 * 16, 285 * 16);
        c.line({{18, 4}, {18, 9}, {13, 9}});
    } else if (kind == Light) {
        c.painter.translate(12, 12);
        c.dot({0, 0}, 4);
        for (int ray = 0; ray < 8; ++ray, c.painter.rotate(45))
            c.line({{0, -7}, {0, -10}});
    } else {
        QPainterPath crescent({15, 3});
        crescent.cubicTo(3, 0, 0, 17, 10, 21);
        crescent.cubicTo(15, 23, 21, 19, 21, 14);
        crescent.cubicTo(12, 18, 7, 9, 15, 3);
        c.painter.drawPath(crescent);
    }
}

void Draw(const Canvas& c, IconKind kind, bool on)
{
    c.use(c.ink);
    switch (kind) {
    case ImportPoints:
    case ImportParameters:
    case Save:
    case Import:
    case Export:
        return DrawDocument(c, kind);
    case Calculate:
    case ToCalculation:
        return DrawCalculator(c, kind);
    case Apply:
        return DrawApply(c);
    case OnePoint:
        return DrawOnePoint(c, on);
    case ToConversion:
    case Forward:
    case Inverse:
        return DrawAxes(c, kind);
    case Segment:
    case MultiSegment:
        return DrawRoute(c, kind);
    case ImportTable:
    case SaveTable:
    case AddRow:
    case DeleteRow:
    case ClearTable:
        return DrawTable(c, kind);
    case About:
    case Update:
    case Light:
    case Dark:
        return DrawSign(c, kind);
    }
}

} // namespace

void CoordIconEngine::paint(QPainter* painter, const QRect& rect, QIcon::Mode mode,
                            QIcon::State state)
{
    const QPalette palette = m_window ? m_window->palette() : QApplication::palette();
    const bool dark = m_window && IsDarkTheme(m_window);
    Canvas canvas{*painter, palette.color(QPalette::ButtonText), palette.color(QPalette::Link),
                  QColor(dark ? "#f28b82" : "#c44747"), palette.color(QPalette::Base)};
    if (mode == QIcon::Disabled)
        canvas.ink = canvas.accent = canvas.warning = canvas.dotFill =
            palette.color(QPalette::Disabled, QPalette::ButtonText);

    const double side = std::min(rect.width(), rect.height());
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setBrush(Qt::NoBrush);
    painter->translate(QRectF(rect).center() - QPointF(side, side) / 2);
    painter->scale(side / 24, side / 24);
    Draw(canvas, m_kind, state == QIcon::On);
    painter->restore();
}

QPixmap CoordIconEngine::pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state)
{
    QPixmap picture(size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    paint(&painter, QRect({}, size), mode, state);
    painter.end();
    return picture;
}

QPixmap CoordIconEngine::scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state,
                                      qreal scale)
{
    QPixmap picture = pixmap(size, mode, state);
    picture.setDevicePixelRatio(scale);
    return picture;
}

} // namespace RoVuzizUi
