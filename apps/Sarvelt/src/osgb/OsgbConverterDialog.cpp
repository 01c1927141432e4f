#include "osgb/OsgbConverterDialog.h"

#include "PlaneDeclaration.h"
#include "app/LastDirectory.h"
#include "converter/BatchQuestions.h"
#include "converter/T47Fields.h"
#include "forms/BehindProgress.h"
#include "forms/Questions.h"
#include "osgb/OsgbDataset.h"
#include "osgb/OsgbOutputFolder.h"
#include "osgb/OsgbTransformService.h"
#include "text/Utf8.h"

#include <QDir>
#include <QLineEdit>
#include <QPushButton>

namespace Sarvelt {
namespace {

using namespace JqDomain;
using namespace RoVuzizUi;

const QString InputKey = "OsgbConverter.InputDirectory";
const QString OutputKey = "OsgbConverter.OutputDirectory";
const QString T47Key = "OsgbConverter.T47File";
const QString ScanningText = "正在扫描模型文件…";

OsgbDatasetScan Scan(const QString& folder, const JqShared::CancelCallback& canceled)
{
    try {
        return DeVozIO::ScanOsgbDataset(folder, canceled);
    } catch (const JqShared::Canceled&) {
        throw;
    } catch (const std::exception& error) {
        ThrowRuntimeError(std::string("扫描失败，") + error.what());
    }
}

QString OutputBeside(const QString& model)
{
    return QDir::cleanPath(QDir(model).absolutePath()) + "_OSGB转换结果";
}

} // namespace

OsgbConverterDialog::OsgbConverterDialog()
    : m_input(new PathField(PathField::Folder, {.title = "选择输入目录", .key = InputKey})),
      m_output(new PathField(PathField::Folder, {.title = "选择输出目录", .key = OutputKey})),
      m_t47(new T47Fields(
          {"选择 T47 参数文件", "转换参数文件 (*.t47);;所有文件 (*.*)", T47Key},
          [input = m_input] { return QStringList(input->path()); }, this)),
      m_scan(new QPushButton("扫描"))
{
    using Self = OsgbConverterDialog;
    auto* fields = Form({{"输入目录：", m_input}, {"输出目录：", m_output}});
    m_t47->setExtentReader([](const QString& model) {
        OsgbDatasetScan scan;
        DeVozIO::ReadOsgbMetadata(model + "/metadata.xml", scan);
        const auto& [east, north, height] = scan.origin;
        return MapExtent{east, east, north, north};
    });
    m_t47->setMeridianReader([](const QString& model) {
        OsgbDatasetScan scan;
        DeVozIO::ReadOsgbMetadata(model + "/metadata.xml", scan);
        return DeVozIO::DeclaredMeridian(scan.srs);
    });
    m_t47->addRowsTo(fields);
    setBody(fields, m_scan, {});
    m_input->restore(InputKey + "Value");
    m_output->restore(OutputKey + "Value");
    if (!m_input->path().isEmpty())
        m_output->propose(OutputBeside(m_input->path())); // also where the model was moved away
    m_t47->restoreJob();
    updateActionStates();

    connect(m_input, &PathField::pathChosen, this, &Self::suggestOutputDirectory);
    connect(m_input->edit(), &QLineEdit::editingFinished, this, &Self::suggestOutputDirectory);
    connect(m_input, &PathField::pathChanged, this, &Self::updateActionStates);
    connect(m_input, &PathField::pathChanged, m_t47, &T47Fields::showData);
    connect(m_output, &PathField::pathChanged, this, &Self::updateActionStates);
    connect(m_t47, &T47Fields::changed, this, &Self::updateActionStates);
    connect(m_t47, &T47Fields::fileRead, this, &Self::appendLog);
    connect(m_t47, &T47Fields::takenOver, this,
            [this](const QString& sentence) { appendWarning("OSGB转换：" + sentence); });
    connect(m_t47, &T47Fields::fileRefused, this, &Self::appendError);
    connect(m_scan, &QPushButton::clicked, this, &Self::scanInputDirectory);
    connect(this, &Self::processingStateChanged, this, &Self::updateActionStates);
}

void OsgbConverterDialog::appendLog(const QString& line)
{
    OsgbPage::appendLog("OSGB转换：" + line);
}

void OsgbConverterDialog::appendError(const QString& line)
{
    OsgbPage::appendError("OSGB转换：" + line);
}

void OsgbConverterDialog::updateActionStates()
{
    m_scan->setEnabled(!isProcessing() && !m_input->path().isEmpty());
    m_start->setEnabled(m_scan->isEnabled() && !m_output->path().isEmpty() && m_t47->isComplete());
}

void OsgbConverterDialog::suggestOutputDirectory()
{
    if (QFileInfo(m_input->path()).isDir())
        m_output->propose(OutputBeside(m_input->path()));
}

void OsgbConverterDialog::scanInputDirectory()
{
    std::string line;
    std::ignore = JqShared::Attempt(&line, [&] {
        OsgbDatasetScan scan;
        if (!RunBehindProgress(this, ScanningText,
                               [&, folder = m_input->path()](const auto&, const auto& canceled) {
                                   scan = Scan(folder, canceled);
                               })) {
            line = "已取消扫描";
            return;
        }
        line = "扫描完成，OSGB=" + std::to_string(scan.osgbFiles.size()) +
               "，XML=" + std::to_string(scan.xmlFileCount) +
               "，根文件=" + (scan.rootFiles.empty() ? "-" : scan.rootFiles.front());
    });
    appendLog(ToQString(line));
}

void OsgbConverterDialog::startConversion()
{
    OsgbTransformRequest request{.outputRoot = m_output->path().toStdString()};
    QStringList replaced;
    bool isScanned = false;
    if (std::string error; !JqShared::Attempt(&error, [&] {
            request.parameters = m_t47->readParameters();
            request.source = m_t47->source();
            isScanned =
                RunBehindProgress(this, ScanningText,
                                  [&, folder = m_input->path()](const auto&, const auto& canceled) {
                                      request.dataset = Scan(folder, canceled);
                                      replaced = DeVozService::FindReplacedFiles(request);
                                  });
        }))
        return appendError(ToQString(error));
    if (!isScanned)
        return appendLog("用户取消转换");
    const std::string other =
        DeVozIO::ContradictingSystem(request.dataset.srs, request.parameters, request.source);
    request.source.isConfirmed = !other.empty();
    if (request.source.isConfirmed &&
        !ConfirmOtherSystems(this, {QDir(m_input->path()).dirName() + "：" + ToQString(other)}))
        return appendLog("坐标系不一致，用户取消转换");
    if (DeVozIO::HeightsAreFitted(request.dataset.srs, request.parameters)) {
        const auto keepsHeights = AskToKeepHeights(this, {m_input->path()});
        if (!keepsHeights)
            return appendLog("用户取消转换");
        if (*keepsHeights)
            request.parameters = WithoutHeightFit(request.parameters);
    }
    if (!ConfirmReplace(this, "OSGB 坐标转换", replaced))
        return appendLog("用户取消覆盖已有模型");
    request.mayReplace = !replaced.isEmpty();
    JqShared::RememberLastDirectory(m_input->path(), InputKey);
    JqShared::RememberLastDirectory(m_output->path(), OutputKey);
    appendLog("输出目录 " + m_output->path());
    using Self = OsgbConverterDialog;
    run(
        [request](const OsgbRunListener& listener, const JqShared::CancelCallback& canceled) {
            return DeVozService::OsgbTransformService::Transform(request, listener, canceled);
        },
        [this](const OsgbTransformResult& result) {
            if (result.canceled)
                return appendLog("已停止转换");
            const auto append = result.success ? &Self::appendLog : &Self::appendError;
            (this->*append)(ToQString(result.message));
            (this->*append)((result.success ? "完成转换" : "转换失败") + m_t47->madeWith());
            m_t47->nameTakenOver();
            if (result.success && result.failedCount > 0)
                appendError(
                    QString("有 %1 个瓦片无法转换，成果在这些位置有空洞").arg(result.failedCount));
        });
}

} // namespace Sarvelt
