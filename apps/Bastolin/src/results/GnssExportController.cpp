#include "results/GnssExportController.h"

#include "app/LastDirectory.h"
#include "forms/Choosers.h"
#include "gnss/conversion/ResultWarnings.h"
#include "gnss/exports/CoordinateCsv.h"
#include "gnss/exports/ResultExports.h"
#include "gnss/quality/ResultComparisons.h"
#include "tables/GnssTexts.h"
#include "text/NameList.h"
#include "window/DialogWidgets.h"
#include "window/GnssSettings.h"

#include <QDateTime>
#include <QDesktopServices>
#include <QUrl>

namespace DuVazuVa {

using JqAlgorithm::Gnss::ComparisonDefinitionTable;
using JqWorkflow::CoordinateExportKind;
using JqWorkflow::GnssProjectController;

namespace {

void OpenOnDesktop(const QString& path)
{
    QDesktopServices::openUrl(QUrl::fromLocalFile(path));
}

} // namespace

GnssExportController::GnssExportController(GnssContext& context)
    : m_context(context), m_state(context.state)
{
    GnssRibbon& ribbon = context.ribbon;
    ribbon.bind("gnssExportAdjustmentReport", [this] { exportReport(); });
    ribbon.bind("gnssExportStationCoordinates",
                [this] { exportCoordinates(CoordinateExportKind::Stations); });
    ribbon.bind("gnssExportPpkPoints",
                [this] { exportCoordinates(CoordinateExportKind::PpkPoints); });
    ribbon.bind("gnssExampleData", [this] { generateExampleData(); });
    connect(&context.requests, &GnssRequests::exportOnePointOneDirection, this,
            &GnssExportController::exportOnePointOneDirection);
}

bool GnssExportController::hasCurrent(const std::function<bool()>& isCurrent)
{
    if (!m_state.settleEdits())
        return false;
    if (isCurrent())
        return true;
    m_state.showError("成果不存在或已过期，请重新计算后再导出");
    return false;
}

void GnssExportController::exportReport()
{
    if (!hasCurrent([this] { return !m_state.controller().ReportedResults().empty(); }))
        return;
    const QString path = saveFile("导出平差报告", "平差报告.html", "平差报告 (*.html)",
                                  std::mem_fn(&GnssProjectController::ExportReport));
    if (path.isEmpty())
        return;
    m_state.appendLog("平差报告已导出：" + path);
    OpenOnDesktop(path);
}

void GnssExportController::exportComparison()
{
    const int index = m_state.comparisonIndex();
    if (!hasCurrent([&] { return m_state.controller().MissingComparisonSources(index).empty(); }))
        return;
    const QString name = ToQString(ComparisonDefinitionTable().at(index).name);
    const QString path = saveFile(
        "导出当前对比", name + ".csv", "对比成果 (*.csv)",
        [&](auto& controller, auto& file) { return controller.ExportComparison(file, index); });
    if (!path.isEmpty())
        m_state.appendLog("已导出" + name + "：" + path);
}

bool GnssExportController::mayLeaveOutPoints(const QString& title, CoordinateExportKind kind)
{
    const auto names = JqIO::Gnss::FindLeftOutRecordPoints(
        m_state.project(), m_state.controller().StationCoordinateRows(),
        kind == CoordinateExportKind::PpkPoints);
    return names.empty() ||
           AskToProceed(&m_context.window, title,
                        QString("记录点 %1 尚未解算或待重算，导出的文件中不会有它。\n"
                                "需要时请先处理基线。")
                            .arg(ToQString(JqShared::ListNames(names, "个"))),
                        "仍然导出", "gnssExportWithoutPoints");
}

bool GnssExportController::mayDifferFromKnown(const QString& title)
{
    auto [doubts, offset, reach, checks] = JqAlgorithm::Gnss::FindResultDoubts(
        m_state.project(), m_state.controller().LastAcceptedOrEmpty());
    doubts.insert(doubts.end(), {offset, reach});
    std::erase(doubts, "");
    return doubts.empty() ||
           AskToProceed(&m_context.window, title, ToQStringList(doubts).join("。\n\n") + "。",
                        "仍然导出", "gnssExportMisfits");
}

void GnssExportController::exportCoordinates(CoordinateExportKind kind)
{
    const QString name = kind == CoordinateExportKind::PpkPoints ? "PPK记录点" : "站点坐标";
    if (!hasCurrent([&] { return m_state.controller().HasExportableCoordinates(kind); }) ||
        !mayLeaveOutPoints("导出" + name, kind) || !mayDifferFromKnown("导出" + name))
        return;
    const QString path = saveFile(
        "导出" + name, name + ".csv", "坐标文件 (*.csv)",
        [&](auto& controller, auto& file) { return controller.ExportCoordinates(file, kind); });
    if (!path.isEmpty())
        m_state.appendLog(name + "已导出：" + path);
}

void GnssExportController::exportOnePointOneDirection()
{
    if (!hasCurrent([this] { return m_state.controller().CurrentPlaneResult() != nullptr; }))
        return;
    QString folder;
    const auto write = [&](auto& controller, const std::string& parent) {
        folder = ToQString(parent) + "/GNSS_" +
                 QDateTime::currentDateTime().toString("yyyyMMdd_HHmmss_zzz") + "_一点一方向";
        return controller.ExportOnePointOneDirection(ToUtf8StdString(folder));
    };
    if (saveInFolder("选择一点一方向成果目录", ResultsKey, write).isEmpty())
        return;
    m_state.appendLog("一点一方向成果已导出：" + folder);
    OpenOnDesktop(folder + "/一点一方向成果.html");
}

void GnssExportController::generateExampleData()
{
    const QString folder = saveInFolder("选择模板输出目录", "GnssExample", [](auto&, auto& chosen) {
        return JqIO::Gnss::WriteExampleData(chosen);
    });
    if (folder.isEmpty())
        return;
    m_state.appendLog("已生成解析例题和 CSV 模板");
    OpenOnDesktop(folder);
}

QString GnssExportController::saveFile(const QString& title, const QString& name,
                                       const QString& filter, const Write& write)
{
    const QString proposed = JqShared::LastDirectory(ResultsKey) + '/' + name;
    return writeTo(RoVuzizUi::ChooseSaveFile(
                       &m_context.window, {.title = title, .filter = filter, .fallback = proposed}),
                   ResultsKey, write);
}

QString GnssExportController::saveInFolder(const QString& title, const QString& key,
                                           const Write& write)
{
    return writeTo(
        RoVuzizUi::ChooseFolder(&m_context.window,
                                {.title = title, .fallback = JqShared::LastDirectory(key)}),
        key, write);
}

QString GnssExportController::writeTo(const QString& path, const QString& key, const Write& write)
{
    if (path.isEmpty())
        return {};
    const std::string error = m_context.jobs.await(
        [&](auto& controller) { return write(controller, ToUtf8StdString(path)); });
    if (!error.empty()) {
        m_state.showError(ToQString(error));
        return {};
    }
    JqShared::RememberLastDirectory(path, key);
    return path;
}

} // namespace DuVazuVa
