#include "results/GnssCalculationController.h"

#include "gnss/baselines/TaskParticipation.h"
#include "gnss/conversion/ResultWarnings.h"
#include "tables/GnssTexts.h"

#include <QMessageBox>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using JqAlgorithm::Gnss::FindLeftOutBaselines;
using JqShared::JobControl;
using JqWorkflow::GnssProjectController;

namespace {

constexpr int SevenAgainstFreeComparison = 2;

struct ConversionOutcome : FreeNetworkConversionResult {
    std::optional<AdjustmentResult> computedFreeNetwork = {};
};

/// Computes the free network too, unless `freeNetwork` is valid.
ConversionOutcome Convert(const Project& project, const AdjustmentResult& freeNetwork,
                          std::uint64_t revision, const JqWorkflow::SharedQuality& quality,
                          const JqShared::CancelCallback& cancel)
{
    if (freeNetwork.valid)
        return {GnssProjectController::ComputeParameterConversion(project, freeNetwork, revision,
                                                                  cancel)};
    auto computed = GnssProjectController::RunAdjustment(project, AdjustmentMode::Free, revision,
                                                         cancel, {}, quality);
    ConversionOutcome outcome;
    if (computed.valid) {
        outcome = Convert(project, computed, revision, quality, cancel);
        outcome.computedFreeNetwork = std::move(computed);
    } else {
        outcome.message = computed.message;
        outcome.canceled = computed.canceled;
    }
    return outcome;
}

} // namespace

GnssCalculationController::GnssCalculationController(GnssContext& context)
    : m_context(context), m_state(context.state), m_controller(context.state.controller())
{
    const auto bindAdjustment = [this](const QString& command, AdjustmentMode mode) {
        m_context.ribbon.bind(command, [this, mode] {
            withAllBaselines([this, mode] { calculate(mode, Chain::No); });
        });
    };
    bindAdjustment("gnssFreeAdjustment", AdjustmentMode::Free);
    bindAdjustment("gnssWeightedAdjustment", AdjustmentMode::Weighted);
    bindAdjustment("gnssSpatialRigidAdjustment", AdjustmentMode::Rigid);
    bindAdjustment("gnssPlanarRigidAdjustment", AdjustmentMode::TwoDimensional);
    context.ribbon.bind("gnssSevenParameters", [this] { compareSevenParameters(); });
    context.ribbon.bind("gnssParameterConversion", [this] { calculateParameterConversion(); });
    context.ribbon.bind("gnssShowPlanes", [this] { m_context.pages.showPage(GnssPageId::Planes); });
    connect(&context.requests, &GnssRequests::calculatePlanes, this,
            &GnssCalculationController::calculatePlanes);
}

bool GnssCalculationController::takeOver(const auto& result, const QString& canceledLine,
                                         const QString& staleLine,
                                         const std::function<bool()>& accept)
{
    if (m_context.jobs.isCancelRequested() || result.canceled)
        m_state.appendLog(canceledLine);
    else if (!result.valid)
        m_state.finishEdit(result.message.empty() ? "计算失败" : result.message);
    else if (accept())
        return true;
    else
        m_state.appendLog(staleLine);
    return false;
}

void GnssCalculationController::announce(AdjustmentMode mode)
{
    const std::string leftOut = FindLeftOutBaselines(m_state.project()).text;
    m_state.appendLog(AdjustmentModeName(mode) + "计算完成" +
                      (leftOut.empty() ? QString() : "；" + ToQString(leftOut)));
    m_state.showNewResult(mode);
}

void GnssCalculationController::withAllBaselines(const std::function<void()>& adjust)
{
    if (m_state.isBusy() || !m_state.settleEdits())
        return;
    const auto leftOut = FindLeftOutBaselines(m_state.project());
    if (leftOut.solvable.empty())
        return adjust();

    QMessageBox box(QMessageBox::Question, "基线未全部参与平差",
                    ToQString(leftOut.text) +
                        QString("。\n可以先解算其中 %1 条，再平差。").arg(leftOut.solvable.size()),
                    {}, &m_context.window);
    const auto* solve = box.addButton("先解算", QMessageBox::AcceptRole);
    const auto* skip = box.addButton("直接平差", QMessageBox::DestructiveRole);
    box.addButton("取消", QMessageBox::RejectRole);
    box.exec();
    if (box.clickedButton() == skip)
        return adjust();
    if (box.clickedButton() != solve)
        return;
    emit m_context.requests.processBaselines(
        {.onlyTaskIds = ToQStringList(leftOut.solvable), .finished = [this, adjust](bool) {
             if (!m_context.jobs.isCancelRequested())
                 withAllBaselines(adjust); // some may have failed
         }});
}

void GnssCalculationController::calculate(AdjustmentMode mode, Chain chain)
{
    m_context.jobs.start(
        {"开始" + AdjustmentModeName(mode) + "计算", GnssJobStart::Percent},
        [project = m_state.project(), mode, revision = m_controller.Revision(),
         quality = m_controller.ObservationQuality()](const JobControl& control) {
            return GnssProjectController::RunAdjustment(project, mode, revision, control.canceled,
                                                        control.progress, quality);
        },
        [this, mode, chain](AdjustmentResult result) {
            if (!takeOver(result, "计算已取消，未提交本次成果", "工程版本已改变，本次结果未接收",
                          [&] { return m_controller.AcceptResult(std::move(result)); }))
                return;
            announce(mode);
            if (chain == Chain::Yes)
                return continueComparison();
            m_state.refresh();
            m_context.pages.showPage(GnssPageId::Report);
            showWarnings(m_controller.Result(mode));
        });
}

