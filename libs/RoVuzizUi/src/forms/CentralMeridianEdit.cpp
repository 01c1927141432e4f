#include "forms/CentralMeridianEdit.h"

#include "coordinates/T47Records.h"

#include <QKeyEvent>
#include <QRegularExpressionValidator>

namespace RoVuzizUi {
namespace {

bool IsTypedDigit(const QKeyEvent& event)
{
    const QString text = event.text();
    return text.size() == 1 && text[0] >= '0' && text[0] <= '9' &&
           !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

} // namespace

void CentralMeridianEdit::focusInEvent(QFocusEvent* event)
{
    QLineEdit::focusInEvent(event);
    const auto reason = event->reason();
    if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason ||
        reason == Qt::ShortcutFocusReason)
        selectAll();
}

void CentralMeridianEdit::focusOutEvent(QFocusEvent* event)
{
    QLineEdit::focusOutEvent(event);
    // Who looks a value up in another window goes on where he was.
    if (event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::PopupFocusReason)
        m_entered = false;
}

void CentralMeridianEdit::mouseReleaseEvent(QMouseEvent* event)
{
    QLineEdit::mouseReleaseEvent(event);
    if (!std::exchange(m_entered, true))
        selectAll();
}

void CentralMeridianEdit::mouseDoubleClickEvent(QMouseEvent* event)
{
    QLineEdit::mouseDoubleClickEvent(event);
    selectAll();
}

void CentralMeridianEdit::keyPressEvent(QKeyEvent* event)
{
    const bool wasEntered = std::exchange(m_entered, true);
    if (IsTypedDigit(*event) && !isReadOnly() &&
        (!wasEntered || hasSelectedText() || cursorPosition() == 0))
        startMeridian(event->text()[0]);
    else
        QLineEdit::keyPressEvent(event);
}

/// The whole text at once: with the selection merely removed, the validator would refuse the rest.
void CentralMeridianEdit::startMeridian(QChar firstDigit)
{
    QString text = inputMask().section(';', 0, 0);
    const auto first = text.indexOf('0');
    text[first] = firstDigit;
    selectAll();
    insert(text);
    setCursorPosition(int(first) + 1);
}

CentralMeridianEdit* MakeCentralMeridianEdit()
{
    static const QRegularExpression pattern(R"(^[0-9]{3}:[0-5][0-9]:[0-5][0-9]\.[0-9]{5}E$)");
    auto* edit = new CentralMeridianEdit("000:00:00.00000E");
    edit->setText(JqDomain::UnsetCentralMeridianText);
    edit->setValidator(new QRegularExpressionValidator(pattern, edit));
    return edit;
}

} // namespace RoVuzizUi
