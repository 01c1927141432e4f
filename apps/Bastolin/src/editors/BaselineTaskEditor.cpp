#include "editors/BaselineTaskEditor.h"

#include "editors/BaselineEditor.h"
#include "editors/EditorTexts.h"
#include "editors/ObservationFields.h"
#include "editors/PpkBaseGroup.h"
#include "editors/RecordPointEditor.h"
#include "forms/Layouts.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/SolutionAcceptance.h"
#include "tables/GnssTexts.h"

#include <QCheckBox>
#include <QDesktopServices>
#include <QDialog>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QUrl>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

void ShowConfiguration(QWidget* window, const QString& configuration)
{
    auto* text = new QPlainTextEdit(configuration);
    text->setReadOnly(true);
    auto* dialog = new QDialog(window);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle("解算完整配置");
    dialog->setLayout(RoVuzizUi::Column({text}));
    dialog->resize(720, 600);
    dialog->open();
}

} // namespace

BaselineTaskEditor::BaselineTaskEditor(GnssContext& context, PropertyTree& tree,
                                       const BaselineTask& task)
    : PropertyEditor(context, tree)
{
    const ObservationFile* rover = JqAlgorithm::Gnss::FindObservationFile(project(), task.toFile);
    const bool kinematic = rover && rover->mode == ObservationMode::Kinematic;
    if (JqAlgorithm::Gnss::IsKinematicTask(task, rover))
        AddPpkBaseCoordinateGroup(tree, controller(), task.fromFile, &task);

    m_group = tree.addGroup("基线处理");
    tree.addValue(m_group, "起点", ToQString(task.from));
    if (!kinematic)
        tree.addValue(m_group, "终点", ToQString(task.to));
    addStateRows(task);
    if (kinematic)
        new RecordPointEditor(context, tree, m_group, "终点", {task.toFile, task.recordIndex},
                              ToQString(task.to));
    addProcessingRows(task);
    if (task.hasResult) {
        addEpochRows(task.result);
        addFitRows(task.result);
    }
    addButtons(task);

    addQualityHints(task);
    if (rover && task.recordIndex > 0 && task.recordIndex <= std::ssize(rover->occupations)) {
        Row* group = tree.addGroup("记录点观测");
        tree.addValue(group, "所属动态文件", ToQString(rover->name));
        tree.addValue(group, "记录序号", QString::number(task.recordIndex));
    }
    addHistoryGroups(task);
}

void BaselineTaskEditor::addStateRows(const BaselineTask& task)
{
    const bool failed = task.state == "失败";
    QString status = failed ? "处理失败" : "未解算";
    QString result = "无";
    if (task.hasResult) {
        status = failed ? "重算失败" : ToQString(controller().BaselineQuality(task).status);
        result = task.current ? "有效" : "待重算";
    }
    tree().addValue(m_group, "状态", status);
    tree().addValue(m_group, "处理记录", ToQString(task.state));
    tree().addValue(m_group, "参与依据", ToQString(task.adjustmentReason));
    tree().addValue(m_group, "已有成果", result);
    tree().addValue(m_group, failed ? "失败原因" : "说明", ToQString(task.message));
}

void BaselineTaskEditor::addProcessingRows(const BaselineTask& task)
{
    auto* allowed = new QCheckBox;
    allowed->setObjectName("gnssTaskProcessingEnabled");
    allowed->setChecked(task.processingEnabled);
    tree().addEditor(m_group, "允许处理", allowed);
    connect(allowed, &QCheckBox::toggled, this, [this, id = task.id](bool enabled) {
        if (!state().isLocked())
            state().finishEdit(controller().SetTaskProcessingEnabled(id, enabled));
    });
    tree().addValue(m_group, "共同起点 UTC", FormatUtcDateTime(ToQString(task.startUtc)));
    tree().addValue(m_group, "共同终点 UTC", FormatUtcDateTime(ToQString(task.endUtc)));
}

