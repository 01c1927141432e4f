#pragma once

#include <QIconEngine>
#include <QPointer>
#include <QWidget>

namespace RoVuzizUi {

enum class IconKind {
    ImportPoints,
    ImportParameters,
    Calculate,
    Apply,
    Save,
    OnePoint,
    Import,
    Export,
    ToCalculation,
    ToConversion,
    Segment,
    MultiSegment,
    Forward,
    Inverse,
    ImportTable,
    SaveTable,
    AddRow,
    DeleteRow,
    ClearTable,
    About,
    Update,
    Light,
    Dark,
};

/// Draws an icon of the coordinate windows in the colours that the window has at that moment, so
/// that it follows the theme and is sharp at any size.
class CoordIconEngine : public QIconEngine {
public:
    CoordIconEngine(const QWidget* window, IconKind kind) : m_window(window), m_kind(kind) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override;
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override;
    QIconEngine* clone() const override { return new CoordIconEngine(m_window, m_kind); }
    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state,
                         qreal scale) override;

private:
    QPointer<const QWidget> m_window;
    IconKind m_kind;
};

inline QIcon CoordIcon(const QWidget* window, IconKind kind)
{
    return QIcon(new CoordIconEngine(window, kind));
}

} // namespace RoVuzizUi
