#include "gnss/adjustment/NetworkSolution.h"

#include <limits>

namespace JqAlgorithm::Gnss {

NetworkSolution::NetworkSolution(const NetworkModel& model, const AdjustmentCallbacks& callbacks)
    : m_model(model), m_withMean(model.points.size())
{
    ReportAdjustmentProgress(callbacks, 15, "按完整协方差构造观测方程");
    auto equations = model.Equations(callbacks.cancel);
    ReportAdjustmentProgress(callbacks, 35, "稀疏 QR 求解与秩检查");
    m_system =
        std::make_unique<PointLeastSquares>(model.Held(), std::move(equations), callbacks.cancel);
    m_system->ComputeCofactors(callbacks.cancel);
    for (std::size_t i = 0; i < model.points.size(); ++i)
        m_corrections.push_back(model.points[i].frame * m_system->Solution(int(i)));
    if (model.IsFree())
        ApplyInnerConstraint(callbacks.cancel);
}

void NetworkSolution::ApplyInnerConstraint(const CancelCallback& cancel)
{
    const std::size_t count = m_model.points.size();
    const double share = 1.0 / double(count);
    Triple mean{};
    std::vector<Matrix3> meanGradient;
    for (std::size_t i = 0; i < count; ++i) {
        mean = mean + share * m_corrections[i];
        meanGradient.push_back(share * Transposed(m_model.points[i].frame));
    }
    m_ofMean = m_system->PropagateCofactor(meanGradient, cancel);
    m_withMean = m_system->CofactorTimes(meanGradient, cancel);
    for (std::size_t i = 0; i < count; ++i) {
        m_corrections[i] = m_corrections[i] - mean;
        m_withMean[i] = m_model.points[i].frame * m_withMean[i];
    }
}

Matrix3 NetworkSolution::HeldDatumCofactor(int first, int second) const
{
    return m_model.points[first].frame * m_system->Cofactor(first, second) *
           Transposed(m_model.points[second].frame);
}

Matrix3 NetworkSolution::InFinalDatum(const Matrix3& cofactor, int first, int second) const
{
    return cofactor - m_withMean[first] - Transposed(m_withMean[second]) + m_ofMean;
}

Matrix3 NetworkSolution::PointCofactor(int point) const
{
    return InFinalDatum(HeldDatumCofactor(point, point), point, point);
}

Matrix3 NetworkSolution::VectorCofactor(int from, int to) const
{
    const Matrix3 cross = HeldDatumCofactor(from, to);
    return HeldDatumCofactor(from, from) + HeldDatumCofactor(to, to) - cross - Transposed(cross);
}

double NetworkSolution::VectorCofactorNoise(int from, int to) const
{
    const Triple variances = Diagonal(m_system->Cofactor(from, from) + m_system->Cofactor(to, to));
    return 32 * std::numeric_limits<double>::epsilon() * Dot(variances, {1, 1, 1});
}

std::vector<double> NetworkSolution::JointCofactor(const std::vector<int>& points,
                                                   const CancelCallback& cancel) const
{
    const std::size_t size = 3 * points.size();
    std::vector<double> joint(size * size);
    for (std::size_t j = 0; j < points.size(); ++j) {
        StopIfCanceled(cancel);
        std::vector<Matrix3> gradient(m_model.points.size());
        gradient[points[j]] = Transposed(m_model.points[points[j]].frame);
        const std::vector<Matrix3> product = m_system->CofactorTimes(gradient, cancel);
        for (std::size_t i = 0; i < points.size(); ++i) {
            const Matrix3 block = InFinalDatum(m_model.points[points[i]].frame * product[points[i]],
                                               points[i], points[j]);
            for (std::size_t k = 0; k < 9; ++k)
                joint[(3 * i + k / 3) * size + 3 * j + k % 3] = block[k / 3][k % 3];
        }
    }
    return joint;
}

} // namespace JqAlgorithm::Gnss
