#pragma once

#include "coordinates/CoordinateContext.h"
#include "coordinates/PointTable.h"

class QCheckBox;

namespace Terrolan {

/// The tab "投影变形": how much the projection changes lengths at each plane point of a table. The
/// points lie on the panel's meridian and are judged on the page's own meridian and height.
class PlaneDeformationPage : public QWidget {
public:
    explicit PlaneDeformationPage(const RoVuzizUi::CoordinateContext& context);

private:
    void importDeformation();
    void exportDeformation();
    void recomputeAllDeformationRows();
    void recomputeDeformationRows(int first, int end);
    bool reverses() const;

    RoVuzizUi::CoordinateContext m_context;
    RoVuzizUi::PointTable* m_table;
    QLineEdit* m_centralMeridian;
    QLineEdit* m_projectionHeight;
    QCheckBox* m_reversePoint;
    QCheckBox* m_reverseHeight;
};

} // namespace Terrolan
