#include "gnss/screening/ControlScreening.h"

#include "gnss/ObservedNetwork.h"
#include "gnss/adjustment/Distributions.h"
#include "gnss/screening/WrongControls.h"

#include <algorithm>
#include <numeric>

namespace JqAlgorithm::Gnss {

using namespace JqDomain::Gnss;
using Eigen::Index;
using Eigen::MatrixXd;
using Eigen::VectorXd;

namespace {

constexpr double RobustThreshold = 3;
constexpr int MaxPasses = 100;
constexpr double SmallestVariance = 1e-12;
constexpr double CollapsedSigma = 1.01e-6; // has arrived at the smallest variance
constexpr double SmallestTestableVariance = 1e-16;
constexpr double NoWeight = 1e-20; // a gross error of kilometres must not show beside a micrometre

constexpr double LargestPlausibleSigma = 10; // metres, which a handheld receiver does better

constexpr char RankFault[] =
    "同名点近共线或约束分量不足，七参数秩亏；请补充控制点或手工定权（控制点属性里的“定权方式”）";

using PerGroup = std::array<double, 2>;

/// The free network's covariance in the components of the model's rows.
MatrixXd RowCovariance(const SimilarityModel& model, const ScreeningInput& input)
{
    const std::size_t size = 3 * input.ids.size();
    MatrixXd covariance(model.rows.size(), model.rows.size());
    for (Index k = 0; k < covariance.rows(); ++k) {
        for (Index l = 0; l <= k; ++l) {
            const auto& first = model.rows[k];
            const auto& second = model.rows[l];
            const double* block = &input.covariance[3 * (first.point * size + second.point)];
            double sum = 0;
            for (std::size_t e = 0; e < 9; ++e)
                sum += first.axis[e / 3] * block[e / 3 * size + e % 3] * second.axis[e % 3];
            covariance(k, l) = covariance(l, k) = sum;
        }
    }
    return covariance;
}

/// What the controls are judged by.
struct Judgement {
    SimilarityModel model;
    WrongControls wrong;
};

std::vector<Index> RowsWithout(const WrongControls& wrong, const SimilarityModel& model)
{
    std::vector<Index> rows;
    for (Index k = 0; k < Index(model.rows.size()); ++k) {
        if (!wrong[model.rows[k].point][GroupOf(model.rows[k])])
            rows.push_back(k);
    }
    return rows;
}

/// Seven parameters explain the differences so much better than a shift (an F test at 0.1 %).
bool IsTurned(const SimilarityModel& model, const std::vector<Index>& rows)
{
    const SimilarityModel whole = model.Part(rows, 7);
    const SimilarityModel shift = model.Part(rows, 3);
    const auto fit = FitLeastSquares(whole.design, whole.observed);
    if (!fit || rows.size() <= 7)
        return false;
    const double share =
        fit->sumOfSquares / FitLeastSquares(shift.design, shift.observed).value().sumOfSquares;
    const double half = double(rows.size() - 7) / 2;
    return std::pow(share, half) * (1 + half * (1 - share)) < 0.001;
}

/// The adjustment that gets the weights neither turns nor stretches the network, so the controls
/// are judged by a shift alone. That also leaves four of them enough redundancy: with seven
/// parameters, their heights would have a single degree of freedom. Controls that are plainly
/// turned or stretched belong to another frame, and keep the seven.
Judgement Judge(const SimilarityModel& model, std::size_t pointCount, double networkSigma)
{
    Require(FitLeastSquares(model.design, model.observed), RankFault);
    std::vector<Index> all(model.rows.size());
    std::iota(all.begin(), all.end(), 0);
    Judgement byShift{model.Part(all, 3), {}};
    byShift.wrong = FindWrongControls(byShift.model, pointCount, networkSigma);
    if (!IsTurned(model, RowsWithout(byShift.wrong, model)))
        return byShift;
    return {model, FindWrongControls(model, pointCount, networkSigma)};
}

/// The robust estimate of the two variance components, pass by pass.
class VarianceEstimate {
public:
    VarianceEstimate(const Judgement& judgement, const MatrixXd& network, double networkSigma,
                     const CancelCallback& cancel)
        : m_model(judgement.model), m_wrong(judgement.wrong), m_cancel(cancel), m_network(network),
          m_weights(m_wrong.size(), {1, 1})
    {
        for (std::size_t p = 0; p < m_wrong.size(); ++p) {
            for (int g = 0; g < 2; ++g)
                m_weights[p][g] = m_wrong[p][g] ? NoWeight : 1;
        }
        for (const auto& row : m_model.rows)
            m_present[GroupOf(row)] = true;
        // From above: to a sigma that is much too small, every control would seem wrong.
        const auto scatter = SoundScatter();
        for (int g = 0; g < 2; ++g) {
            const double variance =
                scatter[g].sumOfSquares / std::max(scatter[g].degreesOfFreedom, 1);
            m_sigmas[g] = std::max(std::sqrt(std::max(variance, 0.0)), networkSigma);
        }
    }

