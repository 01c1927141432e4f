#include "SuiteStyle.h"

#include <QPainter>
#include <QStyleOption>

namespace SuiteLook {
namespace {

bool IsDark(const QStyleOption& option)
{
    return option.palette.color(QPalette::Window).lightness() < 64;
}

void DrawOutline(QPainter& painter, const QRect& rect, const QColor& color, double radius)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(color);
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.restore();
}

/// Fusion hardly darkens a button that stays pressed.
QStyleOptionButton WithPressedColor(const QStyleOptionButton& button)
{
    QStyleOptionButton pressed = button;
    const QColor highlight = button.palette.color(QPalette::Highlight);
    pressed.palette.setColor(QPalette::Button, IsDark(button) ? highlight : highlight.lighter(175));
    return pressed;
}

void DrawFieldOutline(QPainter& painter, const QStyleOption& option)
{
    const bool hasFocus = option.state & QStyle::State_HasFocus;
    DrawOutline(painter, option.rect,
                option.palette.color(hasFocus ? QPalette::Link : QPalette::Light), 2);
}

} // namespace

SuiteStyle::SuiteStyle() : QProxyStyle("Fusion") {}

void SuiteStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option,
                               QPainter* painter, const QWidget* widget) const
{
    const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
    if (element == PE_PanelButtonCommand && button && button->state & State_On) {
        const QStyleOptionButton pressed = WithPressedColor(*button);
        QProxyStyle::drawPrimitive(element, &pressed, painter, widget);
    } else {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
    if (!IsDark(*option))
        return;
    const QColor mark = option->palette.color(QPalette::PlaceholderText);
    switch (element) {
    case PE_IndicatorCheckBox:
        return DrawOutline(*painter, option->rect, mark, 1);
    case PE_IndicatorRadioButton:
        return DrawOutline(*painter, option->rect, mark, option->rect.width() / 2.0);
    case PE_FrameLineEdit:
    case PE_PanelButtonCommand:
        return DrawFieldOutline(*painter, *option);
    default:
        return;
    }
}

void SuiteStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                                    QPainter* painter, const QWidget* widget) const
{
    QProxyStyle::drawComplexControl(control, option, painter, widget);
    if (IsDark(*option) && (control == CC_SpinBox || control == CC_ComboBox))
        DrawFieldOutline(*painter, *option);
}

QSize SuiteStyle::sizeFromContents(ContentsType type, const QStyleOption* option,
                                   const QSize& contents, const QWidget* widget) const
{
    constexpr int Padding = 9; // Fusion leaves 3 pixels beside a long text
    QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
    if (type == CT_PushButton)
        size.setWidth(std::max(size.width(), contents.width() + 2 * Padding));
    return size;
}

int SuiteStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                          QStyleHintReturn* returnData) const
{
    if (hint == SH_DialogButtonBox_ButtonsHaveIcons)
        return false; // like the suite's own buttons
    return QProxyStyle::styleHint(hint, option, widget, returnData);
}

} // namespace SuiteLook
