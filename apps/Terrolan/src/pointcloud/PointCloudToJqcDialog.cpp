#include "pointcloud/PointCloudToJqcDialog.h"

#include "app/LastDirectory.h"
#include "converter/ElapsedLabel.h"
#include "files/SiblingPath.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "forms/PathDrop.h"
#include "forms/Questions.h"
#include "jobs/BackgroundJob.h"
#include "pointcloud/LasSources.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "text/Utf8.h"

#include <QDir>
#include <QFileInfo>
#include <QLineEdit>
#include <QMessageBox>
#include <QProgressBar>
#include <QPushButton>
#include <QSet>

namespace Terrolan {

using namespace JqDomain;
using namespace RoVuzizUi;

namespace {

constexpr char SourceKey[] = "PointCloudToJqc.SourceFiles";
constexpr char OutputKey[] = "PointCloudToJqc.OutputFile";
constexpr char ProgressFormat[] = "总进度 %p%";

QString StageText(int stage)
{
    static const QStringList texts = {"检查源文件", "构建空间分块", "压缩并组包", "校验 JLAS",
                                      "读取空间块"};
    return texts.value(stage, "处理中");
}

/// Absolute and clean. Of several names for one file, the first stays.
QStringList DistinctFiles(const QStringList& paths)
{
    QStringList files;
    QSet<QString> seen;
    for (const QString& path : paths) {
        const QFileInfo file(path);
        const QString clean = QDir::cleanPath(file.absoluteFilePath());
        const QString identity = file.exists() ? file.canonicalFilePath() : clean;
        if (!seen.contains(identity))
            files << clean;
        seen << identity;
    }
    return files;
}

} // namespace

struct PointCloudToJqcDialog::Impl {
    QPlainTextEdit* sourceList = new QPlainTextEdit;
    QLineEdit* output = new QLineEdit;
    QPushButton* chooseSources = new QPushButton("选择点云...");
    QPushButton* clear = new QPushButton("清空");
    QPushButton* browse = new QPushButton("浏览...");
    QPushButton* start = new QPushButton("开始转换");
    QPushButton* cancel = new QPushButton("取消转换");
    QPushButton* close = new QPushButton("关闭");
    QProgressBar* progress = new QProgressBar;
    QLabel* status = new QLabel;
    ElapsedLabel* elapsed = new ElapsedLabel("用时：", ElapsedLabel::HoursMinutesSeconds);
    LogPane* log = new LogPane;

