#pragma once

#include <QProxyStyle>

namespace SuiteLook {

/// Fusion, which follows the palette on every desktop. Fusion derives its outlines by darkening
/// the window colour, so on a dark palette this style adds ones that can be seen.
class SuiteStyle : public QProxyStyle {
public:
    SuiteStyle();

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                            QPainter* painter, const QWidget* widget) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override;
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returnData) const override;
};

} // namespace SuiteLook
