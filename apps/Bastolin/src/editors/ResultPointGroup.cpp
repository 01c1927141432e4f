#include "editors/ResultPointGroup.h"

#include "editors/EditorTexts.h"
#include "tables/CoordinateTexts.h"

namespace DuVazuVa {

using namespace JqDomain::Gnss;

bool AddResultPointGroup(PropertyTree& tree, const AdjustmentResult& result, const QString& name)
{
    const auto point =
        std::ranges::find(result.points, ToUtf8StdString(name), &AdjustedPoint::name);
    if (point == result.points.end())
        return false;

    auto* group = tree.addGroup(AdjustmentModeName(result.mode) + "成果");
    const auto add = [&](const QString& label, bool known, const QString& text) {
        tree.addValue(group, label, known ? text : NoValueText);
    };
    const auto [latitude, longitude, height] = GeodeticTexts(point->geodetic, 3);
    const bool heights = result.heightConstrained;
    add("纬度 B", result.positioned, latitude);
    add("经度 L", result.positioned, longitude);
    add("大地高 h (m)", result.positioned && heights, height);

    const auto& plane = result.coordinateSystem;
    add(NorthHeader(plane), point->hasPlane, FormatNumberText(point->plane[0]));
    add(EastHeader(plane), point->hasPlane, FormatNumberText(point->plane[1]));
    const bool converted = HasTargetConversion(plane);
    add(converted ? "正常高 H (m)" : "高程 H（大地高）(m)",
        point->hasHeight || (!converted && result.positioned && heights),
        point->hasHeight ? FormatNumberText(point->plane[2]) : height);
    add("中央子午线", plane.configured, FormatDms(plane.centralMeridian, 3));
    add("投影面高 (m)", plane.configured, FormatNumberText(plane.projectionHeight));
    add("σH (mm)", point->precisionValid, FormatNumberText(point->sigmaHorizontal * 1000));
    add("σV (mm)", point->precisionValid && heights, FormatNumberText(point->sigmaVertical * 1000));
    return true;
}

} // namespace DuVazuVa
