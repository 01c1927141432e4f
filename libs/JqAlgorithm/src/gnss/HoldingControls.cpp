#include "gnss/HoldingControls.h"

#include "gnss/ObservedNetwork.h"
#include "text/NameList.h"

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

std::vector<ControlPoint> HoldingControls(const NetworkInput& input)
{
    std::vector<ControlPoint> controls(input.controls.begin(), input.controls.end());
    for (ControlPoint& control : controls) {
        if (!control.HasKnownPosition())
            control.use = ControlPointUse::Excluded;
        control.targetHorizontal = control.FitsPlane();
        control.targetVertical = control.FitsHeight() && HasTargetConversion(input.projection);
    }
    return controls;
}

std::string DescribeReleasedControls(const NetworkInput& input, AdjustmentMode mode)
{
    const bool isPlanar = mode == AdjustmentMode::TwoDimensional;
    std::vector<std::string> names;
    for (const ControlPoint& control : input.controls) {
        if (mode != AdjustmentMode::Free &&
            (isPlanar ? control.targetHorizontal && !control.HasKnownPlace()
                      : IsConstraint(control) && !control.HasKnownPosition()))
            names.push_back(control.id);
    }
    if (names.empty())
        return {};
    return "控制点 " + JqShared::ListNames(names, "点") + " 的" +
           (isPlanar ? "目标平面坐标由程序算出，不参与约束；有已知的 X、Y 时，请在它的属性里填写"
                     : "经纬度和大地高由程序算出，不参与约束");
}

} // namespace JqAlgorithm::Gnss
