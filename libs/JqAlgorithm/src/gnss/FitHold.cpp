#include "gnss/FitHold.h"

#include <Eigen/SVD>

#include <numeric>

namespace JqAlgorithm::Gnss {
namespace {

std::complex<double> MiddleOf(const FitValues& places)
{
    return std::accumulate(places.begin(), places.end(), std::complex<double>()) /
           double(places.size());
}

Eigen::MatrixXcd DesignAt(const FitValues& places, std::complex<double> middle, int terms)
{
    Eigen::MatrixXcd design(places.size(), terms);
    for (Eigen::Index row = 0; const std::complex<double>& place : places) {
        const std::complex<double> km = (place - middle) / 1000.;
        const double north = km.real(), east = km.imag();
        Eigen::RowVector<std::complex<double>, 6> values(1, north, east, north * north, east * east,
                                                         north * east);
        if (terms == ShiftTurnAndScale)
            values[1] = km;
        design.row(row++) = values.head(terms);
    }
    return design;
}

Eigen::JacobiSVD<Eigen::MatrixXcd> Decomposed(const Eigen::MatrixXcd& design)
{
    Eigen::JacobiSVD<Eigen::MatrixXcd> svd(design, Eigen::ComputeThinU | Eigen::ComputeThinV);
    svd.setThreshold(1e-8); // coordinates of millions of metres are rounded
    return svd;
}

} // namespace

std::vector<double> FitLeverages(const FitValues& fitted, const FitValues& at, int terms)
{
    const std::complex<double> middle = MiddleOf(fitted);
    const auto svd = Decomposed(DesignAt(fitted, middle, terms));
    const auto rank = svd.rank();
    const Eigen::MatrixXcd roots =
        svd.matrixV().leftCols(rank) * svd.singularValues().head(rank).cwiseInverse().asDiagonal();
    const Eigen::VectorXd leverages = (DesignAt(at, middle, terms) * roots).rowwise().squaredNorm();
    return {leverages.begin(), leverages.end()};
}

FitValues FittedValues(const FitValues& places, const FitValues& values, int terms)
{
    const Eigen::MatrixXcd design = DesignAt(places, MiddleOf(places), terms);
    const Eigen::VectorXcd fitted =
        design * Decomposed(design).solve(Eigen::VectorXcd::Map(values.data(), design.rows()));
    return {fitted.begin(), fitted.end()};
}

} // namespace JqAlgorithm::Gnss
