#include "settings/GnssDronePhotoDialog.h"

#include "files/AtomicFile.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "text/Utf8.h"
#include "window/DialogWidgets.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QFileInfo>
#include <QGuiApplication>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

namespace DuVazuVa {

using namespace RoVuzizUi;

struct GnssDronePhotoDialog::Impl {
    QLabel* status = MakeTextLabel("准备计算");
    QProgressBar* flights = new QProgressBar;
    QProgressBar* exposures = new QProgressBar;
    QLabel* summary = MakeTextLabel();
    LogPane* log = new LogPane(LogPane::TimeOnly);
    QDialogButtonBox* buttons = new QDialogButtonBox;
    QPushButton* cancel = AddActionButton(buttons, "取消");
    QPushButton* copy = AddActionButton(buttons, "复制日志");
    QPushButton* save = AddActionButton(buttons, "保存日志");
    QPushButton* close = buttons->addButton("关闭", QDialogButtonBox::RejectRole);
};

GnssDronePhotoDialog::GnssDronePhotoDialog(int flightCount, QWidget* parent)
    : QDialog(parent), m(std::make_unique<Impl>())
{
    setObjectName("gnssDronePhotoProgress");
    setWindowTitle("照片POS计算");
    resize(850, 600);
    m->flights->setRange(0, flightCount);
    m->flights->setValue(0);
    m->flights->setFormat("已处理架次 %v / %m");
    m->exposures->setRange(0, 0);
    m->close->setEnabled(false);
    setLayout(Column({m->status, m->flights, m->exposures, m->summary, Grow(m->log), m->buttons}));

    connect(m->cancel, &QPushButton::clicked, this, [this] {
        m->cancel->setEnabled(false);
        appendLog("正在取消；本次计算结果不会写入工程", Progress::Warning);
        emit cancelClicked();
    });
    connect(m->copy, &QPushButton::clicked, this,
            [this] { QGuiApplication::clipboard()->setText(m->log->toPlainText()); });
    connect(m->save, &QPushButton::clicked, this, &GnssDronePhotoDialog::saveLog);
    connect(m->buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

GnssDronePhotoDialog::~GnssDronePhotoDialog() = default;

void GnssDronePhotoDialog::showProgress(const Progress& progress)
{
    showStatus(ToQString(progress.phase) + "：" +
               QFileInfo(ToQString(progress.currentFlight)).fileName() +
               QString("；当前架次照片 %1/%2")
                   .arg(progress.currentFlightProcessed)
                   .arg(progress.currentFlightExposures));
    m->flights->setValue(progress.processedFlights);
    m->exposures->setRange(0, std::max(1, progress.exposureCount));
    m->exposures->setValue(progress.processedExposures);
    m->exposures->setFormat(QString("已处理曝光记录 %1 / %2")
                                .arg(progress.processedExposures)
                                .arg(progress.exposureCount));
    m->summary->setText(
        QString(
            "架次：完成 %1，跳过 %2，失败 %3\n照片：生成坐标 %4，固定 %5，浮点 %6，其他状态 %7，异常 %8")
            .arg(progress.completedFlights)
            .arg(progress.skippedFlights)
            .arg(progress.failedFlights)
            .arg(progress.positionedPhotos)
            .arg(progress.fixedPhotos)
            .arg(progress.floatPhotos)
            .arg(progress.positionedPhotos - progress.fixedPhotos - progress.floatPhotos)
            .arg(progress.failedPhotos));
    if (!progress.message.empty())
        appendLog(ToQString(progress.message), progress.level);
}

void GnssDronePhotoDialog::showStatus(const QString& text)
{
    m->status->setText(text);
}

void GnssDronePhotoDialog::appendLog(const QString& text, int level)
{
    if (level == Progress::Error)
        m->log->appendError(text);
    else if (level == Progress::Warning)
        m->log->appendWarning(text);
    else
        m->log->appendLog(text);
}

void GnssDronePhotoDialog::showOutcome(const QString& text, int level)
{
    showStatus(text);
    appendLog(text, level);
    if (!summary().isEmpty())
        appendLog(summary());
    m->exposures->setMaximum(std::max(1, m->exposures->maximum())); // ends the busy indicator
    m->cancel->setEnabled(false);
    m->close->setEnabled(true);
    m->close->setFocus();
}

QString GnssDronePhotoDialog::summary() const
{
    return m->summary->text();
}

void GnssDronePhotoDialog::reject()
{
    if (m->close->isEnabled())
        QDialog::reject();
}

void GnssDronePhotoDialog::saveLog()
{
    const QString path =
        ChooseSaveFile(this, {"保存照片计算日志", "文本文件 (*.txt)", {}, "照片计算日志.txt"});
    if (!path.isEmpty() &&
        JqIO::SaveFile(path, m->log->toPlainText().toUtf8()) != JqIO::SaveOutcome::Saved)
        appendLog("日志保存失败：" + path, Progress::Error);
}

} // namespace DuVazuVa
