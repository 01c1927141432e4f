#include "pointcloud/LasConverterDialog.h"

#include "LasReader.h"
#include "PlaneDeclaration.h"
#include "app/SuiteApplication.h"
#include "app/UpdateCheck.h"
#include "converter/BatchProgressPanel.h"
#include "converter/BatchQuestions.h"
#include "converter/InputListField.h"
#include "converter/T47Fields.h"
#include "forms/BehindProgress.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "forms/Questions.h"
#include "jobs/BackgroundJob.h"
#include "pointcloud/LasConversionService.h"
#include "text/Utf8.h"

#include <QDir>
#include <QLineEdit>
#include <QPushButton>

#include <deque>

namespace Lumivex {

using namespace JqDomain;
using namespace RoVuzizUi;

struct LasConverterDialog::Impl {
    InputListField* inputs = new InputListField(
        {"选择LAS点云文件", "LAS文件 (*.las *.laz);;所有文件 (*.*)", "LasConverter.InputFiles"},
        "每行一个LAS文件路径，或点击浏览选择");
    PathField* output = new PathField(
        PathField::Folder, {.title = "选择输出目录", .key = "LasConverter.OutputDirectory"});
    T47Fields* t47 = new T47Fields(
        {"选择T47参数文件", "T47参数文件 (*.T47);;所有文件 (*.*)", "LasConverter.T47File"},
        [list = inputs] { return list->paths(); }, inputs);
    QPushButton* start = new QPushButton("开始转换");
    QPushButton* stop = new QPushButton("停止");
    QPushButton* clearLog = new QPushButton("清空日志");
    BatchProgressPanel* progress =
        new BatchProgressPanel("已用时间：", ElapsedLabel::MinutesSeconds);
    LogPane* log = new LogPane;
    std::deque<LasConversionRequest> waiting{}; // the first is being converted
    JqShared::BackgroundJob job{};

    void appendLog(const QString& text) { log->appendLog("LAS转换：" + text); }
    void appendError(const QString& text) { log->appendError("LAS转换：" + text); }

