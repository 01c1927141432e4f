#include "gnss/screening/SimilarityModel.h"

#include "gnss/LocalFrame.h"

#include <Eigen/QR>

#include <numbers>

namespace JqAlgorithm::Gnss {

using JqDomain::Gnss::SevenParameters;

namespace {

constexpr double RadiansPerArcSecond = std::numbers::pi / 648000;

// Far above machine precision: rounding of geocentric coordinates must not pass for geometry.
constexpr double RankThreshold = 1e-8;

} // namespace

Matrix3 NegatedCrossMatrix(const Triple& v)
{
    return {{{0, v[2], -v[1]}, {-v[2], 0, v[0]}, {v[1], -v[0], 0}}};
}

Matrix3 ScaleRotationMatrix(const Triple& rotationRad, double scale)
{
    return scale * IdentityMatrix3 - NegatedCrossMatrix(rotationRad);
}

Triple ApplySevenParameters(const SevenParameters& p, const Triple& xyz)
{
    const Triple rotationRad = RadiansPerArcSecond * Triple{p.rotationX, p.rotationY, p.rotationZ};
    return xyz + (Triple{p.translationX, p.translationY, p.translationZ} +
                  ScaleRotationMatrix(rotationRad, p.scale * 1e-6) * xyz);
}

SimilarityModel::SimilarityModel(const std::vector<CommonPoint>& points,
                                 const JqDomain::EllipsoidParameters& ellipsoid)
{
    const double share = 1.0 / double(points.size());
    for (const CommonPoint& point : points)
        centroid = centroid + share * point.adjusted;
    for (int i = 0; i < int(points.size()); ++i) {
        const auto& [control, adjusted] = points[i];
        spread += share * Dot(adjusted - centroid, adjusted - centroid);
        const Matrix3 axes = Transposed(LocalFrameAxes(control->coordinate, true, ellipsoid));
        for (int c = 0; c < 3; ++c) {
            if (c < 2 ? control->horizontal : control->vertical)
                rows.push_back({i, c, axes[c]});
        }
    }
    spread = std::sqrt(spread);

    design.resize(Eigen::Index(rows.size()), 7);
    observed.resize(design.rows());
    for (Eigen::Index k = 0; k < design.rows(); ++k) {
        const auto& [control, adjusted] = points[rows[k].point];
        const Triple& axis = rows[k].axis;
        const Triple arm = (1 / spread) * (adjusted - centroid);
        const Triple turn = Transposed(NegatedCrossMatrix(arm)) * axis;
        design.row(k) << axis[0], axis[1], axis[2], turn[0], turn[1], turn[2], Dot(axis, arm);
        observed[k] = Dot(axis, control->coordinate - adjusted);
    }
}

SimilarityModel SimilarityModel::Part(const std::vector<Eigen::Index>& equations,
                                      int unknowns) const
{
    SimilarityModel part = *this;
    part.rows.clear();
    for (const Eigen::Index k : equations)
        part.rows.push_back(rows[k]);
    part.design = design(equations, Eigen::seqN(0, unknowns));
    part.observed = observed(equations);
    return part;
}

SevenParameters SimilarityModel::ParametersOf(const Eigen::VectorXd& x) const
{
    const Triple rotationRad = (1 / spread) * Triple{x[3], x[4], x[5]};
    const double scale = x[6] / spread;
    const Triple shift =
        Triple{x[0], x[1], x[2]} - ScaleRotationMatrix(rotationRad, scale) * centroid;
    const Triple rotation = (1 / RadiansPerArcSecond) * rotationRad;
    return {shift[0], shift[1], shift[2], rotation[0], rotation[1], rotation[2], scale * 1e6};
}

std::optional<LinearFit> FitLeastSquares(const Eigen::MatrixXd& design,
                                         const Eigen::VectorXd& observed)
{
    const Eigen::Index count = design.cols();
    Eigen::ColPivHouseholderQR<Eigen::MatrixXd> qr(design);
    qr.setThreshold(RankThreshold);
    if (qr.rank() != count)
        return std::nullopt;
    Eigen::MatrixXd inverse = Eigen::MatrixXd::Identity(count, count);
    qr.matrixR().topRows(count).triangularView<Eigen::Upper>().solveInPlace(inverse);
    LinearFit fit;
    fit.unknowns = qr.solve(observed);
    fit.sumOfSquares = (observed - design * fit.unknowns).squaredNorm();
    fit.orthonormal = qr.householderQ() * Eigen::MatrixXd::Identity(design.rows(), count);
    fit.toOrthonormal = qr.colsPermutation() * inverse;
    return fit;
}

} // namespace JqAlgorithm::Gnss
