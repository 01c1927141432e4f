#include "gnss/adjustment/HoldingControls.h"

#include "gnss/AddedControls.h"
#include "gnss/ObservedNetwork.h"
#include "text/NameList.h"

#include <algorithm>
#include <map>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;

namespace {

bool HasTarget(const ControlPoint& control)
{
    return control.hasTarget;
}

struct Component {
    const char* name;
    bool ControlPoint::*held;
    bool (*takesPart)(const ControlPoint&);
    int (*doubtOf)(const ControlPoint&); // 0 for a known one
};

constexpr Component InSpace[] = {
    {"经纬度", &ControlPoint::horizontal, IsConstraint, DoubtOfPosition},
    {"大地高", &ControlPoint::vertical, IsConstraint, DoubtOfPosition},
};
constexpr Component OnPlane[] = {
    {"目标平面坐标", &ControlPoint::targetHorizontal, HasTarget, DoubtOfPlace},
    {"目标高程", &ControlPoint::targetVertical, HasTarget, DoubtOfHeight},
};

void LeaveToBest(std::span<ControlPoint> controls, const ObservedNetwork& network,
                 const Component& component)
{
    std::vector<ControlPoint*> held;
    for (ControlPoint& control : controls) {
        if (control.*component.held && component.takesPart(control) &&
            network.Find(control.id) >= 0)
            held.push_back(&control);
    }
    const auto doubtOf = [&](const ControlPoint* control) { return component.doubtOf(*control); };
    if (held.empty())
        return;
    const int least = doubtOf(*std::ranges::min_element(held, {}, doubtOf));
    for (ControlPoint* control : held)
        control->*component.held = doubtOf(control) == least;
}

} // namespace

std::vector<ControlPoint> HoldingControls(const NetworkInput& input)
{
    std::vector<ControlPoint> controls(input.controls.begin(), input.controls.end());
    const ObservedNetwork network(input.baselines);
    for (const auto& components : {InSpace, OnPlane})
        for (int i = 0; i < 2; ++i)
            LeaveToBest(controls, network, components[i]);
    for (std::size_t i = 0; i < controls.size(); ++i) {
        const bool holds = controls[i].horizontal || controls[i].vertical;
        if (!holds && (input.controls[i].horizontal || input.controls[i].vertical))
            controls[i].use = ControlPointUse::Excluded;
    }
    return controls;
}

std::vector<std::string> DescribeReleasedControls(std::span<const ControlPoint> given,
                                                  std::span<const ControlPoint> holding,
                                                  AdjustmentMode mode)
{
    std::vector<std::string> notes;
    if (mode == AdjustmentMode::Free)
        return notes;
    std::map<std::string, std::vector<std::string>> names; // by what they don't hold
    for (std::size_t i = 0; i < given.size(); ++i) {
        std::string released;
        for (const auto& [name, held, takesPart, doubtOf] :
             mode == AdjustmentMode::TwoDimensional ? OnPlane : InSpace)
            if (given[i].*held != holding[i].*held)
                released += (released.empty() ? "" : "和") + std::string(name);
        if (!released.empty())
            names[released].push_back(given[i].id);
    }
    for (const auto& [released, points] : names)
        notes.push_back("控制点 " + JqShared::ListNames(points, "点") + " 的" + released +
                        "由程序算出，本次以其他控制点为准，不参与计算");
    return notes;
}

} // namespace JqAlgorithm::Gnss