void BaselineTaskEditor::addEpochRows(const Baseline& result)
{
    const auto addCount = [this](const char* label, int count) {
        tree().addValue(m_group, label, QString::number(count));
    };
    tree().addValue(m_group, "实际模式", ToQString(result.frequencyMode));
    addCount("卫星数", result.satellites);
    addCount("解算历元", result.solutionEpochs);
    addCount("固定历元", result.fixedEpochs);
    if (IsRecordPointSolution(result))
        tree().addValue(m_group, "点内合格历元",
                        QString("%1/%2").arg(result.qualifiedEpochs).arg(result.solutionEpochs));
    if (!IsTrajectorySolution(result))
        return;
    if (result.solutionEpochs > 0)
        tree().addValue(
            m_group, "实际历元合格率",
            FormatNumberText(100.0 * result.qualifiedEpochs / result.solutionEpochs, 2) + "%");
    if (result.expectedEpochs > 0) {
        addCount("应有轨迹历元", result.expectedEpochs);
        addCount("缺少轨迹历元", std::max(result.expectedEpochs - result.solutionEpochs, 0));
    }
}

void BaselineTaskEditor::addFitRows(const Baseline& result)
{
    if (!result.hasRatio)
        tree().addValue(m_group, "Ratio", "未提供");
    tree().addValue(m_group,
                    JqAlgorithm::Gnss::IsPpkLibrarySolution(result) ? "位置 RMS (m)" : "RMS (m)",
                    result.hasRms ? FormatNumberText(result.rms) : "未返回");
    if (result.source == JqAlgorithm::Gnss::PpkBatchEngine && IsRecordPointSolution(result)) {
        tree().addValue(m_group, "Ratio 用途", "诊断；固定状态由整数一致性及质量检核确定");
    } else if (result.hasRatioDiagnostics) {
        tree().addValue(m_group, "Ratio 阈值", FormatNumberText(result.ratioThreshold));
        tree().addValue(m_group, "候选 Ratio 1/2",
                        FormatNumberText(result.previousRatio1) + " / " +
                            FormatNumberText(result.previousRatio2));
    }
}

void BaselineTaskEditor::addButtons(const BaselineTask& task)
{
    if (task.lastAttemptDirectory != task.outputDirectory)
        addFolderButton("打开最近一次处理日志", "log", task.lastAttemptDirectory);
    addFolderButton("打开解算输出目录", "open", task.outputDirectory);
    if (!task.configuration.empty())
        connect(tree().addButton(m_group, "查看成果对应配置", "settings"), &QPushButton::clicked,
                this, [this, text = ToQString(task.configuration)] {
                    ShowConfiguration(&context().window, text);
                });
}

void BaselineTaskEditor::addFolderButton(const QString& text, const QString& icon,
                                         const std::string& folder)
{
    if (folder.empty())
        return;
    connect(tree().addButton(m_group, text, icon), &QPushButton::clicked, this,
            [path = ToQString(folder)] { QDesktopServices::openUrl(QUrl::fromLocalFile(path)); });
}

void BaselineTaskEditor::addQualityHints(const BaselineTask& task)
{
    if (!HasCurrentResult(task))
        return;
    Row* group = tree().addGroup("网络检核提示");
    for (const std::string& issue : task.qualityIssues)
        tree().addValue(group, "提示", ToQString(issue));
    if (task.qualityIssues.empty())
        tree().addValue(group, "提示", "未发现当前可检核项目的异常，完整评定仍需结合规范报告");
}

void BaselineTaskEditor::addHistoryGroups(const BaselineTask& task)
{
    const Baseline& result = task.result;
    if (!result.processingAttempts.empty()) {
        Row* group = tree().addGroup("自动解算过程", false);
        for (int number = 0; const std::string& attempt : result.processingAttempts)
            tree().addValue(group, "尝试 " + QString::number(++number), ToQString(attempt));
    }
    if (!result.excludedSatellites.empty()) {
        Row* group = tree().addGroup("自动剔除卫星", false);
        for (const std::string& satellite : result.excludedSatellites)
            tree().addValue(group, ToQString(satellite), "仅对本条基线生效");
    }
    if (task.hasResult && !task.current) {
        Row* group = tree().addGroup("上次解算结果（待重算）");
        AddVectorRows(tree(), group, result.delta);
        for (int i = 0; const char* label : {"Cxx", "Cxy", "Cxz", "Cyy", "Cyz", "Czz"})
            tree().addValue(group, label, FormatCovariance(result.covariance[i++]));
    }
}

} // namespace DuVazuVa
