#include "raster/DomConverterDialog.h"

#include "Errors.h"
#include "GdalDataset.h"
#include "MeridianPlan.h"
#include "PlaneDeclaration.h"
#include "converter/BatchProgressPanel.h"
#include "converter/BatchQuestions.h"
#include "converter/InputListField.h"
#include "converter/T47Fields.h"
#include "forms/BehindProgress.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "forms/Questions.h"
#include "raster/DomConversionTask.h"
#include "raster/DomCoordinateTransformer.h"
#include "raster/HeightFiles.h"
#include "raster/OutputPlan.h"
#include "raster/RasterFootprint.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QThreadPool>

namespace Drusket {

using namespace JqDomain;
using namespace JqShared;
using namespace RoVuzizUi;

namespace {

constexpr char InputFilesKey[] = "DomConverter.InputFilesValue";
constexpr char OutputFolderKey[] = "DomConverter.OutputDirectoryValue";
constexpr char BoxTitle[] = "DOM 坐标转换";

MapExtent ExtentOf(const QString& path)
{
    GeoTransform place{};
    const auto raster = JqGdal::OpenRaster(path.toStdString());
    Require(raster && raster->GetGeoTransform(place.data()) == CE_None, "没有位置");
    return JqAlgorithm::GroundAround(place,
                                     {0, 0, raster->GetRasterXSize(), raster->GetRasterYSize()});
}

} // namespace

struct DomConverterDialog::Impl {
    InputListField* inputs = new InputListField(
        {"选择输入图像文件", "图像文件 (*.tif *.tiff *.geotiff *.png *.jpg *.jpeg);;所有文件 (*.*)",
         "DomConverter.InputFiles"},
        "每行一个影像文件路径，或点击添加按钮选择");
    PathField* folder =
        new PathField(PathField::Folder, {"选择输出目录", {}, "DomConverter.OutputDirectory"});
    T47Fields* t47 = new T47Fields(
        {"选择转换参数文件", "转换参数文件 (*.t47);;所有文件 (*.*)", "DomConverter.T47File"},
        [list = inputs] { return list->paths(); }, inputs);
    QCheckBox* elevation = new QCheckBox("DEM/DSM高程模型");
    QComboBox* format = new QComboBox;
    QPushButton* start = new QPushButton("开始转换");
    QPushButton* stop = new QPushButton("停止");
    QPushButton* clearLog = new QPushButton("清空日志");
    BatchProgressPanel* progress =
        new BatchProgressPanel("已用时：", ElapsedLabel::HoursMinutesSeconds);
    LogPane* log = new LogPane;

    /// Makes the output folder and reads the T47 file again: what all files of the batch share.
    /// Throws the reason not to start.
    DomCoordinateTransformRequest checkFields(const QStringList& files)
    {
        Require(!files.isEmpty(), "未选择有效的输入文件");
        Require(!folder->path().isEmpty(), "未设置输出目录");
        Require(QDir().mkpath(folder->path()), "无法创建输出目录 " + folder->path());
        const T47ParameterSet& parameters = t47->readParameters(); // the source may follow it
        return {.parameters = parameters, .parametersLoaded = true, .source = t47->source()};
    }

