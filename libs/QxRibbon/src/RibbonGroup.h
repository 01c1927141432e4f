#pragma once

#include <QFrame>

class QGridLayout;
class QMenu;
class QToolButton;

namespace QxRibbon {

/// Two rows of commands over a title band. A large button fills a column; two medium or small
/// buttons, or widgets, share one. With the property "ribbonCustomPalette" set, the band is
/// painted in the palette's AlternateBase; lines are Mid and the title is WindowText.
class RibbonGroup : public QFrame {
    Q_OBJECT
public:
    enum Size { Large, Medium, Small };

    explicit RibbonGroup(const QString& title, QWidget* parent = nullptr);

    QString title() const { return m_title; }

    /// The new button follows the action's icon, text and state. With a menu, an arrow opens it
    /// and a click on the button itself still runs the action. Neither is taken over.
    QToolButton* addCommand(QAction* action, Size size, QMenu* menu = nullptr);
    /// Takes one row, like a small button; the group owns the widget.
    void addWidget(QWidget* widget);
    /// Null when the action is not in this group.
    QToolButton* buttonFor(const QAction* action) const;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString m_title;
    QGridLayout* m_grid;
    int m_columnCount = 0;
    bool m_lowerRowIsFree = false;
};

} // namespace QxRibbon
