#include "settings/GnssCommonPointPage.h"

#include "coordinates/HeightCoefficientCount.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "forms/Questions.h"
#include "gnss/conversion/CommonPointFit.h"
#include "gnss/conversion/FitChecks.h"
#include "tables/AngleDisplay.h"
#include "tables/GnssTexts.h"
#include "tables/HeightModels.h"
#include "tables/TableFileWriter.h"
#include "window/DialogWidgets.h"
#include "window/GnssStateController.h"
#include "window/NamedWidgets.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>

#include <cmath>

namespace DuVazuVa {

using namespace JqDomain;
using namespace RoVuzizUi;
using JqAlgorithm::Gnss::ConvertParametersFromTable;
using JqAlgorithm::Gnss::TakeFit;
using JqDomain::Gnss::CommonPointFitKind;
using JqWorkflow::GnssProjectController;
using Table = GnssCommonPointTable;

namespace {

struct ResidualStatistics {
    int count = 0;
    double largest = 0;
    double squares = 0;

    void add(double residual)
    {
        ++count;
        largest = std::max(largest, std::abs(residual));
        squares += residual * residual;
    }

    double rms() const { return std::sqrt(squares / count); }
};

/// The rows that took part, each with its residual. A fit succeeds only when their names differ.
std::vector<std::pair<int, T47Residual>>
ResidualRows(const Table& table, Table::Column switchColumn, const T47CalculationResult& fit)
{
    std::vector<std::pair<int, T47Residual>> rows;
    for (int row = 0; row < table.rowCount(); ++row) {
        const auto name = ToUtf8StdString(table.cellText(row, Table::Name).trimmed());
        const auto found = std::ranges::find(fit.residuals, name, &T47Residual::name);
        if (table.isChecked(row, switchColumn) && found != fit.residuals.end())
            rows.emplace_back(row, *found);
    }
    return rows;
}

QString SourceKindText(const Table::Points& points)
{
    if (points.empty())
        return "未识别";
    switch (SourceKindOf(points.front())) {
    case JqAlgorithm::CoordinatePairKind::Geodetic:
        return "经纬度（自动解析角度格式）";
    case JqAlgorithm::CoordinatePairKind::Plane:
        return "投影坐标";
    default:
        return "无法识别";
    }
}

} // namespace

GnssCommonPointPage::GnssCommonPointPage(const GnssProjectController& controller)
    : m_controller(controller), m_table(new Table),
      m_parameters(MakeDataTable("coordinatePairsParameters", {"参数", "数值"})),
      m_apply(MakeActionButton("应用参数", "coordinatePairsApply")),
      m_export(MakeActionButton("导出结果…", "coordinatePairsExport")),
      m_usePlane(new QCheckBox("应用平面参数")), m_useHeight(new QCheckBox("应用高程参数")),
      m_status(Named("coordinatePairsStatus", MakeTextLabel()))
{
    chooseBothFits();
    m_parameters->setEmptyText("点击“计算参数”后在此显示");
    auto* note =
        MakeNoteLabel("中央子午线、投影高沿用“投影”页设置；高程模型沿用“高程拟合”页设置。");
    setLayout(Column({
        makeButtonRow(),
        Grow(m_table, 3),
        Row({m_usePlane, m_useHeight, Grow(note)}),
        Grow(m_parameters, 2),
        m_status,
    }));
    layout()->setContentsMargins(0, 4, 0, 0);
    connect(m_table, &Table::pointsChanged, this, &GnssCommonPointPage::dropFit);
}

QLayout* GnssCommonPointPage::makeButtonRow()
{
    const auto onClick = [this](QPushButton* button, auto handler) {
        connect(button, &QPushButton::clicked, this, handler);
        return button;
    };
    auto* adopt = MakeActionButton("采用本项目控制点", "coordinatePairsFromProject");
    adopt->setToolTip(
        "复制控制点原经纬度、大地高与目标坐标，沿用目标平面和目标高程勾选；修改共同点不会回写控制点。再次采用可重新取用最新控制点。");
    return Row({
        onClick(adopt, &GnssCommonPointPage::adoptControlPoints),
        onClick(MakeActionButton("导入…", "coordinatePairsImport"),
                &GnssCommonPointPage::importPoints),
        onClick(MakeActionButton("添加点", "coordinatePairsAdd"), [this] { m_table->addPoint(); }),
        onClick(MakeActionButton("计算参数", "coordinatePairsCalculate"),
                [this] {
                    dropFit();
                    emit fitRequested();
                }),
        onClick(m_apply, &GnssCommonPointPage::requestApply),
        onClick(MakeActionButton("删除选中", "coordinatePairsRemove"),
                [this] { m_table->removeSelectedPoints(); }),
        onClick(MakeActionButton("清空", "coordinatePairsClear"), [this] { setPoints({}); }),
        onClick(m_export, &GnssCommonPointPage::exportResiduals),
        Stretch(),
        CreateAngleDisplayButton(m_table, Table::SourceFirst, Table::SourceSecond, true),
    });
}

// Enter belongs to the table: here it never presses the dialog's button.
void GnssCommonPointPage::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        QWidget::keyPressEvent(event);
}

