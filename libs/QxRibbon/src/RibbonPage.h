#pragma once

#include <QWidget>

class QHBoxLayout;

namespace QxRibbon {

class RibbonGroup;

/// The groups behind one tab, from left to right. It never widens its window: what doesn't fit
/// is cut off at the right.
class RibbonPage : public QWidget {
    Q_OBJECT
public:
    explicit RibbonPage(const QString& title, QWidget* parent = nullptr);

    QString title() const { return m_title; }
    /// Owned by the page.
    RibbonGroup* addGroup(const QString& title);
    QList<RibbonGroup*> groups() const;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    QString m_title;
    QWidget* m_strip; // keeps its natural width, however narrow the page is
    QHBoxLayout* m_row;
};

} // namespace QxRibbon
