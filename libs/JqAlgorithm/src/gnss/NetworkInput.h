#pragma once

#include "gnss/ObservedNetwork.h"

#include <span>
#include <string_view>

namespace JqAlgorithm::Gnss {

/// What an adjustment reads of a project, and nothing else: an edit of anything here outdates its
/// results. It only points there, so that a run can put other controls, positions or weights in
/// their place without copying the rest.
struct NetworkInput {
    NetworkInput(const JqDomain::Gnss::Project& project)
        : baselines(NetworkBaselines(project)), controls(project.controls),
          approximateStations(project.approximateStations), frame(project.frame),
          epoch(project.epoch), referencePoint(project.referencePoint),
          referenceCoordinate(project.referenceCoordinate), hasReference(project.hasReference),
          baselineCheckFixedError(project.baselineCheckFixedError),
          baselineCheckProportionalErrorPpm(project.baselineCheckProportionalErrorPpm),
          configuredNetworkReferenceFactor(project.configuredNetworkReferenceFactor),
          residualLimit(project.residualLimit), qualityStandard(project.qualityStandard),
          qualityGrade(project.qualityGrade), sourceEllipsoid(project.sourceEllipsoid),
          projection(project.projection)
    {
    }

    BaselineList baselines;
    double covarianceFactor = 1; // for all of them
    std::span<const JqDomain::Gnss::ControlPoint> controls;
    std::span<const JqDomain::Gnss::ApproximateStation> approximateStations;

    std::string_view frame;
    std::string_view epoch;
    std::string_view referencePoint;
    JqDomain::Gnss::Triple referenceCoordinate;
    bool hasReference;
    double baselineCheckFixedError;
    double baselineCheckProportionalErrorPpm;
    double configuredNetworkReferenceFactor;
    double residualLimit;
    std::string_view qualityStandard;
    std::string_view qualityGrade;
    const JqDomain::EllipsoidParameters& sourceEllipsoid;
    const JqDomain::GaussProjectionSettings& projection;
};

} // namespace JqAlgorithm::Gnss
