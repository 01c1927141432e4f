#include "coordinates/ParameterFitting.h"

#include <Eigen/Core>
#include <Eigen/QR>

#include <tuple>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// Coordinates are given to millimetres at worst, so points that leave a spot or a line by no more
/// than this do so only through rounding.
constexpr double RoundingReach = 0.002;

/// One point a row, reduced to the centroid: the raw values would drown the small differences.
struct Cloud {
    Eigen::MatrixX3d offsets;
    Eigen::RowVector3d centre;
};

Cloud Centred(std::span<const PointPair> pairs, UCoordinatePoint PointPair::*side)
{
    Eigen::MatrixX3d points(pairs.size(), 3);
    for (Eigen::Index row = 0; row < points.rows(); ++row) {
        const auto& point = pairs[row].*side;
        points.row(row) << point.x, point.y, point.z;
    }
    const Eigen::RowVector3d centre = points.colwise().mean();
    return {points.rowwise() - centre, centre};
}

/// 0 when the points coincide, 1 when they lie on a line, else 2. Only the first `axes` count.
int SpannedDimensions(const Cloud& cloud, int axes)
{
    const Eigen::MatrixXd offsets = cloud.offsets.leftCols(axes);
    Eigen::Index farthest = 0;
    if (offsets.rowwise().norm().maxCoeff(&farthest) <= RoundingReach)
        return 0;
    const Eigen::RowVectorXd along = offsets.row(farthest).normalized();
    for (const auto& offset : offsets.rowwise()) {
        if ((offset - offset.dot(along) * along).norm() > RoundingReach)
            return 2;
    }
    return 1;
}

/// Columns are scaled to length 1 first, so that the rank test doesn't depend on their units.
std::optional<Eigen::VectorXd> Solve(const Eigen::MatrixXd& design, const Eigen::VectorXd& observed)
{
    const Eigen::VectorXd scale = design.colwise().norm().cwiseMax(1e-12).cwiseInverse();
    Eigen::ColPivHouseholderQR<Eigen::MatrixXd> qr(design * scale.asDiagonal());
    qr.setThreshold(1e-8);
    if (qr.rank() < design.cols())
        return {};
    return scale.cwiseProduct(qr.solve(observed));
}

PlaneFitParameters FitSimilarity(const Cloud& source, const Cloud& target)
{
    const auto u = source.offsets.col(0);
    const auto v = source.offsets.col(1);
    const auto targetU = target.offsets.col(0);
    const auto targetV = target.offsets.col(1);
    const double spread = u.squaredNorm() + v.squaredNorm();
    const double p = (u.dot(targetU) + v.dot(targetV)) / spread;
    const double q = (u.dot(targetV) - v.dot(targetU)) / spread;
    return {.CX = target.centre.x() - (p * source.centre.x() - q * source.centre.y()),
            .CY = target.centre.y() - (q * source.centre.x() + p * source.centre.y()),
            .Ra = std::atan2(q, p),
            .Km = std::hypot(p, q)};
}

/// The first `terms` factors of 1, u, v, u², v², uv in H − h, with u and v in metres from the
/// centroid; the others are 0.
std::optional<Eigen::VectorXd> FitHeightSurface(const Cloud& source, const Cloud& target, int terms)
{
    Eigen::MatrixXd design(source.offsets.rows(), 6);
    for (Eigen::Index row = 0; row < design.rows(); ++row) {
        const double u = source.offsets(row, 0);
        const double v = source.offsets(row, 1);
        design.row(row) << 1, u, v, u * u, v * v, u * v;
    }
    auto factors = Solve(design.leftCols(terms), target.offsets.col(2) - source.offsets.col(2));
    if (factors) {
        factors->conservativeResizeLike(Eigen::VectorXd::Zero(6));
        (*factors)[0] += target.centre.z() - source.centre.z();
    }
    return factors;
}

