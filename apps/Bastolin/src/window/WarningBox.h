#pragma once

#include "text/Utf8.h"

#include <QMessageBox>

namespace DuVazuVa {

/// Never takes the text as markup: messages quote names from the user's files.
inline void ShowWarning(QWidget* parent, const QString& title, const QString& text)
{
    QMessageBox box(QMessageBox::Warning, title, text, QMessageBox::Ok, parent);
    box.setTextFormat(Qt::PlainText);
    box.exec();
}

/// True for an empty error text; any other is shown.
inline bool AcceptedOrWarn(QWidget* parent, const QString& title, const std::string& error)
{
    if (!error.empty())
        ShowWarning(parent, title, ToQString(error));
    return error.empty();
}

} // namespace DuVazuVa
