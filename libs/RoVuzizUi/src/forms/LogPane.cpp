#include "forms/LogPane.h"

#include <QDateTime>
#include <QMenu>
#include <QScrollBar>

namespace RoVuzizUi {

LogPane::LogPane(Stamp stamp, QWidget* parent) : QPlainTextEdit(parent), m_stamp(stamp)
{
    setReadOnly(true);
    setUndoRedoEnabled(false);
}

void LogPane::appendLog(const QString& text)
{
    appendEntry(text, {});
}

void LogPane::appendWarning(const QString& text)
{
    QTextCharFormat format;
    format.setForeground(QColor(0xc9, 0x94, 0x30));
    appendEntry(text, format);
}

void LogPane::appendError(const QString& text)
{
    QTextCharFormat format;
    format.setForeground(QColor(0xe5, 0x39, 0x35)); // legible on white and in the dark theme
    appendEntry(text, format);
}

void LogPane::appendEntry(const QString& text, const QTextCharFormat& format)
{
    const QString time = QDateTime::currentDateTime().toString(
        m_stamp == TimeOnly ? "HH:mm:ss" : "yyyy-MM-dd HH:mm:ss");
    QString entry = QString("[%1] %2").arg(time, text);
    entry.remove('\r').replace('\n', QChar::LineSeparator);

    QTextCursor cursor(document());
    cursor.movePosition(QTextCursor::End);
    if (!document()->isEmpty())
        cursor.insertBlock();
    cursor.insertText(entry, format);
    verticalScrollBar()->setValue(verticalScrollBar()->maximum());
}

void LogPane::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu* menu = createStandardContextMenu();
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addSeparator();
    menu->addAction("清空日志", this, &LogPane::clear);
    menu->popup(event->globalPos());
}

} // namespace RoVuzizUi
