#include "terrain/TifToJqtConverterDialog.h"

#include "app/LastDirectory.h"
#include "app/ProgramFolders.h"
#include "converter/ElapsedLabel.h"
#include "files/SiblingPath.h"
#include "forms/KeptValues.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "forms/PathField.h"
#include "forms/Questions.h"
#include "jobs/BackgroundJob.h"
#include "terrain/LocalTerrainConversionWorkflow.h"
#include "terrain/TerrainConversionPlan.h"
#include "terrain/TerrainPackageFormat.h"
#include "terrain/TerrainProgressPanel.h"
#include "text/Utf8.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QFileInfo>
#include <QMessageBox>
#include <QPushButton>

namespace Terrolan {

using namespace JqDomain;
using namespace RoVuzizUi;

namespace {

constexpr char SourceKey[] = "JqtSourceTifFile";
constexpr char TargetKey[] = "JqtTargetJqtFile";
constexpr char T47Key[] = "JqtT47ParameterFile";

} // namespace

struct TifToJqtConverterDialog::Impl {
    PathField* source =
        new PathField(PathField::OpenFile,
                      {"选择源 tif 文件", "栅格文件 (*.tif *.tiff);;所有文件 (*.*)", SourceKey});
    PathField* target =
        new PathField(PathField::SaveFile,
                      {"选择目标 jdem 文件", "jdem 文件 (*.jdem);;所有文件 (*.*)", TargetKey});
    PathField* t47 = new PathField(
        PathField::OpenFile,
        {"选择 T47 参数文件", "T47 参数文件 (*.T47 *.t47 *.ini);;所有文件 (*.*)", T47Key});
    QComboBox* use = new QComboBox;
    QCheckBox* nonStandard = new QCheckBox("非标准投影坐标系");
    QPushButton* start = new QPushButton("开始转换");
    QPushButton* stop = new QPushButton("终止转换");
    QPushButton* close = new QPushButton("关闭");
    ElapsedLabel* elapsed = new ElapsedLabel("用时：", ElapsedLabel::HoursMinutesSeconds);
    TerrainProgressPanel* progress = new TerrainProgressPanel;
    LogPane* log = new LogPane;

    KeptValues kept;
    std::optional<TifSourceInspectionResult> inspection;
    QString lastLogLine;
    bool stopRequested = false;
    JqShared::BackgroundJob job;

    std::string profile() const { return ToUtf8StdString(use->currentData().toString()); }

