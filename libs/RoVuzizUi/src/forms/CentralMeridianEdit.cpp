#include "forms/CentralMeridianEdit.h"

#include "coordinates/T47Records.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMimeData>
#include <QRegularExpressionValidator>

namespace RoVuzizUi {
namespace {

/// Stands for a character that was refused: without it, the rest would mean something else.
constexpr char Refused = '?';

QChar TypedCharacter(const QKeyEvent& event)
{
    const bool isCommand =
        event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    const QString text = event.text();
    return text.size() == 1 && text[0].isPrint() && !isCommand ? text[0] : QChar();
}

bool IsDigit(QChar character)
{
    return character >= '0' && character <= '9';
}

/// A field without room for the digit is complete, and the next one begins.
QString WithDigit(QString typed, QChar digit)
{
    const auto earlierFields = typed.count(':');
    const QString field = typed.section(':', -1).remove('-');
    if (!field.contains('.') && field.size() == (earlierFields == 0 ? 3 : 2))
        typed += earlierFields == 2 ? '.' : ':';
    return typed + digit;
}

/// Null when the character can't follow.
QString WithCharacter(const QString& typed, QChar character)
{
    if (IsDigit(character))
        return WithDigit(typed, character);
    if (character == '-')
        return typed.isEmpty() ? "-" : QString();
    if (typed.isEmpty() || typed.contains('.'))
        return {};
    if (character == '.' || character == u'。')
        return typed + '.';
    const bool separates = QStringView(u":：°′'″\" ").contains(character);
    return separates && !typed.endsWith(':') && typed.count(':') < 2 ? typed + ':' : QString();
}

/// Behind the last digit typed, in a text such as "117:30:15.00000E".
int CursorBehind(const QString& typed, const QString& mask)
{
    const int field = int(typed.count(':'));
    const int decimals = field == 2 ? int(typed.section('.', 1).size()) : 0;
    return mask.startsWith('-') + 3 * (field + 1) + (decimals > 0 ? 1 + std::min(decimals, 5) : 0);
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
    if (event->reason() == Qt::ActiveWindowFocusReason || event->reason() == Qt::PopupFocusReason)
        return;
    m_entered = false;
    m_typed = {};
}

void CentralMeridianEdit::mouseReleaseEvent(QMouseEvent* event)
{
    QLineEdit::mouseReleaseEvent(event);
    m_typed = {};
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
    const QChar character = TypedCharacter(*event);
    if (isReadOnly())
        QLineEdit::keyPressEvent(event);
    else if (event->matches(QKeySequence::Paste))
        pasteMeridian();
    else if (event->key() == Qt::Key_Backspace && isTyping())
        takeBackCharacter();
    else if (character.isNull())
        QLineEdit::keyPressEvent(event);
    else if (isTyping() || !wasEntered || hasSelectedText() || cursorPosition() == 0)
        type(character);
    else
        typeInPlace(event);
}

/// Input methods may also send digits this way.
void CentralMeridianEdit::inputMethodEvent(QInputMethodEvent* event)
{
    if (event->commitString().isEmpty())
        return QLineEdit::inputMethodEvent(event);
    for (const QChar character : event->commitString()) {
        QKeyEvent key(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, character);
        keyPressEvent(&key);
    }
}

void CentralMeridianEdit::dropEvent(QDropEvent* event)
{
    if (!isReadOnly() && enter(event->mimeData()->text()))
        event->acceptProposedAction();
}

void CentralMeridianEdit::pasteMeridian()
{
    enter(QGuiApplication::clipboard()->text());
}

bool CentralMeridianEdit::enter(const QString& text)
{
    const QString mask = inputMask().section(';', 0, 0);
    double degrees = 0;
    if (!JqShared::ParseLatLonText(ToUtf8StdString(QString(text).replace(u'：', ':')), false,
                                   degrees) ||
        (degrees < 0 && !mask.startsWith('-')))
        return false;
    static const QRegularExpression separators("[:.]");
    const QString digits =
        ToQString(JqShared::FormatDmsAngle(std::abs(degrees), '\0')).remove(separators);
    QString shown = mask;
    for (qsizetype place = 0, next = 0; place < shown.size(); ++place) {
        if (mask[place] == '0')
            shown[place] = digits[next++];
    }
    // The whole text at once: with the old one merely removed, the validator would refuse the rest.
    selectAll();
    insert(shown);
    return true;
}

void CentralMeridianEdit::type(QChar character)
{
    QString typed = isTyping() ? m_typed.text : QString();
    if (typed.endsWith(Refused) || character.toUpper() == 'E')
        return;
    const QString next = WithCharacter(typed, character);
    if (next.isNull() && typed.isEmpty())
        return;
    typed = !next.isNull() && (next == "-" || enter(next)) ? next : typed + Refused;
    setCursorPosition(CursorBehind(typed, inputMask()));
    m_typed = {typed, displayText(), cursorPosition()};
}

/// Digits replace those at the cursor, and a separator is only stepped over where it stands.
void CentralMeridianEdit::typeInPlace(QKeyEvent* event)
{
    const int cursor = cursorPosition();
    if (IsDigit(event->text()[0]) || displayText().mid(cursor, 1) == event->text())
        QLineEdit::keyPressEvent(event);
    if (cursorPosition() == cursor)
        m_typed = {QString(Refused), displayText(), cursor};
}

void CentralMeridianEdit::takeBackCharacter()
{
    const QString typed = m_typed.text.chopped(1);
    if (!m_typed.text.endsWith(Refused))
        enter(typed.isEmpty() ? "0" : typed);
    setCursorPosition(CursorBehind(typed, inputMask()));
    m_typed = {typed, displayText(), cursorPosition()};
}

/// Not after a click, a movement of the cursor or a text from elsewhere.
bool CentralMeridianEdit::isTyping() const
{
    return !m_typed.text.isEmpty() && !hasSelectedText() && m_typed.shown == displayText() &&
           m_typed.cursor == cursorPosition();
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
