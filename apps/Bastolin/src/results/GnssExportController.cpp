#include "results/GnssExportController.h"

#include "app/LastDirectory.h"
#include "forms/Choosers.h"
#include "gnss/exports/ResultExports.h"
#include "gnss/quality/ResultComparisons.h"
#include "window/GnssSettings.h"

#include <QDateTime>
#include <QDesktopServices>
#include <QUrl>

namespace DuVazuVa {

using JqAlgorithm::Gnss::ComparisonDefinitionTable;
using JqWorkflow::CoordinateExportKind;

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

void GnssExportController::exportReport()
{
    const QString path =
        saveFile("导出平差报告", "平差报告.html", "平差报告 (*.html)",
                 [this](const auto& file) { return m_state.controller().ExportReport(file); });
    if (path.isEmpty())
        return;
    m_state.appendLog("平差报告已导出：" + path);
    OpenOnDesktop(path);
}

void GnssExportController::exportComparison()
{
    const int index = m_state.comparisonIndex();
    const QString name = ToQString(ComparisonDefinitionTable().at(index).name);
    const QString path =
        saveFile("导出当前对比", name + ".csv", "对比成果 (*.csv)", [&](const auto& file) {
            return m_state.controller().ExportComparison(file, index);
        });
    if (!path.isEmpty())
        m_state.appendLog("已导出" + name + "：" + path);
}

void GnssExportController::exportCoordinates(CoordinateExportKind kind)
{
    const QString name = kind == CoordinateExportKind::PpkPoints ? "PPK记录点" : "站点坐标";
    const QString path =
        saveFile("导出" + name, name + ".csv", "坐标文件 (*.csv)", [&](const auto& file) {
            return m_state.controller().ExportCoordinates(file, kind);
        });
    if (!path.isEmpty())
        m_state.appendLog(name + "已导出：" + path);
}

void GnssExportController::exportOnePointOneDirection()
{
    if (!m_state.settleEdits())
        return;
    QString folder;
    const auto write = [&](const std::string& parent) {
        folder = ToQString(parent) + "/GNSS_" +
                 QDateTime::currentDateTime().toString("yyyyMMdd_HHmmss_zzz") + "_一点一方向";
        return m_state.controller().ExportOnePointOneDirection(ToUtf8StdString(folder));
    };
    if (saveInFolder("选择一点一方向成果目录", ResultsKey, write).isEmpty())
        return;
    m_state.appendLog("一点一方向成果已导出：" + folder);
    OpenOnDesktop(folder + "/一点一方向成果.html");
}

void GnssExportController::generateExampleData()
{
    const QString folder =
        saveInFolder("选择模板输出目录", "GnssExample", &JqIO::Gnss::WriteExampleData);
    if (folder.isEmpty())
        return;
    m_state.appendLog("已生成解析例题和 CSV 模板");
    OpenOnDesktop(folder);
}

QString GnssExportController::saveFile(const QString& title, const QString& name,
                                       const QString& filter, const Write& write)
{
    if (!m_state.settleEdits())
        return {};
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
    if (const std::string error = write(ToUtf8StdString(path)); !error.empty()) {
        m_state.showError(ToQString(error));
        return {};
    }
    JqShared::RememberLastDirectory(path, key);
    return path;
}

} // namespace DuVazuVa
