#include "rinex/RinexTables.h"

#include "rinex/ControlPointMatch.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QDir>
#include <QHeaderView>

namespace Quillet {
namespace {

using namespace JqDomain;
using JqShared::FormatFixedNumber;

enum ObservationColumn {
    NameColumn,
    LatitudeColumn,
    LongitudeColumn,
    HeightColumn,
    AntennaColumn,
    PathColumn = 7
};
constexpr ObservationColumn CorrectableColumns[] = {NameColumn, AntennaColumn};
constexpr int AppliedTextRole = Qt::UserRole; // of the file, or of the copy made with it
constexpr int OriginalRole = Qt::UserRole;

constexpr const char* TableSheet =
    "QTableView::item:hover{background-color:#F8F8FF;}"
    "QTableView::item:selected{background-color:#87CEEB;color:#1e293b;}"
    "QHeaderView::section,QTableCornerButton:section{padding:3px;margin:0;color:%1;"
    "border:1px solid #242424;border-left-width:0;border-top-width:0;"
    "background:qlineargradient(spread:pad,x1:0,y1:0,x2:0,y2:1,stop:0 #F8F8FF,stop:1 #F5F5F5);}"
    "QTableWidget{background-color:white;border:none;}";

/// `widths` begins with column 1.
void SetUp(QTableWidget& table, const QStringList& titles, const QList<int>& widths,
           const char* titleColour)
{
    table.setColumnCount(titles.size());
    table.setHorizontalHeaderLabels(titles);
    table.setSelectionBehavior(QAbstractItemView::SelectRows);
    table.setSelectionMode(QAbstractItemView::SingleSelection);
    table.setAlternatingRowColors(true);
    table.setWordWrap(false);
    table.setTextElideMode(Qt::ElideMiddle);
    table.setStyleSheet(QString(TableSheet).arg(titleColour));
    table.verticalHeader()->hide();
    QHeaderView& header = *table.horizontalHeader();
    header.setStretchLastSection(true);
    QFont font = header.font();
    font.setBold(true);
    font.setPointSize(11);
    header.setFont(font);
    for (int column = 1; const int width : widths)
        table.setColumnWidth(column++, width);
}

void FillRow(QTableWidget& table, int row, std::initializer_list<std::string> texts)
{
    for (int column = 0; const std::string& text : texts) {
        auto* cell = new QTableWidgetItem(ToQString(text));
        cell->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable);
        table.setItem(row, column++, cell);
    }
}

} // namespace

ControlPointTable::ControlPointTable()
{
    SetUp(*this, {"点号", "纬度", "经度", "椭球高", "X坐标", "Y坐标", "Z高程"},
          {160, 160, 100, 140, 140}, "#FFA500");
}

void ControlPointTable::setPoints(std::vector<RinexControlPoint> points)
{
    m_points = std::move(points);
    clearContents();
    setRowCount(m_points.size());
    for (int row = 0; const RinexControlPoint& point : m_points)
        FillRow(*this, row++,
                {point.name, point.latitudeText, point.longitudeText,
                 FormatFixedNumber(point.ellipsoidalHeight, 4), FormatFixedNumber(point.x, 4),
                 FormatFixedNumber(point.y, 4), FormatFixedNumber(point.z, 4)});
}

void ControlPointTable::showPoint(const QString& name)
{
    const auto matches = JqService::MatchControlPoints(m_points, name.toStdString());
    if (matches.empty())
        return clearSelection();
    const int row = matches.front() - m_points.data();
    selectRow(row);
    scrollToItem(item(row, 0));
}

ObservationTable::ObservationTable()
{
    SetUp(*this, {"点号", "纬度", "经度", "椭球高", "仪器高", "开始时间", "结束时间", "文件名"},
          {160, 160, 100, 80, 200, 200}, "#FF1493");
    setContextMenuPolicy(Qt::CustomContextMenu);
}