    /// True once nothing changes any more. Each step goes half way, which keeps it from swinging.
    bool Improve()
    {
        m_fit = Fit(m_model);
        const auto standardized = Standardize(m_fit, m_sigmas);
        Require(standardized, "七参数筛查存在不可检验分量");
        m_largest = LargestByPoint(*standardized);
        const PerGroup variances = EstimateVariances();

        double change = 0;
        for (int g = 0; g < 2; ++g) {
            if (!m_present[g])
                continue;
            const double sigma = std::sqrt(std::max(variances[g], SmallestVariance));
            change = std::max(change, std::abs(std::log(sigma / m_sigmas[g])));
            m_sigmas[g] = std::sqrt(m_sigmas[g] * sigma);
            for (std::size_t p = 0; p < m_weights.size(); ++p) {
                if (m_wrong[p][g])
                    continue;
                const double target = RobustWeight(m_largest[p][g]);
                change = std::max(change, std::abs(target - m_weights[p][g]));
                m_weights[p][g] = (target + m_weights[p][g]) / 2;
            }
        }
        return change < 0.002;
    }

    /// Why the estimated sigmas can't be those of control points; null when they can.
    const char* Fault() const
    {
        if (HasCollapsed())
            return "控制点与自由网的误差尺度不能可靠分离，请使用独立精度资料手工定权（控制点属性里的“定权方式”）";
        if (std::max(Sigma(HorizontalGroup), Sigma(VerticalGroup)) > LargestPlausibleSigma)
            return "控制点之间相互矛盾，相差超过 10 m，不能自动定权；请核对点名、坐标和坐标系";
        return nullptr;
    }

    bool HasCollapsed() const { return IsCollapsed(HorizontalGroup) || IsCollapsed(VerticalGroup); }

    /// Replaces a collapsed sigma by its one-sided upper bound at 2.5 %, if a fit with the bound
    /// leaves no further suspect residual. Otherwise changes nothing.
    bool CheckConservativeWeighting()
    {
        const auto scatter = SoundScatter();
        PerGroup sigmas = m_sigmas;
        std::array<int, 2> freedom{};
        for (int g = 0; g < 2; ++g) {
            if (!IsCollapsed(g))
                continue;
            freedom[g] = scatter[g].degreesOfFreedom;
            if (freedom[g] <= 0)
                return false;
            sigmas[g] = std::sqrt(scatter[g].sumOfSquares / ChiSquareQuantile(0.025, freedom[g]));
            if (!std::isfinite(sigmas[g]) || sigmas[g] <= CollapsedSigma)
                return false;
        }
        auto fit = Fit(m_model, sigmas);
        const auto standardized = fit.fault ? std::nullopt : Standardize(fit, sigmas);
        if (!standardized)
            return false;
        for (const Index k : SoundRows()) {
            if (!((*standardized)[k] <= RobustThreshold))
                return false;
        }
        m_fit = std::move(fit);
        m_largest = LargestByPoint(*standardized);
        m_sigmas = sigmas;
        m_boundFreedom = freedom;
        return true;
    }

