#pragma once

#include <QDialog>

#include <string>

class QPushButton;

namespace RoVuzizUi {
class ErrorLabel;
}

namespace Jq {

/// A modal tool that writes a file and then closes. After a failure it stays open with the message
/// above its buttons, since it may cover the hub's log.
class FileToolDialog : public QDialog {
    Q_OBJECT
public:
    using QDialog::QDialog;

    QStringList generatedFiles() const { return m_generatedFiles; }

signals:
    void logInfo(const QString& message);
    void logError(const QString& message);

protected:
    /// Lays the dialog out: the body, the error line, then the tool's main button and "关闭".
    /// Enter presses the main button, unless the body has a table. Call it once, in the
    /// constructor.
    void setBody(QLayout* body, QPushButton* mainButton);

    /// Shows the message and logs it.
    void showError(const QString& message);
    void clearError();
    /// Asks before a file is replaced, whether it was chosen, typed or proposed.
    bool mayReplace(const std::string& path);
    /// Notes the file, shows `text` in the box "完成" and closes as accepted.
    void finish(const QString& path, const QString& text);

private:
    RoVuzizUi::ErrorLabel* m_error = nullptr;
    QStringList m_generatedFiles;
};

} // namespace Jq
