#include "flightlayers/StripRigidNetwork.h"

#include "AngleUnits.h"
#include "OrderStatistics.h"

#include <set>
#include <sstream>

namespace JqAlgorithm {
namespace {

using namespace JqDomain;
using Constraints = FlightLayerFoldConstraintMap;

constexpr int ShareB = 1, ShareC = 2;
constexpr double Harmless = 0.10;       // a layering that is left alone
constexpr std::size_t FewestCells = 10; // that tie two strips together
const std::string HowToFindMoreCells =
    "\n梯田、陡坎或陡坡上，把“重叠统计网格”调小（如 2 米）后重新分析，通常能得到更多可靠格。";

/// Of equally large ones, that with the lowest strip.
std::set<int> FindLargestStripComponent(const Constraints& edges)
{
    std::map<int, std::set<int>> components; // of each strip
    for (const auto& [strips, cells] : edges) {
        std::set<int> joined{strips.first, strips.second};
        joined.merge(components[strips.first]);
        joined.merge(components[strips.second]);
        for (const int strip : joined)
            components[strip] = joined;
    }
    const auto largest = std::ranges::max_element(
        components, {}, [](const auto& entry) { return entry.second.size(); });
    return largest == components.end() ? std::set<int>() : largest->second;
}

/// The largest group of strips that are tied together.
struct TiedStrips {
    explicit TiedStrips(const Constraints& seams)
    {
        for (const auto& [pair, cells] : seams)
            if (cells.size() >= FewestCells)
                constraints.insert({pair, cells});
        strips = FindLargestStripComponent(constraints);
        std::erase_if(constraints,
                      [&](const auto& seam) { return !strips.contains(seam.first.first); });
        for (const auto& [pair, cells] : seams)
            if (strips.contains(pair.first) != strips.contains(pair.second))
                held.insert(strips.contains(pair.first) ? pair.first : pair.second);
        const auto joined = [&](int strip) { return held.contains(strip) ? *held.begin() : strip; };
        for (const auto& [pair, cells] : constraints)
            if (const std::pair ends(joined(pair.first), joined(pair.second));
                ends.first != ends.second)
                std::ranges::copy(cells, std::back_inserter(m_aroundHeld[ends]));
    }

    /// Leaves the held strips alone.
    std::optional<StripRigidSolution> Fit(int shares,
                                          const RigidFitConfiguration& configuration) const
    {
        if (m_aroundHeld.empty())
            return {};
        auto solution = FitStripRigidParameters(m_aroundHeld, shares, configuration);
        if (!solution || held.empty())
            return solution;
        const auto datum = solution->parameters.at(*held.begin());
        for (auto& [strip, parameters] : solution->parameters)
            std::ranges::transform(parameters, datum, parameters.begin(), std::minus());
        for (const int strip : held)
            solution->parameters[strip] = {};
        return solution;
    }

    std::set<int> strips;
    std::set<int> held; // they also overlap strips outside the group, and that seam must not open
    Constraints constraints;

private:
    Constraints m_aroundHeld; // the held strips count as one, since they don't move
};

struct Distances {
    std::vector<double> before, after; // without sign

    void Add(double measured, double corrected)
    {
        before.push_back(std::abs(measured));
        after.push_back(std::abs(corrected));
    }

    FlightLayerValidationFigures Figures() const
    {
        const double rmse = RootMeanSquare(before), rest = RootMeanSquare(after);
        return {before.size(),
                MedianOf(before),
                MedianOf(after),
                Percentile95(before),
                Percentile95(after),
                rmse,
                rest,
                rmse > 0 ? (rmse - rest) * 100 / rmse : 0};
    }
};

/// A solution, judged on a share of the samples that it has not seen.
struct Validation {
    Validation(const Constraints& constraints, int share, const StripRigidSolution& solution)
    {
        Distances everywhere, layered;
        for (const auto& [strips, cells] : constraints) {
            Distances ofPair;
            for (const auto& [centre, values] : cells) {
                const double before = values[share],
                             after = before + solution.CorrectionAt(strips.first, centre) -
                                     solution.CorrectionAt(strips.second, centre);
                everywhere.Add(before, after);
                ofPair.Add(before, after);
                if (ValueSpan{0.20, 0.50}.Holds(std::abs(before)))
                    layered.Add(before, after);
            }
            pairs[strips] = ofPair.Figures();
            degeneratePairs += IsDegenerate(pairs[strips]);
        }
        all = everywhere.Figures();
        band = layered.Figures();
    }

