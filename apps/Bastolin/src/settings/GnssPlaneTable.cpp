#include "settings/GnssPlaneTable.h"

#include "settings/PlaneDelegate.h"
#include "tables/GnssTexts.h"
#include "tables/TableContent.h"
#include "text/AngleText.h"
#include "text/FiniteNumber.h"
#include "window/WarningBox.h"

#include <QLineEdit>

#include <cmath>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

std::optional<double> ReadMeridian(const QString& text)
{
    double degrees = 0;
    const bool valid =
        JqShared::ParseDmsAngle(ToUtf8StdString(text), degrees) && std::abs(degrees) <= 180;
    return valid ? std::optional(degrees) : std::nullopt;
}

std::optional<double> ReadHeight(const QString& text)
{
    const auto height = JqShared::FiniteNumber(text);
    return height && std::abs(*height) <= 100000 ? height : std::nullopt;
}

class CheckingDelegate : public PlaneDelegate {
public:
    void setModelData(QWidget* editor, QAbstractItemModel* model,
                      const QModelIndex& index) const override
    {
        const QString text = static_cast<QLineEdit*>(editor)->text();
        if (index.column() == GnssPlaneTable::Meridian) {
            if (const auto degrees = ReadMeridian(text))
                model->setData(index, FormatDms(*degrees, 3));
            else
                warn("请输入有效的中央子午线角度（-180～180 度）");
        } else if (index.column() == GnssPlaneTable::Height) {
            if (const auto height = ReadHeight(text))
                model->setData(index, FormatNumberText(*height));
            else
                warn("请输入有效的投影面高（-100000～100000 米）");
        } else {
            PlaneDelegate::setModelData(editor, model, index);
        }
    }

private:
    // Once the editor is closed: the box takes its focus, which would commit it a second time.
    void warn(const char* message) const
    {
        auto* table = static_cast<QWidget*>(parent());
        QTimer::singleShot(0, table,
                           [table, message] { AcceptedOrWarn(table, "投影面参数", message); });
    }
};

} // namespace

GnssPlaneTable::GnssPlaneTable()
{
    SetUpDataTable(this, "gnssPlaneTable",
                   {"段号", "起点", "终点", "中央子午线\nL0", "投影高\nH0", "点数", "起算点",
                    "定向点", "引用段", "最大 |总变形|\n(cm/km)"});
    SetUpPlaneTable(this, new CheckingDelegate);
    setEditTriggers(DoubleClicked | EditKeyPressed | AnyKeyPressed);
    setMinimumHeight(135);
    setEmptyText("尚无投影面，请在三维平差后点击“生成投影面”");
}

void GnssPlaneTable::fill(const PlaneContent& content, bool hasAdjustment)
{
    const int current = std::max(currentRow(), 0);
    const TableFill filling(this, content.settings.planes.size());
    for (int row = 0; row < rowCount(); ++row)
        fillRow(row, content, hasAdjustment);
    setCurrentCell(std::min(current, rowCount() - 1), Number);
}

void GnssPlaneTable::fillRow(int row, const PlaneContent& content, bool hasAdjustment)
{
    const ProjectionPlaneSegment& plane = content.settings.planes[row];
    const bool isFirst = row == 0;
    const bool isTied = !isFirst || content.settings.externalOrigin;
    const auto ownPoints = std::ranges::count_if(content.points, [row](const auto& point) {
        return point.planeNumber == row + 1 && !point.boundary;
    });
    const bool hasMaximum = row < std::ssize(content.maxDeformation);
    const double maximum = hasMaximum ? content.maxDeformation[row] : 0;
    const struct {
        QString text;
        bool editable = false;
    } cells[] = {
        {QString::number(row + 1)},
        {ToQString(plane.firstPoint), !isFirst},
        {ToQString(plane.lastPoint), row + 1 < rowCount()},
        {FormatDms(plane.centralMeridian, 3), true},
        {FormatNumberText(plane.projectionHeight), true},
        {hasAdjustment ? QString::number(ownPoints) : "—"},
        {isTied ? ToQString(plane.basePoint) : "—", isFirst && isTied},
        {isTied ? ToQString(plane.directionPoint) : "—", isTied},
        {!isFirst ? QString::number(plane.referencePlane)
         : isTied ? "外部已知"
                  : "—"},
        {NumberOrDash(hasMaximum, maximum)},
    };
    for (int column = 0; const auto& [text, editable] : cells) {
        QTableWidgetItem* cell = makeCell(column, text);
        cell->setFlags(cell->flags().setFlag(Qt::ItemIsEditable, editable));
        setItem(row, column++, cell);
    }
    if (hasMaximum)
        MarkDeformation(*cell(row, MaxDeformation), maximum);
}

void GnssPlaneTable::readCell(int row, int column,
                              std::vector<ProjectionPlaneSegment>& planes) const
{
    const QString text = cellText(row, column).trimmed();
    const std::string name = ToUtf8StdString(text);
    const auto startPlaneHere = [&](int later) {
        if (later > 0 && later < std::ssize(planes))
            planes[later - 1].lastPoint = planes[later].firstPoint = planes[later].basePoint = name;
    };
    ProjectionPlaneSegment& plane = planes.at(row);
    switch (column) {
    case FirstPoint:
        return startPlaneHere(row);
    case LastPoint:
        return startPlaneHere(row + 1);
    case Meridian:
        plane.centralMeridian = ReadMeridian(text).value_or(plane.centralMeridian);
        break;
    case Height:
        plane.projectionHeight = ReadHeight(text).value_or(plane.projectionHeight);
        break;
    case BasePoint:
        plane.basePoint = name;
        break;
    case DirectionPoint:
        plane.directionPoint = name;
        break;
    }
}

} // namespace DuVazuVa
