#include "flightlayers/AnalysisBudget.h"

#include "Errors.h"

namespace JqAlgorithm {
namespace {

constexpr std::uint64_t MiB = 1 << 20, FewestSamples = 100000;

std::uint64_t Surplus(std::uint64_t amount, std::uint64_t over)
{
    return amount - std::min(amount, over);
}

} // namespace

JqDomain::FlightLayerAnalysisBudget
ComputeAnalysisBudget(const JqShared::SystemResourceSnapshot& resources, std::uint64_t totalPoints,
                      unsigned pointRecordLength)
{
    using std::to_string;
    if (resources.totalPhysicalBytes == 0 || resources.availablePhysicalBytes == 0)
        return {.summary = "无法读取可用物理内存。"};
    const std::uint64_t reserve = std::max(resources.totalPhysicalBytes / 5, 2048 * MiB);
    const std::uint64_t task = std::min(resources.totalPhysicalBytes * 3 / 5,
                                        Surplus(resources.availablePhysicalBytes, reserve));
    if (task < 512 * MiB)
        return {.systemReserveBytes = reserve,
                .taskBudgetBytes = task,
                .summary = "当前可用内存不足，单架次分析至少需要 512 MiB 安全任务预算。"};
    // A fifth of the budget, at some 366 bytes a sample.
    const std::uint64_t samples = std::min(
        std::clamp<std::uint64_t>(task / 5 * 7 / 2560, FewestSamples, 3000000), totalPoints);
    const unsigned workers =
        std::max(1, std::min(int(task / (640 * MiB)), resources.hardwareThreads - 1));
    return {true,
            reserve,
            task,
            samples,
            workers,
            "自动预算 " + to_string(task / MiB) + " MiB，分析抽样上限 " + to_string(samples) +
                " 点，并发上限 " + to_string(workers) + "；点记录长度 " +
                to_string(pointRecordLength) + " 字节。"};
}

void SamplingLimits::FollowMemory(const JqShared::SystemResourceSnapshot& now,
                                  const JqDomain::FlightLayerAnalysisResult& run,
                                  std::uint64_t samples)
{
    const std::uint64_t pressure = Surplus(now.workingSetBytes, run.resources.workingSetBytes) *
                                   100 / run.budget.taskBudgetBytes;
    previewStopped |= pressure >= 80;
    halved |= pressure >= 90;
    stopped |= pressure >= 95 || (now.availablePhysicalBytes != 0 &&
                                  now.availablePhysicalBytes < run.budget.systemReserveBytes);
    Require(!stopped || samples >= std::min(run.budget.sampleCap, FewestSamples),
            "运行时内存超过安全阈值，且已有样本不足以形成可靠诊断。请关闭其他大型任务后重试。");
}

} // namespace JqAlgorithm
