#include "coordinates/SegmentTable.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/DeformationSheet.h"
#include "text/AngleText.h"
#include "text/NumberText.h"

#include <QHeaderView>

#include <map>

namespace Pelorin {

using namespace JqAlgorithm;
using namespace JqDomain;

SegmentTable::SegmentTable(QWidget* parent) : PointTable(ColumnCount, parent)
{
    setObjectName("coordSegmentTable");
    setHorizontalHeaderLabels({"段号", "起点~终点", "中央子午线\nL0", "投影高\nH0", "点数",
                               "起算点", "定向点", "引用段"});
    horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    horizontalHeader()->setSectionResizeMode(Meridian, QHeaderView::Fixed);
    setColumnWidth(Meridian, 150);
    setComputedColumns({Label});
    setPlaceholderText("尚未分段。勾选“自动分段”，或在此右键“新增分段”。");
    connect(this, &PointTable::rowsAdded, this, [this](int first) {
        for (int row = first; row < rowCount(); ++row)
            markSegmentRow(row, true);
    });
}

void SegmentTable::showPlanes(const std::vector<ProjectionPlane>& planes)
{
    TextRows shown;
    for (const auto& plane : planes)
        shown.push_back({SegmentLabel(shown.size() + 1), plane.rangeLabel,
                         plane.centralMeridianText,
                         JqShared::FormatFixedNumber(plane.projectionHeight, 1),
                         std::to_string(plane.pointCount), plane.basePoint, plane.directionPoint,
                         plane.referencePlane});
    setRows(shown);
}

void SegmentTable::addRow()
{
    PointTable::addRow();
    setText(rowCount() - 1, Label, SegmentLabel(rowCount()));
    setCurrentCell(rowCount() - 1, Range);
}

void SegmentTable::renumber()
{
    for (int row = 0; row < rowCount(); ++row)
        setText(row, Label, SegmentLabel(row + 1));
}

SegmentRow SegmentTable::segment(int row) const
{
    SegmentRow read{.centralMeridian = ReadAngleCell(text(row, Meridian)).value_or(0),
                    .projectionHeight = ReadNumberCell(text(row, Height)).value_or(0),
                    .basePoint = text(row, Base),
                    .directionPoint = text(row, Direction)};
    const std::string range = text(row, Range);
    if (const auto tilde = range.find('~'); tilde != range.npos && tilde > 0) {
        read.firstName = JqShared::TrimAsciiWhitespace(range.substr(0, tilde));
        read.lastName = JqShared::TrimAsciiWhitespace(range.substr(tilde + 1));
    }
    return read;
}

std::vector<SegmentRow> SegmentTable::segments() const
{
    std::map<std::string, SegmentRow> byLabel;
    for (int row = 0; row < rowCount(); ++row)
        byLabel.emplace(text(row, Label), segment(row));
    std::vector<SegmentRow> all;
    for (int row = 0; row < rowCount(); ++row) {
        const SegmentRow& labelled = byLabel[SegmentLabel(row + 1)];
        all.push_back(segment(row));
        all.back().basePoint = labelled.basePoint;
        all.back().directionPoint = labelled.directionPoint;
    }
    return all;
}

} // namespace Pelorin
