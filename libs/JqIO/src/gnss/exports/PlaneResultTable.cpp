#include "gnss/exports/PlaneResultTable.h"

#include "coordinates/DeformationRecords.h"
#include "gnss/conversion/ProjectionPlanes.h"
#include "gnss/report/ReportTable.h"
#include "gnss/report/ReportText.h"
#include "text/AngleText.h"
#include "text/NumberText.h"

#include <cmath>

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using namespace JqShared;

namespace {

bool IsBeyondLimit(double cmPerKm)
{
    return std::abs(cmPerKm) > JqDomain::DeformationLimitCmPerKm;
}

std::string PlaneTable(const ProjectionPlaneResult& result)
{
    ReportTable table({"段号", "起点", "终点", "L0 (°′″)", "H0 (m)", "起算点", "定向点", "引用段",
                       "最大绝对总变形 (cm/km)"});
    for (std::size_t i = 0; i < result.settings.planes.size(); ++i) {
        const ProjectionPlaneSegment& plane = result.settings.planes[i];
        const bool tied = i > 0 || result.settings.externalOrigin;
        const char* firstReference = tied ? "外部已知" : NoValue;
        const double deformation = result.maxDeformation.at(i);
        table.Row({std::to_string(i + 1),
                   plane.firstPoint,
                   plane.lastPoint,
                   FormatAngle(plane.centralMeridian, AngleFormat::Symbols, '\0'),
                   FormatFixedNumber(plane.projectionHeight, 3),
                   tied ? plane.basePoint : "",
                   tied ? plane.directionPoint : "",
                   i > 0 ? std::to_string(plane.referencePlane) : firstReference,
                   {FormatFixedNumber(deformation, 3), IsBeyondLimit(deformation)}});
    }
    return table.Html();
}

std::string PointTable(const Project& project, const ProjectionPlaneResult& result)
{
    const bool converted = JqAlgorithm::Gnss::HaveTargetHeights(project, result.settings);
    ReportTable table({"段号", "点号", "X (m)", "Y (m)",
                       converted ? "高程 (m)" : "高程 H（大地高）(m)", "总变形 (cm/km)", "角色"});
    for (const ProjectionPointRow& row : result.rows) {
        const double deformation = row.deformation.total;
        table.Row({std::to_string(row.planeNumber),
                   row.id,
                   FormatFixedNumber(row.plane[0], 4),
                   FormatFixedNumber(row.plane[1], 4),
                   FormatFixedNumber(row.plane[2], 4),
                   {FormatFixedNumber(deformation, 3), IsBeyondLimit(deformation)},
                   row.boundary ? "衔接起算点" : ""});
    }
    return table.Html();
}

} // namespace

std::string PlaneResultTable(const Project& project, const ProjectionPlaneResult& result)
{
    if (!result.valid || result.canceled || !result.onePointOneDirection)
        return {};
    return ReportHeading(3, "一点一方向与多投影面成果") + PlaneTable(result) +
           PointTable(project, result);
}

} // namespace JqIO::Gnss
