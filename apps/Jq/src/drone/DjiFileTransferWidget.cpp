#include "drone/DjiFileTransferWidget.h"

#include "app/LastDirectory.h"
#include "drone/BatchFileTransferWorkflow.h"
#include "drone/DroneViews.h"
#include "drone/TransferResultModel.h"
#include "forms/Layouts.h"
#include "forms/PathField.h"
#include "forms/Questions.h"
#include "jobs/BackgroundJob.h"
#include "text/Utf8.h"

#include <QCloseEvent>
#include <QComboBox>
#include <QFileInfo>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QTableView>

namespace Jq {
namespace {

using namespace JqDomain;
using namespace RoVuzizUi;
using JqShared::BackgroundJob;

constexpr char SourceKey[] = "Jq/DjiFileTransfer/SourceDirectory";
constexpr char TargetKey[] = "Jq/DjiFileTransfer/TargetDirectory";
constexpr char AllFiles[] = "全部文件（*）";

PathField* FolderField(const QString& title, const QString& placeholder, const QString& key)
{
    auto* field = new PathField(PathField::Folder, {.title = title, .key = key});
    field->edit()->setReadOnly(true);
    field->edit()->setPlaceholderText(placeholder);
    field->button()->setMinimumWidth(72);
    if (const QString last = JqShared::LastFilePath(key); QFileInfo(last).isDir())
        field->setPath(last);
    return field;
}

} // namespace

struct DjiFileTransferWidget::Impl {
    PathField* source = FolderField("选择源文件夹", "请选择源文件夹", SourceKey);
    PathField* target = FolderField("选择目标文件夹", "请选择目标文件夹", TargetKey);
    QComboBox* fileType = new QComboBox;
    QRadioButton* copy = new QRadioButton("拷贝");
    QRadioButton* cut = new QRadioButton("剪切");
    QRadioButton* copyAsRtcm = new QRadioButton("复制并修改后缀名为 .rtcm3");
    QPushButton* execute = new QPushButton("执行");
    QLabel* status = new QLabel("请选择源文件夹、目标文件夹和处理方式。");
    QProgressBar* progress = new QProgressBar;
    QTableView* table = new QTableView;
    TransferResultModel* results = new TransferResultModel(table);
    BackgroundJob job;
    bool targetIsOfLastSession = false; ///< chosen then, and neither chosen nor used since
};

DjiFileTransferWidget::DjiFileTransferWidget(QWidget* parent)
    : QWidget(parent), m(std::make_unique<Impl>())
{
    QWidget* settings = makeSettings();
    setLayout(SettingsBesideResults(settings, 370, makeResults()));
    applyDefaultModeForFileType();
    updateExecuteState();

    const QString lastSource = m->source->path(), lastTarget = m->target->path();
    if (lastTarget == lastSource)
        m->target->propose(lastSource);
    else
        m->targetIsOfLastSession = !lastTarget.isEmpty();
    if (!lastSource.isEmpty() && !lastTarget.isEmpty())
        showStatus("源文件夹和目标文件夹沿用上次的，请核对。");
    connect(m->source, &PathField::pathChosen, this, &DjiFileTransferWidget::followSource);
    connect(m->target, &PathField::pathChosen, this, [this] {
        if (std::exchange(m->targetIsOfLastSession, false))
            showStatus({});
    });
    for (auto* field : {m->source, m->target})
        connect(field, &PathField::pathChanged, this, &DjiFileTransferWidget::updateExecuteState);
    connect(m->fileType, &QComboBox::currentTextChanged, this, [this] {
        applyDefaultModeForFileType();
        updateExecuteState();
    });
    connect(m->execute, &QPushButton::clicked, this, &DjiFileTransferWidget::executeTransfer);
    connect(&m->job, &BackgroundJob::progressChanged, m->progress, &QProgressBar::setValue);
    connect(&m->job, &BackgroundJob::runningChanged, m->progress, &QWidget::setVisible);
    connect(&m->job, &BackgroundJob::runningChanged, settings, &QWidget::setDisabled);
}

DjiFileTransferWidget::~DjiFileTransferWidget() = default;

QWidget* DjiFileTransferWidget::makeSettings()
{
    m->fileType->setEditable(true);
    m->fileType->setInsertPolicy(QComboBox::NoInsert);
    m->fileType->addItems(
        {"OBS", "PPKRAW.BIN", "RTK", "LAS", "JPG", "TXT", "MRK", "OSGB", AllFiles});
    m->fileType->setCurrentIndex(m->fileType->findText("RTK"));
    m->execute->setMinimumHeight(30);
    auto* hint = new QLabel(
        "递归扫描源文件夹及子目录，匹配文件统一汇总到目标文件夹，不保留原子目录结构；已有同名文件不会被覆盖。");
    hint->setWordWrap(true);
    hint->setStyleSheet("color: #666666;");

    auto* parts = Column({
        Group("文件位置", Form({{"源文件位置", m->source}, {"目标文件位置", m->target}})),
        Group("处理设置", Form({
                              {"选择文件类型", m->fileType},
                              {"处理方式", Column({m->copy, m->cut, m->copyAsRtcm})},
                          })),
        hint,
        Stretch(),
        Row({m->execute, Stretch()}),
    });
    auto* settings = Panel(Padded(parts, 0, 10));
    settings->setMinimumWidth(330);
    settings->setMaximumWidth(430);
    return settings;
}

QWidget* DjiFileTransferWidget::makeResults()
{
    SetUpPathTable(m->table);
    m->table->setModel(m->results);
    m->table->setSelectionMode(QAbstractItemView::SingleSelection);
    m->table->verticalHeader()->hide();
    auto* header = m->table->horizontalHeader();
    header->setSectionResizeMode(QHeaderView::ResizeToContents);
    for (const int path : {TransferResultModel::Source, TransferResultModel::Target})
        header->setSectionResizeMode(path, QHeaderView::Stretch);
    m->progress->hide();
    return Group("处理结果", Padded(Column({m->status, m->progress, Grow(m->table)}), 8, 8));
}

QString DjiFileTransferWidget::currentFileTypeValue() const
{
    const QString text = m->fileType->currentText().trimmed();
    return text == AllFiles ? "*" : text;
}

/// Both are RTCM streams, which post-processing programs take only under that suffix.
void DjiFileTransferWidget::applyDefaultModeForFileType()
{
    const QString type = currentFileTypeValue().toUpper();
    (type == "RTK" || type == "PPKRAW.BIN" ? m->copyAsRtcm : m->copy)->setChecked(true);
}

void DjiFileTransferWidget::updateExecuteState()
{
    m->execute->setEnabled(QFileInfo(m->source->path()).isDir() &&
                           QFileInfo(m->target->path()).isDir() &&
                           !currentFileTypeValue().isEmpty());
}

/// The folder that was chosen for one card stays for the next, or its files would stay on the card.
void DjiFileTransferWidget::followSource(const QString& folder)
{
    m->target->propose(folder);
    const QString target = m->target->path();
    if (target == folder)
        JqShared::RememberLastDirectory(folder, TargetKey);
    else if (m->targetIsOfLastSession)
        showStatus("目标文件夹是上次的，请核对：" + target, TransferColor::Failed);
    else
        showStatus("目标文件夹不变：" + target);
}

void DjiFileTransferWidget::showStatus(const QString& text, const char* color)
{
    m->status->setText(text);
    m->status->setStyleSheet(color ? QString("color: %1;").arg(color) : QString());
}

void DjiFileTransferWidget::executeTransfer()
{
    m->targetIsOfLastSession = false;
    const auto mode = m->cut->isChecked()    ? BatchFileTransferMode::Cut
                      : m->copy->isChecked() ? BatchFileTransferMode::Copy
                                             : BatchFileTransferMode::CopyWithNewSuffix;
    const BatchFileTransferRequest request{.sourceDirectory = m->source->path().toStdString(),
                                           .targetDirectory = m->target->path().toStdString(),
                                           .fileType = currentFileTypeValue().toStdString(),
                                           .mode = mode};
    m->results->setItems({}, mode);
    m->progress->setValue(0);
    showStatus("正在处理，请稍候...");
    m->job.start(
        [request](const JqShared::JobControl& control) {
            return JqWorkflow::BatchFileTransferWorkflow::TransferFiles(request, control.progress,
                                                                        control.canceled);
        },
        [this, mode](BatchFileTransferResult result) { showResult(std::move(result), mode); });
}

void DjiFileTransferWidget::showResult(BatchFileTransferResult result, BatchFileTransferMode mode)
{
    const QString message = ToQString(result.message);
    const char* color = !result.success           ? TransferColor::Failed
                        : result.skippedCount > 0 ? TransferColor::Skipped
                                                  : TransferColor::Succeeded;
    m->results->setItems(std::move(result.items), mode);
    showStatus(message, color);
    updateExecuteState();

    const QString line = QString("复制和移动：%1").arg(message);
    if (result.success)
        emit logInfo(line);
    else
        emit logError(line);
}

void DjiFileTransferWidget::closeEvent(QCloseEvent* event)
{
    if (!m->job.isRunning())
        return;
    if (!RoVuzizUi::Confirm(this, "复制和移动",
                            "文件尚未处理完，要停止并关闭吗？\n未处理的文件保留在原位置。"))
        return event->ignore();
    m->job.cancel();
    m->job.waitForFinished(); // so that the log tells how far it came
}

} // namespace Jq