    /// From few controls a sigma can come out far too small by chance. Student's distribution says
    /// how much wider it must be for 1.96 of it to hold 95 % of the errors.
    void AllowForRedundancy()
    {
        const auto scatter = SoundScatter();
        for (int g = 0; g < 2; ++g) {
            if (m_present[g] && m_boundFreedom[g] == 0)
                m_sigmas[g] *=
                    StudentCriticalValue(std::max(scatter[g].degreesOfFreedom, 1), 0.05) / 1.96;
        }
    }

    /// The wrong controls took no part in the estimate, but the adjustment needs a weight of them.
    void WeightWrongControls()
    {
        for (std::size_t p = 0; p < m_wrong.size(); ++p) {
            for (int g = 0; g < 2; ++g) {
                if (m_wrong[p][g])
                    m_weights[p][g] = RobustWeight(m_largest[p][g]);
            }
        }
    }

    /// With the estimated variances and weights. `model` must have the same rows.
    WeightedSimilarityFit Fit(const SimilarityModel& model) const
    {
        WeightedSimilarityFit fit = Fit(model, m_sigmas);
        if (fit.fault)
            ThrowRuntimeError(fit.fault);
        return fit;
    }

    double Sigma(int group) const { return m_present[group] ? m_sigmas[group] : 0; }

    void Describe(int point, const ControlPoint& control, const VectorXd& residuals,
                  ControlScreeningEntry& entry) const
    {
        const std::array residual{&entry.residualEast, &entry.residualNorth, &entry.residualUp};
        for (Index k = 0; k < residuals.size(); ++k) {
            if (m_model.rows[k].point == point)
                *residual[m_model.rows[k].component] = -residuals[k];
        }
        entry.weightHorizontal = m_weights[point][HorizontalGroup];
        entry.weightVertical = m_weights[point][VerticalGroup];
        entry.sigmaHorizontal = Sigma(HorizontalGroup) / std::sqrt(entry.weightHorizontal);
        entry.sigmaVertical = Sigma(VerticalGroup) / std::sqrt(entry.weightVertical);
        entry.maxStandardizedHorizontal = m_largest[point][HorizontalGroup];
        entry.maxStandardizedVertical = m_largest[point][VerticalGroup];
        entry.flagged = std::max(m_largest[point][0], m_largest[point][1]) > RobustThreshold;
        entry.comparisonDofHorizontal = control.horizontal ? m_boundFreedom[HorizontalGroup] : 0;
        entry.comparisonDofVertical = control.vertical ? m_boundFreedom[VerticalGroup] : 0;
        entry.upperBoundHorizontal = entry.comparisonDofHorizontal > 0;
        entry.upperBoundVertical = entry.comparisonDofVertical > 0;
    }

private:
    static double RobustWeight(double standardized)
    {
        return RobustThreshold / std::max(standardized, RobustThreshold);
    }

    WeightedSimilarityFit Fit(const SimilarityModel& model, const PerGroup& sigmas) const
    {
        return FitWeighted(model, m_network, RowVariances(sigmas).cwiseQuotient(RowWeights()),
                           m_cancel);
    }

    /// Those that kept their full weight.
    std::vector<Index> SoundRows() const
    {
        const VectorXd weights = RowWeights();
        std::vector<Index> rows;
        for (Index k = 0; k < weights.size(); ++k) {
            if (weights[k] > 0.999999999999)
                rows.push_back(k);
        }
        return rows;
    }

    std::array<GroupScatter, 2> SoundScatter() const
    {
        return ScatterByGroup(m_model.Part(SoundRows(), int(m_model.design.cols())));
    }

    ComponentGroup Group(Index row) const { return GroupOf(m_model.rows[row]); }
    bool IsCollapsed(int group) const
    {
        return m_present[group] && m_sigmas[group] <= CollapsedSigma;
    }

    template <class Value>
    VectorXd ByRow(Value value) const
    {
        VectorXd values(m_network.rows());
        for (Index k = 0; k < values.size(); ++k)
            values[k] = value(k);
        return values;
    }

