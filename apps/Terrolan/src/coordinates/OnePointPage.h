#pragma once

#include "coordinates/CoordinateContext.h"
#include "coordinates/PointTable.h"
#include "coordinates/T47Transformer.h"

class QLabel;

namespace Terrolan {

/// The tab "一点一方向": turns and shifts plane points by a base point and a direction that are
/// known in both systems. Scale and heights stay, and the panel's T47 set plays no part.
class OnePointPage : public QWidget {
public:
    explicit OnePointPage(const RoVuzizUi::CoordinateContext& context);

private:
    void importOnePointBase();
    void computeOnePointParameters();
    /// The results too, since they are those of the parameters.
    void clearParameters();
    void importOnePointPoints();
    void applyOnePointTransform();
    /// The reason why a readable point stays without a result, or null.
    const char* convertPoints();
    void exportOnePointResult();

    RoVuzizUi::CoordinateContext m_context;
    RoVuzizUi::PointTable* m_base;
    RoVuzizUi::PointTable* m_points;
    QLabel* m_rotation;
    QLabel* m_dx;
    QLabel* m_dy;
    /// The labels round it: a millionth of a degree about the origin is centimetres at the site.
    std::optional<JqAlgorithm::T47Transformer> m_tie;
};

} // namespace Terrolan
