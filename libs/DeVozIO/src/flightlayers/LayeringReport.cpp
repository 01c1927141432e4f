#include "flightlayers/FlightLayerAnalysisProcessor.h"

#include "files/AtomicFile.h"
#include "pointcloud/LasSources.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <sstream>

namespace DeVozIO {
namespace {

using namespace JqDomain;

constexpr auto Fixed = JqShared::FormatFixedNumber;

struct ReportWriter {
    void Line(const auto&... pieces) { (text << ... << pieces) << '\n'; }
    void Row(const auto& first, const auto&... cells)
    {
        text << first;
        ((text << ',' << cells), ...);
        Line();
    }
    void Heading(const char* title) { Line('\n', title); }
    void Memory(const char* label, std::uint64_t bytes) { Line(label, bytes >> 20, " MiB"); }

    void Input()
    {
        Line("大疆智图点云单架次重叠分层诊断报告");
        Line(std::string(48, '='));
        Line("说明：本报告只进行分层诊断，不修改点云坐标，不代表设备参数标定结论。\n");
        Line("智图项目：", run.projectPath);
        Line("架次标识：", run.sortieId);
        Line("候选点云瓦片数：", run.lasFiles.size());
        Line("首个点云瓦片：", run.firstTile);
        Line("JLAS 点云集合：", run.jlasPath);
        Line("坐标参考：", run.coordinateReference);
        Line("点云总点数：", run.totalPoints);
        Line("分析抽样点数：", run.sampledPoints);
        Line("统计网格：", Fixed(run.gridSize, 2), " 米");
        Line("识别航带数：", run.strips.size());
        Line("有效重叠对数：", run.overlapPairs.size());
        Line("轨迹预处理：", run.trajectorySummary);
        Line("L3 输入质检：", run.l3Summary);
    }

    void Diagnosis(const FlightLayerDiagnosisSummary& diagnosis)
    {
        Heading("诊断结论");
        Line(run.conclusion);
        Heading("诊断汇总");
        Line("可用重叠对：", diagnosis.usablePairs);
        Line("稳定偏差重叠对：", diagnosis.stableOffsetPairs);
        Line("无可靠局部平面对应：", diagnosis.noReliablePlanePairs);
        Line("中位法向差不少于 0.10 米：", diagnosis.medianAtLeast10cmPairs);
        Line("P95 法向差超过 0.30 米：", diagnosis.p95Over30cmPairs);
        Line("曲面粗糙度超过 0.10 米：", diagnosis.roughnessOver10cmPairs);
        Line("可靠曲面加权中位法向差：", Fixed(diagnosis.weightedMedianNormalDifference, 4), " 米");
    }

    void Network(const FlightLayerRigidNetwork& network)
    {
        Heading("每航带唯一刚体参数网络验证");
        Line("状态：", network.state);
        if (!network.accepted)
            return Line("说明：刚体参数网络未通过独立安全验证，不生成改正预览，不写出改正点云。");
        const FlightLayerValidationFigures& blind = network.blindStatistics;
        Line(
            "规则：连通航带组最大可靠分层不超过 0.10 米时整组不改；超过 0.10 米时，每条参与航带的全部点统一应用该航带唯一的一套参数，局部小于阈值的点不单独置零。");
        Line("C 份盲验约束：", blind.count, "；中位绝对差：", Fixed(blind.medianBefore, 4), "→",
             Fixed(blind.medianAfter, 4), " 米；RMSE：", Fixed(blind.rmseBefore, 4), "→",
             Fixed(blind.rmseAfter, 4), " 米。");
        Line("说明：当前只生成只读改正预览，不写出改正点云。");
        Heading("每航带唯一参数（零均值相对基准）");
        Line("航带,参与求解,中心高程改正(m),等效横滚角(°),等效俯仰角(°)");
        for (const FlightLayerStripParameters& strip : network.stripParameters)
            Row(strip.stripIndex + 1, strip.participates ? "是" : "否",
                Fixed(strip.heightCorrection, 6), Fixed(strip.equivalentRoll, 6),
                Fixed(strip.equivalentPitch, 6));
        Line(
            "说明：参数单元是按 GPS 时间识别的逻辑航带，不是 LAS 瓦片；等效角仅表示当前稳定平面约束可观测的高程倾斜，不是设备安装角标定成果。");
    }

    void Navigation(const SmrmsgAccuracySummary& accuracy)
    {
        Heading("SMRMSG 导航精度");
        if (!accuracy.available)
            return Line("未形成可用的导航精度汇总。");
        Line("位置水平/高程 RMS P95：", Fixed(accuracy.horizontalP95, 4), " / ",
             Fixed(accuracy.verticalP95, 4), " 米");
        Line("姿态横滚/俯仰/航向 RMS P95：", Fixed(accuracy.rollP95, 3), " / ",
             Fixed(accuracy.pitchP95, 3), " / ", Fixed(accuracy.headingP95, 3), " 角分");
    }