void GnssCommonPointPage::setStatus(const QString& text)
{
    m_status->setText(text);
}

void GnssCommonPointPage::chooseBothFits()
{
    m_usePlane->setChecked(true);
    m_useHeight->setChecked(true);
}

void GnssCommonPointPage::adoptControlPoints()
{
    auto adopted = m_controller.ProjectControlPoints();
    const QString summary = ToQString(adopted.summary);
    if (!adopted.ok)
        return emit failed("没有可采用的项目控制点：" + summary);
    replacePoints(std::move(adopted.rows),
                  "已采用本项目控制点：" + summary + "。共同点可独立编辑，不会回写项目控制点。");
}

void GnssCommonPointPage::importPoints()
{
    const QString path = ChooseOpenFile(this, {"导入共同点（七列）",
                                               "控制点文件 (*.xlsx *.csv *.txt);;所有文件 (*.*)",
                                               {},
                                               ProjectFolder(m_controller.Project())});
    if (path.isEmpty())
        return;
    const auto file = JqService::GnssAdjustmentService::ReadPointPairTable(ToUtf8StdString(path));
    const QString message = ToQString(file.message);
    if (!file.success)
        return emit failed(message);
    if (file.cells.empty())
        return emit failed("没有可导入的有效共同点：" + message);
    Points imported;
    for (const TextRow& cells : file.cells) {
        auto& point = imported.emplace_back();
        std::copy_n(cells.begin(), point.texts.size(), point.texts.begin());
        point.fitsPlane = point.fitsHeight = cells.back() == "1";
    }
    replacePoints(std::move(imported),
                  "已导入：" + message + "。请核对参与状态。" + ToQString(file.notes.Lines()));
}

void GnssCommonPointPage::replacePoints(Points replacement, const QString& status)
{
    // The project's control points are never lost.
    const bool losesPoints = !std::ranges::all_of(points(), JqAlgorithm::Gnss::FollowsControlPoint);
    if (losesPoints &&
        !AskToProceed(this, "替换共同点",
                      "将替换当前共同点表，并清除已有计算结果。项目控制点不会被修改。", "替换",
                      "coordinatePairsReplaceConfirmation"))
        return;
    setPoints(std::move(replacement));
    setStatus(status);
    emit pointsReplaced();
}

void GnssCommonPointPage::dropFit()
{
    if (m_planeFit.success || m_heightFit.success)
        m_table->clearResiduals();
    if (m_apply->hasFocus() || m_export->hasFocus())
        m_table->setFocus(); // or the next button would get it
    m_table->showSourceHeaders();
    m_planeFit = {};
    m_heightFit = {};
    m_apply->setEnabled(false);
    m_export->setEnabled(false);
    m_parameters->setRowCount(0);
    setStatus("尚未计算或输入已改变，请重新计算。");
}

void GnssCommonPointPage::fit(const Gnss::Project& project)
{
    m_planeFit = ConvertParametersFromTable(project, CommonPointFitKind::Plane);
    m_heightFit = ConvertParametersFromTable(project, CommonPointFitKind::Height);
    if (m_planeFit.success)
        showPlaneFit();
    if (m_heightFit.success)
        showHeightFit();
    m_table->showSourceHeadersOfFirstPoint();
    setStatus("源坐标：" + SourceKindText(points()) + "\n平面：" + ToQString(m_planeFit.message) +
              "\n高程：" + ToQString(m_heightFit.message));
    for (QPushButton* button : {m_apply, m_export})
        button->setEnabled(m_planeFit.success || m_heightFit.success);
    if (!m_planeFit.success)
        return;
    const auto doubt = JqAlgorithm::Gnss::FindFitDoubt(project, m_planeFit.parameters.forward);
    if (!doubt.empty())
        emit failed(ToQString(doubt));
}

