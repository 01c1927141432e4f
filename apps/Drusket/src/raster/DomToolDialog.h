#pragma once

#include <QDialog>

class QTabWidget;

namespace Drusket {

class JqfConverterPage;

/// Drusket's window: the raster transform and the pyramid page, of which only one runs at a time.
class DomToolDialog : public QDialog {
public:
    explicit DomToolDialog(QWidget* parent = nullptr);

    /// "--page=jqf" opens the pyramid page; "--input" and "--output" fill it in.
    void applyOptions(const QStringList& arguments);

    /// Closing and Escape both end here; the user is asked while a page is at work.
    void reject() override;

private:
    QTabWidget* m_tabs;
    JqfConverterPage* m_jdomPage;
    bool m_busy = false;
};

} // namespace Drusket
