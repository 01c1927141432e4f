#include "raster/JqfConverterPage.h"

#include "converter/ElapsedLabel.h"
#include "files/SiblingPath.h"
#include "forms/Layouts.h"
#include "forms/LogPane.h"
#include "forms/PathField.h"
#include "jobs/BackgroundJob.h"
#include "raster/RasterPackageWorkflow.h"
#include "text/Utf8.h"

#include <QCheckBox>
#include <QFileInfo>
#include <QLineEdit>
#include <QMessageBox>
#include <QProgressBar>
#include <QPushButton>
#include <QSpinBox>

namespace Drusket {

using namespace JqDomain;
using namespace RoVuzizUi;

namespace {

constexpr char NotInspected[] = "尚未检查源影像";

QString DefaultTargetPath(const QString& source)
{
    return source.isEmpty() ? QString() : JqIO::SiblingPath(source, ".jdom");
}

QString Describe(const RasterPackageSourceInfo& info)
{
    if (!info.valid)
        return ToQString(info.message);
    const auto metres = [](double value) { return QString::number(value, 'f', 3); };
    return QString("%1\n范围：东 %2 ～ %3，北 %4 ～ %5；EPSG：%6")
        .arg(ToQString(info.message), metres(info.extent.minX), metres(info.extent.maxX),
             metres(info.extent.minY), metres(info.extent.maxY),
             info.epsg > 0 ? QString::number(info.epsg) : QString("未识别"));
}

} // namespace

struct JqfConverterPage::Impl {
    PathField* source =
        new PathField(PathField::OpenFile,
                      {"选择 GeoTIFF 源影像", "GeoTIFF 影像 (*.tif *.tiff);;所有文件 (*.*)"});
    PathField* target =
        new PathField(PathField::SaveFile, {"选择目标 JDOM", "JDOM 影像金字塔 (*.jdom)"});
    QSpinBox* quality = new QSpinBox;
    QCheckBox* overwrite = new QCheckBox("覆盖已有 JDOM");
    QPushButton* inspect = new QPushButton("检查源影像");
    QLabel* information = new QLabel(NotInspected);
    QProgressBar* progress = new QProgressBar;
    ElapsedLabel* elapsed = new ElapsedLabel("用时 ", ElapsedLabel::HoursMinutesSeconds);
    LogPane* log = new LogPane(LogPane::TimeOnly);
    QPushButton* start = new QPushButton("开始转换");
    QPushButton* stop = new QPushButton("停止");
    JqShared::BackgroundJob job;