    VectorXd RowVariances(const PerGroup& sigmas) const
    {
        return ByRow([&](Index k) { return sigmas[Group(k)] * sigmas[Group(k)]; });
    }

    VectorXd RowWeights() const
    {
        return ByRow([&](Index k) { return m_weights[m_model.rows[k].point][Group(k)]; });
    }

    /// Against the variances of sound controls, so that a lowered weight does not hide a fault.
    /// Nothing when a residual has no variance.
    std::optional<VectorXd> Standardize(const WeightedSimilarityFit& fit,
                                        const PerGroup& sigmas) const
    {
        const VectorXd variances = fit.networkVariances + fit.influence * RowVariances(sigmas);
        if (!variances.allFinite() || variances.minCoeff() <= SmallestTestableVariance)
            return std::nullopt;
        return VectorXd(fit.residuals.cwiseAbs().cwiseQuotient(variances.cwiseSqrt()));
    }

    std::vector<PerGroup> LargestByPoint(const VectorXd& standardized) const
    {
        std::vector<PerGroup> largest(m_weights.size());
        for (Index k = 0; k < standardized.size(); ++k) {
            double& value = largest[m_model.rows[k].point][Group(k)];
            value = std::max(value, standardized[k]);
        }
        return largest;
    }

    /// Equates the squares of the sound controls' residuals with what the variances make them.
    PerGroup EstimateVariances() const
    {
        const VectorXd weights = RowWeights();
        std::array<VectorXd, 2> shares;
        for (int g = 0; g < 2; ++g)
            shares[g] = m_fit.influence *
                        ByRow([&](Index k) { return Group(k) == g ? 1 / weights[k] : 0.0; });
        std::array<int, 2> count{};
        std::array<PerGroup, 2> h{};
        PerGroup q{};
        for (const Index k : RowsWithout(m_wrong, m_model)) {
            const int g = Group(k);
            ++count[g];
            q[g] += weights[k] * (std::pow(m_fit.residuals[k], 2) - m_fit.networkVariances[k]);
            h[g][0] += weights[k] * shares[0][k];
            h[g][1] += weights[k] * shares[1][k];
        }
        Require((!m_present[0] || count[0] >= 3) && (!m_present[1] || count[1] >= 2),
                "七参数筛查后水平或高程冗余不足，不能分离控制点精度");
        if (!m_present[0] || !m_present[1]) {
            const int g = m_present[0] ? 0 : 1;
            Require(h[g][g] > 1e-8, "有效分量的方差不可辨识，不能自动定权");
            return {q[g] / h[g][g], q[g] / h[g][g]};
        }
        const double determinant = h[0][0] * h[1][1] - h[1][0] * h[0][1];
        Require(determinant > 1e-10, "水平与高程方差分量不可辨识，不能自动定权");
        return {(h[1][1] * q[0] - h[0][1] * q[1]) / determinant,
                (h[0][0] * q[1] - h[1][0] * q[0]) / determinant};
    }