    QThreadPool pool;
    QList<DomConversionTask*> tasks; // those that have not finished, waiting or running
    std::function<void(bool)> busyChanged;
    bool running = false;
};

DomConverterDialog::DomConverterDialog(QWidget* parent)
    : QDialog(parent), m(std::make_unique<Impl>())
{
    setWindowTitle("DOM坐标转换工具");
    resize(760, 610);
    m->pool.setMaxThreadCount(4);
    m->inputs->edit()->setMinimumHeight(80);
    m->inputs->edit()->setMaximumHeight(100);
    m->format->addItem("跟原文件一致", "same");
    m->format->addItem("TIFF (*.tif)", "tif");
    m->format->addItem("PNG (*.png)", "png");
    m->format->addItem("JPEG (*.jpg)", "jpg");
    m->format->setMaximumWidth(180);
    m->log->setLineWrapMode(QPlainTextEdit::NoWrap);
    for (QPushButton* button : {m->start, m->stop, m->clearLog})
        button->setAutoDefault(false);

    auto* fields = Form({{"输入文件：", m->inputs}, {"输出目录：", m->folder}});
    m->t47->setExtentReader(ExtentOf);
    m->t47->setMeridianReader([](const QString& path) {
        return DeVozIO::DeclaredMeridian(
            DeVozIO::DomCoordinateTransformer::DeclaredSystem(path.toStdString()));
    });
    m->t47->addRowsTo(fields);
    fields->addRow(Row({m->elevation, Stretch(), "输出格式：", m->format}));
    setLayout(Padded(Column({
                         Padded(fields, 0, 8),
                         Row({m->start, m->stop, Stretch(), m->clearLog}),
                         m->progress,
                         Grow(m->log),
                     }),
                     10, 8));

    connectFields();
    restoreSettings();
    setRunning(false);
    m->log->appendLog("DOM转换：程序已启动");
    m->log->appendLog("DOM转换：请添加输入文件、设置输出目录和 T47 参数文件");
}

DomConverterDialog::~DomConverterDialog()
{
    m->busyChanged = {}; // the owner is half destroyed by now
    stopAllTasks({});
}

void DomConverterDialog::setBusyChanged(std::function<void(bool)> busyChanged)
{
    m->busyChanged = std::move(busyChanged);
}

void DomConverterDialog::reject()
{
    if (!isWindow()) {
        window()->close(); // as a page it would only hide, and leave an empty tab
        return;
    }
    stopAllTasks("DOM转换：正在退出程序，先停止后台任务");
    QDialog::reject();
}

void DomConverterDialog::closeEvent(QCloseEvent* event)
{
    stopAllTasks("DOM转换：窗口关闭，正在停止后台任务");
    QDialog::closeEvent(event);
}

void DomConverterDialog::connectFields()
{
    using Self = DomConverterDialog;
    connect(m->inputs, &InputListField::changed, this, &Self::updateStartButton);
    connect(m->inputs, &InputListField::changed, m->t47, &T47Fields::showData);
    connect(m->folder, &PathField::pathChanged, this, &Self::updateStartButton);
    connect(m->t47, &T47Fields::changed, this, &Self::updateStartButton);
    connect(m->elevation, &QCheckBox::toggled, this, &Self::updateFormatCombo);

    connect(m->t47, &T47Fields::fileRead, this,
            [this](const QString& report) { m->log->appendLog("DOM转换：" + report); });
    connect(m->t47, &T47Fields::takenOver, this,
            [this](const QString& sentence) { m->log->appendWarning("DOM转换：" + sentence); });
    connect(m->t47, &T47Fields::fileRefused, this,
            [this](const QString& reason) { m->log->appendError("DOM转换：" + reason); });

    connect(m->start, &QPushButton::clicked, this, &Self::startTransform);
    connect(m->stop, &QPushButton::clicked, this, &Self::stopBatch);
    connect(m->clearLog, &QPushButton::clicked, this, [this] {
        m->log->clear();
        m->log->appendLog("DOM转换：日志已清空");
    });
}

void DomConverterDialog::restoreSettings()
{
    m->inputs->restore(InputFilesKey);
    m->folder->restore(OutputFolderKey);
    m->inputs->proposeFolderTo(m->folder);
    m->t47->restoreJob();
}

void DomConverterDialog::startTransform()
{
    const QStringList inputs = m->inputs->existingFiles();
    DomCoordinateTransformRequest request;
    if (std::string error; !Attempt(&error, [&] { request = m->checkFields(inputs); }))
        return m->log->appendError("DOM转换：" + ToQString(error));
    if (!ConfirmMissingFiles(this, m->inputs->missingFiles()))
        return m->log->appendLog("DOM转换：有输入文件不存在，用户取消转换");
    const OutputPlan plan =
        PlanOutputs(inputs, m->folder->path(), m->format->currentData().toString());
    if (!confirm(plan))
        return;
    request.overwrite = !plan.existing.isEmpty();
    QStringList contradictions;
    if (!RunBehindProgress(this, "正在核对文件的坐标系…",
                           [&](const auto& progress, const auto& canceled) {
                               contradictions = DeVozIO::FindContradictions(
                                   inputs, DeVozIO::DomCoordinateTransformer::DeclaredSystem,
                                   request.parameters, request.source, progress, canceled);
                           }))
        return m->log->appendLog("DOM转换：用户取消转换");
    if (!ConfirmOtherSystems(this, contradictions))
        return m->log->appendLog("DOM转换：坐标系不一致，用户取消转换");
    request.source.isConfirmed = !contradictions.isEmpty();

    const auto heightFiles =
        ChangesHeights(request.parameters)
            ? ChooseHeightFiles(this, inputs, m->elevation->isChecked(), request.parameters)
            : QStringList();
    if (!heightFiles)
        return m->log->appendLog("DOM转换：用户取消转换");

    setRunning(true);
    m->progress->start(inputs.size());
    logStart(request, inputs.size(), heightFiles->size());
    for (qsizetype i = 0; i < inputs.size(); ++i) {
        request.elevationMode = heightFiles->contains(inputs[i]);
        request.inputPath = inputs[i].toStdString();
        request.outputPath = plan.outputs[i].toStdString();
        startTask(request);
    }
}

bool DomConverterDialog::confirm(const OutputPlan& plan)
{
    if (!plan.replacedInput.isEmpty()) {
        m->log->appendError(
            QString("DOM转换：输出文件与输入文件相同，已停止 %1").arg(plan.replacedInput));
        QMessageBox::warning(this, BoxTitle, "输出文件不能与输入文件相同。");
        return false;
    }
    if (!plan.duplicates.isEmpty()) {
        m->log->appendError("DOM转换：多个输入文件会生成同名输出，已停止");
        QMessageBox::warning(this, BoxTitle,
                             QString("存在同名输出文件，请调整输入文件名后再转换：\n%1")
                                 .arg(ListForBox(plan.duplicates)));
        return false;
    }
    if (ConfirmReplace(this, BoxTitle, plan.existing))
        return true;
    m->log->appendLog("DOM转换：用户取消覆盖已有输出文件");
    return false;
}

void DomConverterDialog::logStart(const DomCoordinateTransformRequest& request, int fileCount,
                                  int heightFileCount)
{
    m->log->appendLog(QString("DOM转换：开始处理 %1 个文件").arg(fileCount));
    m->log->appendLog("DOM转换：输出目录 " + m->folder->path());
    if (!ChangesHeights(request.parameters))
        m->log->appendLog("DOM转换：" +
                          ToQString(DeVozService::HeightPlanLine(request.parameters)));
    else
        m->log->appendLog(QString("DOM转换：%1 个高程模型的%2，%3 个影像的像元值不变")
                              .arg(heightFileCount)
                              .arg(ToQString(DeVozService::HeightPlanLine(request.parameters)))
                              .arg(fileCount - heightFileCount));
    for (const std::string& line :
         DeVozService::MeridianPlanLines(request.parameters, request.source))
        m->log->appendLog("DOM转换：" + ToQString(line));
    if (JqAlgorithm::T47CentralMeridian(request.parameters))
        m->log->appendLog("DOM转换：输出投影信息为 " +
                          ToQString(DeVozIO::SystemName(DeVozIO::DeclaredPlane(
                              JqAlgorithm::TargetPlane(request.parameters, {})))));
}

void DomConverterDialog::startTask(const DomCoordinateTransformRequest& request)
{
    auto* task = new DomConversionTask(request, this);
    const QString name = QFileInfo(ToQString(request.inputPath)).fileName();
    connect(task, &DomConversionTask::progressChanged, this, &DomConverterDialog::onTaskProgress);
    connect(task, &DomConversionTask::logMessage, m->log, &LogPane::appendLog);
    connect(task, &DomConversionTask::finished, this,
            [=, this](bool success, bool canceled, const QString& summary) {
                onTaskFinished(task, success, canceled, name + "：" + summary);
            });
    m->tasks << task;
    m->pool.start(task);
}

void DomConverterDialog::onTaskProgress(int percentage, const QString& message, int completed,
                                        int total)
{
    if (!m->running)
        return;
    m->progress->showProgress(percentage, total > 0
                                              ? QString("%p% (%1/%2)").arg(completed).arg(total)
                                              : ("%p% " + message).trimmed());
}

void DomConverterDialog::onTaskFinished(DomConversionTask* task, bool success, bool canceled,
                                        const QString& summary)
{
    if (!m->tasks.removeOne(task))
        return; // reported while stopAllTasks waited
    task->deleteLater();
    if (success || canceled)
        m->log->appendLog(summary);
    else
        m->log->appendError(summary);
    if (!m->progress->finishFile(success, canceled))
        return;
    setRunning(false);
    m->log->appendLog("DOM转换：" + m->progress->outcomeText() + m->t47->madeWith());
    m->t47->nameTakenOver();
}

void DomConverterDialog::stopBatch()
{
    m->progress->noteStopRequest();
    for (DomConversionTask* task : std::as_const(m->tasks))
        task->requestStop();
    m->stop->setEnabled(false);
}

void DomConverterDialog::stopAllTasks(const QString& reason)
{
    if (m->tasks.isEmpty())
        return;
    if (!reason.isEmpty())
        m->log->appendLog(reason);
    for (DomConversionTask* task : std::as_const(m->tasks))
        task->disconnect();
    stopBatch();
    m->pool.waitForDone();
    for (DomConversionTask* task : std::exchange(m->tasks, {}))
        task->deleteLater();
    m->progress->showProgress(0);
    setRunning(false);
}

void DomConverterDialog::setRunning(bool running)
{
    m->running = running;
    m->inputs->setLocked(running);
    m->folder->setEnabled(!running);
    m->t47->setEnabled(!running);
    m->elevation->setEnabled(!running);
    m->stop->setEnabled(running);
    updateFormatCombo();
    updateStartButton();
    if (m->busyChanged)
        m->busyChanged(running);
}

void DomConverterDialog::updateStartButton()
{
    m->start->setEnabled(!m->running && !m->inputs->paths().isEmpty() &&
                         !m->folder->path().isEmpty() && m->t47->isComplete());
}

void DomConverterDialog::updateFormatCombo()
{
    m->format->setEnabled(!m->running && !m->elevation->isChecked());
    if (m->elevation->isChecked())
        m->format->setCurrentIndex(m->format->findData("tif"));
}

} // namespace Drusket
