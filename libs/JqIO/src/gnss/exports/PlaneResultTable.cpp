#include "gnss/exports/PlaneResultTable.h"

#include "gnss/NetworkTextFields.h"
#include "gnss/report/ReportText.h"
#include "text/AngleText.h"
#include "text/NumberText.h"

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;
using namespace JqShared;

namespace {

using Cells = std::initializer_list<std::string>;

void AppendRow(std::string& html, Cells cells, const std::string& tag = "td")
{
    html += "<tr>";
    for (const std::string& cell : cells)
        html += '<' + tag + '>' + cell + "</" + tag + '>';
    html += "</tr>";
}

void BeginTable(std::string& html, Cells headers)
{
    html += "<div class=\"report-table\"><table>";
    AppendRow(html, headers, "th");
}

void AppendPlanes(std::string& html, const ProjectionPlaneResult& result)
{
    BeginTable(html, {"段号", "起点", "终点", "L0 (°′″)", "H0 (m)", "起算点", "定向点", "引用段",
                      "最大绝对总变形 (cm/km)"});
    for (std::size_t i = 0; i < result.settings.planes.size(); ++i) {
        const ProjectionPlaneSegment& plane = result.settings.planes[i];
        const bool tied = i > 0 || result.settings.externalOrigin;
        const char* firstReference = tied ? "外部已知" : "—";
        AppendRow(html, {std::to_string(i + 1), EscapedHtml(plane.firstPoint),
                         EscapedHtml(plane.lastPoint),
                         FormatAngle(plane.centralMeridian, AngleFormat::Symbols, '\0'),
                         FormatFixedNumber(plane.projectionHeight, 3),
                         tied ? EscapedHtml(plane.basePoint) : "",
                         tied ? EscapedHtml(plane.directionPoint) : "",
                         i > 0 ? std::to_string(plane.referencePlane) : firstReference,
                         FormatDeformationCell(result.maxDeformation.at(i))});
    }
    html += "</table></div>";
}

void AppendPoints(std::string& html, const ProjectionPlaneResult& result)
{
    BeginTable(html, {"段号", "点号", "X (m)", "Y (m)", "高程 (m)", "总变形 (cm/km)", "角色"});
    for (const ProjectionPointRow& row : result.rows) {
        AppendRow(html,
                  {std::to_string(row.planeNumber), EscapedHtml(row.id),
                   FormatFixedNumber(row.plane[0], 4), FormatFixedNumber(row.plane[1], 4),
                   FormatFixedNumber(row.plane[2], 4), FormatDeformationCell(row.deformation.total),
                   row.boundary ? "衔接起算点" : ""});
    }
    html += "</table></div>";
}

} // namespace

std::string PlaneResultTable(const ProjectionPlaneResult& result)
{
    if (!result.valid || result.canceled || !result.onePointOneDirection)
        return {};
    std::string html = "<h3>一点一方向与多投影面成果</h3>";
    AppendPlanes(html, result);
    AppendPoints(html, result);
    return html;
}

} // namespace JqIO::Gnss
