#pragma once

#include "text/Utf8.h"

#include <QMessageBox>

namespace DuVazuVa {

/// True for an empty error text. Any other is shown as it is, never as markup.
inline bool acceptedOrWarn(QWidget* parent, const QString& title, const std::string& error)
{
    if (error.empty())
        return true;
    QMessageBox box(QMessageBox::Warning, title, ToQString(error), QMessageBox::Ok, parent);
    box.setTextFormat(Qt::PlainText);
    box.exec();
    return false;
}

} // namespace DuVazuVa
