#include "app/FieldGuard.h"

#include "text/FixedText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QClipboard>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QDoubleValidator>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QPointer>
#include <QRegularExpression>
#include <QScopedValueRollback>

#include <optional>

namespace RoVuzizUi {
namespace {

bool TurnsWithWheel(const QWidget* widget)
{
    return qobject_cast<const QComboBox*>(widget) || qobject_cast<const QAbstractSpinBox*>(widget);
}

/// The field that has the focus; null while another widget has it.
QWidget* OpenField()
{
    QWidget* focused = QApplication::focusWidget();
    return TurnsWithWheel(focused) || qobject_cast<QLineEdit*>(focused) ? focused : nullptr;
}

/// A spin box with a number out of its range, or with none; else null.
QAbstractSpinBox* UnusableNumber(QWidget* field)
{
    auto* box = qobject_cast<QAbstractSpinBox*>(field);
    if (!box || box->hasAcceptableInput() || !box->property("minimum").isValid())
        return nullptr;
    QString text = box->text();
    int cursor = 0;
    box->fixup(text);
    return box->validate(text, cursor) == QValidator::Acceptable ? nullptr : box;
}

void RefuseNumber(QAbstractSpinBox& box)
{
    const auto limit = [&box](const char* name) {
        return ToQString(JqShared::FormatShortestNumber(box.property(name).toDouble()));
    };
    box.interpretText();
    box.selectAll();
    QMessageBox::warning(box.window(), "数值超出范围",
                         QString("请输入 %1～%2 之间的数值。已恢复为原来的“%3”。")
                             .arg(limit("minimum"), limit("maximum"), box.text()));
}

/// The widget that gets the keys: a spin box for its text, a combo box for its own.
QWidget* FieldOf(QWidget& text)
{
    return text.focusProxy() ? text.focusProxy() : &text;
}

/// Not by its text: a station may be called 101. Dates and meridians have their own ways, and a
/// table's cell opens with its text selected.
bool HoldsNumber(QLineEdit& text)
{
    const QWidget* field = FieldOf(text);
    if (!text.inputMask().isEmpty() || qobject_cast<const QDateTimeEdit*>(field) ||
        (field->parentWidget() &&
         qobject_cast<QAbstractItemView*>(field->parentWidget()->parentWidget())))
        return false;
    return qobject_cast<const QAbstractSpinBox*>(field) || text.validator() ||
           text.inputMethodHints().testFlag(Qt::ImhPreferNumbers);
}

/// Input methods may send full-width digits and points. A field that takes only numbers would drop
/// them without a word, so that "12。5" became 125.
bool EnterHalfWidth(QObject* field, const QInputMethodEvent& event)
{
    const auto* text = qobject_cast<QLineEdit*>(field);
    if (!qobject_cast<QAbstractSpinBox*>(field) && !(text && text->validator()))
        return false;
    const QString sent = event.commitString();
    const QString plain =
        sent.normalized(QString::NormalizationForm_KC).replace(QChar(u'。'), QChar(u'.'));
    if (plain == sent)
        return false;
    QInputMethodEvent replacement;
    replacement.setCommitString(plain, event.replacementStart(), event.replacementLength());
    QCoreApplication::sendEvent(field, &replacement);
    return true;
}

/// Of a field that limits them; else nothing.
std::optional<int> DecimalLimit(const QObject* field)
{
    if (const auto* box = qobject_cast<const QDoubleSpinBox*>(field))
        return box->decimals();
    const auto* text = qobject_cast<const QLineEdit*>(field);
    if (const auto* range =
            text ? qobject_cast<const QDoubleValidator*>(text->validator()) : nullptr)
        return range->decimals();
    return {};
}

/// A number that was copied with more decimals than the field takes would be refused without a
/// word. Others are left to the field.
bool PasteRounded(QObject* field, const QKeyEvent& key)
{
    static const QRegularExpression withDecimals(R"(^[+-]?\d*\.(\d+)$)");
    const auto limit = DecimalLimit(field);
    if (!limit || !key.matches(QKeySequence::Paste))
        return false;
    const QString copied = QApplication::clipboard()->text().trimmed();
    const auto number = withDecimals.match(copied);
    if (number.capturedLength(1) <= *limit)
        return false;
    auto* text = qobject_cast<QLineEdit*>(field);
    if (!text)
        text = field->findChild<QLineEdit*>();
    if (text->isReadOnly())
        return false;
    text->insert(FixedText(copied.toDouble(), *limit));
    return true;
}

/// For the menu of a text field, whose own paste would go round what the field does with the keys.
void PasteByKeys(const QMenu& menu)
{
    QWidget* text = menu.parentWidget();
    if (!text)
        return;
    QWidget* field = FieldOf(*text);
    if (!qobject_cast<QLineEdit*>(text) && !qobject_cast<QPlainTextEdit*>(field))
        return;
    for (QAction* action : menu.actions()) {
        if (!action->text().startsWith(QLineEdit::tr("&Paste")))
            continue;
        action->disconnect();
        QObject::connect(action, &QAction::triggered, field, [field] {
            QKeyEvent keys(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
            QApplication::sendEvent(field, &keys);
        });
    }
}

bool IsEnter(const QEvent* keyPress)
{
    const int key = static_cast<const QKeyEvent*>(keyPress)->key();
    return key == Qt::Key_Return || key == Qt::Key_Enter;
}

/// Whether a button is pressed that gives its dialog up.
bool IsCancel(QPoint at)
{
    auto* button = qobject_cast<QAbstractButton*>(QApplication::widgetAt(at));
    const auto* box = button ? qobject_cast<QDialogButtonBox*>(button->parentWidget()) : nullptr;
    return box && box->buttonRole(button) == QDialogButtonBox::RejectRole;
}

/// Whether the event may start a command. It is asked before Qt moves the focus, and before it
/// looks which widget a press is for, since the field's text may change what stands there.
bool MayStartCommand(const QObject* watched, const QEvent* event, QWidget& field)
{
    switch (event->type()) {
    case QEvent::Shortcut:
        return true;
    case QEvent::Close:
        return watched == field.window() && !UnusableNumber(&field);
    case QEvent::KeyPress: // Enter presses a dialog's main button; it hands the text over itself
        return IsEnter(event) && UnusableNumber(&field);
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: {
        const QPointF at = static_cast<const QMouseEvent*>(event)->globalPosition();
        return watched->isWindowType() && !QApplication::activePopupWidget() &&
               !field.rect().contains(field.mapFromGlobal(at).toPoint()) && !IsCancel(at.toPoint());
    }
    default:
        return false;
    }
}

/// Whether Qt asks if Escape is a shortcut while a list is open, such as a combo box's.
bool IsEscapeInPopup(const QEvent* event)
{
    return event->type() == QEvent::ShortcutOverride && QApplication::activePopupWidget() &&
           static_cast<const QKeyEvent*>(event)->key() == Qt::Key_Escape;
}

} // namespace

bool FieldGuard::eventFilter(QObject* watched, QEvent* event)
{
    const auto type = event->type();
    if (IsEscapeInPopup(event)) {
        event->accept(); // no shortcut: the key closes the list
        return true;
    }
    if (type == QEvent::WindowBlocked)
        m_asked = true;
    if (type == QEvent::InputMethod &&
        EnterHalfWidth(watched, *static_cast<const QInputMethodEvent*>(event)))
        return true;
    // The event is asked first: the web engine's objects pass here too, and have no type
    // information, which the undefined-behaviour checks take for damage.
    if ((type == QEvent::Polish || type == QEvent::Wheel) && watched->isWidgetType())
        return keepsWheelOff(static_cast<QWidget*>(watched), event);
    if (type == QEvent::MouseButtonRelease || type == QEvent::MouseButtonDblClick ||
        type == QEvent::KeyPress || type == QEvent::FocusOut)
        selectNumber(watched, event);
    if (type == QEvent::Show && watched->isWidgetType())
        if (const auto* menu = qobject_cast<const QMenu*>(watched))
            PasteByKeys(*menu);
    if (type == QEvent::KeyPress && PasteRounded(watched, *static_cast<const QKeyEvent*>(event)))
        return true;

    QWidget* field = OpenField();
    if (!field || !MayStartCommand(watched, event, *field) || !holdsBack(watched, field))
        return false;
    event->setAccepted(type != QEvent::Close);
    return true;
}

bool FieldGuard::keepsWheelOff(QWidget* widget, QEvent* event)
{
    if (!TurnsWithWheel(widget) || widget->hasFocus())
        return false;
    if (event->type() == QEvent::Polish) {
        // Else the wheel would give it the focus first.
        if (widget->focusPolicy() == Qt::WheelFocus)
            widget->setFocusPolicy(Qt::StrongFocus);
        return false;
    }
    event->ignore(); // what lies behind gets it
    return true;
}

void FieldGuard::selectNumber(QObject* watched, const QEvent* event)
{
    if (!watched->isWidgetType())
        return;
    if (event->type() == QEvent::MouseButtonDblClick) {
        m_entered = nullptr;
        m_clickedTwice = true;
        return;
    }
    if (event->type() != QEvent::MouseButtonRelease) {
        if (event->type() == QEvent::KeyPress && !IsEnter(event))
            m_entered = QApplication::focusWidget(); // keys that it ignores go on to its parents
        else if (watched == m_entered)
            m_entered = nullptr;
        return;
    }
    const bool twice = std::exchange(m_clickedTwice, false);
    auto* text = qobject_cast<QLineEdit*>(watched);
    if (!text || !HoldsNumber(*text))
        return;
    QWidget* field = FieldOf(*text);
    if (m_entered != field && (twice || !text->hasSelectedText())) {
        auto* box = qobject_cast<QAbstractSpinBox*>(field);
        box ? box->selectAll() : text->selectAll(); // the box leaves its unit
    }
    m_entered = field;
}

bool FieldGuard::holdsBack(QObject* command, QWidget* openField)
{
    if (QAbstractSpinBox* box = UnusableNumber(openField)) {
        RefuseNumber(*box);
        return true;
    }
    const QPointer<QObject> receiver = command;
    const QPointer<QWidget> field = openField;
    const QPointer<QWidget> surrounding = openField->parentWidget();
    const QScopedValueRollback asked(m_asked, false);
    openField->clearFocus();
    QWidget* next = field && field->isVisible() ? field : surrounding;
    if (next && !QApplication::focusWidget())
        next->setFocus();
    // Part of what a new text sets off waits for the event loop, such as the box of a refusal.
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    return m_asked || !receiver;
}

} // namespace RoVuzizUi