/// Writes the surface around (x0, y0) in the form of the group's height model.
void StoreHeightSurface(const Eigen::VectorXd& k, double x0, double y0, PlaneFitParameters& fit)
{
    const double atOrigin =
        k[0] - k[1] * x0 - k[2] * y0 + k[3] * x0 * x0 + k[4] * y0 * y0 + k[5] * x0 * y0;
    const auto store = [&fit](const std::array<double, 6>& values) {
        std::tie(fit.a, fit.b, fit.c, fit.d, fit.e, fit.f) = std::tuple_cat(values);
    };
    switch (fit.Type) {
    case HeightFittingType::Plane:
        return store({k[1], k[2], atOrigin});
    case HeightFittingType::Quadratic:
        return store({k[3], k[4], k[5], k[1] - 2 * k[3] * x0 - k[5] * y0,
                      k[2] - 2 * k[4] * y0 - k[5] * x0, atOrigin});
    case HeightFittingType::Tgo:
        return store({k[0], k[1] * 1000, k[2] * 1000, x0, y0});
    default:
        return store({k[0]});
    }
}

} // namespace

int HeightTermCount(std::int32_t heightFittingType)
{
    return heightFittingType == HeightFittingType::Constant    ? 1
           : heightFittingType == HeightFittingType::Quadratic ? 6
                                                               : 3;
}

std::optional<PlaneFitParameters> FitPlaneAndHeight(std::span<const PointPair> pairs,
                                                    std::int32_t heightFittingType)
{
    if (pairs.empty() || heightFittingType < HeightFittingType::Constant ||
        heightFittingType > HeightFittingType::Tgo)
        return {};
    const int terms = HeightTermCount(heightFittingType);
    const auto source = Centred(pairs, &PointPair::source);
    const auto target = Centred(pairs, &PointPair::target);
    if (SpannedDimensions(source, 2) < (terms == 1 ? 1 : 2) || SpannedDimensions(target, 2) < 1)
        return {};
    const auto surface = FitHeightSurface(source, target, terms);
    if (!surface)
        return {};
    auto fit = FitSimilarity(source, target);
    fit.Type = heightFittingType;
    StoreHeightSurface(*surface, source.centre.x(), source.centre.y(), fit);
    if (!fit.IsFinite() || fit.Km <= SmallestScaleFactor)
        return {};
    return fit;
}

std::optional<T47SevenParameters> FitGeocentricSevenParameters(std::span<const PointPair> pairs)
{
    if (pairs.size() < 3)
        return {};
    const auto source = Centred(pairs, &PointPair::source);
    const auto target = Centred(pairs, &PointPair::target);
    if (SpannedDimensions(source, 3) < 2 || SpannedDimensions(target, 3) < 2)
        return {};

    // How a point moves for a unit of RX, RY, RZ and m. Around the centroids the shift drops out.
    const auto motion = [](const Eigen::RowVector3d& p) {
        return Eigen::Matrix<double, 3, 4>{
            {0, -p.z(), p.y(), p.x()}, {p.z(), 0, -p.x(), p.y()}, {-p.y(), p.x(), 0, p.z()}};
    };
    const Eigen::Index count = source.offsets.rows();
    Eigen::MatrixXd design(3 * count, 4);
    Eigen::VectorXd observed(3 * count);
    for (Eigen::Index i = 0; i < count; ++i) {
        design.middleRows<3>(3 * i) = motion(source.offsets.row(i));
        observed.segment<3>(3 * i) = target.offsets.row(i) - source.offsets.row(i);
    }
    const auto solution = Solve(design, observed);
    if (!solution)
        return {};
    const Eigen::Vector4d r = *solution;
    const Eigen::Vector3d shift =
        (target.centre - source.centre).transpose() - motion(source.centre) * r;
    const T47SevenParameters fit{shift.x(), shift.y(), shift.z(), r[0], r[1], r[2], r[3]};
    if (!fit.IsFinite() || 1 + fit.Km <= SmallestScaleFactor)
        return {};
    return fit;
}

} // namespace JqAlgorithm
