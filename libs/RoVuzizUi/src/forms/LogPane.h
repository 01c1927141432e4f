#pragma once

#include <QPlainTextEdit>

namespace RoVuzizUi {

/// A read-only log of entries "[time] text" that keeps the newest in view. Texts are never taken
/// as markup. An entry is one block even when it has several lines, so setMaximumBlockCount
/// limits the entries. The context menu offers "清空日志". Only for the window's thread.
class LogPane : public QPlainTextEdit {
    Q_OBJECT
public:
    enum Stamp { DateAndTime, TimeOnly };

    explicit LogPane(Stamp stamp = DateAndTime, QWidget* parent = nullptr);

    void appendLog(const QString& text);
    /// In amber.
    void appendWarning(const QString& text);
    /// In red.
    void appendError(const QString& text);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void appendEntry(const QString& text, const QTextCharFormat& format);

    Stamp m_stamp;
};

} // namespace RoVuzizUi
