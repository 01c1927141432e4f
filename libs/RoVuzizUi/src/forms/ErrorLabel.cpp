#include "forms/ErrorLabel.h"

namespace RoVuzizUi {

ErrorLabel::ErrorLabel(QWidget* parent) : QLabel(parent)
{
    setStyleSheet("color: #c42b1c;");
    setTextFormat(Qt::PlainText);
    setWordWrap(true);
    hide();
}

void ErrorLabel::showError(const QString& message)
{
    setText(message);
    show();
}

} // namespace RoVuzizUi
