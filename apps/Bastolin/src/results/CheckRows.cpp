#include "results/CheckRows.h"

#include "tables/GnssTexts.h"

#include <cmath>

namespace DuVazuVa {

using namespace JqDomain::Gnss;

namespace {

TableCell VerdictCell(const QualityCheckItem& item)
{
    const QualityStatus status = StatusOf(item);
    return {QualityStatusText(status), IsPassed(status)     ? CellLook::Passed
                                       : IsExceeded(status) ? CellLook::Bad
                                                            : CellLook::Open};
}

QString LimitText(double limitMm)
{
    return NumberOrDash(limitMm >= 0, limitMm);
}

TableCell CheckedCell(const QualityCheckItem& item, double valueMm, double limitMm)
{
    const bool judged = IsPassed(StatusOf(item)) || IsExceeded(StatusOf(item));
    const bool beyond = std::isfinite(valueMm) && limitMm >= 0 && limitMm < std::abs(valueMm);
    return {FormatNumberText(valueMm), judged && beyond ? CellLook::Alert : CellLook::Plain};
}

/// The check's total in parts per million of this length, marked like the total.
TableCell RelativeCell(const QualityCheckItem& item, double length, const TableCell& total)
{
    return length > 0 ? TableCell(FormatNumberText(item.totalMm / length * 1000), total.look)
                      : TableCell();
}

/// Of those baselines that the project has.
double SummedLength(const GnssStateController& state, const QStringList& ids)
{
    double sum = 0;
    for (const QString& id : ids)
        if (const Baseline* baseline = state.findBaseline(id))
            sum += std::hypot(baseline->delta[0], baseline->delta[1], baseline->delta[2]);
    return sum;
}

TableRow RepeatedRow(const GnssStateController& state, const QualityCheckItem& item)
{
    const auto key = GnssCheckKey::of(item);
    const double length = SummedLength(state, key.baselineIds) /
                          double(std::max<qsizetype>(key.baselineIds.size(), 1));
    const double limit = VerdictOf(item).totalLimitMm;
    const TableCell total = CheckedCell(item, item.totalMm, limit);
    return {{key.name, QString::number(item.count), FormatNumberText(item.component1Mm),
             FormatNumberText(item.component2Mm), FormatNumberText(item.component3Mm), total,
             NumberOrBlank(length > 0, length), LimitText(limit), RelativeCell(item, length, total),
             VerdictCell(item)},
            key};
}

TableRow LoopRow(const GnssStateController& state, const QualityCheckItem& item)
{
    const auto key = GnssCheckKey::of(item);
    const double length = SummedLength(state, key.baselineIds);
    const QualityEvaluation& verdict = VerdictOf(item);
    const auto component = [&](double valueMm) {
        return CheckedCell(item, valueMm, verdict.componentLimitMm);
    };
    const bool tooLong = verdict.maxEdges > 0 && item.count > verdict.maxEdges;
    const TableCell sides{QString::number(item.count), tooLong && IsExceeded(verdict.status)
                                                           ? CellLook::Alert
                                                           : CellLook::Plain};
    const TableCell total = CheckedCell(item, item.totalMm, verdict.totalLimitMm);
    return {{key.name, sides, component(item.component1Mm), component(item.component2Mm),
             component(item.component3Mm), total, NumberOrBlank(length > 0, length),
             LimitText(verdict.componentLimitMm), LimitText(verdict.totalLimitMm),
             RelativeCell(item, length, total), VerdictCell(item)},
            key};
}

TableRow PrecisionRow(const GnssStateController& state, const QualityCheckItem& item)
{
    const auto key = GnssCheckKey::of(item);
    const QualityEvaluation& verdict = VerdictOf(item);
    const bool isPoint = item.kind == QualityCheckKind::PointPrecision;
    const bool known = item.precisionAvailable;
    const bool hasSide = known && !isPoint && SummedLength(state, key.baselineIds) > 0;
    return {{isPoint ? "点位" : "相邻基线", key.name, NumberOrDash(known, item.component1Mm),
             NumberOrDash(known, item.component2Mm), NumberOrDash(known, item.totalMm),
             NumberOrDash(hasSide, item.lengthSigmaMm), LimitText(verdict.horizontalLimitMm),
             LimitText(verdict.verticalLimitMm), LimitText(verdict.lengthErrorLimitMm),
             VerdictCell(item)},
            key};
}

QString LimitsText(const QualityCheckItem& item)
{
    const QualityEvaluation& verdict = VerdictOf(item);
    QStringList parts;
    const auto add = [&](const char* name, double limitMm) {
        if (limitMm >= 0)
            parts << name + FormatNumberText(limitMm);
    };
    add("水平≤", verdict.horizontalLimitMm);
    add("垂直≤", verdict.verticalLimitMm);
    if (item.kind == QualityCheckKind::BaselinePrecision)
        add("σL≤", verdict.lengthErrorLimitMm);
    return parts.isEmpty() ? "—" : parts.join("；");
}

const QualityCheckItem* FindCheck(const QualityCheckSet& checks, QualityCheckKind kind,
                                  const std::string& name)
{
    const auto found = std::ranges::find_if(checks.items, [&](const QualityCheckItem& item) {
        return item.kind == kind && item.name == name;
    });
    return found == checks.items.end() ? nullptr : &*found;
}

QString Millimetres(double metres)
{
    return FormatNumberText(metres * 1000);
}

TableRow UncheckedRow(const char* kind)
{
    TableRow row{std::vector<TableCell>(10, "—")};
    row.cells.front() = kind;
    row.cells.back() = "未检核";
    return row;
}

TableRow WeakestPointRow(const GnssStateController& state, const AdjustmentResult& result)
{
    const auto point = std::ranges::find(result.points, result.weakestPoint, &AdjustedPoint::name);
    const auto* check =
        FindCheck(state.qualityChecks(), QualityCheckKind::PointPrecision, result.weakestPoint);
    if (point == result.points.end() || !check)
        return UncheckedRow("最弱点");
    return {{"最弱点", ToQString(point->name), Millimetres(point->sigmaNorth),
             Millimetres(point->sigmaEast), Millimetres(point->sigmaUp),
             Millimetres(point->sigmaTotal), "—", "—", LimitsText(*check), VerdictCell(*check)},
            GnssCheckKey::of(*check)};
}

TableRow WeakestSideRow(const GnssStateController& state, const AdjustmentResult& result)
{
    const auto side =
        std::ranges::find(result.baselines, result.weakestBaseline, &BaselineResidual::id);
    const auto* check = FindCheck(state.qualityChecks(), QualityCheckKind::BaselinePrecision,
                                  result.weakestBaseline);
    if (side == result.baselines.end() || !check)
        return UncheckedRow("最弱边");

    QString label = ToQString(side->id);
    if (const Baseline* baseline = state.findBaseline(label))
        label = ToQString(baseline->from + "→" + baseline->to + "（" + baseline->id + "）");
    const double relative = side->relativeTotalPrecision;
    return {{"最弱边", label, Millimetres(side->sigmaDelta[0]), Millimetres(side->sigmaDelta[1]),
             Millimetres(side->sigmaDelta[2]), Millimetres(side->sigmaTotal),
             FormatNumberText(side->adjustedLength),
             relative > 0 ? "1:" + FormatNumberText(1 / relative, 0) : QString("0（估计值）"),
             LimitsText(*check), VerdictCell(*check)},
            GnssCheckKey::of(*check)};
}

} // namespace

std::vector<TableRow> MakeObservationCheckRows(const GnssStateController& state,
                                               QualityCheckKind kind)
{
    using enum QualityCheckKind;
    std::vector<TableRow> rows;
    for (const QualityCheckItem& item : state.qualityChecks().items)
        if ((item.kind == UndeterminedLoop ? AsynchronousLoop : item.kind) == kind)
            rows.push_back(kind == RepeatedBaseline ? RepeatedRow(state, item)
                                                    : LoopRow(state, item));
    return rows;
}

std::vector<TableRow> MakePrecisionRows(const GnssStateController& state)
{
    using enum QualityCheckKind;
    std::vector<TableRow> rows;
    for (const QualityCheckItem& item : state.qualityChecks().items)
        if (item.kind == PointPrecision || item.kind == BaselinePrecision)
            rows.push_back(PrecisionRow(state, item));
    return rows;
}

std::vector<TableRow> MakeWeakestRows(const GnssStateController& state)
{
    const AdjustmentResult* result = state.currentResult(ResultView::Precision);
    if (!result)
        return {};
    return {WeakestPointRow(state, *result), WeakestSideRow(state, *result)};
}

} // namespace DuVazuVa
