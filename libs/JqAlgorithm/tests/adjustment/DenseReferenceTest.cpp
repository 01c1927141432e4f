#include "NetworkFixtures.h"

#include <Eigen/Geometry>
#include <Eigen/LU>

// The textbook way, sharing no step with the adjustment: X, Y and Z as unknowns, dense normal
// equations, and the datum as conditions with Lagrange multipliers.
namespace {

using Eigen::Matrix3d;
using Eigen::MatrixXd;
using Eigen::Vector3d;
using Eigen::VectorXd;

Vector3d Vec(const Triple& t)
{
    return {t[0], t[1], t[2]};
}

Triple Arr(const Vector3d& v)
{
    return {v[0], v[1], v[2]};
}

Matrix3d Mat(const Covariance& c)
{
    return (Matrix3d() << c[0], c[1], c[2], c[1], c[3], c[4], c[2], c[4], c[5]).finished();
}

/// Rows east, north, up.
Matrix3d ToLocal(const Vector3d& xyz)
{
    Triple above = ToGeodetic(Arr(xyz), {});
    above[2] += 1e5;
    const Vector3d up = (Vec(ToGeocentric(above, {})) - xyz).normalized();
    const Vector3d east = Vector3d::UnitZ().cross(up).normalized();
    return (Matrix3d() << east, up.cross(east), up).finished().transpose();
}

class DenseAdjustment {
public:
    DenseAdjustment(const SimulatedNetwork& network, Mode mode) : m_project(network.project)
    {
        x.resize(3 * std::ssize(network.truth));
        for (const auto& [name, xyz] : network.truth) {
            x.segment<3>(3 * std::ssize(at)) = Vec(xyz);
            at.emplace(name, 3 * std::ssize(at));
        }
        for (int pass = 0; pass < 4; ++pass)
            Step(mode);
    }

    Vector3d Point(const std::string& name) const { return x.segment<3>(at.at(name)); }

    MatrixXd Pick(const std::string& name) const
    {
        return MatrixXd::Identity(x.size(), x.size()).middleRows(at.at(name), 3);
    }

    std::map<std::string, Eigen::Index> at;
    VectorXd x;
    MatrixXd q;
    double vtpv = 0;
    int freedom = 0;

private:
    void Observe(const MatrixXd& a, const VectorXd& misclosure, const MatrixXd& covariance)
    {
        const MatrixXd p = covariance.inverse();
        m_normal += a.transpose() * p * a;
        m_right += a.transpose() * p * misclosure;
        vtpv += misclosure.dot(p * misclosure);
        freedom += int(a.rows());
    }

    /// Conditions are scaled to the size of the weights.
    void Hold(const MatrixXd& a, double misclosure)
    {
        m_conditions.emplace_back(1e5 * a, 1e5 * misclosure);
        ++freedom;
    }

    void AddControl(const ControlPoint& control, Mode mode)
    {
        const Matrix3d local = ToLocal(Vec(control.coordinate));
        const Vector3d off = local * (Vec(control.coordinate) - Point(control.id));
        for (int c = 0; c < 3; ++c) {
            if (control.use > Use::Fixed || !(c < 2 ? control.horizontal : control.vertical))
                continue;
            const MatrixXd a = local.row(c) * Pick(control.id);
            const double sigma = c < 2 ? control.horizontalSigma : control.verticalSigma;
            if (mode == Mode::Rigid || control.use == Use::Fixed)
                Hold(a, off[c]);
            else
                Observe(a, VectorXd::Constant(1, off[c]), MatrixXd::Constant(1, 1, sigma * sigma));
        }
    }

    void AddTarget(const ControlPoint& control)
    {
        const auto plane = [&](const Vector3d& xyz) {
            return Vec(ToTriple(
                JqAlgorithm::TransformToTargetPlane(ToPoint(Arr(xyz)), m_project.projection)));
        };
        const Vector3d here = Point(control.id);
        Matrix3d slope;
        for (int c = 0; c < 3; ++c) {
            const Vector3d step = 50 * Vector3d::Unit(c);
            slope.col(c) = (plane(here + step) - plane(here - step)) / 100;
        }
        for (int c = 0; c < 3; ++c) {
            if (c < 2 ? control.targetHorizontal : control.targetVertical)
                Hold(slope.row(c) * Pick(control.id), control.target[c] - plane(here)[c]);
        }
    }