    void setPaths(TifToJqtConversionRequest& request) const
    {
        const QDir folder = QFileInfo(target->path()).absoluteDir();
        request.sourceTifPath = ToUtf8StdString(source->path());
        request.targetPath = ToUtf8StdString(target->path());
        request.t47ParameterFilePath = ToUtf8StdString(t47->path());
        request.workspaceDirectory =
            ToUtf8StdString(folder.exists() ? folder.path() : JqShared::ProgramDirectory());
    }
};

TifToJqtConverterDialog::TifToJqtConverterDialog(QWidget* parent)
    : QDialog(parent), m(std::make_unique<Impl>())
{
    buildUi();
    using Self = TifToJqtConverterDialog;
    m->kept.add(m->t47, "T47 参数文件 %1");
    connect(&m->kept, &KeptValues::takenOver, m->log, &LogPane::appendWarning);
    connect(m->source, &PathField::pathChosen, this, &Self::onSourceChosen);
    connect(m->use, &QComboBox::currentIndexChanged, this, &Self::updateControls);
    connect(m->nonStandard, &QCheckBox::toggled, this, &Self::updateControls);
    connect(m->start, &QPushButton::clicked, this, &Self::convertToJqt);
    connect(m->stop, &QPushButton::clicked, this, &Self::requestStop);
    connect(m->close, &QPushButton::clicked, this, &Self::close);
    updateControls();
}

TifToJqtConverterDialog::~TifToJqtConverterDialog() = default;

void TifToJqtConverterDialog::buildUi()
{
    setWindowTitle("本地高程转换");
    resize(860, 620);
    m->use->addItem("平面 DSM 无损（二维 / 投影三维）", PlanarLosslessProfile);
    m->use->addItem("平面 DSM 轻量显示（二维 / 投影三维）", PlanarDisplayProfile);
    m->use->addItem("三维地球地形（经纬度分层）", GlobalGeodeticProfile);
    setLayout(Column({
        Group("输入与输出", Grid({
                                {"源 tif：", Grow(m->source)},
                                {"目标 jdem：", m->target},
                                {"输出用途：", m->use},
                                {"T47 参数文件：", m->t47},
                                {{}, m->nonStandard},
                            })),
        Row({m->start, m->stop, m->elapsed, Stretch(), m->close}),
        m->progress,
        Grow(Group("日志", m->log)),
    }));
    m->elapsed->hide();
}

// The window's close button and Escape both end here.
void TifToJqtConverterDialog::reject()
{
    if (m->job.isRunning())
        QMessageBox::information(this, windowTitle(), "当前正在执行转换，请等待完成后再关闭窗口。");
    else
        QDialog::reject();
}

void TifToJqtConverterDialog::onSourceChosen(const QString& path)
{
    m->target->setPath(QFileInfo::exists(path) ? JqIO::SiblingPath(path, ".jdem") : QString());
    m->nonStandard->setChecked(false);
    m->log->clear();
    m->lastLogLine.clear();
    appendLogLines(QString("源 tif：%1").arg(path));
    inspectSource();
}

void TifToJqtConverterDialog::inspectSource()
{
    m->inspection = DeVozWorkflow::LocalTerrainConversionWorkflow::InspectSourceTif(
        ToUtf8StdString(m->source->path()));
    const auto& extent = m->inspection->extent;
    m->kept.showData(JobData::OfFile(
        m->source->path(),
        JqAlgorithm::PlaceOnPlane({extent.minX, extent.maxX, extent.minY, extent.maxY}, 0, 0)));
    JqShared::RememberLastDirectory(m->source->path(), SourceKey);
    updateControls();
    appendLogLines(DescribeTerrainSource(*m->inspection));
    m->progress->reset();
}

void TifToJqtConverterDialog::updateControls()
{
    const bool idle = !m->job.isRunning();
    for (QWidget* widget :
         std::initializer_list<QWidget*>{m->source, m->target, m->use, m->start, m->close})
        widget->setEnabled(idle);
    m->stop->setEnabled(!idle && !m->stopRequested);

    const bool needsProjection = m->profile() == GlobalGeodeticProfile && m->inspection &&
                                 m->inspection->coordinateKind != GeographicSource;
    if (!needsProjection)
        m->nonStandard->setChecked(false);
    m->nonStandard->setEnabled(idle && needsProjection);
    m->t47->setEnabled(idle && m->nonStandard->isChecked());
}

void TifToJqtConverterDialog::convertToJqt()
{
    const auto refuse = [this](const char* text) { QMessageBox::warning(this, "开始转换", text); };
    const QString source = m->source->path();
    if (source.isEmpty())
        return refuse("请先选择源 tif 文件。");
    if (m->target->path().isEmpty())
        return refuse("请先选择目标 jdem 文件。");
    QString target = QFileInfo(source).absoluteDir().absoluteFilePath(m->target->path());
    if (!DeVozIO::HasJdemSuffix(target.toStdString()))
        target += ".jdem";
    m->target->setPath(target);
    if (!m->inspection || m->inspection->filePath != ToUtf8StdString(source))
        inspectSource();
    if (m->nonStandard->isChecked() && m->t47->path().isEmpty())
        return refuse("当前已勾选“非标准投影坐标系”，请先选择 T47 参数文件。");

    if (m->profile() == GlobalGeodeticProfile && !m->nonStandard->isChecked() &&
        !m->inspection->isInDeclaredArea &&
        !RoVuzizUi::Confirm(
            this, "坐标系",
            "源数据不在文件自带坐标系的适用区域内，可能已转到地方坐标系。这时请勾选“非标准投影坐标系”，并选择它的 T47 参数文件。\n\n仍按文件自带的坐标系转换吗？"))
        return;

    auto [request, description] =
        PlanTerrainConversion(m->profile(), *m->inspection, m->nonStandard->isChecked());
    m->setPaths(request);
    request.overwriteExisting = QFileInfo::exists(target);
    if (request.overwriteExisting &&
        !RoVuzizUi::Confirm(this, "覆盖确认", "目标 jdem 文件已存在，是否覆盖？"))
        return;

    JqShared::RememberLastDirectory(source, SourceKey);
    JqShared::RememberLastDirectory(target, TargetKey);
    JqShared::RememberLastDirectory(m->t47->path(), T47Key);
    appendLogLines(QString("开始转换：%1 → %2")
                       .arg(QFileInfo(source).fileName(), QFileInfo(target).fileName()));
    appendLogLines(QString("转换设置：%1").arg(description));
    if (request.projectionTransformMode == ProjectionTransformMode::T47Parameters) {
        appendLogLines("T47 参数只用于平面位置，高程保持不变");
        m->kept.noteResult();
    }
    startConversion(request);
}

void TifToJqtConverterDialog::startConversion(const TifToJqtConversionRequest& request)
{
    using Stage = TerrainConversionStage;
    const auto updateProgress = [this](int percent, Stage stage, const std::string& message,
                                       int done, int total) {
        // A run that has been stopped ends like a failed one, with a full bar.
        if (m->stopRequested)
            return;
        m->progress->showProgress(percent, stage, done, total);
        if (message != "处理中" && stage != Stage::SourceInspection && stage != Stage::Report)
            appendLogLines(ToQString(message));
    };
    m->stopRequested = false;
    m->progress->reset();
    m->elapsed->start();
    m->elapsed->show();
    m->job.start(
        [request, updateProgress](const JqShared::JobControl& control) {
            return DeVozWorkflow::LocalTerrainConversionWorkflow::ConvertTifToJqt(
                request, [&](auto... report) { control.post([=] { updateProgress(report...); }); },
                control.canceled);
        },
        [this](const TifToJqtConversionResult& result) { handleConversionResult(result); });
    updateControls();
}

void TifToJqtConverterDialog::handleConversionResult(const TifToJqtConversionResult& result)
{
    m->elapsed->stop();
    updateControls();
    const QString message = ToQString(result.message).trimmed();
    if (result.success) {
        m->progress->showSuccess();
        const bool usesT47 = m->nonStandard->isChecked();
        appendLogLines(QString("转换完成：%1").arg(ToQString(result.targetPath)) +
                       (usesT47 ? m->kept.madeWith() : QString()));
    } else if (m->stopRequested) {
        m->progress->showEnd("已终止转换");
        return appendLogLines("转换已终止。");
    } else {
        m->progress->showEnd("转换失败");
        if (message != m->lastLogLine)
            appendLogLines(message.isEmpty() ? "转换失败。" : QString("转换失败：%1").arg(message));
    }
    if (const QString report = ToQString(result.reportPath);
        result.reportWritten && QFileInfo::exists(report))
        appendLogLines(QString("转换报告：%1").arg(report));
    if (result.success && m->nonStandard->isChecked())
        m->kept.nameTakenOver(); // once more below a long log
}

void TifToJqtConverterDialog::requestStop()
{
    m->stopRequested = true;
    m->job.cancel();
    updateControls();
    appendLogLines("已请求终止转换，正在等待后台任务安全退出。");
}

void TifToJqtConverterDialog::appendLogLines(const QString& text)
{
    for (const QString& part : text.split('\n')) {
        if (const QString line = part.trimmed(); !line.isEmpty() && line != m->lastLogLine) {
            m->lastLogLine = line;
            m->log->appendLog(line);
        }
    }
}

} // namespace Terrolan
