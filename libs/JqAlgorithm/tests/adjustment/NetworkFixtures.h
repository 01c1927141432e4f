#pragma once

#include "ErrorOf.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/screening/ConstrainedAdjustment.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm::Gnss;
using namespace JqDomain::Gnss;
using JqTest::SimulatedNetwork;
using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using Mode = AdjustmentMode;
using Use = ControlPointUse;

inline auto Near(const Triple& expected, double tolerance)
{
    return testing::Pointwise(testing::DoubleNear(tolerance), expected);
}

/// Of 1 cm in every component. `hour` is its observation period; -1 leaves it without one.
inline Baseline MakeBaseline(const std::string& from, const std::string& to, const Triple& delta,
                             int hour = -1)
{
    Baseline baseline;
    baseline.id = from + to + (hour > 0 ? std::to_string(hour) : "");
    baseline.from = from;
    baseline.to = to;
    baseline.delta = delta;
    baseline.covariance = {1e-4, 0, 0, 1e-4, 0, 1e-4};
    if (hour >= 0) {
        baseline.observationStart = "2024-05-01T1" + std::to_string(hour) + ":00:00";
        baseline.observationEnd = "2024-05-01T1" + std::to_string(hour + 1) + ":00:00";
    }
    return baseline;
}

/// The example that the program hands to new users: a triangle that is 3 cm open in X.
inline Project ExampleTriangle()
{
    Project project;
    project.epoch = "2026.67";
    project.hasReference = true;
    project.referencePoint = "A";
    project.referenceCoordinate = {6378137, 0, 0};
    project.importedBaselines = {MakeBaseline("A", "B", {100, 50, 20}),
                                 MakeBaseline("B", "C", {120, 30, 10}),
                                 MakeBaseline("A", "C", {220.03, 80, 30})};
    ControlPoint& control = project.controls.emplace_back();
    control.id = "A";
    control.coordinate = project.referenceCoordinate;
    control.horizontalSigma = 0.03;
    control.verticalSigma = 0.04;
    return project;
}

template <class Records>
const auto& Named(const Records& records, const std::string& name)
{
    for (const auto& record : records) {
        if (record.name == name)
            return record;
    }
    throw std::runtime_error("no record named " + name);
}
