#pragma once

#include "coordinates/DeformationFields.h"
#include "coordinates/PointTable.h"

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
    void explainReversal(bool on);

    RoVuzizUi::CoordinateContext m_context;
    RoVuzizUi::PointTable* m_table;
    RoVuzizUi::DeformationFields* m_fields;
};

} // namespace Terrolan