    QStringList sources;
    std::pair<int, QString> lastLogged; // stage and text
    JqShared::BackgroundJob job;
};

PointCloudToJqcDialog::PointCloudToJqcDialog(QWidget* parent)
    : QDialog(parent), m(std::make_unique<Impl>())
{
    buildUi();
    using Self = PointCloudToJqcDialog;
    connect(m->chooseSources, &QPushButton::clicked, this, &Self::chooseSourceFiles);
    connect(m->clear, &QPushButton::clicked, this, [this] { setSources({}); });
    TakePaths(m->sourceList, [this](const QStringList& paths) { setSources(m->sources + paths); });
    TakePaths(m->output, [this](const QStringList& paths) { m->output->setText(paths.front()); });
    connect(m->browse, &QPushButton::clicked, this, &Self::chooseOutputFile);
    connect(m->start, &QPushButton::clicked, this, &Self::startConversion);
    connect(m->cancel, &QPushButton::clicked, this, &Self::requestCancel);
    connect(m->close, &QPushButton::clicked, this, &Self::reject);
    setSources({});
    updateControls();
    appendLog("请选择一个或多个 LAS/LAZ，所有来源将写入同一个 JLAS 点云集合包。");
}

PointCloudToJqcDialog::~PointCloudToJqcDialog() = default;

void PointCloudToJqcDialog::buildUi()
{
    setWindowTitle("点云转 JLAS");
    resize(900, 650);
    m->sourceList->setReadOnly(true);
    m->sourceList->setPlaceholderText("请选择一个或多个 LAS/LAZ 点云文件");
    m->sourceList->setMinimumHeight(130);
    m->sourceList->setMaximumBlockCount(1000);
    m->progress->setValue(0);
    m->progress->setFormat(ProgressFormat);

    auto* sourceLabel = new QLabel("源点云：");
    sourceLabel->setAlignment(Qt::AlignLeft | Qt::AlignTop);
    setLayout(Column({
        Group("输入与输出", Grid({
                                {sourceLabel, Grow(m->sourceList),
                                 Column({m->chooseSources, m->clear, Stretch()})},
                                {"目标 JLAS：", m->output, m->browse},
                            })),
        Row({m->start, m->cancel, m->elapsed, Stretch(), m->close}),
        m->progress,
        m->status,
        Grow(Group("日志", m->log)),
    }));
    m->elapsed->hide();
}

// The window's close button and Escape both end here.
void PointCloudToJqcDialog::reject()
{
    if (m->job.isRunning())
        requestCancel();
    else
        QDialog::reject();
}

void PointCloudToJqcDialog::chooseSourceFiles()
{
    const QStringList paths = ChooseOpenFiles(
        this, {"选择 LAS/LAZ 点云", "点云文件 (*.las *.laz);;所有文件 (*.*)", SourceKey});
    if (!paths.isEmpty())
        setSources(paths);
}

void PointCloudToJqcDialog::setSources(const QStringList& paths)
{
    m->sources = DistinctFiles(paths);
    m->sourceList->setPlainText(m->sources.join('\n'));
    m->output->setText(defaultOutputPath());
    m->status->setText(paths.isEmpty() ? QString("等待选择点云")
                                       : QString("已选择 %1 个点云文件").arg(m->sources.size()));
}

void PointCloudToJqcDialog::chooseOutputFile()
{
    const QString typed = m->output->text().trimmed();
    const QString path =
        ChooseSaveFile(this, {"保存 JLAS 点云集合包", "JLAS 点云集合 (*.jlas)", OutputKey,
                              typed.isEmpty() ? defaultOutputPath() : typed});
    if (!path.isEmpty())
        m->output->setText(DeVozIO::IsJlasPath(path.toStdString()) ? path : path + ".jlas");
}

QString PointCloudToJqcDialog::defaultOutputPath() const
{
    if (m->sources.size() < 2)
        return m->sources.isEmpty() ? QString() : JqIO::SiblingPath(m->sources[0], ".jlas");
    return DeVozIO::FolderPackagePath(QFileInfo(m->sources[0]).absolutePath());
}

bool PointCloudToJqcDialog::confirmInputs(const QString& output)
{
    const char* problem = m->sources.isEmpty() ? "请先选择至少一个 LAS/LAZ 点云文件。"
                          : output.isEmpty()   ? "请选择 JLAS 输出路径。"
                          : !DeVozIO::IsJlasPath(output.toStdString())
                              ? "JLAS 输出文件必须使用 .jlas 扩展名。"
                              : nullptr;
    if (problem) {
        QMessageBox::warning(this, "输入错误", problem);
        return false;
    }
    return !QFileInfo::exists(output) ||
           RoVuzizUi::Confirm(
               this, "目标文件已存在",
               "来源未变化时将直接复用现有 JLAS；来源变化或文件无效时将原子重建并替换。是否继续？");
}

void PointCloudToJqcDialog::startConversion()
{
    QString output = m->output->text().trimmed();
    if (!output.isEmpty() && !m->sources.isEmpty()) // a name alone belongs beside the clouds
        output = QFileInfo(m->sources[0]).dir().absoluteFilePath(output);
    if (!confirmInputs(output))
        return;
    PointCloudPackageBuildRequest request;
    for (const QString& source : m->sources)
        request.sourceFiles.push_back(ToUtf8StdString(source));
    request.outputPath = ToUtf8StdString(output);
    request.temporaryDirectory = ToUtf8StdString(QFileInfo(output).absolutePath());
    JqShared::RememberLastDirectory(m->sources[0], SourceKey);
    JqShared::RememberLastDirectory(QFileInfo(output).absolutePath(), OutputKey);

    m->output->setText(output);
    m->lastLogged = {};
    m->progress->setValue(0);
    m->progress->setFormat(ProgressFormat);
    m->elapsed->start();
    m->elapsed->show();
    appendLog(QString("开始转换：%1 个 LAS/LAZ 将写入一个 JLAS。").arg(m->sources.size()));
    appendLog(QString("目标 JLAS：%1").arg(output));

    m->job.start(
        [this, request](const JqShared::JobControl& control) {
            const auto report = [&](const PointCloudPackageProgress& progress) {
                control.post([this, progress] { handleProgress(progress); });
            };
            return DeVozWorkflow::PointCloudPackageWorkflow::EnsurePackage(request, report,
                                                                           control.canceled);
        },
        [this](const PointCloudPackageBuildResult& result) { finishConversion(result); });
    updateControls();
}

void PointCloudToJqcDialog::requestCancel()
{
    if (!m->job.isRunning() || m->job.isCanceling())
        return;
    m->job.cancel();
    updateControls();
    m->status->setText("正在取消，请稍候...");
    appendLog("已请求取消点云转 JLAS。");
}

void PointCloudToJqcDialog::handleProgress(const PointCloudPackageProgress& progress)
{
    m->progress->setValue(std::clamp(progress.percent, 0, 100));
    QString status = StageText(progress.stage);
    if (progress.total != 0)
        status += QString("：%1 / %2 %3")
                      .arg(progress.current)
                      .arg(progress.total)
                      .arg(progress.stage == PointCloudPackageProgress::Compressing ? "块" : "点");
    if (!m->job.isCanceling())
        m->status->setText(status);

    const std::pair entry(progress.stage, ToQString(progress.message).simplified());
    if (!entry.second.isEmpty() && std::exchange(m->lastLogged, entry) != entry)
        appendLog(entry.second);
}

void PointCloudToJqcDialog::finishConversion(const PointCloudPackageBuildResult& result)
{
    m->elapsed->stop();
    updateControls();
    if (const QString message = ToQString(result.message); message != m->lastLogged.second)
        appendLog(message);
    if (result.canceled) {
        m->progress->setFormat("已取消");
        m->status->setText("转换已取消");
    } else if (result.success) {
        showSuccess(result);
    } else {
        m->progress->setFormat("转换失败");
        m->status->setText("转换失败");
        QMessageBox::warning(this, "点云转 JLAS 失败", ToQString(result.message));
    }
}

void PointCloudToJqcDialog::showSuccess(const PointCloudPackageBuildResult& result)
{
    m->progress->setValue(100);
    m->progress->setFormat("总进度 100%");
    m->status->setText(result.reused ? "已复用现有 JLAS" : "点云转 JLAS 完成");
    appendLog(QString("JLAS 文件：%1").arg(ToQString(result.info.path)));
    appendLog(QString("包摘要：%1 个来源，%2 个点，%3 层金字塔。")
                  .arg(result.info.sources.size())
                  .arg(result.info.pointCount)
                  .arg(result.info.levels.size()));
    QMessageBox::information(this, result.reused ? "JLAS 已复用" : "点云转 JLAS 完成",
                             ToQString(result.message));
}

void PointCloudToJqcDialog::updateControls()
{
    const bool idle = !m->job.isRunning();
    for (QWidget* widget : std::initializer_list<QWidget*>{
             m->sourceList, m->output, m->chooseSources, m->clear, m->browse, m->start, m->close})
        widget->setEnabled(idle);
    m->cancel->setEnabled(!idle && !m->job.isCanceling());
}

void PointCloudToJqcDialog::appendLog(const QString& text)
{
    for (const QString& part : text.split('\n'))
        if (const QString line = part.trimmed(); !line.isEmpty())
            m->log->appendLog(line);
}

} // namespace Terrolan
