#include "flightlayers/FlightLayerAdjustmentWorkbench.h"

#include "flightlayers/FlightLayerAnalysisWorkflow.h"
#include "flightlayers/FlightLayerPresentation.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "text/Utf8.h"

#include <QDir>
#include <QMessageBox>
#include <QSplitter>

namespace Terrolan {

using namespace JqDomain;
using namespace RoVuzizUi;
using Self = FlightLayerAdjustmentWorkbench;

FlightLayerAdjustmentWorkbench::FlightLayerAdjustmentWorkbench(QWidget* parent)
    : QDialog(parent, Qt::Window)
{
    setWindowTitle("航迹平差工作台（分层诊断）");
    auto* banner = new QLabel(
        "在重叠区建立稳定局部平面并执行 A/B/C 独立验证；整航段最大分层不超过 10 厘米时整段不改，超过 10 厘米且通过检验时，该航段全部点统一应用同一组旋转/平移参数。当前只生成预览，不修改原始点云。");
    banner->setStyleSheet(
        "QLabel { background:#3b2f17; color:#ffd479; padding:7px; border:1px solid #765c25; }");
    banner->setWordWrap(true);
    auto* panels = new QSplitter;
    for (QWidget* panel : std::initializer_list<QWidget*>{m_project, m_pictures, m_results})
        panels->addWidget(panel);
    panels->setStretchFactor(1, 1);
    panels->setSizes({300, 720, 480});
    setLayout(Column({banner, Grow(panels), m_monitor, Row({Stretch(), m_export, m_close})}));
    for (QPushButton* button : findChildren<QPushButton*>())
        button->setAutoDefault(false);
    resize(1500, 920);
    setupConnections();
    updateControls();
    updateHint();
}

FlightLayerAdjustmentWorkbench::~FlightLayerAdjustmentWorkbench()
{
    m_pictures->view->shutdown();
    for (QObject* child : findChildren<QObject*>())
        child->disconnect(this);
    m_job.disconnect(this);
}

void FlightLayerAdjustmentWorkbench::setupConnections()
{
    OsgFlightLayerView* view = m_pictures->view;
    connect(m_project->choose, &QPushButton::clicked, this, &Self::chooseProjectDirectory);
    connect(m_project->sorties, &QComboBox::currentIndexChanged, this, &Self::updateSortieSummary);
    connect(m_project->start, &QPushButton::clicked, this, &Self::startAnalysis);
    connect(m_project->cancel, &QPushButton::clicked, this, &Self::cancelCurrentTask);
    connect(m_project->tree, &QTreeWidget::currentItemChanged, this, &Self::applyTreeSelection);
    connect(m_pictures->displayState, &QComboBox::currentIndexChanged, this, &Self::updateLook);
    connect(m_pictures->profileWidth, &QDoubleSpinBox::valueChanged, view,
            &OsgFlightLayerView::setProfileWidth);
    connect(m_pictures->pick, &QPushButton::toggled, this, &Self::setProfilePicking);
    connect(m_pictures->measure, &QPushButton::toggled, this, &Self::setProfileMeasuring);
    connect(view, &OsgFlightLayerView::visibleExtentChanged, this, &Self::requestVisibleLevel);
    connect(view, &OsgFlightLayerView::profileSelected, this, &Self::startProfileExtraction);
    connect(m_export, &QPushButton::clicked, this, &Self::exportReport);
    connect(m_close, &QPushButton::clicked, this, &Self::reject);
    connect(&m_job, &JqShared::BackgroundJob::runningChanged, this, &Self::updateControls);
    m_detail.setResultHandler([this, view](const PointCloudVisibleSnapshot& snapshot) {
        if (snapshot.success)
            view->setPackagePreview(m_package.Bounds(), snapshot.query.points);
    });
}

void FlightLayerAdjustmentWorkbench::setPointSize(double pixels)
{
    m_pictures->view->setPointSize(pixels);
    m_pictures->chart->setPointSize(pixels);
}

void FlightLayerAdjustmentWorkbench::reject()
{
    if (isBusy())
        return cancelCurrentTask();
    startOver({});
    m_project->detail->setText(FlightProjectPanel::Invitation);
    m_monitor->status->setText(FlightMonitorPanel::Idle);
    m_monitor->progress->setValue(0);
    m_monitor->log->clear();
    QDialog::reject();
}

const TerraSortie* FlightLayerAdjustmentWorkbench::chosenSortie() const
{
    const std::size_t index = m_project->sorties->currentIndex();
    return index < m_discovery.sorties.size() ? &m_discovery.sorties[index] : nullptr;
}

void FlightLayerAdjustmentWorkbench::updateControls()
{
    const bool idle = !isBusy();
    const TerraSortie* sortie = chosenSortie();
    for (QWidget* control : std::initializer_list<QWidget*>{m_project->choose, m_project->gridSize,
                                                            m_pictures->profileWidth, m_close})
        control->setEnabled(idle);
    m_project->sorties->setEnabled(idle && sortie);
    // Before any folder is chosen it is there to say what to do.
    m_project->start->setEnabled(idle &&
                                 (m_project->path->text().isEmpty() ||
                                  (sortie && !sortie->lasFiles.empty() && m_package.valid)));
    m_project->cancel->setEnabled(!idle && !m_job.isCanceling());
    m_pictures->pick->setEnabled(idle && m_analysis);
    m_pictures->measure->setEnabled(idle && m_profileShown);
    m_pictures->displayState->setEnabled(idle && m_analysis && m_analysis->rigidNetwork.accepted);
    m_export->setEnabled(idle && m_analysis);
}

void FlightLayerAdjustmentWorkbench::updateSortieSummary()
{
    m_project->detail->setText(chosenSortie()
                                   ? SortieSummaryText(*chosenSortie(), ToQString(m_package.path))
                                   : "没有可用架次");
    updateControls();
}

void FlightLayerAdjustmentWorkbench::updateHint()
{
    m_pictures->hint->setText(
        m_pictures->pick->isChecked() ? "请在三维点云中点击剖面起点，再点击终点"
        : m_pictures->measure->isChecked() ? "量距：在二维剖面依次点击两个点；右键或 Esc 清除"
        : m_profileShown ? "二维剖面支持滚轮缩放、左键平移和双击还原"
        : m_analysis     ? "点击“绘制剖面线”可重新选择"
                         : "分析完成后，在三维中依次点击起点和终点");
}

void FlightLayerAdjustmentWorkbench::updateLook()
{
    const auto [kind, index, name] = FlightTreeEntry::of(m_project->tree->currentItem());
    const FlightLayerLook look{.highlightedStrip = kind == FlightTreeEntry::Strip ? index : -1,
                               .highlightedTrack = kind == FlightTreeEntry::Trajectory ? index : -1,
                               .showCorrected = m_pictures->displayState->currentIndex() == 1};
    m_pictures->view->setLook(look);
    m_pictures->chart->setHighlightedStrip(look.highlightedStrip);
    m_pictures->chart->setShowCorrected(look.showCorrected);
    if (kind == FlightTreeEntry::Strip)
        m_pictures->showHighlight(QString("航带高亮：航带 %1").arg(index + 1), StripQColor(index));
    else if (kind == FlightTreeEntry::Trajectory)
        m_pictures->showHighlight("航迹高亮：" + name, QColor(255, 214, 0));
    else
        m_pictures->showHighlight("高亮：全部");
}

void FlightLayerAdjustmentWorkbench::applyTreeSelection()
{
    const auto entry = FlightTreeEntry::of(m_project->tree->currentItem());
    if (entry.kind == FlightTreeEntry::Sortie && entry.index >= 0 && !isBusy())
        m_project->sorties->setCurrentIndex(entry.index);
    updateLook();
}

void FlightLayerAdjustmentWorkbench::setProfilePicking(bool on)
{
    if (on)
        m_pictures->measure->setChecked(false);
    m_pictures->view->setProfilePickMode(on);
    updateHint();
}

void FlightLayerAdjustmentWorkbench::setProfileMeasuring(bool on)
{
    if (on)
        m_pictures->pick->setChecked(false);
    m_pictures->chart->setMeasureMode(on);
    updateHint();
}

void FlightLayerAdjustmentWorkbench::requestVisibleLevel(const MapExtent& extent)
{
    m_detail.requestView({.packagePath = ToQString(m_package.path),
                          .buildDisplay = false,
                          .dataBounds = m_package.Bounds().Range(),
                          .viewBox = extent});
}

void FlightLayerAdjustmentWorkbench::forgetAnalysis(const QString& conclusion)
{
    m_analysis.reset();
    m_profileShown = false;
    m_pictures->pick->setChecked(false);
    m_pictures->measure->setChecked(false);
    m_pictures->displayState->setCurrentIndex(0);
    m_pictures->chart->clearProfile();
    m_results->reset(conclusion);
    updateControls();
    updateHint();
}

void FlightLayerAdjustmentWorkbench::startOver(const QString& folder)
{
    m_detail.cancel();
    m_discovery = {};
    m_package = {};
    m_project->path->setText(folder);
    m_project->path->setToolTip(folder);
    forgetAnalysis("等待分析");
    m_project->sorties->clear();
    m_project->tree->clear();
    m_pictures->view->clearScene();
}

void FlightLayerAdjustmentWorkbench::showProjectOverview()
{
    forgetAnalysis(
        "项目发现完成，已自动显示全部实际架次的完整 SBET 航迹。\n\n可在左侧展开架次并选择航迹文件进行高亮；选择实际架次后点击“开始分析”进入点云分层诊断。");
    m_pictures->view->setProjectTracks(m_discovery.trackPoints);
    m_pictures->hint->setText("项目航迹总览；选择架次并开始分析后可绘制剖面");
    FillProjectTree(*m_project->tree, m_discovery);
}

void FlightLayerAdjustmentWorkbench::showAnalysisResult()
{
    FillResultTree(*m_project->tree, *m_analysis);
    FillPairTable(*m_results->pairs, m_analysis->overlapPairs);
    m_pictures->view->setAnalysisResult(m_analysis);
    m_pictures->chart->clearProfilePoints();
    m_pictures->hint->setText("点击“绘制剖面线”，依次选择起点和终点");
    m_results->conclusion->setPlainText(ConclusionText(*m_analysis));
    m_results->resources->setText(BudgetText(m_analysis->budget));
    for (const std::string& warning : m_analysis->warnings)
        m_monitor->appendLog("警告：" + ToQString(warning));
    updateControls();
}

void FlightLayerAdjustmentWorkbench::exportReport()
{
    const QString name = (m_analysis->sortieId.empty() ? "架次" : ToQString(m_analysis->sortieId)) +
                         "_单架次分层诊断.txt";
    const QString path =
        ChooseSaveFile(this, {.title = "导出单架次分层诊断报告",
                              .filter = "UTF-8 文本报告 (*.txt);;所有文件 (*.*)",
                              .fallback = QDir(m_project->path->text()).filePath(name)});
    if (path.isEmpty())
        return;
    const auto result =
        DeVozWorkflow::FlightLayerAnalysisWorkflow().ExportReport(*m_analysis, path.toStdString());
    if (!result.success) {
        QMessageBox::warning(this, "导出失败", ToQString(result.message));
        return;
    }
    m_monitor->appendLog(ToQString(result.message));
    QMessageBox::information(this, "导出完成", ToQString(result.message));
}

} // namespace Terrolan
