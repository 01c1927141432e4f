#include "FindRecord.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/conversion/ResultWarnings.h"
#include "gnss/report/ResultSections.h"
#include "text/AngleText.h"

namespace JqIO::Gnss {

using namespace JqDomain::Gnss;

namespace {

constexpr int PlaneDecimals = 4;

std::string OptionalAngleText(double degrees, bool exists, int degreeWidth)
{
    return exists ? JqShared::FormatDms(degrees, degreeWidth) : NoValue;
}

/// Stands above every table of coordinates: the client must not take such heights for results.
std::string HeightWarning(const AdjustmentResult& result)
{
    return result.heightConstrained ? "" : ReportWarning(UnusableHeightsNote);
}

std::string GeodeticSection(const ReportedResult& part)
{
    const bool positioned = part.result.positioned;
    const bool hasHeights = positioned && part.result.heightConstrained;
    const std::string prefix = part.IsFree() ? "近似" : "";
    ReportTable table(
        {"点号", prefix + "纬度 B (°′″)", prefix + "经度 L (°′″)", prefix + "大地高 h (m)"});
    for (const AdjustedPoint& point : part.result.points) {
        const auto& [b, l, h] = point.geodetic;
        table.Row({point.name, OptionalAngleText(b, positioned, 2),
                   OptionalAngleText(l, positioned, 3), OptionalNumberText(h, hasHeights)});
    }
    std::string note = part.IsFree() ? "自由网经纬度及大地高为近似定位成果；" : "";
    note += "B 采用 00°00′00.00000″、L 采用 000°00′00.00000″ 格式，h 为大地高，不是正常高 H。";
    if (!positioned)
        note += "缺少地心定位基准，无法输出大地坐标。";
    return part.Heading("coordinates", "大地坐标成果（B / L / h）") + ReportNote(note) +
           HeightWarning(part.result) + table.Html();
}

std::string TargetSection(const ReportedResult& part)
{
    const auto& plane = part.result.coordinateSystem;
    const bool hasHeights = part.result.positioned && part.result.heightConstrained;
    const bool normalHeights = JqDomain::HasTargetConversion(plane);
    ReportTable table({"点号", "源大地高 h (m)",
                       plane.northPositive ? "北坐标 X (m)" : "南坐标 X (m)",
                       plane.eastPositive ? "东坐标 Y (m)" : "西坐标 Y (m)",
                       normalHeights ? "正常高 H (m)" : "高程 H（大地高）(m)"});
    for (const AdjustedPoint& point : part.result.points) {
        const std::string ellipsoidal =
            OptionalNumberText(point.geodetic[2], hasHeights, PlaneDecimals);
        table.Row({point.name, ellipsoidal,
                   OptionalNumberText(point.plane[0], point.hasPlane, PlaneDecimals),
                   OptionalNumberText(point.plane[1], point.hasPlane, PlaneDecimals),
                   point.hasHeight || normalHeights
                       ? OptionalNumberText(point.plane[2], point.hasHeight, PlaneDecimals)
                       : ellipsoidal});
    }
    const char* constraint = part.IsPlanar() ? "二维约束" : "三维约束";
    const std::string kind = part.IsFree() ? "无约束" : constraint;
    return part.Heading("target-coordinates", "目标坐标成果（" + kind + "）") + "<p>中央子午线：" +
           OptionalAngleText(plane.centralMeridian, plane.configured, 3) + "；投影面高：" +
           OptionalNumberText(plane.projectionHeight, plane.configured) + " m。" +
           (part.IsPlanar()            ? "按坐标系设置计算。"
            : HasFourParameters(plane) ? "平面坐标已按坐标系设置中的四参数转换。"
                                       : "按测区中心经度统一选择标准三度带，投影面高为 0 m。") +
           (normalHeights ? "高程列显示正常高 H。"
                          : "未配置正常高模型，高程 H 列显示源大地高 h。") +
           "</p>" + HeightWarning(part.result) + table.Html();
}

std::string CartesianSection(const ReportedResult& part)
{
    ReportTable table({"点号", "X (m)", "Y (m)", "Z (m)", "水平中误差 (mm)", "高程中误差 (mm)"});
    for (const AdjustedPoint& point : part.result.points) {
        table.Row({point.name, NumberText(point.xyz[0]), NumberText(point.xyz[1]),
                   NumberText(point.xyz[2]),
                   MillimetreText(point.sigmaHorizontal, point.precisionValid),
                   MillimetreText(point.sigmaVertical, point.precisionValid)});
    }
    return part.Heading(part.result.positioned ? "空间直角坐标成果（地心 XYZ）"
                                               : "相对空间直角坐标成果（XYZ）") +
           HeightWarning(part.result) + table.Html();
}

std::string PointPrecisionSection(const ReportedResult& part)
{
    const bool local = part.result.positioned;
    const Assessments rows = part.checks.AssessmentsOf(QualityCheckKind::PointPrecision,
                                                       part.result.points, &AdjustedPoint::name);
    ReportTable table({"点号", local ? "σN (mm)" : "σY (mm)", local ? "σE (mm)" : "σX (mm)",
                       local ? "σU (mm)" : "σZ (mm)", "水平 (mm)", "三维合成 (mm)",
                       LimitColumn("水平限差 (mm)", rows, &QualityEvaluation::horizontalLimitMm),
                       LimitColumn("垂直限差 (mm)", rows, &QualityEvaluation::verticalLimitMm),
                       VerdictColumn(rows)});
    if (!local)
        table.SpanRow("缺少地心基准，分量按相对 XYZ 表示，不能解释为当地东、北、天方向精度。");
    for (auto next = rows.begin(); const AdjustedPoint& point : part.result.points) {
        const QualityEvaluation& verdict = **next++;
        const auto sigma = [&](double value) {
            return MillimetreText(value, point.precisionValid);
        };
        table.Row({point.name, sigma(point.sigmaNorth), sigma(point.sigmaEast),
                   sigma(point.sigmaUp), sigma(point.sigmaHorizontal), sigma(point.sigmaTotal),
                   LimitValueText(verdict.horizontalLimitMm),
                   LimitValueText(verdict.verticalLimitMm), QualityStatusText(verdict.status)});
    }
    return part.Heading("点位验后精度") + table.Html() +
           ReportNote("固定分量的零中误差是条件值；所选条款未规定的限差和结论列不显示。"
                      "无验后精度或单行不参与评定时显示“—”。");
}

std::string WeakestBaselineTable(const ReportedResult& part)
{
    const auto* line = JqShared::FindRecord(part.result.baselines, &BaselineResidual::id,
                                            part.result.weakestBaseline);
    const QualityEvaluation& verdict =
        line ? part.checks.Assessment(QualityCheckKind::BaselinePrecision, line->id)
             : FirstGradeAssessment(nullptr);
    const std::string limits = LimitTextWithSigma(verdict);
    ReportTable table({"最弱边", "基线编号", "σDX (mm)", "σDY (mm)", "σDZ (mm)", "斜距 (m)",
                       "三维中误差 (mm)", "三维相对中误差",
                       ReportColumn("评定限值", limits != NoValue),
                       VerdictColumn(Assessments{&verdict})});
    if (!line) {
        table.Row({NoValue, NoValue, NoValue, NoValue, NoValue, NoValue, NoValue, NoValue, limits,
                   QualityStatusText(verdict.status)});
        return table.Html();
    }
    const auto baselines = JqAlgorithm::Gnss::NetworkBaselines(part.project);
    const auto found = std::ranges::find(baselines, line->id, &Baseline::id);
    table.Row({found != baselines.end() ? (*found)->from + "→" + (*found)->to : line->id, line->id,
               MillimetreText(line->sigmaDelta[0]), MillimetreText(line->sigmaDelta[1]),
               MillimetreText(line->sigmaDelta[2]), NumberText(line->adjustedLength),
               MillimetreText(line->sigmaTotal),
               RelativePrecisionText(line->relativeTotalPrecision,
                                     line->precisionValid && line->adjustedLength > 0),
               limits, QualityStatusText(verdict.status)});
    return table.Html();
}

std::string WeakestPointTable(const ReportedResult& part)
{
    const auto* point =
        JqShared::FindRecord(part.result.points, &AdjustedPoint::name, part.result.weakestPoint);
    const QualityEvaluation& verdict =
        point ? part.checks.Assessment(QualityCheckKind::PointPrecision, point->name)
              : FirstGradeAssessment(nullptr);
    const std::string limits = LimitText(verdict);
    ReportTable table({"当地最弱点", "σN (mm)", "σE (mm)", "σU (mm)", "点位中误差 (mm)",
                       ReportColumn("评定限值", limits != NoValue),
                       VerdictColumn(Assessments{&verdict})});
    const auto sigma = [point](double AdjustedPoint::*member) {
        return point ? MillimetreText(point->*member) : NoValue;
    };
    table.Row({point ? point->name : NoValue, sigma(&AdjustedPoint::sigmaNorth),
               sigma(&AdjustedPoint::sigmaEast), sigma(&AdjustedPoint::sigmaUp),
               sigma(&AdjustedPoint::sigmaTotal), limits, QualityStatusText(verdict.status)});
    return table.Html();
}

std::string WeakestSection(const ReportedResult& part)
{
    return part.Heading("最弱边和最弱点统计") + WeakestBaselineTable(part) +
           WeakestPointTable(part) +
           ReportNote("最弱点按三维点位中误差最大选取，不含水平和高程均固定的点；"
                      "最弱边按三维中误差与斜距之比最大选取。"
                      "规范结论仍按所选规范对应的点位或基线限差计算。");
}

} // namespace

std::string PointSections(const ReportedResult& part)
{
    return GeodeticSection(part) + TargetSection(part) + CartesianSection(part) +
           PointPrecisionSection(part) + WeakestSection(part);
}

} // namespace JqIO::Gnss