void GnssCalculationController::showWarnings(const AdjustmentResult& result)
{
    auto [warnings, offset, reach, checks] =
        JqAlgorithm::Gnss::FindResultDoubts(m_state.project(), result);
    for (const std::string& note : {offset, reach}) {
        if (!note.empty())
            m_state.appendLog(ToQString(note));
    }
    // With parameters, what should have been held looks final.
    if (result.liesAsFree && HasFourParameters(m_state.project().projection) && !offset.empty())
        warnings.push_back(offset);
    if (!warnings.empty())
        QMessageBox::warning(&m_context.window, "平差完成，请核对",
                             ToQStringList(warnings).join("。\n\n") + "。");
}

void GnssCalculationController::calculateSeven(Chain chain)
{
    m_context.jobs.start(
        {"开始自由网七参成果计算"},
        [project = m_state.project(), freeNetwork = m_controller.Result(AdjustmentMode::Free),
         revision = m_controller.Revision()](const JobControl& control) {
            return GnssProjectController::ComputeSevenParameters(project, freeNetwork, revision,
                                                                 control.canceled);
        },
        [this, chain](SevenParameterResult result) {
            const std::size_t points = result.transformedPoints.size();
            if (!takeOver(result, "七参计算已取消", "工程版本已改变，本次七参结果未接收", [&] {
                    return m_controller.AcceptSevenParameterResult(std::move(result));
                }))
                return;
            m_state.appendLog(QString("七参成果已生成，共 %1 个点").arg(points));
            m_context.pages.showPage(GnssPageId::Comparison);
            if (chain == Chain::Yes)
                continueComparison();
        });
}

void GnssCalculationController::compareSevenParameters()
{
    if (!m_state.settleEdits())
        return;
    m_state.setComparisonIndex(SevenAgainstFreeComparison);
    m_context.pages.showPage(GnssPageId::Comparison);
    if (m_controller.HasCurrentResult(AdjustmentMode::Free))
        calculateSeven(Chain::No);
    else
        calculateComparisonInputs();
}

void GnssCalculationController::calculateComparisonInputs()
{
    withAllBaselines([this] { continueComparison(); });
}

void GnssCalculationController::continueComparison()
{
    const auto missing = m_controller.MissingComparisonSources(m_state.comparisonIndex());
    if (missing.empty()) {
        m_state.refresh();
        m_context.pages.showPage(GnssPageId::Comparison);
        return m_state.appendLog("当前对比所需成果已齐全");
    }
    switch (missing.front()) {
    case ComparisonSource::Free:
        return calculate(AdjustmentMode::Free, Chain::Yes);
    case ComparisonSource::Weighted:
        return calculate(AdjustmentMode::Weighted, Chain::Yes);
    case ComparisonSource::Rigid:
        return calculate(AdjustmentMode::Rigid, Chain::Yes);
    case ComparisonSource::TwoDimensional:
        return calculate(AdjustmentMode::TwoDimensional, Chain::Yes);
    case ComparisonSource::SevenParameter:
        return calculateSeven(Chain::Yes);
    default: // control points can't be computed
        return;
    }
}

void GnssCalculationController::calculateParameterConversion()
{
    if (!m_state.settleEdits())
        return;
    if (m_controller.HasCurrentResult(AdjustmentMode::Free))
        convertParameters();
    else
        withAllBaselines([this] { convertParameters(); });
}

void GnssCalculationController::convertParameters()
{
    const AdjustmentResult* current = m_state.currentResult(AdjustmentMode::Free);
    m_context.jobs.start(
        {"开始参数转换"},
        [project = m_state.project(), freeNetwork = current ? *current : AdjustmentResult(),
         revision = m_controller.Revision(),
         quality = m_controller.ObservationQuality()](const JobControl& control) {
            return Convert(project, freeNetwork, revision, quality, control.canceled);
        },
        [this](ConversionOutcome outcome) {
            auto& computed = outcome.computedFreeNetwork;
            if (!takeOver(outcome, "参数转换已取消", "工程版本已改变，本次参数转换未接收", [&] {
                    return outcome.revision == m_controller.Revision() &&
                           (!computed || m_controller.AcceptResult(std::move(*computed))) &&
                           m_controller.HasCurrentResult(AdjustmentMode::Free);
                }))
                return;
            if (computed)
                announce(AdjustmentMode::Free);
            m_state.appendLog("参数转换完成");
            m_state.refresh();
            emit m_context.requests.showParameterConversion(outcome);
        });
}

void GnssCalculationController::calculatePlanes(bool segment, bool onePointOneDirection)
{
    if (m_state.isBusy() || !m_state.settleEdits())
        return;
    const AdjustmentResult* latest = m_controller.LatestResult();
    if (!latest)
        return m_state.showError("请先成功计算当前有效的三维平差成果");
    m_context.jobs.start(
        {segment                ? "开始自动分段与投影计算"
         : onePointOneDirection ? "开始一点一方向计算"
                                : "开始更新投影变形"},
        [project = m_state.project(), source = *latest, revision = m_controller.Revision(),
         stamp = m_controller.LatestResultStamp(), segment,
         onePointOneDirection](const JobControl& control) {
            return GnssProjectController::ComputePlanes(project, source, revision, stamp, segment,
                                                        onePointOneDirection, control.canceled);
        },
        [this](ProjectionPlaneResult result) {
            const QString message = ToQString(result.message);
            if (takeOver(result, "投影计算已取消，保留上次有效成果",
                         "源成果或参数已变化，本次投影结果未接收",
                         [&] { return m_controller.AcceptPlaneResult(std::move(result)); }))
                m_state.appendLog(message);
            m_context.pages.showPage(GnssPageId::Planes);
        });
}

} // namespace DuVazuVa
