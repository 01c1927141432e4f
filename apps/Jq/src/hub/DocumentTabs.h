#pragma once

#include <QTabWidget>

namespace Jq {

/// The hub's middle: closable, movable tabs that own their pages. Closing a tab closes its page,
/// which may refuse in its closeEvent. Without tabs it tells a newcomer where to begin.
class DocumentTabs : public QTabWidget {
    Q_OBJECT
public:
    explicit DocumentTabs(QWidget* parent = nullptr);

    void showPage(QWidget* page, const QString& title);
    /// False when a page refused; it is then the current one.
    bool closeAllPages();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    bool closePage(int index);
};

} // namespace Jq
