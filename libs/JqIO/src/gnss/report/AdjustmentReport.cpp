#include "gnss/report/AdjustmentReport.h"

#include "gnss/baselines/TaskParticipation.h"
#include "gnss/exports/PlaneResultTable.h"
#include "gnss/report/ObservationChapters.h"
#include "gnss/report/ProjectChapters.h"
#include "gnss/report/ReportDocument.h"
#include "gnss/report/ResultSections.h"

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

using Results = std::vector<const AdjustmentResult*>;

bool IsUsable(const AdjustmentResult* result)
{
    return result && result->valid && !result->canceled;
}

/// The results that belong together, the free network first. Empty without that one.
Results SelectBatch(const Results& results)
{
    const AdjustmentResult* free = nullptr;
    const AdjustmentResult* spatial = nullptr;
    const AdjustmentResult* planar = nullptr;
    for (const AdjustmentResult* result : results) {
        if (!IsUsable(result))
            continue;
        if (result->mode == AdjustmentMode::Free)
            free = result;
        else if (result->mode == AdjustmentMode::TwoDimensional)
            planar = result;
        else
            spatial = result;
    }
    if (const AdjustmentResult* governing = spatial ? spatial : planar) {
        const auto belongs = [governing](const AdjustmentResult* candidate) {
            return IsUsable(candidate) && candidate->mode == AdjustmentMode::Free &&
                   candidate->revision == governing->revision;
        };
        if (!belongs(free))
            free = governing->freeResult.get();
        if (!belongs(free))
            return {};
    }
    Results batch{free, spatial, planar};
    std::erase(batch, nullptr);
    return batch;
}

const char* ResultTitle(AdjustmentMode mode)
{
    switch (mode) {
    case AdjustmentMode::Free:
        return "三维无约束平差（自由网平差）结果";
    case AdjustmentMode::Weighted:
        return "三维约束平差（带权）结果";
    case AdjustmentMode::Rigid:
        return "三维约束平差（刚性）结果";
    default:
        return "二维约束平差结果";
    }
}

void AppendResult(std::string& body, const ReportedResult& part,
                  const JqShared::CancelCallback& cancel)
{
    body += ReportSectionHeading(part.Anchor("results"), ResultTitle(part.result.mode), 3);
    for (const auto& sections :
         {SummarySections, BaselineSections, PointSections, ControlSections}) {
        JqShared::ThrowIfCanceled(cancel);
        body += sections(part);
    }
}

} // namespace

std::string AdjustmentReportHtml(const Project& project, const ObservationQuality& quality,
                                 const Results& results, const ProjectionPlaneResult* planes,
                                 const JqShared::CancelCallback& cancel)
{
    const Results batch = SelectBatch(results);
    std::span<const BaselineGeometryRow> geometry;
    if (!batch.empty())
        geometry = batch.front()->baselineGeometry;

    std::string body = "<p>工程：" + EscapedHtml(ReportedProjectName(project)) + "</p>";
    body += OverviewSection(project, batch.empty() ? nullptr : batch.back());
    body += CoordinateSystemSection(project);
    body += ReportSectionHeading("observations", "原始观测与检核");
    body += RawObservationSection(project, geometry);
    JqShared::ThrowIfCanceled(cancel);
    body += RawCheckSection(quality);
    body += ReportSectionHeading("adjustments", "平差成果");
    if (batch.empty()) {
        body += std::ranges::any_of(results, IsUsable)
                    ? "<p>缺少同批自由网成果，请重新计算后生成完整报告。</p>"
                    : "<p>尚无有效平差成果。原始观测检核已可查看；计算后在此追加相应模式成果。</p>";
    }
    const std::string leftOut = JqAlgorithm::Gnss::FindLeftOutBaselines(project).text;
    if (!batch.empty() && !leftOut.empty())
        body += "<p>" + leftOut + "。</p>";
    for (const AdjustmentResult* result : batch)
        AppendResult(body, {project, *result, *batch.front()}, cancel);
    if (planes)
        body += PlaneResultTable(project, *planes);
    JqShared::ThrowIfCanceled(cancel);
    return WrapReportDocument("GNSS 工程平差报告", body);
}

} // namespace JqIO::Gnss
