#include "coordinates/DeformationExchangeController.h"

#include "app/LastDirectory.h"
#include "coordinates/CoordinateCells.h"
#include "coordinates/CoordinateTransformWorkflow.h"
#include "coordinates/PointTables.h"
#include "forms/Choosers.h"
#include "forms/WaitCursor.h"
#include "text/AngleText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QTabWidget>

namespace Pelorin {

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace RoVuzizUi;

namespace {

/// Puts north, east and height behind a row's own three values; empty cells where it has none.
void InsertProjection(TextRow& cells, const DeformationCalculator& calculator)
{
    const auto point = calculator.ProjectedPoint(cells);
    const TextRow texts = point ? FormatPoint(*point, CoordinateKind::Plane) : TextRow(3);
    cells.insert(cells.begin() + DeformationTable::EllipsoidTerm, texts.begin(), texts.end());
}

} // namespace

void DeformationExchangeController::importDeformationTable()
{
    auto& [panel, log] = m_context;
    m_page.tabs().setCurrentWidget(&m_deformation);
    const QString path = ChooseOpenFile(
        &m_deformation,
        {"导入坐标文件", "表格文件 (*.xlsx *.csv *.txt);;所有文件 (*)", "DeformationImport"});
    if (path.isEmpty())
        return;
    const WaitCursor busy;
    auto file = JqWorkflow::CoordinateTransformWorkflow::ReadTable(ToUtf8StdString(path));
    if (!file.success)
        return log.appendError(QString("投影变形导入失败：%1").arg(ToQString(file.message)));
    const auto sheet =
        ReadDeformationSheet(std::move(file.cells), panel.kind(ParameterPanel::Source));
    if (sheet.points.empty() && sheet.segments.empty())
        return log.appendError("投影变形导入失败：文件没有有效行，表格保持不变");
    if (sheet.kind == CoordinateKind::Geodetic)
        log.appendLog("检测到大地坐标格式，已存原始值，计算时将用变形页 L₀/H₀ 现场正算。");
    JqShared::FollowInput(path, "DeformationExport");
    m_deformation.showSheet(sheet, path);
    log.appendLog(QString("投影变形导入完成：有效 %1 行，忽略 %2 行 → %3")
                      .arg(sheet.points.size() + sheet.segments.size())
                      .arg(sheet.ignored)
                      .arg(path));
    m_context.report(file.notes);
}

void DeformationExchangeController::exportDeformationTable()
{
    auto& log = m_context.log;
    if (m_deformation.table().rowCount() == 0)
        return log.appendLog("暂无投影变形结果可导出");
    const QString path =
        ChooseSaveFile(&m_deformation, {"导出投影变形结果", "CSV 文件 (*.csv);;所有文件 (*.*)",
                                        "DeformationExport", "deformation_result.csv"});
    if (path.isEmpty())
        return;
    if (!JqWorkflow::CoordinateTransformWorkflow::SaveTable(ToUtf8StdString(path), exportedRows())
             .success)
        return log.appendError("投影变形导出失败");
    m_deformation.table().noteSaved();
    m_deformation.segmentTable().noteSaved();
    log.appendLog(QString("投影变形结果已导出：%1").arg(path));
}

TextRows DeformationExchangeController::exportedRows() const
{
    const auto& table = m_deformation.table();
    const TextRows segments = m_deformation.segmentTable().rows(SegmentTable::ColumnCount);
    const bool projected = m_deformation.exportsProjectedCoordinates();
    TextRows rows;
    const auto remark = [&rows](const std::string& name, const std::string& value) {
        rows.push_back({"# " + name + ' ' + value});
    };
    remark(DeformationRemark::CentralMeridian, m_deformation.centralMeridianText());
    remark(DeformationRemark::ProjectionHeight, m_deformation.projectionHeightText());
    if (const auto& panel = m_context.panel;
        panel.kind(ParameterPanel::Source) == CoordinateKind::Plane) {
        remark(DeformationRemark::SourceMeridian, panel.centralMeridianText());
        remark(DeformationRemark::SourceHeight,
               JqShared::FormatFixedNumber(panel.projectionHeight(), 4));
    }
    rows.push_back({PointOrderMark});

    TextRow& header = rows.emplace_back();
    for (int index = 0; index < DeformationTable::ColumnCount; ++index) {
        if (projected && index == DeformationTable::EllipsoidTerm)
            header.insert(header.end(), {"投影后X", "投影后Y", "投影后Z"});
        header.push_back(ToUtf8StdString(table.caption(index)));
    }
    const auto calculator = m_deformation.calculator();
    for (auto& cells : table.rows(DeformationTable::ColumnCount)) {
        if (projected)
            InsertProjection(cells, calculator);
        rows.push_back(std::move(cells));
    }
    rows.insert(rows.end(), segments.begin(), segments.end());
    return rows;
}

TextRows DeformationExchangeController::pointRows() const
{
    TextRows rows = m_deformation.table().rows(DeformationTable::EllipsoidTerm);
    std::erase_if(rows, [](const TextRow& cells) { return IsSegmentLabel(cells[0]); });
    return rows;
}

void DeformationExchangeController::handOverSettings(const TextRows& points)
{
    auto& panel = m_context.panel;
    const auto detected = KindOfFirstPoint(points, panel.kind(ParameterPanel::Source));
    const auto kind = detected ? detected->kind : CoordinateKind::Plane;
    panel.setKind(ParameterPanel::Source, kind);
    panel.setKind(ParameterPanel::Target, CoordinateKind::Plane);
    m_deformation.nameTakenOver(); // the panel gets the page's plane
    panel.jobs().showData(panel.jobs().dataOf("投影变形表", points, 1), ParameterJobs::Conversion);
    if (kind == CoordinateKind::Plane)
        return; // they lie on the panel's plane
    if (const auto& meridian = m_deformation.centralMeridianText();
        JqShared::IsValidCentralMeridianText(meridian))
        panel.setCentralMeridianText(meridian);
    if (const auto height = ReadNumberCell(m_deformation.projectionHeightText()))
        panel.setProjectionHeight(*height);
}

void DeformationExchangeController::transferDeformationToParameterCalculation()
{
    const int rowCount = m_deformation.table().rowCount();
    if (rowCount == 0)
        return m_context.log.appendLog("投影变形表无数据，无法转到参数计算");
    // Before the hand-over, while the panel still describes the plane that the rows lie on.
    const auto calculator = m_deformation.calculator();
    TextRows pairs = pointRows();
    for (auto& cells : pairs)
        InsertProjection(cells, calculator);

    handOverSettings(pairs);
    m_context.panel.setMethod(T47CalculationMethod::Standard2000);
    m_page.controlPointPage().table().setRows(pairs, ControlPointPage::Name);
    m_context.log.appendLog(
        QString("已将投影变形表 %1 行转到参数计算（源=原始值，目标=投影后坐标）").arg(rowCount));
    m_page.tabs().setCurrentWidget(&m_page.controlPointPage());
}

void DeformationExchangeController::transferDeformationToConversion()
{
    const int rowCount = m_deformation.table().rowCount();
    if (rowCount == 0)
        return m_context.log.appendLog("投影变形表无数据，无法转到坐标转换");
    const TextRows points = pointRows();
    handOverSettings(points);
    m_page.conversionPage().table().setRows(points);
    m_context.log.appendLog(QString("已将投影变形表 %1 行转到坐标转换（前4列）").arg(rowCount));
    m_page.tabs().setCurrentWidget(&m_page.conversionPage());
}

} // namespace Pelorin
