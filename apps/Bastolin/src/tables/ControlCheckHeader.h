#pragma once

#include <QHeaderView>

namespace DuVazuVa {

/// Draws a check box in each section whose header item has a check state; disabled when the
/// item's `Qt::UserRole` is false. It only shows: connect `sectionClicked` to change the state.
class ControlCheckHeader : public QHeaderView {
public:
    explicit ControlCheckHeader(QWidget* table);

protected:
    void paintSection(QPainter* painter, const QRect& rect, int section) const override;
    QSize sectionSizeFromContents(int section) const override;
};

} // namespace DuVazuVa
