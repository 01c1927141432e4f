#include "hub/FileToolDialog.h"

#include "forms/ErrorLabel.h"
#include "forms/Layouts.h"
#include "forms/Questions.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QMessageBox>
#include <QPushButton>
#include <QTableWidget>

namespace Jq {

using namespace RoVuzizUi;

void FileToolDialog::setBody(QLayout* body, QPushButton* mainButton)
{
    m_error = new ErrorLabel;
    auto* closeButton = new QPushButton("关闭");
    setLayout(Column({Grow(body), m_error, Row({mainButton, Stretch(), closeButton})}));
    if (!findChild<QTableWidget*>())
        mainButton->setDefault(true);
    else
        for (auto* button : findChildren<QPushButton*>())
            button->setAutoDefault(false); // Enter ends the edit of a cell and nothing else
    connect(closeButton, &QPushButton::clicked, this, &QDialog::close);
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

bool FileToolDialog::mayReplace(const std::string& path)
{
    const QString file = ToQString(path);
    return !QFileInfo(file).isFile() || ConfirmReplace(this, windowTitle(), {file});
}

void FileToolDialog::finish(const QString& path, const QString& text)
{
    clearError();
    m_generatedFiles << path;
    QMessageBox::information(this, "完成", text);
    accept();
}

} // namespace Jq
