#pragma once

#include "results/ResultsFixture.h"

#include <QLabel>
#include <QLineEdit>

namespace JqTest {

template <class Widget = QLineEdit>
Widget& child(const QWidget& root, const QString& objectName)
{
    auto* widget = root.findChild<Widget*>(objectName);
    if (!widget)
        throw std::runtime_error("no widget " + objectName.toStdString());
    return *widget;
}

/// Key by key, over what the field holds.
inline void type(QWidget& field, const QString& text)
{
    QKeyEvent selectAll(QEvent::KeyPress, Qt::Key_A, Qt::ControlModifier);
    QApplication::sendEvent(&field, &selectAll);
    for (const QChar character : text) {
        QKeyEvent key(QEvent::KeyPress, Qt::Key_unknown, {}, character);
        QApplication::sendEvent(&field, &key);
        QApplication::processEvents();
    }
}

inline void pressEnter(QWidget& field)
{
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, {});
    QApplication::sendEvent(&field, &key);
    for (int turn = 0; turn < 3; ++turn) // the commit, and what that queues
        QApplication::processEvents();
}

inline QStringList columnTexts(const DuVazuVa::GnssDataTable& table, int column)
{
    QStringList texts;
    for (int row = 0; row < table.rowCount(); ++row)
        texts << table.cellText(row, column);
    return texts;
}

class SettingsFixture : public ResultsFixture {
protected:
    /// Opens the command's dialog, which is cancelled unless `work` closes it.
    void inDialog(const QString& command, std::function<void(QDialog&)> work)
    {
        answers.inDialog(std::move(work));
        run(command);
    }
};

} // namespace JqTest