    void Resources()
    {
        Heading("资源与约束记录");
        Memory("物理内存：", run.resources.totalPhysicalBytes);
        Memory("可用内存：", run.resources.availablePhysicalBytes);
        Memory("初始进程工作集：", run.resources.workingSetBytes);
        Memory("分析峰值工作集：", run.peakWorkingSetBytes);
        Memory("任务预算：", run.budget.taskBudgetBytes);
        Memory("系统保留：", run.budget.systemReserveBytes);
        Line("并发上限：", run.budget.concurrency);
        Line("候选样本数：", run.sampledPoints);
        Line("采用可靠局部平面约束数：", run.adoptedPlaneConstraints);
        Line("自动降载次数：", run.autoDownscaleCount);
        Line("自动预算摘要：", run.budget.summary);
    }

    void AllPairs()
    {
        Heading("航带稳定局部平面法向残差");
        Line(
            "航带1,航带2,候选公共格,可靠局部面,拒绝公共格,支持不足,拟合不合格,法向不一致,距离离群,抽样点,中位法向差(m),MAD(m),RMSE(m),P95绝对法向差(m),局部面粗糙度(m),中位法向夹角(°)");
        for (const FlightLayerOverlapPair& pair : run.overlapPairs)
            Row(pair.firstStrip + 1, pair.secondStrip + 1, pair.candidateCells, pair.reliablePlanes,
                pair.rejectedCells, pair.insufficientSupport, pair.fitFailed,
                pair.normalInconsistent, pair.distanceOutliers, pair.samplePoints,
                Fixed(pair.medianNormalDifference, 5), Fixed(pair.mad, 5), Fixed(pair.rmse, 5),
                Fixed(pair.p95NormalDifference, 5), Fixed(pair.roughness, 5),
                Fixed(pair.medianNormalAngle, 3));
    }

    void WorstPairs(std::vector<FlightLayerOverlapPair> pairs)
    {
        std::erase_if(pairs, std::not_fn(&FlightLayerOverlapPair::reliable));
        if (pairs.empty())
            return;
        std::ranges::stable_sort(pairs, std::greater(), [](const auto& pair) {
            return std::pair(pair.p95NormalDifference, pair.reliablePlanes);
        });
        pairs.resize(std::min<std::size_t>(pairs.size(), 5));
        Heading("重点异常航带（按可靠曲面 P95 法向差排序，最多 5 对）");
        Line("航带1,航带2,可靠曲面,中位法向差(m),MAD(m),P95绝对法向差(m),曲面粗糙度(m)");
        for (const FlightLayerOverlapPair& pair : pairs)
            Row(pair.firstStrip + 1, pair.secondStrip + 1, pair.reliablePlanes,
                Fixed(pair.medianNormalDifference, 5), Fixed(pair.mad, 5),
                Fixed(pair.p95NormalDifference, 5), Fixed(pair.roughness, 5));
        Line(
            "说明：在全重叠区逐5米公共格建立约15/25/35米自适应局部切平面；邻域扩大仅在法向稳定时采用。当前不运行参数求解。");
    }

    void Warnings()
    {
        if (!run.warnings.empty())
            Heading("告警与限制");
        for (const std::string& warning : run.warnings)
            Line("- ", warning);
    }

    const FlightLayerAnalysisResult& run;
    std::ostringstream text;
};

std::string LayeringReportText(const FlightLayerAnalysisResult& analysis)
{
    ReportWriter report{analysis};
    report.Input();
    report.Diagnosis(analysis.diagnosis);
    report.Network(analysis.rigidNetwork);
    report.Navigation(analysis.navigationAccuracy);
    report.Resources();
    report.AllPairs();
    report.WorstPairs(analysis.overlapPairs);
    report.Warnings();
    return report.text.str();
}

} // namespace

FlightLayerReportResult
FlightLayerAnalysisProcessor::ExportReport(const FlightLayerAnalysisResult& analysis,
                                           const std::string& path) const
{
    FlightLayerReportResult result{.path = AbsoluteCloudPath(path)};
    result.success = JqShared::Attempt(&result.message, [&] {
        Require(!result.path.empty(), "报告输出路径为空。");
        Require(analysis.success, "只有成功完成的诊断结果可以导出报告。");
        JqIO::AtomicFile file(ToQString(result.path));
        Require(file.isOpen(), "无法创建诊断报告：" + file.errorString());
        file.write(QByteArray::fromStdString(LayeringReportText(analysis)));
        if (!file.Commit())
            ThrowRuntimeError("写入诊断报告失败：" + file.errorString());
        result.message = "诊断报告已导出：" + result.path;
    });
    return result;
}

} // namespace DeVozIO
