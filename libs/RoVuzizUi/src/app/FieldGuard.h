#pragma once

#include <QPointer>
#include <QWidget>

namespace RoVuzizUi {

/// For the whole application, once: a command reads what stands on the screen, the wheel changes
/// only the field that has the focus, and Escape in an open list closes that and cancels nothing.
///
/// The buttons of ribbons and tool bars, tabs, shortcuts and a window's closing box take no focus,
/// so the field or table cell in which the user has just typed would keep its text to itself.
/// Before any of them acts, the guard has the field hand its text over, as leaving it does; then
/// the focus returns to it, or to the table whose cell has closed. When that brings up a question
/// or a refusal, the command doesn't run. Nor does it beside a spin box whose number is out of
/// range, which would otherwise put the number before in its place without a word. Cancelling and
/// closing are never refused for such a number.
///
/// The first click into a field for a number or an angle selects all of it, as Tab does, so that
/// typing replaces it: behind the last decimal a digit would be dropped without a word, or make
/// another number. So does a double click, which would otherwise leave the decimals. The next click
/// places the cursor. Such a field is a spin box, has a validator, or has the input method hint
/// `ImhPreferNumbers`. Names, paths and other texts are left to Qt.
///
/// A number that is pasted with more decimals than the field takes is rounded. Pasting from a
/// field's menu does the same as by the keys, here and in fields with rules of their own.
class FieldGuard : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    static bool keepsWheelOff(QWidget* widget, QEvent* event);
    void selectNumber(QObject* watched, const QEvent* event);
    bool holdsBack(QObject* command, QWidget* openField);

    bool m_asked = false;
    QPointer<QObject> m_entered; // the field that the user is in since he clicked or typed
    bool m_clickedTwice = false;
};

} // namespace RoVuzizUi
