#include "hub/FileToolDialog.h"

#include "forms/ErrorLabel.h"
#include "forms/Layouts.h"

#include <QMessageBox>
#include <QPushButton>

namespace Jq {

using namespace RoVuzizUi;

QLayout* FileToolDialog::makeFooter(QPushButton* mainButton)
{
    m_error = new ErrorLabel(this);
    mainButton->setParent(this); // only a dialog's child can become its default button
    mainButton->setDefault(true);
    auto* closeButton = new QPushButton("关闭");
    connect(closeButton, &QPushButton::clicked, this, &QDialog::close);
    return column({m_error, row({mainButton, Stretch(), closeButton})});
}

void FileToolDialog::showError(const QString& message)
{
    m_error->showError(message);
    emit logError(message);
}

void FileToolDialog::clearError()
{
    m_error->hide();
}

void FileToolDialog::finish(const QString& path, const QString& text)
{
    clearError();
    m_generatedFiles << path;
    QMessageBox::information(this, "完成", text);
    accept();
}

} // namespace Jq
