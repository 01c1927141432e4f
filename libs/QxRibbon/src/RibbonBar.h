#pragma once

#include <QStackedWidget>

class QMenu;
class QPushButton;
class QTabBar;

namespace QxRibbon {

class RibbonPage;

/// Holds the pages; a class of its own so that style sheets can name it.
class RibbonStackedWidget : public QStackedWidget {
    Q_OBJECT
public:
    using QStackedWidget::QStackedWidget;
};

/// The application button and the tabs, and below them the current page.
class RibbonBar : public QWidget {
    Q_OBJECT
public:
    explicit RibbonBar(QWidget* parent = nullptr);

    /// Owned by the bar.
    RibbonPage* addPage(const QString& title);
    QList<RibbonPage*> pages() const;
    int currentIndex() const;
    void setCurrentIndex(int index);

    /// Shows the button for it, "ribbonApplicationButton".
    void setApplicationMenu(QMenu* menu);

signals:
    /// Also comes from setCurrentIndex. Blocking the bar's signals still turns the page.
    void currentPageChanged(int index);

private:
    QPushButton* m_applicationButton;
    QTabBar* m_tabs;
    RibbonStackedWidget* m_stack;
};

} // namespace QxRibbon
