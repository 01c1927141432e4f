#include "settings/GnssDroneController.h"

#include "forms/Choosers.h"
#include "gnss/baselines/RtklibPrograms.h"
#include "gnss/flights/DronePhotoPositions.h"
#include "gnss/flights/DronePhotoResults.h"
#include "settings/GnssDroneFlightDialog.h"
#include "settings/GnssDronePhotoDialog.h"
#include "settings/GnssDronePhotoPage.h"
#include "tables/GnssTexts.h"
#include "text/NameList.h"
#include "window/DialogWidgets.h"
#include "window/NamedWidgets.h"

#include <QFileInfo>
#include <QTabBar>
#include <QToolButton>

namespace DuVazuVa {

using namespace JqService::Gnss;
using Progress = JqDomain::Gnss::DronePhotoProgress;

struct GnssDroneController::Outcome {
    JqDomain::Gnss::Project project;
    std::string message; // empty on success
};

GnssDroneController::GnssDroneController(GnssContext& context)
    : m_context(context), m_state(context.state)
{
    context.ribbon.bind("gnssDroneFlights", [this] { manageFlights(); });
    context.ribbon.bind("gnssDroneCalculatePhotos", [this] { startCalculation(false); });
    context.ribbon.bind("gnssDroneViewPhotos", [this] { showPhotos(); });
    context.ribbon.bind("gnssDroneExportPhotos", [this] { exportPhotos(); });
}

void GnssDroneController::manageFlights()
{
    GnssDroneFlightDialog(m_state, &m_context.window).exec();
}

void GnssDroneController::startCalculation(bool afterProcessing)
{
    if (m_state.isBusy() || !m_state.settleEdits())
        return;
    if (m_state.project().droneFlights.empty())
        manageFlights();
    if (m_state.project().droneFlights.empty())
        return m_state.appendLog("请先在架次管理中导入 MRK 和指定照片目录。");
    if (!afterProcessing)
        m_state.appendWindowLog(ToQStringList(m_state.controller().RoughBaseWarnings()));

    std::vector<std::string> unprocessed;
    if (const auto error = m_state.controller().CheckDronePhotoInputs(unprocessed); !error.empty())
        m_state.showError(ToQString(error));
    else if (unprocessed.empty())
        calculatePhotos();
    else if (afterProcessing)
        m_state.showError("轨迹成果仍不可用，未继续计算照片POS；请检查基线状态和轨迹输出文件。");
    else if (const auto problem = JqIO::Gnss::RtklibProblem(); !problem.empty())
        m_state.showError(ToQString(problem));
    else
        emit m_context.requests.processBaselines(
            {.onlyTaskIds = ToQStringList(unprocessed),
             .finished = [this](bool allSolved) { onTrajectoriesProcessed(allSolved); }});
}

void GnssDroneController::onTrajectoriesProcessed(bool allSolved)
{
    if (allSolved)
        startCalculation(true);
    else
        m_state.appendWindowLog("照片POS流程已停止，未继续照片计算。");
}

void GnssDroneController::calculatePhotos()
{
    const QString startLine = "开始批量计算照片曝光点";
    m_dialog =
        new GnssDronePhotoDialog(int(m_state.project().droneFlights.size()), &m_context.window);
    m_dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(m_dialog, &GnssDronePhotoDialog::cancelClicked, &m_context.jobs,
            &GnssJobController::cancel);
    m_dialog->appendLog(startLine);
    m_state.appendWindowLog(startLine);
    warnOfRoughBases();
    m_dialog->open();

    m_context.jobs.start(
        {.display = GnssJobStart::OwnDialog},
        [this, project = m_state.project()](const JqShared::JobControl& control) mutable {
            std::string error = ComputeDronePhotoPositions(
                project, control.canceled, [&](const Progress& progress) {
                    control.post([this, progress] { m_dialog->showProgress(progress); });
                });
            return Outcome{std::move(project), std::move(error)};
        },
        [this, revision = m_state.controller().Revision()](const Outcome& outcome) {
            finishCalculation(outcome, revision);
        });
}

void GnssDroneController::finishCalculation(const Outcome& outcome, std::uint64_t revision)
{
    const auto report = [this](const QString& text, Progress::Level level) {
        m_dialog->showOutcome(text, level);
        const QString summary = m_dialog->summary();
        m_state.appendWindowLog(summary.isEmpty() ? text : text + "；" + summary);
    };
    if (m_context.jobs.isCancelRequested())
        return report("照片计算已取消，保留上次成果", Progress::Warning);
    if (!outcome.message.empty())
        return report(ToQString(outcome.message), Progress::Error);

    m_dialog->showStatus("保存成果");
    bool taken = false;
    const QString error = ToQString(m_context.jobs.await([&](auto& controller) {
        taken = controller.SaveDronePhotos(outcome.project, revision);
        return controller.LastError();
    }));
    if (!taken)
        return report(error.isEmpty() ? "工程版本变化，未接收照片成果" : error, Progress::Error);
    if (error.isEmpty())
        report("照片POS计算完成并保存", Progress::Information);
    else
        report("照片POS已计算并保留在本窗口，但尚未存入工程：" + error, Progress::Warning);
    warnOfRoughBases();
    m_state.appendWindowLog(ToQStringList(m_state.controller().RoughBaseWarnings()));
    m_state.refresh();
    showPhotos();
}

void GnssDroneController::warnOfRoughBases()
{
    for (const std::string& warning : m_state.controller().RoughBaseWarnings())
        m_dialog->appendLog(ToQString(warning), Progress::Warning);
}

void GnssDroneController::showPhotos()
{
    constexpr auto id = GnssPageId::DronePhotos;
    GnssPageHost& pages = m_context.pages;
    if (!pages.page(id)) {
        auto& page = m_context.addPage<GnssDronePhotoPage>(id);
        auto* close = Named("gnssCloseDronePhotoTab", new QToolButton);
        close->setText("×");
        close->setAutoRaise(true);
        close->setToolTip("关闭照片POS成果");
        pages.tabBar()->setTabButton(pages.indexOf(&page), QTabBar::RightSide, close);
        connect(close, &QToolButton::clicked, &pages, [&pages] { pages.remove(id); });
    }
    pages.showPage(id);
}

bool GnssDroneController::mayLeaveOutFlights()
{
    std::vector<std::string> names;
    for (const auto& flight : m_state.project().droneFlights)
        if (flight.photos.empty())
            names.push_back(QFileInfo(ToQString(flight.mrkPath)).fileName().toStdString());
    return names.empty() ||
           AskToProceed(&m_context.window, "导出照片坐标",
                        QString("架次 %1 尚无照片位置，导出的文件中不会有它的照片。\n"
                                "需要时请先按“照片POS计算”。")
                            .arg(ToQString(JqShared::ListNames(names, "个"))),
                        "仍然导出");
}

void GnssDroneController::exportPhotos()
{
    if (!m_state.settleEdits())
        return;
    const std::string obstacle = CheckDronePhotoExport(m_state.project());
    if (obstacle == NoDronePhotosText)
        return m_state.appendLog(NoDronePhotosText);
    if (!obstacle.empty())
        return m_state.showError(ToQString(obstacle));
    if (!mayLeaveOutFlights())
        return;
    const QString path = RoVuzizUi::ChooseSaveFile(
        &m_context.window, {"导出照片坐标",
                            "CSV文件 (*.csv);;所有文件 (*.*)",
                            {},
                            ToQString(SuggestedDronePhotoExportPath(m_state.project()))});
    if (path.isEmpty())
        return;
    const std::string error = WriteDronePhotoPositions(m_state.project(), ToUtf8StdString(path));
    if (error.empty())
        m_state.appendLog("照片坐标已导出：" + path);
    else
        m_state.showError(ToQString(error));
}

} // namespace DuVazuVa
