#pragma once

#include "gnss/Matrix3.h"
#include "gnss/Project.h"
#include "gnss/ScreeningRecords.h"

#include <Eigen/Core>

// Private to this folder: it needs Eigen.
namespace JqAlgorithm::Gnss {

/// Multiplying it by w gives w × v.
Matrix3 NegatedCrossMatrix(const Triple& v);

/// scale·I + [rotationRad]×.
Matrix3 ScaleRotationMatrix(const Triple& rotationRad, double scale);

Triple ApplySevenParameters(const JqDomain::Gnss::SevenParameters& parameters, const Triple& xyz);

struct CommonPoint {
    const JqDomain::Gnss::ControlPoint* control;
    Triple adjusted; // in the free network
};

/// The linear equations that carry the free network onto the controls, one for each component that
/// a control has switched on. They are centred and scaled, so all seven unknowns are in metres.
struct SimilarityModel {
    struct Row {
        int point;
        int component; // east, north, up
        Triple axis;   // that component's geocentric direction
    };

    SimilarityModel(const std::vector<CommonPoint>& points,
                    const JqDomain::EllipsoidParameters& ellipsoid);

    /// Without it the equations mean nothing.
    bool HasExtent() const { return spread > 0.001; }

    /// Some of its equations, with the first so many unknowns: the shift alone has three.
    SimilarityModel Part(const std::vector<Eigen::Index>& equations, int unknowns) const;

    JqDomain::Gnss::SevenParameters ParametersOf(const Eigen::VectorXd& unknowns) const;

    Triple centroid{};
    double spread = 0; // root mean square distance from the centroid
    std::vector<Row> rows;
    Eigen::MatrixXd design;
    Eigen::VectorXd observed;
};

struct LinearFit {
    Eigen::VectorXd unknowns;
    double sumOfSquares;           // of the residuals
    Eigen::MatrixXd orthonormal;   // design · toOrthonormal
    Eigen::MatrixXd toOrthonormal; // times its transpose, the cofactor of the unknowns
};

/// Unweighted least squares; nothing when the columns are nearly dependent.
std::optional<LinearFit> FitLeastSquares(const Eigen::MatrixXd& design,
                                         const Eigen::VectorXd& observed);

} // namespace JqAlgorithm::Gnss
