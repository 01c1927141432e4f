#pragma once

#include <QDialog>

class QTabWidget;

namespace Sarvelt {

/// Sarvelt's window. While one of its two pages works, the other can't be opened.
class OsgbToolDialog : public QDialog {
    Q_OBJECT
public:
    explicit OsgbToolDialog(QWidget* parent = nullptr);

    void showExportPage();
    void reject() override;

private:
    QTabWidget* m_tabs;
    bool m_busy = false;
};

} // namespace Sarvelt