    /// Throws the reason why the run can't start.
    std::deque<LasConversionRequest> planRun(QWidget* window)
    {
        const QStringList files = inputs->existingFiles();
        const QString folder = output->path();
        Require(!files.isEmpty(), "未选择有效的输入文件");
        const T47ParameterSet& parameters = t47->readParameters();
        SourceCoordinates source = t47->source();
        if (!ConfirmMissingFiles(window, inputs->missingFiles()))
            throw JqShared::Canceled("有输入文件不存在，用户取消转换");
        const QString clash = DeVozService::FindClashingOutput(files, folder);
        Require(clash.isEmpty(), "输出文件与输入文件或另一个输出文件同名，未开始转换：" + clash);
        if (!ConfirmReplace(window, window->windowTitle(),
                            DeVozService::FindReplacedOutputs(files, folder)))
            throw JqShared::Canceled("用户取消覆盖已有输出文件");
        Require(QDir().mkpath(folder), "无法创建输出目录 " + folder);

        QStringList contradictions, fitted;
        if (!RunBehindProgress(window, "正在核对文件的坐标系…",
                               [&](const auto& report, const auto& canceled) {
                                   contradictions = DeVozIO::FindContradictions(
                                       files, DeVozService::LasConversionService::DeclaredSystem,
                                       parameters, source, report, canceled);
                                   fitted = DeVozIO::FindFittedHeights(
                                       files, DeVozService::LasConversionService::DeclaredSystem,
                                       parameters, report, canceled);
                               }))
            throw JqShared::Canceled("用户取消转换");
        if (!ConfirmOtherSystems(window, contradictions))
            throw JqShared::Canceled("坐标系不一致，用户取消转换");
        source.isConfirmed = !contradictions.isEmpty();
        const auto keepsHeights = AskToKeepHeights(window, fitted);
        if (!keepsHeights)
            throw JqShared::Canceled("用户取消转换");
        std::deque<LasConversionRequest> requests;
        for (const QString& file : files)
            requests.push_back(
                {file.toStdString(), DeVozService::ConvertedLasPath(file, folder).toStdString(),
                 *keepsHeights && fitted.contains(file) ? WithoutHeightFit(parameters) : parameters,
                 source});
        return requests;
    }
};

LasConverterDialog::LasConverterDialog(QWidget* parent)
    : QDialog(parent), m(std::make_unique<Impl>())
{
    setWindowTitle("LAS 坐标转换工具");
    buildUi();
    PlaceOnScreen(*this, {760, 570}, {600, 0});
    connectSignals();
    updateActionStates();
}

LasConverterDialog::~LasConverterDialog() = default;

void LasConverterDialog::buildUi()
{
    m->inputs->edit()->setMinimumHeight(100);
    m->inputs->edit()->setMaximumHeight(120);
    m->log->setLineWrapMode(QPlainTextEdit::NoWrap);
    auto* fields = Form({{"输入LAS文件：", m->inputs}, {"输出目录：", m->output}});
    m->t47->setExtentReader([](const QString& path) {
        const auto header = Las::ReadHeader(path.toStdString());
        const auto &low = header.minimum, &high = header.maximum;
        return MapExtent{low[0], high[0], low[1], high[1]};
    });
    m->t47->setMeridianReader([](const QString& path) {
        return DeVozIO::DeclaredMeridian(
            DeVozService::LasConversionService::DeclaredSystem(path.toStdString()));
    });
    m->t47->addRowsTo(fields);
    setLayout(Padded(Column({
                         fields,
                         Row({m->start, m->stop, Stretch(), m->clearLog, MakeCheckUpdateButton()}),
                         m->progress,
                         Grow(m->log),
                     }),
                     10, 8));
    for (QPushButton* button : findChildren<QPushButton*>())
        button->setAutoDefault(false);
}

void LasConverterDialog::connectSignals()
{
    using Self = LasConverterDialog;
    m->inputs->proposeFolderTo(m->output);
    connect(m->inputs, &InputListField::changed, this, &Self::updateActionStates);
    connect(m->inputs, &InputListField::changed, m->t47, &T47Fields::showData);
    connect(m->output, &PathField::pathChanged, this, &Self::updateActionStates);
    connect(m->t47, &T47Fields::changed, this, &Self::updateActionStates);
    connect(m->t47, &T47Fields::fileRead, this,
            [this](const QString& report) { m->appendLog(report); });
    connect(m->t47, &T47Fields::takenOver, this,
            [this](const QString& sentence) { m->log->appendWarning("LAS转换：" + sentence); });
    connect(m->t47, &T47Fields::fileRefused, this,
            [this](const QString& reason) { m->appendError(reason); });
    connect(m->start, &QPushButton::clicked, this, &Self::startConversion);
    connect(m->stop, &QPushButton::clicked, this, &Self::stopConversion);
    connect(m->clearLog, &QPushButton::clicked, m->log, &LogPane::clear);
}

void LasConverterDialog::updateActionStates()
{
    const bool idle = m->waiting.empty();
    m->inputs->setLocked(!idle);
    m->output->setEnabled(idle);
    m->t47->setEnabled(idle);
    m->start->setEnabled(idle && !m->inputs->paths().isEmpty() && !m->output->path().isEmpty() &&
                         m->t47->isComplete());
    m->stop->setEnabled(!idle && !m->job.isCanceling());
}

void LasConverterDialog::startConversion()
{
    if (std::string error; !JqShared::Attempt(&error, [this] { m->waiting = m->planRun(this); }))
        return m->appendError(ToQString(error));
    m->progress->start(m->waiting.size());
    m->appendLog(QString("开始处理 %1 个文件").arg(m->waiting.size()));
    m->appendLog("输出目录 " + m->output->path());
    convertNextFile();
    updateActionStates();
    m->log->setFocus(); // else it falls on the button that clears it
}

void LasConverterDialog::convertNextFile()
{
    m->job.start(
        [this, request = m->waiting.front()](const JqShared::JobControl& control) {
            const LasConversionListener listener{
                [&](const std::string& line) {
                    control.post([=, this] { m->log->appendLog(ToQString(line)); });
                },
                [&](const std::string& phase, quint64 completed, quint64 total) {
                    control.post([=, this] { onTaskProgress(ToQString(phase), completed, total); });
                }};
            return DeVozService::LasConversionService::Convert(request, listener, control.canceled);
        },
        [this](const LasConversionResult& result) { onTaskFinished(result); });
}

void LasConverterDialog::stopConversion()
{
    m->job.cancel();
    m->progress->noteStopRequest();
    m->appendLog("正在停止后台任务");
    updateActionStates();
}

void LasConverterDialog::onTaskProgress(const QString& phase, quint64 completed, quint64 total)
{
    if (total == 0)
        return m->progress->showBusy(phase);
    m->progress->showProgress(
        completed * 100 / total,
        QString("%1   %2 / %3 点   %p%").arg(phase).arg(completed).arg(total));
}

void LasConverterDialog::onTaskFinished(const LasConversionResult& result)
{
    const QString name = QFileInfo(ToQString(m->waiting.front().inputPath)).fileName();
    const QString line = name + "：" + ToQString(result.message);
    result.success || result.canceled ? m->appendLog(line) : m->appendError(line);
    m->waiting.pop_front();
    m->progress->finishFile(result.success, result.canceled);
    for (; !m->waiting.empty() && m->progress->outcome() == BatchProgressPanel::Canceled;
         m->waiting.pop_front())
        m->progress->finishFile(false, true);
    if (!m->waiting.empty())
        return convertNextFile();
    m->appendLog(m->progress->outcomeText() + m->t47->madeWith());
    m->t47->nameTakenOver();
    updateActionStates();
}

void LasConverterDialog::reject()
{
    if (m->job.isRunning()) {
        if (!ConfirmStop(this))
            return;
        m->appendLog("窗口已关闭");
        stopConversion();
        m->job.waitForFinished();
    }
    QDialog::reject();
}

} // namespace Lumivex