    void Step(Mode mode)
    {
        const auto n = x.size();
        m_normal = MatrixXd::Zero(n, n);
        m_right = VectorXd::Zero(n);
        m_conditions.clear();
        vtpv = 0;
        freedom = -int(n);
        for (const Baseline& b : m_project.importedBaselines) {
            if (b.enabled)
                Observe(Pick(b.to) - Pick(b.from), Vec(b.delta) - (Point(b.to) - Point(b.from)),
                        Mat(b.covariance));
        }
        for (int c = 0; c < 3 && mode == Mode::Free; ++c)
            Hold(Vector3d::Unit(c).transpose().replicate(1, n / 3), 0);
        for (const ControlPoint& control : m_project.controls) {
            if (mode == Mode::TwoDimensional)
                AddTarget(control);
            else if (mode != Mode::Free)
                AddControl(control, mode);
        }
        const auto size = n + std::ssize(m_conditions);
        MatrixXd system = MatrixXd::Zero(size, size);
        VectorXd right(size);
        system.topLeftCorner(n, n) = m_normal;
        right.head(n) = m_right;
        for (auto k = n; k < size; ++k) {
            system.row(k).head(n) = m_conditions[k - n].first;
            system.col(k).head(n) = m_conditions[k - n].first.transpose();
            right[k] = m_conditions[k - n].second;
        }
        const MatrixXd inverse = system.inverse();
        x += (inverse * right).head(n);
        q = inverse.topLeftCorner(n, n);
    }

    const Project& m_project;
    MatrixXd m_normal;
    VectorXd m_right;
    std::vector<std::pair<MatrixXd, double>> m_conditions;
};

/// With a repeat, long ties, a spur, a disabled blunder and every kind of control.
SimulatedNetwork MixedNetwork()
{
    SimulatedNetwork network({.rows = 6, .columns = 7, .noiseFactor = 1.7});
    auto& projection = network.project.projection;
    projection = JqDomain::MakeGaussProjectionSettings(114.5, 120);
    projection.forward = {.CX = 1200, .CY = -3400, .Ra = 0.002, .Km = 1.000004};
    projection.hasHeightAnomaly = true;
    projection.heightAnomaly = -14.2;
    network.AddBaseline("P1", "P2");
    network.AddBaseline("P1", "P42");
    network.AddBaseline("P36", "P7");
    network.truth["Spur"] = network.truth["P20"] + Triple{300, 200, -100};
    network.AddBaseline("Spur", "P20");
    auto& blunder = network.AddBaseline("P3", "P30");
    blunder.delta[0] += 5;
    blunder.enabled = false;

    const struct {
        const char* name;
        Use use;
        bool horizontal, vertical;
    } controls[] = {
        {"P1", Use::Weighted, true, true},   {"P7", Use::Weighted, true, false},
        {"P36", Use::Fixed, true, true},     {"P42", Use::Fixed, false, true},
        {"P18", Use::Weighted, false, true}, {"P25", Use::Check, false, false},
    };
    for (const auto& c : controls) {
        ControlPoint& control = network.AddTarget(c.name, network.Draw(0.01, 0.02));
        control.coordinate = control.coordinate + network.Draw(0.01, 0.01);
        control.use = c.use;
        control.horizontal = control.targetHorizontal = c.horizontal;
        control.vertical = control.targetVertical = c.vertical;
    }
    return network;
}

constexpr double Tight = 1e-8; // metres

Vector3d Sigmas(const Matrix3d& covariance)
{
    return covariance.diagonal().cwiseMax(0).cwiseSqrt();
}

void ExpectSamePoints(const AdjustmentResult& result, const DenseAdjustment& dense, double variance)
{
    // Where a free network lies as a whole depends on its approximate coordinates.
    Vector3d shift = Vector3d::Zero();
    if (result.mode == Mode::Free)
        shift = Vec(result.points[0].xyz) - dense.Point(result.points[0].name);
    ASSERT_EQ(result.points.size(), dense.at.size());
    for (const AdjustedPoint& point : result.points) {
        SCOPED_TRACE(point.name);
        const auto at = dense.at.at(point.name);
        const Matrix3d covariance = variance * dense.q.block<3, 3>(at, at);
        const Matrix3d local = ToLocal(dense.Point(point.name));
        const Vector3d sigmas = Sigmas(local * covariance * local.transpose());
        EXPECT_THAT(point.xyz, Near(Arr(dense.Point(point.name) + shift), 1e-6));
        EXPECT_LT((Mat(point.covariance) - covariance).norm(), 1e-11);
        EXPECT_THAT((Triple{point.sigmaEast, point.sigmaNorth, point.sigmaUp}),
                    Near(Arr(sigmas), Tight));
        EXPECT_THAT((Triple{point.sigmaHorizontal, point.sigmaVertical, point.sigmaTotal}),
                    Near({sigmas.head<2>().norm(), sigmas[2], sigmas.norm()}, Tight));
        EXPECT_LE(sigmas.norm(), Named(result.points, result.weakestPoint).sigmaTotal + Tight);
    }
}

void ExpectSameBaseline(const BaselineResidual& got, const Baseline& observed,
                        const DenseAdjustment& dense, double variance)
{
    SCOPED_TRACE(observed.id);
    const MatrixXd a = dense.Pick(observed.to) - dense.Pick(observed.from);
    const Vector3d delta = dense.Point(observed.to) - dense.Point(observed.from);
    const Vector3d v = delta - Vec(observed.delta);
    const Matrix3d covariance = variance * a * dense.q * a.transpose();
    const Vector3d residualSigmas = Sigmas(variance * Mat(observed.covariance) - covariance);
    const Matrix3d local = ToLocal(dense.Point(observed.from) + delta / 2);
    const Vector3d sigmas = Sigmas(local * covariance * local.transpose());
    const double sigmaLength = std::sqrt(delta.dot(covariance * delta)) / delta.norm();
    EXPECT_EQ(got.id, observed.id);
    EXPECT_THAT(got.residual, Near(Arr(v), 1e-6));
    EXPECT_THAT(got.sigmaDelta, Near(Arr(Sigmas(covariance)), Tight));
    EXPECT_THAT(got.sigmaResidual, Near(Arr(residualSigmas), Tight));
    EXPECT_THAT((Triple{got.sigmaHorizontal, got.sigmaVertical, got.sigmaLength}),
                Near({sigmas.head<2>().norm(), sigmas[2], sigmaLength}, Tight));
    EXPECT_NEAR(got.relativeLengthPrecision, sigmaLength / delta.norm(), 1e-11);
    EXPECT_NEAR(got.relativeTotalPrecision, sigmas.norm() / delta.norm(), 1e-11);
    EXPECT_EQ(got.anyTestable, observed.from != "Spur");
    if (got.anyTestable) {
        EXPECT_THAT(got.tau, Near(Arr(v.cwiseAbs().cwiseQuotient(residualSigmas)), 1e-4));
    }
}

class AgreesWithDenseSolution : public testing::TestWithParam<Mode> {};

} // namespace

