#pragma once

#include <QAbstractButton>
#include <QAction>
#include <QWidget>

#include <chrono>
#include <functional>
#include <stdexcept>

/// Works a window as its user does, by the texts on it:
///
///     editor<QDoubleSpinBox>(dialog, "斜距:")->setValue(100);
///     press(dialog, "计算");
///
/// The window needn't be shown. What can't be found or is disabled throws, which fails the test
/// with a message. Where a text occurs twice, widgets that would be visible come first; to be
/// more exact, start from groupBox(...). ModalAnswers.h answers choosers and message boxes.
namespace JqTest {

class DisabledControl : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

namespace Detail {
QWidget* findEditor(const QWidget& root, const QString& label, const QMetaObject& type);
}

/// The first widget of this type after the label, in the group box with this title, or with
/// this text of its own (a check box or radio button).
template <class Widget>
Widget* editor(const QWidget& root, const QString& label)
{
    return static_cast<Widget*>(Detail::findEditor(root, label, Widget::staticMetaObject));
}

QWidget& groupBox(const QWidget& root, const QString& title);

/// The button, check box or radio button with this text; it may be disabled.
QAbstractButton* button(const QWidget& root, const QString& text);
void press(const QWidget& root, const QString& text);
/// Presses the button in the label's line, such as one "浏览..." of several.
void pressBeside(const QWidget& root, const QString& label);

/// Picks the entry of the combo box after the label.
void selectEntry(const QWidget& root, const QString& label, const QString& entry);

/// The action with this object name or text; it may be disabled.
QAction* action(const QWidget& root, const QString& nameOrText);
void trigger(const QWidget& root, const QString& nameOrText);

/// Whether a label or text pane that would be visible contains this text.
bool showsText(const QWidget& root, const QString& text);

/// Runs the event loop until the condition holds; false when it never did. The limit only keeps
/// a broken test from hanging.
[[nodiscard]] bool waitUntil(const std::function<bool()>& condition,
                             std::chrono::milliseconds limit = std::chrono::seconds(60));

} // namespace JqTest