    const SimilarityModel& m_model;
    const WrongControls& m_wrong;
    const CancelCallback& m_cancel;
    const MatrixXd& m_network;
    std::array<bool, 2> m_present{};
    PerGroup m_sigmas{};
    std::array<int, 2> m_boundFreedom{}; // 0 unless the sigma is an upper bound
    std::vector<PerGroup> m_weights;     // by point
    std::vector<PerGroup> m_largest;     // standardized residual, by point
    WeightedSimilarityFit m_fit;
};

std::string PrecisionSourceText(const ControlScreeningEntry& entry)
{
    if (!entry.upperBoundHorizontal && !entry.upperBoundVertical)
        return "七参数稳健拟合与方差分量估计；抗差阈值 3（统计参数）";
    const auto part = [](bool isBound, int freedom) {
        return std::string(isBound ? "上界" : "原估计") + "（对比自由度 " + std::to_string(freedom);
    };
    return "保守自动定权：零边界组采用标准差上界；水平 " +
           part(entry.upperBoundHorizontal, entry.comparisonDofHorizontal) + "），高程 " +
           part(entry.upperBoundVertical, entry.comparisonDofVertical) +
           "）；单组单侧 alpha=0.025，正态独立误差模型；不代表外部实测精度，重尾或同源相关误差不保证覆盖";
}

/// Returns the number of passes.
int Converge(VarianceEstimate& estimate, const AdjustmentCallbacks& callbacks)
{
    for (int pass = 0; pass < MaxPasses; ++pass) {
        ReportAdjustmentProgress(callbacks, 20 + std::min(pass / 2, 50),
                                 "七参数筛查与自动定权迭代 " + std::to_string(pass + 1));
        if (estimate.Improve())
            return pass + 1;
    }
    ThrowRuntimeError(
        "控制点精度的自动估计未收敛，请使用已有精度手工定权（控制点属性里的“定权方式”）");
}

} // namespace

bool HasKnownScale(const ScreeningInput& input)
{
    return input.varianceFactor > 1e-24;
}

ControlScreeningEntry UnweightedEntry(const std::string& name, bool automaticWeight)
{
    ControlScreeningEntry entry;
    entry.name = name;
    entry.automaticWeight = automaticWeight;
    entry.weightHorizontal = entry.weightVertical = 0;
    return entry;
}

ScreeningFit ScreenSevenParameters(const NetworkInput& network, const AdjustmentResult& freeResult,
                                   const ScreeningInput& input,
                                   std::vector<ControlScreeningEntry>& entries,
                                   const AdjustmentCallbacks& callbacks, std::string* refusal)
{
    Require(
        input.ids.size() >= 4,
        "七参数自动筛查至少需要 4 个分布合理的同名控制点及足够冗余；也可使用已有精度手工定权（控制点属性里的“定权方式”）");
    const NameIndex controls(network.controls, &ControlPoint::id);
    const NameIndex adjusted(freeResult.points, &AdjustedPoint::name);
    std::vector<CommonPoint> points;
    for (const std::string& id : input.ids)
        points.push_back({&controls.At(id), adjusted.At(id).xyz});
    const SimilarityModel model(points, network.sourceEllipsoid);
    Require(model.HasExtent(), "同名控制点分布范围不足，七参数不可解");
    Require(model.rows.size() >= 10, "七参数筛查的有效分量或冗余不足");

    const MatrixXd covariance = RowCovariance(model, input);
    const double networkSigma = std::sqrt(std::max(covariance.diagonal().mean(), SmallestVariance));
    const Judgement judgement = Judge(model, points.size(), networkSigma);
    VarianceEstimate estimate(judgement, covariance, networkSigma, callbacks.cancel);
    ScreeningFit fit;
    fit.iterations = Converge(estimate, callbacks);
    if (estimate.HasCollapsed()) {
        ReportAdjustmentProgress(callbacks, 72, "零边界保守自动定权");
        if (estimate.CheckConservativeWeighting())
            ReportAdjustmentProgress(callbacks, 73, "保守自动定权残差检核完成");
    }
    estimate.WeightWrongControls();
    const WeightedSimilarityFit shown = estimate.Fit(model);
    Require(shown.unknowns.allFinite(), "七参数拟合出现无效数值");
    fit.sevenParameters = model.ParametersOf(shown.unknowns);

    if (const char* fault = estimate.Fault()) {
        Require(refusal, fault);
        *refusal = fault;
        for (ControlScreeningEntry& entry : entries)
            entry = UnweightedEntry(entry.name, entry.automaticWeight);
        return fit;
    }
    estimate.AllowForRedundancy();
    fit.sigmaHorizontal = estimate.Sigma(HorizontalGroup);
    fit.sigmaVertical = estimate.Sigma(VerticalGroup);
    for (ControlScreeningEntry& entry : entries) {
        const auto point =
            std::find(input.ids.begin(), input.ids.end(), entry.name) - input.ids.begin();
        if (point == std::ssize(points))
            continue;
        estimate.Describe(int(point), *points[point].control, shown.residuals, entry);
        entry.precisionSource = PrecisionSourceText(entry);
    }
    return fit;
}

} // namespace JqAlgorithm::Gnss