TEST_P(AgreesWithDenseSolution, InCoordinatesSigma0AndEveryPrecision)
{
    const SimulatedNetwork network = MixedNetwork();
    const AdjustmentResult result = RunConstrainedAdjustment(network.project, GetParam());
    ASSERT_TRUE(result.valid) << result.message;
    const DenseAdjustment dense(network, GetParam());
    const double variance = dense.vtpv / dense.freedom;
    EXPECT_EQ(result.degreesOfFreedom, dense.freedom);
    EXPECT_NEAR(result.sigma0, std::sqrt(variance), 1e-6);
    ExpectSamePoints(result, dense, variance);
    ASSERT_EQ(result.baselines.size(), network.project.importedBaselines.size() - 1);
    for (std::size_t k = 0; k < result.baselines.size(); ++k)
        ExpectSameBaseline(result.baselines[k], network.project.importedBaselines[k], dense,
                           variance);
}

INSTANTIATE_TEST_SUITE_P(AllModes, AgreesWithDenseSolution,
                         testing::Values(Mode::Free, Mode::Weighted, Mode::Rigid,
                                         Mode::TwoDimensional));

TEST(DenseReference, HoldsWhereEveryPointSeesEveryOther)
{
    SimulatedNetwork network({.rows = 7, .columns = 10});
    for (int from = 0; from < 70; ++from) {
        for (int to = from + 2; to < 70; to += 2)
            network.AddBaseline(network.Name(from), network.Name(to));
    }
    const AdjustmentResult result = RunNetworkAdjustment(network.project, Mode::Free);
    ASSERT_TRUE(result.valid) << result.message;
    const DenseAdjustment dense(network, Mode::Free);
    ExpectSamePoints(result, dense, dense.vtpv / dense.freedom);
}

TEST(DenseReference, GivesTheCovarianceThatTheScreeningReceives)
{
    SimulatedNetwork network = MixedNetwork();
    for (ControlPoint& control : network.project.controls)
        control.automaticWeight = true;
    ScreeningInput input;
    const auto result = RunNetworkAdjustment(network.project, Mode::Free, {}, &input);
    ASSERT_THAT(input.ids, ElementsAre("P1", "P7", "P18"));
    const DenseAdjustment dense(network, Mode::Free);
    MatrixXd pick(9, dense.x.size());
    pick << dense.Pick("P1"), dense.Pick("P7"), dense.Pick("P18");
    const MatrixXd expected = dense.vtpv / dense.freedom * pick * dense.q * pick.transpose();
    EXPECT_LT((MatrixXd::Map(input.covariance.data(), 9, 9) - expected).norm(), 1e-11);
}
