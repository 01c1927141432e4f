#pragma once

#include <QMessageBox>

namespace SuiteLook {

/// Shows its text as it stands, with "确定" and room for the title.
class MessageBox : public QMessageBox {
public:
    MessageBox(Icon icon, const QString& title, const QString& text);
};

} // namespace SuiteLook