    void proposeTarget() { target->propose(DefaultTargetPath(source->path())); }
};

JqfConverterPage::JqfConverterPage(QWidget* parent) : QWidget(parent), m(std::make_unique<Impl>())
{
    m->quality->setRange(50, 100);
    m->quality->setValue(RasterPackageConversionRequest().quality);
    m->information->setWordWrap(true);
    m->information->setTextFormat(Qt::PlainText);
    m->information->setStyleSheet("QLabel { color: #465466; padding: 6px; background: #f3f6f9; }");
    m->progress->setValue(0);
    m->elapsed->setText("用时 00:00:00");
    m->log->setMinimumHeight(220);
    for (QPushButton* button : {m->inspect, m->start, m->stop})
        button->setAutoDefault(false); // Enter ends the typing of a path
    setLayout(Padded(Column({
                         Grid({{"源 GeoTIFF：", Grow(m->source)}, {"目标 JDOM：", m->target}}),
                         Row({"JPEG 质量：", m->quality, m->overwrite, Stretch(), m->inspect}),
                         m->information,
                         Row({Grow(m->progress), m->elapsed}),
                         Grow(m->log),
                         Row({Stretch(), m->start, m->stop}),
                     }),
                     12, 8));

    connect(m->source, &PathField::pathChosen, this, [this](const QString& path) {
        setPaths(path);
        inspectSource();
    });
    connect(m->source->edit(), &QLineEdit::textChanged, m->information,
            [this] { m->information->setText(NotInspected); });
    connect(m->source->edit(), &QLineEdit::editingFinished, this, [this] { m->proposeTarget(); });
    connect(m->target, &PathField::pathChosen, this, [this](const QString& path) {
        if (!path.endsWith(".jdom", Qt::CaseInsensitive))
            m->target->setPath(path + ".jdom");
    });
    connect(m->inspect, &QPushButton::clicked, this, &JqfConverterPage::inspectSource);
    connect(m->start, &QPushButton::clicked, this, &JqfConverterPage::startConversion);
    connect(m->stop, &QPushButton::clicked, this, &JqfConverterPage::requestStop);

    setRunning(false);
    if (const QFileInfo sample("samples/dom/dom.tif"); sample.isFile())
        setPaths(sample.absoluteFilePath());
    m->log->appendLog("JDOM转换：请选择 GeoTIFF 源影像和目标 JDOM 文件");
}

JqfConverterPage::~JqfConverterPage()
{
    m->source->edit()->disconnect(this); // it ends its editing when it loses the focus
}

void JqfConverterPage::setPaths(const QString& source, const QString& target)
{
    m->source->setPath(source);
    m->target->setPath(target);
    m->proposeTarget();
}

void JqfConverterPage::inspectSource()
{
    if (m->source->path().isEmpty()) {
        QMessageBox::warning(this, "检查源影像", "请先选择 GeoTIFF 源影像。");
        return;
    }
    const auto info =
        DeVozWorkflow::RasterPackageWorkflow().InspectSource(m->source->path().toStdString());
    m->information->setText(Describe(info));
    m->log->appendLog(QString("JDOM转换：%1").arg(ToQString(info.message)));
    warnOfHoles(info);
}

void JqfConverterPage::warnOfHoles(const RasterPackageSourceInfo& info)
{
    if (info.hasHoles)
        m->log->appendLog(
            "JDOM转换：源影像有透明或无数据的部分。JDOM 没有透明，这些部分会成为黑色或白色，"
            "遮住相邻的图幅；需要透明时请在 Terrolan 中直接使用 GeoTIFF");
}

void JqfConverterPage::startConversion()
{
    const RasterPackageConversionRequest request{.source = m->source->path().toStdString(),
                                                 .target = m->target->path().toStdString(),
                                                 .overwrite = m->overwrite->isChecked(),
                                                 .quality = m->quality->value()};
    if (request.source.empty() || request.target.empty()) {
        QMessageBox::warning(this, "开始转换", "请完整设置源 GeoTIFF 和目标 JDOM。");
        return;
    }
    m->progress->setValue(0);
    m->elapsed->start();
    setRunning(true);
    m->log->appendLog(QString("JDOM转换：开始处理 %1").arg(m->source->path()));
    m->job.start(
        [this, request](const JqShared::JobControl& control) {
            const auto report = [&](const RasterPackageConversionProgress& progress) {
                control.post([this, progress] { updateProgress(progress); });
            };
            return DeVozWorkflow::RasterPackageWorkflow().Build(request, report, control.canceled);
        },
        [this](const RasterPackageConversionResult& result) { finishConversion(result); });
}

void JqfConverterPage::requestStop()
{
    m->job.cancel();
    m->stop->setEnabled(false);
    m->log->appendLog("JDOM转换：已请求停止，正在结束当前图块");
}

void JqfConverterPage::updateProgress(const RasterPackageConversionProgress& progress)
{
    m->progress->setValue(progress.percentage);
    m->progress->setFormat(QString("%1%（%2/%3 图块，层 %4）")
                               .arg(progress.percentage)
                               .arg(progress.completedTileCount)
                               .arg(progress.totalTileCount)
                               .arg(progress.activeLevel));
}

void JqfConverterPage::finishConversion(const RasterPackageConversionResult& result)
{
    m->elapsed->stop();
    setRunning(false);
    m->log->appendLog(QString("JDOM转换：%1").arg(ToQString(result.message)));
    if (result.success) {
        warnOfHoles(result.sourceInfo);
        m->overwrite->setChecked(false); // the next package may be another site's
        m->progress->setValue(100);
        m->information->setText(QString("转换完成：%1 层，%2 个图块，文件 %3 MB")
                                    .arg(result.packageInfo.levelCount)
                                    .arg(result.packageInfo.tileCount)
                                    .arg(result.fileSizeBytes / 1048576.0, 0, 'f', 2));
        QMessageBox::information(this, "影像转 JDOM", "JDOM 转换并校验完成。");
    } else if (!result.canceled) {
        QMessageBox::critical(this, "影像转 JDOM", ToQString(result.message));
    }
}

void JqfConverterPage::setRunning(bool running)
{
    for (QWidget* input : std::initializer_list<QWidget*>{m->source, m->target, m->quality,
                                                          m->overwrite, m->inspect, m->start})
        input->setEnabled(!running);
    m->stop->setEnabled(running);
    if (busyChanged)
        busyChanged(running);
}

} // namespace Drusket
