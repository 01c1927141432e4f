#include "gnss/baselines/SolutionAcceptance.h"

#include "gnss/Matrix3.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"
#include "text/NumberText.h"

#include <algorithm>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;
using JqShared::FormatFixedNumber;

namespace {

constexpr double MaxRms = 0.05;
constexpr int MinFixedEpochs = 5;
constexpr int MinSatellites = 4;
constexpr double MinQualifiedShare = 0.9; // to be exceeded

const ProcessingSettings& SettingsOf(const Project& project, const BaselineTask* task)
{
    return task ? EffectiveProcessingSettings(project, *task) : project.processingSettings;
}

bool PassesRatioTest(const Baseline& baseline, const ProcessingSettings& settings)
{
    const double threshold = baseline.ratioThreshold > 0
                                 ? baseline.ratioThreshold
                                 : OptionNumber(settings.options.at("pos2-arthres")).value_or(0);
    return baseline.hasRatio && std::isfinite(baseline.ratio) && baseline.ratio >= threshold;
}

bool NeedsRatioTest(const Baseline& baseline)
{
    return !IsPpkLibrarySolution(baseline) &&
           !(baseline.source == PpkBatchEngine && IsRecordPointSolution(baseline));
}

std::vector<std::string> FindIssues(const Baseline& baseline, const ProcessingSettings& settings,
                                    bool strict)
{
    std::vector<std::string> issues;
    const bool fixed = IsFixedSolution(baseline);
    if (!fixed)
        issues.push_back("浮点解，尚未通过整数固定检核");

    const std::string rmsLabel = IsPpkLibrarySolution(baseline) ? "内核位置 RMS" : "相位残差 RMS";
    if (!baseline.hasRms || !std::isfinite(baseline.rms))
        issues.push_back("未返回有效" + rmsLabel);
    else if (baseline.rms > MaxRms)
        issues.push_back(rmsLabel + " " + FormatFixedNumber(baseline.rms, 4) +
                         " m 超过当前解算检查值 0.05 m");

    if (fixed && NeedsRatioTest(baseline) && !PassesRatioTest(baseline, settings))
        issues.push_back("Ratio 未达到固定解阈值或统计缺失");
    if (fixed && strict && !IsRecordPointSolution(baseline) &&
        baseline.fixedEpochs < MinFixedEpochs)
        issues.push_back("固定历元仅 " + std::to_string(baseline.fixedEpochs) + " 个，少于 " +
                         std::to_string(MinFixedEpochs) + " 个检查要求");
    if (baseline.hasSegmentConsistency && baseline.segmentConsistencyConflict) {
        const double difference = baseline.segmentMaximumDifferenceMeters * 1000;
        issues.push_back(
            difference == 0 // unknown
                ? "固定后分段复核：前后时段的向量不一致，请结合重复基线和环检核人工处理"
                : "固定后分段复核：向量最大差 " + FormatFixedNumber(difference, 2) +
                      (difference < 50 ? " mm 接近 50 mm" : " mm 超过 50 mm") +
                      "，请结合重复基线和环检核人工处理");
    }
    if (strict && baseline.satellites < MinSatellites)
        issues.push_back("结果可用卫星少于 4 颗");
    if (!AllFinite(baseline.delta) || !IsUsableCovariance(baseline.covariance))
        issues.push_back("基线向量或协方差无效");
    return issues;
}

BaselineQualityAssessment Judged(bool qualified, std::string message)
{
    return {qualified ? "合格" : "不合格", std::move(message), qualified, !qualified};
}

BaselineQualityAssessment AssessTrajectory(const Baseline& baseline)
{
    const int good = baseline.qualifiedEpochs;
    const int all = baseline.solutionEpochs;
    if (all <= 0)
        return {"待检核", "旧轨迹缺少 PPK 实际历元统计，请重算", false, true};
    return Judged(double(good) / all > MinQualifiedShare,
                  "PPK 实际合格历元 " + std::to_string(good) + "/" + std::to_string(all) + "（" +
                      FormatFixedNumber(good * 100.0 / all, 2) +
                      "%），要求超过 90%；轨迹不参与静态网平差");
}

BaselineQualityAssessment Assess(const Project& project, const Baseline& baseline,
                                 const BaselineTask* task)
{
    if (IsTrajectorySolution(baseline))
        return AssessTrajectory(baseline);
    if (baseline.solutionStatus.empty() || !baseline.hasRms ||
        !(baseline.hasRatio || IsPpkLibrarySolution(baseline)))
        return Judged(false, "缺少解类型、Ratio 或 RMS，无法完成单条验收");

    std::string message;
    for (const auto& issue : FindIssues(baseline, SettingsOf(project, task), task != nullptr))
        message += (message.empty() ? "" : "；") + issue;
    if (!message.empty())
        return Judged(false, message);
    return Judged(true, "单条解算指标合格；重复基线及同步环等检核请在对应结果中查看并人工处理");
}

} // namespace

BaselineQualityAssessment AssessBaselineQuality(const Project& project, const Baseline& baseline)
{
    return Assess(project, baseline, FindBaselineTask(project, baseline.id));
}

std::vector<std::string> CheckTaskSolution(const Project& project, const BaselineTask& task)
{
    return FindIssues(task.result, EffectiveProcessingSettings(project, task), true);
}

BaselineQualityAssessment AssessTaskQuality(const Project& project, const BaselineTask& task)
{
    if (!task.hasResult)
        return Judged(false, "尚无解算结果");
    if (!task.current)
        return {"待重算", "解算输入或引擎已变化，上次结果需要重新处理"};
    return Assess(project, task.result, &task);
}

bool IsPpkLibrarySolution(const Baseline& baseline)
{
    return (baseline.source == "CHC PPK 2.0.8641.32877" || baseline.source == "HBC PPK 3.1.0.0") &&
           (IsRecordPointSolution(baseline) || IsTrajectorySolution(baseline));
}

bool IsFixedSolution(const Baseline& baseline)
{
    return std::ranges::equal(baseline.solutionStatus, std::string_view("fixed"), {},
                              [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; });
}

bool IsUsableCovariance(const Covariance& covariance)
{
    const auto [xx, xy, xz, yy, yz, zz] = covariance;
    const double determinant =
        xx * (yy * zz - yz * yz) - xy * (xy * zz - xz * yz) + xz * (xy * yz - xz * yy);
    // Near singularity the two tests may round apart, and the network refuses what it can't factor.
    return AllFinite(covariance) && xx > 0 && xx * yy - xy * xy > 0 && determinant > 0 &&
           WhiteningMatrix(covariance);
}

} // namespace JqAlgorithm::Gnss
