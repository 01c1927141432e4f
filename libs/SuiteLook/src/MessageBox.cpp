#include "MessageBox.h"

#include <QDialogButtonBox>
#include <QPushButton>

namespace SuiteLook {

MessageBox::MessageBox(Icon icon, const QString& title, const QString& text)
    : QMessageBox(icon, title, text, QMessageBox::Ok)
{
    setTextFormat(Qt::PlainText);
    button(QMessageBox::Ok)->setText("确定");
    findChild<QDialogButtonBox*>()->setMinimumWidth(300);
}

} // namespace SuiteLook