    static bool IsDegenerate(const FlightLayerValidationFigures& pair)
    {
        return pair.rmseAfter > 1.05 * pair.rmseBefore;
    }

    bool IsLayered() const { return band.count >= 20; }

    bool Passes() const
    {
        return IsLayered() && all.medianAfter <= Harmless && all.rmseAfter < 0.8 * all.rmseBefore &&
               all.p95After < 0.8 * all.p95Before &&
               band.medianAfter <= std::min(Harmless, band.medianBefore / 2) &&
               degeneratePairs == 0;
    }

    /// The lower the better, and any that passes comes before any that doesn't. Among houses many
    /// distances are wrong, which only the median withstands.
    std::pair<bool, double> Rank() const { return {!Passes(), all.medianAfter}; }

    FlightLayerValidationFigures all;
    FlightLayerValidationFigures band; // where the layering is 0.20 to 0.50 m
    std::map<std::pair<int, int>, FlightLayerValidationFigures> pairs;
    std::size_t degeneratePairs = 0;
};

/// The simpler ones first, since they win a tie.
std::vector<RigidFitConfiguration> CandidateConfigurations()
{
    const std::vector<double> noDamping{0}, dampings{0, 0.1, 1, 5, 10, 50, 100};
    std::vector<RigidFitConfiguration> candidates;
    for (const bool tilt : {false, true})
        for (const double threshold : {0.01, 0.02, 0.04, 0.08, 0.15})
            for (const double damping : tilt ? dampings : noDamping)
                candidates.push_back({tilt, threshold, damping});
    return candidates;
}

struct Choice {
    RigidFitConfiguration configuration;
    Validation onB;
};

/// Tilts can take up what little error there is in the distances and bend the whole block with it,
/// which the overlaps hardly show. So they must explain far more than shifts alone do.
bool NeedsTilts(const Validation& tilted, const Validation& shifted)
{
    return tilted.Passes() >= shifted.Passes() &&
           tilted.all.medianAfter < shifted.all.medianAfter * 2 / 3;
}

std::optional<Choice> ChooseModel(const TiedStrips& tied, const JqShared::CancelCallback& canceled)
{
    std::optional<Choice> shifted, tilted;
    for (const RigidFitConfiguration& configuration : CandidateConfigurations()) {
        JqShared::ThrowIfCanceled(canceled);
        std::optional<Choice>& best = configuration.tiltModel ? tilted : shifted;
        if (const auto solution = tied.Fit(1, configuration))
            if (const Validation onB(tied.constraints, ShareB, *solution);
                !best || onB.Rank() < best->onB.Rank())
                best = Choice{configuration, onB};
    }
    return tilted && (!shifted || NeedsTilts(tilted->onB, shifted->onB)) ? tilted : shifted;
}

void TakeParameters(FlightLayerRigidNetwork& network, const StripRigidSolution& solution,
                    const std::vector<FlightLayerStrip>& strips)
{
    network.iterations = solution.iterations;
    network.pivotRatio = solution.pivotRatio;
    network.referenceX = solution.reference.east;
    network.referenceY = solution.reference.north;
    for (const FlightLayerStrip& strip : strips) {
        network.stripParameters.push_back({strip.index});
        if (const auto found = solution.parameters.find(strip.index);
            found != solution.parameters.end()) {
            const auto [shift, slopeX, slopeY] = found->second;
            network.stripParameters.back() = {strip.index, true, shift,
                                              slopeY / solution.Lever / RadiansPerDegree,
                                              -slopeX / solution.Lever / RadiansPerDegree};
        }
        for (const double x : {strip.extent.minX, strip.extent.maxX})
            for (const double y : {strip.extent.minY, strip.extent.maxY})
                network.maxCorrection = std::max(
                    network.maxCorrection, std::abs(solution.CorrectionAt(strip.index, {x, y})));
    }
}

void TakeValidation(FlightLayerRigidNetwork& network, const Validation& onC)
{
    network.accepted = onC.Passes();
    network.blindStatistics = onC.all;
    network.selectionConstraints = network.blindValidationConstraints = onC.all.count;
    network.blindPairs = onC.pairs.size();
    network.blindDegeneratePairs = onC.degeneratePairs;
    network.blindStablePairs = network.blindPairs - network.blindDegeneratePairs;
}

/// Empty when all strips are tied together.
std::string DescribeUntied(const TiedStrips& tied, const std::vector<FlightLayerStrip>& strips)
{
    const auto list = [](const auto& indices) {
        std::string text;
        for (const int strip : indices)
            text += (text.empty() ? "" : "、") + std::to_string(strip + 1);
        return text;
    };
    std::set<int> untied;
    for (const FlightLayerStrip& strip : strips)
        if (!tied.strips.contains(strip.index))
            untied.insert(strip.index);
    if (untied.empty())
        return {};
    return "\n航带 " + list(untied) + " 与其他航带重叠处的可用地面太少，没有改正" +
           (tied.held.empty()
                ? "。"
                : "；与之重叠的航带 " + list(tied.held) + " 保持原高程，以免接缝变差。");
}

std::string StateText(const FlightLayerRigidNetwork& network, const Validation& onC, bool tiltModel,
                      double largestLayering)
{
    std::ostringstream text;
    const auto change = [&](const FlightLayerValidationFigures& figures) -> std::ostream& {
        return text << figures.medianBefore << "→" << figures.medianAfter << " 米，RMSE "
                    << figures.rmseBefore << "→" << figures.rmseAfter;
    };
    text << "每航带唯一刚体参数网络" << (network.accepted ? "通过" : "未通过")
         << " A/B/C 独立验证：" << network.networkStrips << " 条航带、" << network.reliableEdges
         << " 条可靠重叠边；"
         << "A/B 最大可靠分层 " << largestLayering << " 米，B 选择"
         << (tiltModel ? "高程平移+横滚/俯仰等效倾斜" : "常量高程平移") << "模型，C 中位绝对差 ";
    change(onC.all) << " 米，整航带范围最大改正量 " << network.maxCorrection << " 米。";
    for (const auto& [strips, figures] : onC.pairs) {
        text << "\n航带 " << strips.first + 1 << '-' << strips.second + 1 << "：共同可靠格 "
             << figures.count << "，中位绝对差 ";
        change(figures) << " 米，" << (Validation::IsDegenerate(figures) ? "退化" : "未退化")
                        << "。";
    }
    if (network.accepted && tiltModel)
        text << " 倾斜由重叠区求定，重叠区以外的改正是外推的，未经检验。";
    text << (network.accepted
                 ? " 同一航带跨所有 LAS 瓦片共用这套参数；局部小于 0.10 米的点不单独置零。"
                 : " 未通过安全门槛，不生成改正预览或成果。");
    return text.str();
}

} // namespace

Constraints BuildFoldConstraints(const std::vector<FlightLayerSample>& samples, double gridSize,
                                 const JqShared::CancelCallback& canceled)
{
    std::map<std::pair<StripCell, int>, std::vector<double>> distances;
    for (const int share : {0, ShareB, ShareC}) {
        std::vector<FlightLayerSample> own;
        std::ranges::copy_if(
            samples, std::back_inserter(own),
            [&](const FlightLayerSample& sample) { return sample.validationPart == share; });
        for (const PlaneComparison& cell : CompareLocalPlanes(std::move(own), gridSize, canceled))
            if (cell.verdict == PlaneComparison::Accepted)
                distances[{cell.first, cell.secondStrip}].push_back(cell.heightDifference);
    }
    Constraints constraints;
    for (const auto& [key, values] : distances) {
        const auto& [cell, second] = key;
        auto& ofPair = constraints[{cell.stripIndex, second}];
        if (values.size() == 3)
            ofPair.push_back({cell.Centre(gridSize), {values[0], values[1], values[2]}});
    }
    return constraints;
}

FlightLayerRigidNetwork SolveStripRigidNetwork(const Constraints& constraints,
                                               const std::vector<FlightLayerStrip>& strips,
                                               const JqShared::CancelCallback& canceled)
{
    const TiedStrips tied(constraints);
    if (tied.strips.size() < 3)
        return {.attempted = true,
                .state = "A/B/C 共同可靠格未形成至少 3 条航带的连通网络，未求取航带刚体参数。" +
                         HowToFindMoreCells};

    std::size_t count = 0;
    double largestLayering = 0;
    for (const auto& [pair, cells] : tied.constraints) {
        count += cells.size();
        for (const FlightLayerFoldConstraint& cell : cells)
            largestLayering = std::max(
                {largestLayering, std::abs(cell.values[0]), std::abs(cell.values[ShareB])});
    }
    if (count < 100 || tied.constraints.size() < 3)
        return {.attempted = true,
                .state = "最大航带连通分量的 A/B/C 共同可靠约束不足，未求取航带刚体参数。" +
                         HowToFindMoreCells};
    const std::string untied = DescribeUntied(tied, strips);
    FlightLayerRigidNetwork network{
        .attempted = true,
        .evaluated = true,
        .reliableEdges = tied.constraints.size(),
        .networkStrips = tied.strips.size(),
        .state = "连通航带组最大可靠分层不超过 0.10 米，按规则整组不改正。" + untied};
    if (largestLayering <= Harmless)
        return network;

    const auto choice = ChooseModel(tied, canceled);
    network.selectionStatistics = choice ? choice->onB.all : FlightLayerValidationFigures();
    if (!choice || !choice->onB.Passes())
        return {.attempted = true,
                .selectionStatistics = network.selectionStatistics,
                .state = "每航带唯一刚体参数网络未通过 B 份模型选择安全门槛，保持原始点云。" +
                         untied +
                         (choice && !choice->onB.IsLayered()
                              ? "\n0.20 至 0.50 米的分层不足 20 处，不求改正。"
                              : HowToFindMoreCells)};
    const auto solution = tied.Fit(2, choice->configuration);
    if (!solution)
        return {.attempted = true, .state = "A+B 联合重拟合失败，保持原始点云。"};

    const Validation onC(tied.constraints, ShareC, *solution);
    TakeParameters(network, *solution, strips);
    TakeValidation(network, onC);
    network.state =
        StateText(network, onC, choice->configuration.tiltModel, largestLayering) + untied;
    if (!network.accepted || !untied.empty())
        network.state += HowToFindMoreCells;
    return network;
}

std::optional<double> StripCorrectionForPoint(const FlightLayerRigidNetwork& network, int strip,
                                              double x, double y)
{
    if (!network.accepted || std::size_t(strip) >= network.stripParameters.size() ||
        !network.stripParameters[strip].participates)
        return {};
    const FlightLayerStripParameters& own = network.stripParameters[strip];
    return own.heightCorrection + ((y - network.referenceY) * own.equivalentRoll -
                                   (x - network.referenceX) * own.equivalentPitch) *
                                      RadiansPerDegree;
}

} // namespace JqAlgorithm
