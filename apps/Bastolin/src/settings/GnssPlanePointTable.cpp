#include "settings/GnssPlanePointTable.h"

#include "settings/PlaneDelegate.h"
#include "tables/GnssTexts.h"
#include "tables/TableContent.h"

#include <QHeaderView>

namespace DuVazuVa {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;

namespace {

TieRole RoleOn(const ProjectionPlaneSettings& settings, int plane, const std::string& name)
{
    // The first plane is tied to nothing unless its origin is external.
    if (plane >= std::ssize(settings.planes) || (plane == 0 && !settings.externalOrigin))
        return TieRole::None;
    if (name == settings.planes[plane].basePoint)
        return TieRole::Base;
    return name == settings.planes[plane].directionPoint ? TieRole::Direction : TieRole::None;
}

} // namespace

struct GnssPlanePointTable::Line {
    int position;
    PlanePoint point;
    TieRole role;

    const ProjectionPointRow& source() const
    {
        return point.onPlane ? *point.onPlane : *point.first;
    }

    QString roleText() const
    {
        if (role == TieRole::Base)
            return source().boundary ? "衔接起算点" : "起算点";
        if (role == TieRole::Direction)
            return "定向参考点";
        return point.onPlane ? "本段点" : "";
    }
};

GnssPlanePointTable::GnssPlanePointTable()
{
    SetUpDataTable(this, "gnssPlanePoints",
                   {"序号", "点号", "纬度 B", "经度 L", "大地高 h (m)", "椭球变形\n(cm/km)",
                    "高程变形\n(cm/km)", "总变形\n(cm/km)", "归属段", "当前段角色", "X (m)",
                    "Y (m)", "高程 (m)"});
    SetUpPlaneTable(this, new PlaneDelegate);
    horizontalHeader()->setSectionsClickable(true);
}

void GnssPlanePointTable::fill(const PlaneContent& content, int plane, bool onlyThatPlane)
{
    std::vector<Line> lines;
    for (int position = 0; const PlanePoint& point : GroupPlanePoints(content.points, plane + 1)) {
        const Line line{++position, point, RoleOn(content.settings, plane, point.first->id)};
        if (!onlyThatPlane || point.onPlane || line.role != TieRole::None)
            lines.push_back(line);
    }
    const std::string current = ToUtf8StdString(currentName());
    {
        const TableFill filling(this, lines.size());
        for (int row = 0; const Line& line : lines)
            fillRow(row++, line, content);
    }
    SetHeaderText(this, PlaneHeight,
                  content.hasTargetHeights ? "高程 (m)" : "高程 H\n（大地高）(m)");
    for (const Column column : {North, East, PlaneHeight})
        setColumnHidden(column, !content.hasCoordinates);

    const auto rowWhere = [&](auto matches) {
        const auto found = std::ranges::find_if(lines, matches);
        return found == lines.end() ? -1 : int(found - lines.begin());
    };
    setCurrentCell(rowWhere([&](const Line& line) { return line.point.first->id == current; }),
                   Name);
    m_firstRowOnPlane = rowWhere([](const Line& line) { return line.point.onPlane; });
    QTimer::singleShot(0, this, [this] { // a page that is just being shown has no size yet
        if (const QTableWidgetItem* first = cell(m_firstRowOnPlane, 0))
            scrollToItem(first, PositionAtTop);
    });
}

void GnssPlanePointTable::fillRow(int row, const Line& line, const PlaneContent& content)
{
    const ProjectionPointRow& point = line.source();
    const int homePlane = line.point.first->planeNumber;
    const auto deformation = [&](double value) {
        return NumberOrDash(content.hasDeformation, value);
    };
    const auto coordinate = [&](int axis) {
        return NumberOrDash(content.hasCoordinates, point.plane[axis], 4);
    };
    const QStringList texts{QString::number(line.position),
                            ToQString(point.id),
                            FormatDms(point.geodetic[0], 2),
                            FormatDms(point.geodetic[1], 3),
                            FormatNumberText(point.geodetic[2]),
                            deformation(point.deformation.ellipsoidTerm),
                            deformation(point.deformation.heightTerm),
                            deformation(point.deformation.total),
                            NumberOrDash(homePlane > 0, homePlane, 0),
                            line.roleText(),
                            coordinate(0),
                            coordinate(1),
                            coordinate(2)};
    for (int column = 0; column < texts.size(); ++column) {
        QTableWidgetItem* cell = makeCell(column, texts[column]);
        if (line.point.onPlane)
            cell->setData(PlaneDelegate::OnPlaneRole, true);
        if (line.role != TieRole::None) {
            cell->setData(PlaneDelegate::TieRoleRole, int(line.role));
            cell->setToolTip(line.role == TieRole::Base ? "当前段起算点" : "当前段定向参考点");
        }
        if (column == TotalDeformation && content.hasDeformation)
            MarkDeformation(*cell, point.deformation.total);
        setItem(row, column, cell);
    }
}

} // namespace DuVazuVa
