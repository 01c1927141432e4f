#pragma once

#include "coordinates/TargetPlaneTransform.h"
#include "gnss/LocalFrame.h"
#include "gnss/Project.h"

#include <chrono>
#include <cstdio>
#include <map>
#include <random>

namespace JqTest {

struct NetworkRecipe {
    int rows = 3;
    int columns = 3;
    double spacing = 1500;
    JqDomain::Gnss::Triple southWest{30.5, 114.3, 50}; // latitude, longitude, height
    double relief = 60;                                // of the hills
    double sigmaHorizontal = 0.002; // of a baseline; each one's own is up to half more
    double sigmaVertical = 0.004;
    double noiseFactor = 1; // the errors drawn, in units of the stated covariances
    unsigned seed = 1;
};

/// A made-up control network whose true coordinates are known: an irregular, triangulated grid in
/// hilly country, about three baselines a point, each observed in an hour of its own. Points are
/// "P1", "P2", … row by row; baselines "P1-P2". P1 is the reference point. The project is judged by
/// GB 50026, which lets loops have any number of sides, so that automatic weighting is accepted.
/// The same recipe gives the same network. Needs JqAlgorithm.
class SimulatedNetwork {
public:
    using Triple = JqDomain::Gnss::Triple;
    using ControlPoint = JqDomain::Gnss::ControlPoint;
    using ControlPointUse = JqDomain::Gnss::ControlPointUse;

    explicit SimulatedNetwork(const NetworkRecipe& recipe = {})
        : m_recipe(recipe), m_random(recipe.seed)
    {
        const int count = recipe.rows * recipe.columns;
        for (int i = 0; i < count; ++i)
            PlacePoint(i);
        for (int i = 0; i < count; ++i) {
            const bool hasEast = i % recipe.columns + 1 < recipe.columns;
            const bool hasNorth = i + recipe.columns < count;
            if (hasEast)
                AddBaseline(Name(i), Name(i + 1));
            if (hasNorth)
                AddBaseline(Name(i + recipe.columns), Name(i));
            if (hasEast && hasNorth)
                AddBaseline(Name(i), Name(i + recipe.columns + 1));
        }
        project.name = "模拟控制网";
        project.qualityStandard = "GB50026_2020";
        project.qualityGrade = "四等";
        project.configuredNetworkReferenceFactor = 1;
        project.hasReference = true;
        project.referencePoint = Name(0);
        project.referenceCoordinate = truth.at(Name(0));
    }

    static std::string Name(int index)
    {
        return std::string("P").append(std::to_string(index + 1));
    }

    /// A further observation between two points of `truth`; a repeat is named "P1-P2#2".
    JqDomain::Gnss::Baseline& AddBaseline(const std::string& from, const std::string& to)
    {
        using namespace JqAlgorithm::Gnss;
        const Matrix3 axes = Axes(from);
        const double size = Uniform(1, 1.5);
        const double level = size * m_recipe.sigmaHorizontal;
        const Matrix3 root = axes * Matrix3{{{level, 0, 0},
                                             {0.3 * level, 0.95 * level, 0},
                                             {0, 0.2 * level, size * m_recipe.sigmaVertical}}};
        auto& baseline = project.importedBaselines.emplace_back();
        baseline.id = from + "-" + to;
        if (const int repeat = ++m_observed[baseline.id]; repeat > 1)
            baseline.id.append("#").append(std::to_string(repeat));
        baseline.from = from;
        baseline.to = to;
        baseline.covariance = UpperTriangle(root * Transposed(root));
        baseline.delta = truth.at(to) - truth.at(from) + m_recipe.noiseFactor * (root * Draw(1, 1));
        baseline.observationStart = TimeText(int(project.importedBaselines.size()), 0);
        baseline.observationEnd = TimeText(int(project.importedBaselines.size()), 50);
        return baseline;
    }

    /// A control point that is off by `error` (east, north, up), with sigmas of 1 and 2 cm.
    ControlPoint& AddControl(const std::string& name, ControlPointUse use, const Triple& error = {})
    {
        using namespace JqAlgorithm::Gnss;
        auto& control = project.controls.emplace_back();
        control.id = name;
        control.use = use;
        control.coordinate = truth.at(name) + Axes(name) * error;
        control.horizontalSigma = 0.01;
        control.verticalSigma = 0.02;
        return control;
    }

    /// A control point held horizontally on the plane of `project.projection`, which must be
    /// configured; its target is off by `error` (north, east, height).
    ControlPoint& AddTarget(const std::string& name, const Triple& error = {})
    {
        using namespace JqAlgorithm::Gnss;
        auto& control = AddControl(name, ControlPointUse::Weighted);
        control.hasTarget = control.targetHorizontal = true;
        control.target = TruePlane(name) + error;
        return control;
    }

    Triple TruePlane(const std::string& name) const
    {
        using namespace JqAlgorithm;
        return Gnss::ToTriple(
            TransformToTargetPlane(Gnss::ToPoint(truth.at(name)), project.projection));
    }

    /// A normally distributed error: east, north, up.
    Triple Draw(double sigmaHorizontal, double sigmaVertical)
    {
        return {sigmaHorizontal * m_normal(m_random), sigmaHorizontal * m_normal(m_random),
                sigmaVertical * m_normal(m_random)};
    }

    JqDomain::Gnss::Project project;
    std::map<std::string, Triple> truth; // geocentric

private:
    double Uniform(double low, double high)
    {
        return std::uniform_real_distribution<double>(low, high)(m_random);
    }

    JqAlgorithm::Gnss::Matrix3 Axes(const std::string& name) const
    {
        return JqAlgorithm::Gnss::LocalFrameAxes(truth.at(name), true, project.sourceEllipsoid);
    }

    void PlacePoint(int index)
    {
        const double degrees = m_recipe.spacing / 111000;
        const auto& [latitude, longitude, height] = m_recipe.southWest;
        const Triple geodetic{latitude + degrees * (index / m_recipe.columns + Uniform(-0.2, 0.2)),
                              longitude + degrees * (index % m_recipe.columns + Uniform(-0.2, 0.2)),
                              height + Uniform(0, m_recipe.relief)};
        truth[Name(index)] = JqAlgorithm::Gnss::ToGeocentric(geodetic, project.sourceEllipsoid);
    }

    static std::string TimeText(int hour, int minute)
    {
        using namespace std::chrono;
        const year_month_day date(sys_days(year(2024) / March / 1) + days(hour / 24));
        char text[64];
        std::snprintf(text, sizeof text, "%04d-%02u-%02uT%02d:%02d:00", int(date.year()),
                      unsigned(date.month()), unsigned(date.day()), hour % 24, minute);
        return text;
    }

    NetworkRecipe m_recipe;
    std::mt19937 m_random;
    std::normal_distribution<double> m_normal;
    std::map<std::string, int> m_observed;
};

} // namespace JqTest
