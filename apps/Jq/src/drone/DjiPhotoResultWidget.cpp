#include "drone/DjiPhotoResultWidget.h"

#include "app/LastDirectory.h"
#include "drone/DjiPhotoCoordinateWorkflow.h"
#include "drone/DroneViews.h"
#include "drone/PhotoInputPanel.h"
#include "drone/PhotoResultModel.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "jobs/BackgroundJob.h"
#include "text/Utf8.h"

#include <QDate>
#include <QHeaderView>
#include <QLabel>
#include <QMessageBox>
#include <QProgressBar>
#include <QPushButton>
#include <QSemaphore>
#include <QTableView>

namespace Jq {

using namespace JqDomain;
using namespace RoVuzizUi;
using JqShared::JobControl;

struct DjiPhotoResultWidget::Impl {
    void showStatus(const QString& text, bool isError = false)
    {
        status->setText(text);
        status->setStyleSheet(isError ? "color: #c42b1c;" : "");
    }

    PhotoInputPanel* inputs = new PhotoInputPanel;
    QPushButton* start = new QPushButton("开始计算");
    QPushButton* stop = new QPushButton("停止计算");
    QPushButton* exportCsv = new QPushButton("导出CSV...");
    QLabel* status = new QLabel("就绪");
    QProgressBar* progress = new QProgressBar;
    QTableView* table = new QTableView;
    PhotoResultModel* results = new PhotoResultModel(table);
    JqShared::BackgroundJob job;
};

DjiPhotoResultWidget::DjiPhotoResultWidget(QWidget* parent)
    : QWidget(parent), m(std::make_unique<Impl>())
{
    auto* settings = Panel(Column({
        Grow(m->inputs),
        Row({m->start, m->stop, m->exportCsv, Stretch()}),
    }));
    settings->layout()->setContentsMargins(0, 0, 6, 0);
    settings->setMinimumWidth(320);
    auto* results = Panel(Column({m->status, m->progress, "照片计算结果", Grow(m->table)}));
    results->layout()->setContentsMargins(6, 0, 0, 0);
    results->setMinimumWidth(520);
    setLayout(SettingsBesideResults(settings, 350, results));

    SetUpPathTable(m->table);
    m->table->setModel(m->results);
    m->table->horizontalHeader()->setStretchLastSection(true);
    m->table->horizontalHeader()->setDefaultSectionSize(80);
    m->progress->setValue(0);
    setRunning(false);

    connect(m->inputs, &PhotoInputPanel::logInfo, this, &DjiPhotoResultWidget::logInfo);
    connect(m->inputs, &PhotoInputPanel::logWarning, this, &DjiPhotoResultWidget::logWarning);
    connect(m->inputs, &PhotoInputPanel::changed, this, &DjiPhotoResultWidget::onInputsChanged);
    connect(m->start, &QPushButton::clicked, this, &DjiPhotoResultWidget::onStartCalc);
    connect(m->stop, &QPushButton::clicked, this, &DjiPhotoResultWidget::onStop);
    connect(m->exportCsv, &QPushButton::clicked, this, &DjiPhotoResultWidget::onExportCsv);
}

DjiPhotoResultWidget::~DjiPhotoResultWidget() = default;

/// The rows stay to be read, but a file of them would pass for the new inputs' result.
void DjiPhotoResultWidget::onInputsChanged()
{
    if (!m->exportCsv->isEnabled())
        return;
    m->exportCsv->setEnabled(false);
    m->showStatus("输入已改动，表中仍是先前的结果；请重新计算后再导出");
}

void DjiPhotoResultWidget::onStartCalc()
{
    const auto request = m->inputs->request();
    if (request.posFiles.empty())
        QMessageBox::warning(this, "提示", "请先添加POS成果文件。");
    else if (request.mrkFiles.empty())
        QMessageBox::warning(this, "提示", "请添加至少一个MRK文件。");
    else
        startCalc(request);
}

void DjiPhotoResultWidget::startCalc(const DjiPhotoCoordinateRequest& request)
{
    setRunning(true);
    m->inputs->noteRun();
    m->results->clear();
    m->progress->setValue(0);
    m->showStatus("准备计算…");
    m->job.start(
        [this, request](const JobControl& control) {
            return JqWorkflow::DjiPhotoCoordinateWorkflow::computePhotoCoordinates(
                request, listenerFor(control), control.canceled);
        },
        [this](const DjiPhotoCoordinateResult& result) { onCalcFinished(result); });
}

/// Made and called on the run's threads; each call is carried over to the page's. A run with the
/// wrong trajectory logs thousands of errors at once, so it waits while the page is behind.
DjiPhotoRunListener DjiPhotoResultWidget::listenerFor(const JobControl& control)
{
    constexpr int MostWaitingCalls = 50;
    const auto room = std::make_shared<QSemaphore>(MostWaitingCalls);
    const auto posted = [&control, room](auto call) {
        return [&control, room, call](auto... values) {
            while (!control.canceled() && !room->tryAcquire(1, 20)) {
            }
            control.post([=] {
                call(values...);
                room->release();
            });
        };
    };
    return {
        .postLog = posted([this](const std::string& text, bool isError) { log(text, isError); }),
        .postProgress =
            posted([this](int current, int total) { onProgressUpdate(current, total); }),
        .postStatus = posted([this](const std::string& text) { m->showStatus(ToQString(text)); }),
        .showHeaders = posted([this](bool geodetic, bool ellipsoidal) {
            m->results->showHeaders(geodetic, ellipsoidal);
        }),
        .appendResultRows = posted([this](const auto& rows) { appendResultRows(rows); }),
    };
}

void DjiPhotoResultWidget::onStop()
{
    m->stop->setEnabled(false);
    m->job.cancel();
}

void DjiPhotoResultWidget::onCalcFinished(const DjiPhotoCoordinateResult& result)
{
    setRunning(false);
    fitColumns();
    m->exportCsv->setEnabled(result.success);
    const bool isInDoubt = result.counts.NeedsAttention() || result.hasDoubts;
    m->showStatus(ToQString(result.message), isInDoubt);
    if (!result.success)
        return;
    m->progress->setValue(m->progress->maximum());
    log(result.message + ToUtf8StdString(m->inputs->madeWith()), isInDoubt);
    m->inputs->nameTakenOver();
}

void DjiPhotoResultWidget::onExportCsv()
{
    const QString key = PhotoInputPanel::ExportKey;
    const QString name =
        QString("PPK_DJI%1_照片坐标汇总.csv").arg(QDate::currentDate().toString("yyyyMMdd"));
    const QString path =
        ChooseSaveFile(this, {.title = "导出CSV",
                              .filter = "CSV文件 (*.csv);;所有文件 (*.*)",
                              .fallback = JqShared::LastDirectoryFilePath(key, name)});
    if (path.isEmpty())
        return;
    const auto result = JqWorkflow::DjiPhotoCoordinateWorkflow::ExportCsv(
        path.toStdString(), m->results->resultRows(), m->results->isGeodetic());
    if (result.success)
        JqShared::RememberLastDirectory(path, key);
    log(result.message, !result.success);
}

void DjiPhotoResultWidget::log(const std::string& text, bool isError)
{
    if (isError)
        emit logError(ToQString(text));
    else
        emit logInfo(ToQString(text));
}

void DjiPhotoResultWidget::onProgressUpdate(int current, int total)
{
    m->progress->setMaximum(std::max(total, 1)); // 0 would set the bar running for ever
    m->progress->setValue(current);
}

void DjiPhotoResultWidget::appendResultRows(const std::vector<DjiPhotoResultRow>& rows)
{
    const bool areFirst = m->results->rowCount() == 0;
    m->results->appendResultRows(rows);
    if (areFirst)
        fitColumns();
}

/// The numbers get the room that they need, the path enough for a file name.
void DjiPhotoResultWidget::fitColumns()
{
    if (m->results->rowCount() == 0)
        return;
    m->table->horizontalHeader()->setResizeContentsPrecision(100);
    m->table->resizeColumnsToContents();
    m->table->setColumnWidth(0, 220);
}

void DjiPhotoResultWidget::setRunning(bool running)
{
    m->inputs->setEnabled(!running);
    m->start->setEnabled(!running);
    m->stop->setEnabled(running);
    m->exportCsv->setEnabled(false);
}

} // namespace Jq