void ObservationTable::appendObservations(const std::vector<RinexObservationInfo>& observations)
{
    QSet<QString> listed;
    for (int row = 0; row < rowCount(); ++row)
        for (const std::string& path : {this->path(row), original(row).path})
            listed << QDir::cleanPath(ToQString(path));
    int row = rowCount();
    setRowCount(row + observations.size());
    for (const RinexObservationInfo& file : observations) {
        const QString key = QDir::cleanPath(ToQString(file.path));
        if (listed.contains(key))
            continue;
        listed << key;
        FillRow(*this, row,
                {file.markerName, file.latitudeText, file.longitudeText,
                 FormatFixedNumber(file.ellipsoidalHeight, 4),
                 FormatFixedNumber(file.antennaHeight, 3), file.firstObservationTime,
                 file.lastObservationTime, file.path});
        QTableWidgetItem& name = *item(row, NameColumn);
        item(row, AntennaColumn)->setFlags(name.flags() | Qt::ItemIsEditable);
        for (const int column : CorrectableColumns)
            item(row, column)->setData(AppliedTextRole, item(row, column)->text());
        name.setFlags(name.flags() | Qt::ItemIsEditable | Qt::ItemIsUserCheckable);
        name.setCheckState(file.markerName.empty() ? Qt::Unchecked : Qt::Checked);
        item(row, PathColumn)->setData(OriginalRole, QVariant::fromValue(file));
        item(row++, PathColumn)->setToolTip(key);
    }
    setRowCount(row);
    if (currentRow() < 0)
        setCurrentCell(0, 0);
}

bool ObservationTable::showCopy(const std::string& originalPath, const RinexObservationInfo& copy)
{
    bool wasCorrected = false;
    for (int row = 0; row < rowCount(); ++row) {
        if (original(row).path != originalPath)
            continue;
        wasCorrected = isCorrected(row);
        if (RinexObservationInfo file = original(row); file.x == 0 && file.y == 0 && file.z == 0) {
            // From now on it can be told that another site's point of this name isn't its own.
            std::tie(file.x, file.y, file.z) = std::tie(copy.x, copy.y, copy.z);
            file.ellipsoidalHeight = copy.ellipsoidalHeight;
            item(row, PathColumn)->setData(OriginalRole, QVariant::fromValue(file));
        }
        item(row, LatitudeColumn)->setText(ToQString(copy.latitudeText));
        item(row, LongitudeColumn)->setText(ToQString(copy.longitudeText));
        item(row, HeightColumn)->setText(ToQString(FormatFixedNumber(copy.ellipsoidalHeight, 4)));
        item(row, PathColumn)->setText(ToQString(copy.path));
        item(row, PathColumn)->setToolTip(ToQString(copy.path));
        for (const int column : CorrectableColumns)
            item(row, column)->setData(AppliedTextRole, item(row, column)->text());
    }
    return wasCorrected;
}

void ObservationTable::removeCurrentObservation()
{
    const int row = currentRow();
    removeRow(row);
    setCurrentCell(std::min(row, rowCount() - 1), 0);
}

bool ObservationTable::hasCorrections() const
{
    for (int row = 0; row < rowCount(); ++row)
        if (isCorrected(row))
            return true;
    return false;
}

bool ObservationTable::isCorrected(int row) const
{
    return std::ranges::any_of(CorrectableColumns, [&](int column) {
        return item(row, column)->text() != item(row, column)->data(AppliedTextRole).toString();
    });
}

bool ObservationTable::isChecked(int row) const
{
    return item(row, NameColumn)->checkState() == Qt::Checked;
}

QString ObservationTable::markerName(int row) const
{
    return item(row, NameColumn)->text();
}

std::string ObservationTable::antennaHeight(int row) const
{
    return item(row, AntennaColumn)->text().trimmed().toStdString();
}

std::string ObservationTable::path(int row) const
{
    return item(row, PathColumn)->text().toStdString();
}

RinexObservationInfo ObservationTable::original(int row) const
{
    return item(row, PathColumn)->data(OriginalRole).value<RinexObservationInfo>();
}

} // namespace Quillet
