#include "coordinates/ParameterFileController.h"

#include "Errors.h"
#include "app/LastDirectory.h"
#include "app/ProgramFolders.h"
#include "coordinates/ParameterSummary.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "files/AtomicFile.h"
#include "forms/Choosers.h"
#include "text/Utf8.h"

#include <QFileInfo>
#include <QMessageBox>

namespace RoVuzizUi {

using namespace JqDomain;

namespace {

constexpr char T47Filter[] = "T47 参数文件 (*.T47);;所有文件 (*.*)";
constexpr char JobKey[] = "ConversionParameter.Job";

/// People also copy another set over the project's; that one has served nobody here.
QString VersionOfDefaultFile()
{
    return QFileInfo(DefaultT47ParameterFilePath()).lastModified().toString(Qt::ISODateWithMs);
}

QVariantList JobsOfDefaultParameters()
{
    const auto stored = JqShared::OpenLastDirectorySettings().value(JobKey).toList();
    return stored.value(0) == VersionOfDefaultFile() ? stored.value(1).toList() : QVariantList();
}

} // namespace

QString DefaultT47ParameterFilePath()
{
    return JqShared::SystemDirectoryPath() + "/ConversionParameter.T47";
}

QString NameOfDefaultParameters()
{
    const QString path = DefaultT47ParameterFilePath();
    const auto loaded = JqWorkflow::T47ParameterWorkflow::LoadParameterFile(ToUtf8StdString(path));
    return (loaded.origin.empty() ? path : ToQString(loaded.origin)).section('/', -2);
}

QString NameOfParameters(const QString& path)
{
    return path == DefaultT47ParameterFilePath() ? NameOfDefaultParameters()
                                                 : path.section('/', -2);
}

JobData JobOfDefaultParameters()
{
    return JobData::Restored(JobsOfDefaultParameters().value(0));
}

void ParameterFileController::loadDefaultParameters()
{
    auto& [panel, log] = m_context;
    const QString path = DefaultT47ParameterFilePath();
    panel.setParameterFile(path);
    if (!QFileInfo::exists(path))
        return log.appendLog("当前工程默认 T47 文件不存在，可直接导入控制点后计算或读入已有 T47。");
    const auto loaded = JqWorkflow::T47ParameterWorkflow::LoadParameterFile(ToUtf8StdString(path));
    if (!loaded.success)
        return log.appendError(ToQString(loaded.message) + "：" + path);
    panel.adoptParameters(loaded.parameters);
    panel.jobs().adoptFile(loaded.origin.empty() ? path : ToQString(loaded.origin),
                           JobsOfDefaultParameters());
    m_projectVersion = VersionOfDefaultFile();
    panel.noteProjectParameters();
    noteStored();
    log.appendLog(QString("已读取当前工程默认 T47 参数文件：%1").arg(path));
}

bool ParameterFileController::importT47Parameters()
{
    auto& [panel, log] = m_context;
    const QString path =
        ChooseOpenFile(&panel, {"选择 T47 参数文件", T47Filter, "T47ParameterFile"});
    if (path.isEmpty())
        return false;
    if (const QFileInfo file(path); file.suffix().toUpper() != "T47" || !file.isFile()) {
        log.appendError("未执行 T47 参数导入：参数文件无效：" + path);
        return false;
    }
    const auto loaded = JqWorkflow::T47ParameterWorkflow::LoadParameterFile(ToUtf8StdString(path));
    log.appendLog(QString("T47 参数导入已执行：%1").arg(path));
    if (!loaded.success) {
        panel.resetParameters(); // half a set must not convert anything
        panel.setParameterFile(path);
        log.appendError(ToQString(loaded.message));
        return false;
    }
    panel.setParameterFile(path);
    panel.adoptParameters(loaded.parameters);
    panel.jobs().adoptFile(path);
    noteStored();
    if (loaded.parameters.model == ConversionModel::SevenParameter)
        log.appendLog(ToQString(loaded.message));
    return true;
}

void ParameterFileController::applyParametersToProject()
{
    const QString path = DefaultT47ParameterFilePath();
    if (auto saved = saveCurrentParameters(path, m_context.panel.jobs().setName());
        !saved.success) {
        if (m_context.panel.parameters().refusal.empty()) // an administrator may have installed it
            saved.message += "。请用“参数另存为”存到别的文件夹，或请管理员开放该文件夹的写入权限。";
        return reportSaveFailure("应用当前参数到本项目失败：%1", saved.message);
    }
    m_context.panel.setParameterFile(path);
    m_context.panel.noteProjectParameters();
    m_projectVersion = VersionOfDefaultFile();
    rememberJob();
    noteStored();
    m_context.log.appendLog(QString("已将当前 T47 参数应用到本项目：%1").arg(path));
}

void ParameterFileController::rememberJob() const
{
    // Another window may have stored its own since.
    if (const auto& panel = m_context.panel;
        panel.showsProjectSet() && m_projectVersion == VersionOfDefaultFile())
        JqShared::OpenLastDirectorySettings().setValue(
            JobKey, QVariantList{VersionOfDefaultFile(), QVariant(panel.jobs().stored())});
}

void ParameterFileController::saveParametersAs()
{
    const QString path =
        ChooseSaveFile(&m_context.panel, {"另存 T47 参数文件", T47Filter, "T47ParameterSave",
                                          "ConversionParameter.T47"});
    if (path.isEmpty())
        return;
    if (const auto saved = saveCurrentParameters(path, path.section('/', -2)); !saved.success)
        return reportSaveFailure("T47 参数另存失败：%1", saved.message);
    m_context.panel.setParameterFile(path);
    m_context.panel.jobs().nameSet(path);
    noteStored();
    m_context.log.appendLog(QString("T47 参数已另存为：%1").arg(path));
}

bool ParameterFileController::hasStoredParameters() const
{
    return currentSet() == m_stored;
}

/// A meridian that is typed for a set without one, or still missing, makes it no other set.
const T47ParameterSet& ParameterFileController::currentSet() const
{
    const auto& adopted = m_context.panel.lastAdopted().set;
    const auto& converting = m_context.panel.parameters();
    return !converting || converting.set.model == adopted.model ? adopted : converting.set;
}

FileWriteResult ParameterFileController::saveCurrentParameters(const QString& path,
                                                               const QString& origin)
{
    const auto& panel = m_context.panel;
    const auto& [set, refusal] = panel.parameters();
    if (!refusal.empty())
        return JqShared::Failed<FileWriteResult>(refusal);
    if (!JqIO::EnsureParentDirectory(path))
        return JqShared::Failed<FileWriteResult>("无法创建参数文件目录：" +
                                                 ToUtf8StdString(QFileInfo(path).absolutePath()));
    return JqWorkflow::T47ParameterWorkflow::SaveParameterFile(
        {ToUtf8StdString(path), set, panel.centralMeridianText(),
         JqAlgorithm::FormatParameterSummary(set), ToUtf8StdString(origin)});
}

void ParameterFileController::reportSaveFailure(const QString& pattern, const std::string& reason)
{
    m_context.log.appendError(pattern.arg(ToQString(reason)));
    QMessageBox::information(&m_context.panel, "保存失败", ToQString(reason));
}

} // namespace RoVuzizUi
