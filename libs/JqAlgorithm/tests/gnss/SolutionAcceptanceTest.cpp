#include "gnss/baselines/SolutionAcceptance.h"

#include "gnss/TaskProject.h"
#include "gnss/baselines/ProcessingSettingsCheck.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqTest::GoodSolution;

constexpr char LowRatio[] = "Ratio 未达到固定解阈值或统计缺失";

TEST(SolutionAcceptance, NamesEveryIssueInOrder)
{
    const auto recordPoint = [](Baseline& b, const char* engine) {
        b.source = engine;
        b.observationMode = "PpkPoint";
        b.hasRatio = false;
        b.fixedEpochs = 1;
    };
    const struct {
        std::function<void(Baseline&)> change;
        std::vector<std::string> issues;
    } cases[] = {
        {[](auto& b) { b.solutionStatus = "fixed", b.rms = 0.05, b.ratio = 2; }, {}},
        {[](auto& b) { b.fixedEpochs = 5, b.satellites = 4; }, {}},
        {[](auto& b) { b.solutionStatus = "Float", b.ratio = b.fixedEpochs = 0, b.satellites = 3; },
         {"浮点解，尚未通过整数固定检核", "结果可用卫星少于 4 颗"}},
        {[](auto& b) { b.rms = 0.0501; }, {"相位残差 RMS 0.0501 m 超过当前解算检查值 0.05 m"}},
        {[](auto& b) { b.rms = NAN; }, {"未返回有效相位残差 RMS"}},
        {[](auto& b) { b.ratio = 1.99, b.fixedEpochs = 4; },
         {LowRatio, "固定历元仅 4 个，少于 5 个检查要求"}},
        {[](auto& b) { b.ratioThreshold = 10; }, {LowRatio}},
        {[&](auto& b) { recordPoint(b, "Jq PPK Batch 1"); }, {}},
        {[&](auto& b) { recordPoint(b, "another"); }, {LowRatio}},
        {[&](auto& b) { recordPoint(b, "HBC PPK 3.1.0.0"), b.hasRms = false; },
         {"未返回有效内核位置 RMS"}},
        {[](auto& b) {
             b.hasSegmentConsistency = b.segmentConsistencyConflict = true;
             b.segmentMaximumDifferenceMeters = 0.061234;
         },
         {"固定后分段复核：向量最大差 61.23 mm 超过 50 mm，请结合重复基线和环检核人工处理"}},
        {[](auto& b) {
             b.hasSegmentConsistency = b.segmentConsistencyConflict = true;
             b.segmentMaximumDifferenceMeters = 0.048;
         },
         {"固定后分段复核：向量最大差 48.00 mm 接近 50 mm，请结合重复基线和环检核人工处理"}},
        {[](auto& b) { b.hasSegmentConsistency = b.segmentConsistencyConflict = true; },
         {"固定后分段复核：前后时段的向量不一致，请结合重复基线和环检核人工处理"}},
        {[](auto& b) { b.covariance = {1, 2, 0, 4, 0, 1}; }, {"基线向量或协方差无效"}},
        {[](auto& b) { b.delta[1] = INFINITY; }, {"基线向量或协方差无效"}},
    };
    for (const auto& c : cases) {
        BaselineTask task{.result = GoodSolution()};
        c.change(task.result);
        EXPECT_EQ(CheckTaskSolution({}, task), c.issues) << &c - cases;
    }
}

TEST(SolutionAcceptance, ATaskIsJudgedStrictlyAndByItsOwnThreshold)
{
    Project project;
    Baseline solution = GoodSolution();
    solution.id = "A-B";
    solution.ratio = 2.9;
    solution.satellites = 0;
    EXPECT_EQ(AssessBaselineQuality(project, solution).status, "合格"); // imported

    project.tasks.push_back({.id = "A-B", .hasOwnSettings = true});
    project.tasks[0].processingSettings.options["pos2-arthres"] = "3";
    EXPECT_EQ(AssessBaselineQuality(project, solution).message,
              LowRatio + std::string("；结果可用卫星少于 4 颗"));
    EXPECT_EQ(AssessTaskQuality(project, project.tasks[0]).message, "尚无解算结果");
    project.tasks[0].hasResult = true;
    EXPECT_EQ(AssessTaskQuality(project, project.tasks[0]).message,
              "解算输入或引擎已变化，上次结果需要重新处理");

    solution.hasRatio = false;
    EXPECT_EQ(AssessBaselineQuality(project, solution).message,
              "缺少解类型、Ratio 或 RMS，无法完成单条验收");
}

TEST(SolutionAcceptance, ATrajectoryNeedsMoreThanNineTenthsOfItsEpochs)
{
    const auto assess = [](int good, int all) {
        return AssessBaselineQuality(
            {}, {.observationMode = "Kinematic", .solutionEpochs = all, .qualifiedEpochs = good});
    };
    EXPECT_TRUE(assess(91, 100).qualified);
    EXPECT_TRUE(assess(90, 100).failed);
    EXPECT_EQ(assess(2, 3).message,
              "PPK 实际合格历元 2/3（66.67%），要求超过 90%；轨迹不参与静态网平差");
    EXPECT_EQ(assess(0, 0).status, "待检核");
}

TEST(ProcessingSettingsCheck, Options)
{
    const struct {
        const char* key;
        const char* value;
        const char* fault;
    } cases[] = {
        {"pos1-elmask", "89.9", ""},
        {"pos1-elmask", "90", "截止高度角必须小于 90 度"},
        {"pos1-navsys", "0", "解算参数必须大于零：pos1-navsys"},
        {"pos1-navsys", "128", "解算枚举参数无效：pos1-navsys"},
        {"pos2-armode", "1.5", "解算枚举参数无效：pos2-armode"},
        {"pos2-arthres", "-1", "解算参数必须为有限非负数：pos2-arthres"},
        {"pos2-arthresmax", "0", "解算参数必须大于零：pos2-arthresmax"},
        {"stats-errphase", "inf", "解算参数必须为有限非负数：stats-errphase"},
        {"out-file", "x", "不支持的解算选项：out-file"},
        {"static-frequency", "lc", ""},
        {"static-frequency", "l1", "静态解算方式仅支持自动或 Lc"},
        {"ppk-engine", "", "PPK 引擎仅支持 native 或 dll"},
    };
    for (const auto& c : cases) {
        ProcessingSettings settings;
        settings.options[c.key] = c.value;
        EXPECT_EQ(ValidateProcessingSettings(settings), c.fault);
    }
}

TEST(ProcessingSettingsCheck, TemplateAndLimits)
{
    EXPECT_EQ(ValidateProcessingSettings({.interval = 3600, .startGps = 5, .traceLevel = 5}), "");
    EXPECT_EQ(ValidateProcessingSettings({.templateVersion = "2"}), "解算模板版本不支持");
    EXPECT_EQ(ValidateProcessingSettings({.options = {}}), "解算参数不完整");
    for (const ProcessingSettings& settings :
         {ProcessingSettings{.interval = 3600.5}, ProcessingSettings{.interval = NAN},
          ProcessingSettings{.traceLevel = -1}, ProcessingSettings{.startGps = 5, .endGps = 5}})
        EXPECT_EQ(ValidateProcessingSettings(settings), "采样间隔、时段或日志级别无效");
}

} // namespace