void GnssCommonPointPage::showPlaneFit()
{
    ResidualStatistics statistics;
    for (const auto& [index, residual] : ResidualRows(*m_table, Table::InPlaneFit, m_planeFit)) {
        const double distance = std::hypot(residual.dx, residual.dy);
        statistics.add(distance);
        m_table->showResidual(
            index, Table::PlaneResidual, FormatNumberText(distance, 4),
            QString("dX = %1 m；dY = %2 m")
                .arg(FormatNumberText(residual.dx, 4), FormatNumberText(residual.dy, 4)));
    }
    const PlaneFitParameters& fitted = m_planeFit.parameters.forward;
    AppendValueRow(m_parameters, "平移 ΔX (m)", fitted.CX, 6);
    AppendValueRow(m_parameters, "平移 ΔY (m)", fitted.CY, 6);
    AppendValueRow(m_parameters, "旋转 (rad)", fitted.Ra, 12);
    AppendValueRow(m_parameters, "尺度", fitted.Km, 9);
    AppendValueRow(m_parameters, "平面参与点数", statistics.count, 0);
    AppendValueRow(m_parameters, "平面残差 RMS (m)", statistics.rms(), 6);
    AppendValueRow(m_parameters, "最大残差 S (m)", statistics.largest, 6);
}

void GnssCommonPointPage::showHeightFit()
{
    ResidualStatistics statistics;
    for (const auto& [index, residual] : ResidualRows(*m_table, Table::InHeightFit, m_heightFit)) {
        statistics.add(residual.dh);
        m_table->showResidual(index, Table::HeightResidual, FormatNumberText(residual.dh, 4));
    }
    const PlaneFitParameters& fitted = m_heightFit.parameters.forward;
    for (int i = 0; i < JqDomain::HeightCoefficientCount(fitted.Type); ++i)
        AppendTableRow(m_parameters, {HeightCoefficientLabel(fitted.Type, i, "高程系数 "),
                                      FormatCoefficient(fitted.*HeightCoefficients[i])});
    AppendValueRow(m_parameters, "高程参与点数", statistics.count, 0);
    AppendValueRow(m_parameters, "高程残差 RMS (m)", statistics.rms(), 6);
    AppendValueRow(m_parameters, "最大 |残差 H| (m)", statistics.largest, 6);
}

bool GnssCommonPointPage::usesPlaneFit() const
{
    return m_usePlane->isChecked() && m_planeFit.success;
}

bool GnssCommonPointPage::usesHeightFit() const
{
    return m_useHeight->isChecked() && m_heightFit.success;
}

double GnssCommonPointPage::largestHeightResidual() const
{
    ResidualStatistics statistics;
    for (const auto& [row, residual] : ResidualRows(*m_table, Table::InHeightFit, m_heightFit))
        statistics.add(residual.dh);
    return statistics.largest;
}

bool GnssCommonPointPage::settleHeights()
{
    if (!m_useHeight->isChecked() || !m_table->leavesHeightsOut())
        return true;
    const auto takesIn =
        AskYesOrNo(this, "高程拟合", "高程未参加拟合，是否一并拟合？", QMessageBox::Yes);
    if (!takesIn)
        return false;
    if (!*takesIn) {
        m_useHeight->setChecked(false); // so that nobody is asked again
        return true;
    }
    m_table->takeInHeights();
    emit fitRequested();
    return true;
}

void GnssCommonPointPage::requestApply()
{
    if (!settleHeights())
        return;
    const bool lacksHeights =
        m_useHeight->isChecked() && m_table->hasHeights() && !m_heightFit.success;
    const QString reason = "高程未能拟合：" + ToQString(m_heightFit.message) + "。";
    if (hasFit())
        emit applyRequested();
    else if (!lacksHeights)
        emit failed("勾选的分量没有有效参数，请先计算");
    if (lacksHeights)
        emit failed(reason);
}

void GnssCommonPointPage::takeFit(PlaneFitParameters& parameters) const
{
    if (usesPlaneFit())
        TakeFit(m_planeFit.parameters.forward, CommonPointFitKind::Plane, parameters);
    if (usesHeightFit())
        TakeFit(m_heightFit.parameters.forward, CommonPointFitKind::Height, parameters);
}

void GnssCommonPointPage::applyFit(GaussProjectionSettings& system) const
{
    takeFit(system.forward);
    if (usesHeightFit()) {
        system.heightFittingConfigured = true;
        system.hasHeightAnomaly = false;
    }
    system.inverse = InvertFourParameters(system.forward);
}

void GnssCommonPointPage::exportResiduals()
{
    const QString path = ChooseSaveFile(
        this, {"导出共同点及残差", "CSV (*.csv)", {}, ProjectFolder(m_controller.Project())});
    if (path.isEmpty())
        return;
    const JqIO::SaveOutcome outcome = JqIO::SaveCsvText(path, m_table->toCsv());
    if (outcome != JqIO::SaveOutcome::Saved)
        emit failed(outcome == JqIO::SaveOutcome::NotCreated ? "无法写入导出文件" : "导出失败");
}

} // namespace DuVazuVa
