#include "osgb/OsgbToDomDsmDialog.h"

#include "app/Log.h"
#include "converter/ElapsedLabel.h"
#include "forms/BehindProgress.h"
#include "forms/PathField.h"
#include "forms/Questions.h"
#include "osgb/DomDsmExportService.h"
#include "osgb/OsgbDataset.h"
#include "osgb/OsgbDeclaredPlace.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QMessageBox>

namespace Sarvelt {
namespace {

using namespace JqDomain;
using namespace RoVuzizUi;

QDoubleSpinBox* MakeLengthField(double most)
{
    auto* field = new QDoubleSpinBox;
    field->setRange(0.05, most);
    field->setSingleStep(0.05);
    field->setValue(0.2);
    return field;
}

} // namespace

OsgbToDomDsmDialog::OsgbToDomDsmDialog()
    : m_input(new PathField(PathField::Folder,
                            {.title = "选择 OSGB 数据目录", .key = "OsgbDomDsm.InputDirectory"})),
      m_output(new PathField(PathField::Folder,
                             {.title = "选择输出目录", .key = "OsgbDomDsm.OutputDirectory"})),
      m_resolution(MakeLengthField(5)), m_kind(new QComboBox), m_pointMode(new QComboBox),
      m_spacing(MakeLengthField(20)),
      m_elapsed(new ElapsedLabel("用时：", ElapsedLabel::HoursMinutesSeconds))
{
    m_kind->addItems({"仅 DSM", "仅 DOM", "DOM + DSM", "仅点云", "DOM + 点云", "DSM + 点云",
                      "DOM + DSM + 点云"});
    m_kind->setCurrentIndex(int(OutputKind::All));
    m_pointMode->addItems({"所有顶点", "按间距采样"});
    setBody(Column({
                Form({{"输入目录：", m_input}, {"输出目录：", m_output}}),
                Row({"分辨率(米)：", m_resolution, Spacing{16}, "输出类型：", m_kind, Spacing{16},
                     "点云输出：", m_pointMode, Spacing{16}, "点间距(米)：", m_spacing, Stretch()}),
            }),
            {}, m_elapsed);
    m_elapsed->hide();
    for (QComboBox* list : {m_kind, m_pointMode})
        connect(list, &QComboBox::currentIndexChanged, this,
                &OsgbToDomDsmDialog::updateOptionStates);
    updateOptionStates();
}

void OsgbToDomDsmDialog::appendLog(const QString& line)
{
    OsgbPage::appendLog(line);
    JqShared::Log::WriteLog(line);
}

void OsgbToDomDsmDialog::appendError(const QString& line)
{
    OsgbPage::appendError(line);
    JqShared::Log::WriteLog(line);
}

void OsgbToDomDsmDialog::updateOptionStates()
{
    const auto kind = OutputKind(m_kind->currentIndex());
    m_resolution->setEnabled(kind != OutputKind::Points);
    m_pointMode->setEnabled(HasPoints(kind));
    m_spacing->setEnabled(HasPoints(kind) &&
                          PointMode(m_pointMode->currentIndex()) == PointMode::Spaced);
}

void OsgbToDomDsmDialog::startConversion()
{
    if (m_output->path().isEmpty() || m_input->path().isEmpty()) {
        QMessageBox::warning(this, "开始转换",
                             m_output->path().isEmpty() ? "请先选择输出目录。"
                                                        : "请先选择 OSGB 数据目录。");
        return;
    }
    DomDsmExportRequest request{.outputDirectory = m_output->path().toStdString(),
                                .outputKind = OutputKind(m_kind->currentIndex()),
                                .pointMode = PointMode(m_pointMode->currentIndex()),
                                .pointSpacing = m_spacing->value(),
                                .resolution = m_resolution->value()};
    if (!ConfirmReplace(this, "成果导出",
                        DeVozService::DomDsmExportService::FindReplacedFiles(request)))
        return appendLog("用户取消覆盖已有输出文件");
    bool isScanned = false;
    if (std::string error; !JqShared::Attempt(&error, [&] {
            isScanned =
                RunBehindProgress(this, "正在扫描模型文件…",
                                  [&, folder = m_input->path()](const auto&, const auto& canceled) {
                                      request.dataset = DeVozIO::ScanOsgbDataset(folder, canceled);
                                  });
        }))
        return appendError("扫描失败：" + ToQString(error));
    if (!isScanned)
        return appendLog("转换已取消");

    logPlan(request);
    m_elapsed->start();
    m_elapsed->show();
    run(
        [request](const OsgbRunListener& listener, const JqShared::CancelCallback& canceled) {
            return DeVozService::DomDsmExportService::Export(request, listener, canceled);
        },
        [this](const DomDsmExportResult& result) { onConversionFinished(result); });
}

void OsgbToDomDsmDialog::logPlan(const DomDsmExportRequest& request)
{
    const OsgbDatasetScan& dataset = request.dataset;
    appendLog(QString("开始转换：OSGB=%1，分辨率=%2米")
                  .arg(dataset.osgbFiles.size())
                  .arg(FixedText(request.resolution, 2)));
    if (HasPoints(request.outputKind))
        appendLog(request.pointMode == PointMode::AllVertices
                      ? "点云输出：所有顶点"
                      : QString("点云输出：按间距采样，间距 %1 米")
                            .arg(FixedText(request.pointSpacing, 2)));
    appendLog(QString("SRS：%1，原点：东=%2 北=%3 高=%4")
                  .arg(ToQString(dataset.srs), FixedText(dataset.origin.x, 3),
                       FixedText(dataset.origin.y, 3), FixedText(dataset.origin.z, 2)));
    if (DeVozIO::IsLocalOsgbSystem(dataset.srs))
        appendError("模型在局部坐标系中：成果的坐标从模型原点起算，不是测量坐标");
    appendLog(QString("扫描 OSGB 文件：%1 个（将在加载时自动跳过中间层级）")
                  .arg(dataset.osgbFiles.size()));
}

void OsgbToDomDsmDialog::onConversionFinished(const DomDsmExportResult& result)
{
    m_elapsed->stop();
    if (!result.success)
        return result.canceled ? appendLog("转换已取消")
                               : appendError("转换失败：" + ToQString(result.message));
    appendLog("转换完成");
    if (!result.dsmPath.empty())
        appendLog("DSM 输出：" + ToQString(result.dsmPath));
    if (!result.domPath.empty())
        appendLog("DOM 输出：" + ToQString(result.domPath));
    if (!result.lasPath.empty())
        appendLog(QString("LAS 输出：%1（%2 点）")
                      .arg(ToQString(result.lasPath), QString::number(result.lasPointCount)));
    appendLog(QString("格网：%1×%2 像素，分辨率 %3 米")
                  .arg(result.columns)
                  .arg(result.rows)
                  .arg(FixedText(result.resolution, 2)));
    if (result.lostTileCount > 0)
        appendError(QString("有 %1 个瓦片缺失或无法读取，成果在这些位置可能有空洞")
                        .arg(result.lostTileCount));
}

} // namespace Sarvelt
