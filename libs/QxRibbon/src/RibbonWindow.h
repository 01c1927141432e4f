#pragma once

#include <QMainWindow>

namespace QxRibbon {

class RibbonBar;

/// A main window in the system's own frame, with a ribbon where the menu bar would be. Don't
/// call menuBar() on it: that would replace the ribbon.
class RibbonWindow : public QMainWindow {
    Q_OBJECT
public:
    explicit RibbonWindow(QWidget* parent = nullptr);

    RibbonBar* ribbonBar() const { return m_ribbonBar; }

private:
    RibbonBar* m_ribbonBar;
};

} // namespace QxRibbon
