#include "planar/CoordinateGrid.h"

#include "planar/OverlayGeometry.h"
#include "view/SceneState.h"

#include <algorithm>

namespace Terrolan {

double GridStepForViewWidth(double viewWidth)
{
    const double cell = viewWidth / 28;
    const double power = std::pow(10, std::floor(std::log10(cell)));
    const double rest = cell / power;
    const double factor = rest < 1.5 ? 1 : rest < 3.5 ? 2 : rest < 7.5 ? 5 : 10;
    return std::clamp(power * factor, 0.001, 1e6);
}

CoordinateGrid::CoordinateGrid(osg::Group& parent)
{
    m_node->setName("CoordinateGrid");
    m_node->addDrawable(MakeOverlayGeometry());
    ApplyOverlayLineState(*m_node->getOrCreateStateSet(), -4000000, 1, 1);
    rebuildCoordinateGrid(2000);
    setCoordinateGridVisible(false);
    parent.addChild(m_node);
}

void CoordinateGrid::setCoordinateGridVisible(bool visible)
{
    SetNodeVisible(*m_node, visible);
}

void CoordinateGrid::updateGridForViewWidth(double viewWidth)
{
    const double step = GridStepForViewWidth(viewWidth);
    if (std::abs(step - m_step) > 0.05 * step) {
        m_step = step;
        rebuildCoordinateGrid(viewWidth);
    }
}

void CoordinateGrid::rebuildCoordinateGrid(double viewWidth)
{
    const double half = 0.75 * viewWidth;
    OverlayBuilder builder({}, 0);
    const auto addLines = [&](double step, float grey) {
        const int count = int(std::ceil(half / step));
        for (int i = -count; i <= count; ++i) {
            builder.addSegment({i * step, -half, 0}, {i * step, half, 0}, {grey, grey, grey, 1});
            builder.addSegment({-half, i * step, 0}, {half, i * step, 0}, {grey, grey, grey, 1});
        }
    };
    addLines(m_step, 0.94f);
    addLines(5 * m_step, 0.88f);
    builder.addSegment({-half, 0, 0}, {half, 0, 0}, {0.2f, 0.4f, 0.9f, 1});
    builder.addSegment({0, -half, 0}, {0, half, 0}, {0.2f, 0.8f, 0.3f, 1});
    builder.endRun(GL_LINES);
    builder.applyTo(*m_node->getDrawable(0)->asGeometry());
}

} // namespace Terrolan
