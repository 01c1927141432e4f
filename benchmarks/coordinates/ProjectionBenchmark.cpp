// Gauss-Krüger projection and the point chain on one core, beside PROJ. Both sides start each round
// from a copy of the same million points. PROJ gets radians in its own order, so that it pays for
// no conversion. Before it is timed, each pair of results is compared.
#include "coordinates/T47PointChain.h"

#include <benchmark/benchmark.h>
#include <proj.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <random>

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

constexpr std::size_t Count = 1'000'000;

struct Points {
    std::vector<double> north = std::vector<double>(Count);
    std::vector<double> east = std::vector<double>(Count);
    std::vector<double> height = std::vector<double>(Count, 50);

    PointColumns Columns() { return {north, east, height}; }
};

using Work = std::function<void(Points&)>;

Points ScatteredOverChina()
{
    std::mt19937_64 random(1);
    Points points;
    for (std::size_t i = 0; i < Count; ++i) {
        points.north[i] = std::uniform_real_distribution(18.0, 53.0)(random);
        points.east[i] = std::uniform_real_distribution(115.5, 118.5)(random);
    }
    return points;
}

Points InRadians(Points points)
{
    for (auto* column : {&points.north, &points.east})
        std::ranges::transform(*column, column->begin(), proj_torad);
    return points;
}

Points After(const Work& work, Points points)
{
    work(points);
    return points;
}

Work EachPoint(auto transform)
{
    return [transform](Points& points) {
        for (std::size_t i = 0; i < Count; ++i) {
            const UCoordinatePoint result =
                transform({points.north[i], points.east[i], points.height[i]});
            points.north[i] = result.x;
            points.east[i] = result.y;
        }
    };
}

Work ProjColumns(PJ* operation, PJ_DIRECTION direction)
{
    return [=](Points& points) {
        constexpr auto stride = sizeof(double);
        proj_trans_generic(operation, direction, points.east.data(), stride, Count,
                           points.north.data(), stride, Count, points.height.data(), stride, Count,
                           nullptr, 0, 0);
    };
}

Work ProjPoints(PJ* operation, PJ_DIRECTION direction)
{
    return EachPoint([=](const UCoordinatePoint& point) {
        const auto result =
            proj_trans(operation, direction, proj_coord(point.y, point.x, point.z, 0));
        return UCoordinatePoint{result.xyz.y, result.xyz.x};
    });
}

bool Agree(const Points& a, const Points& b, double tolerance)
{
    const auto near = [=](double x, double y) { return std::abs(x - y) <= tolerance; };
    return std::ranges::equal(a.north, b.north, near) && std::ranges::equal(a.east, b.east, near);
}

void Register(const char* name, const Work& work, const Points& input, const Points& expected,
              double tolerance)
{
    benchmark::RegisterBenchmark(name, [=, &input, &expected](benchmark::State& state) {
        auto points = After(work, input);
        if (!Agree(points, expected, tolerance))
            return state.SkipWithError("the results differ");
        for (auto _ : state) {
            points = input;
            work(points);
            benchmark::ClobberMemory();
        }
        state.SetItemsProcessed(state.iterations() * Count);
    })->Unit(benchmark::kMillisecond);
}

auto Operation(const std::string& definition)
{
    return std::unique_ptr<PJ, decltype(&proj_destroy)>(proj_create(nullptr, definition.c_str()),
                                                        proj_destroy);
}

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);

    const std::string gauss = " +proj=tmerc +ellps=GRS80 +x_0=500000 +lon_0=";
    const auto projection = Operation(gauss + "117");
    const auto pipeline = Operation(
        "+proj=pipeline +step +inv" + gauss +
        "117 +step +proj=cart +ellps=GRS80"
        " +step +proj=helmert +convention=coordinate_frame +x=10 +y=-20 +z=30 +rx=0.206264806247 +s=1"
        " +step +inv +proj=cart +ellps=GRS80 +step" +
        gauss + "114");

    const GaussKrugerProjector projector(MakeGaussProjectionSettings(117, 0));
    auto set = MakeSevenParameterSet({.CX = 10, .CY = -20, .CZ = 30, .RX = 1e-6, .Km = 1e-6});
    set.centralMeridianText = "114";
    const T47PointChain chain(set, {117});

    const auto degrees = ScatteredOverChina();
    const auto radians = InRadians(degrees);
    const auto plane = After(ProjColumns(projection.get(), PJ_FWD), radians);
    const auto moved = After(ProjColumns(pipeline.get(), PJ_FWD), plane);

    Register(
        "Forward/Columns/Suite", [&](Points& p) { projector.ForwardColumns(p.Columns()); }, degrees,
        plane, 1e-6);
    Register("Forward/Columns/Proj", ProjColumns(projection.get(), PJ_FWD), radians, plane, 1e-6);
    Register(
        "Inverse/Columns/Suite", [&](Points& p) { projector.InverseColumns(p.Columns()); }, plane,
        degrees, 1e-11);
    Register("Inverse/Columns/Proj", ProjColumns(projection.get(), PJ_INV), plane, radians, 1e-13);
    Register("Forward/Points/Suite",
             EachPoint([&](const UCoordinatePoint& p) { return projector.Forward(p); }), degrees,
             plane, 1e-6);
    Register("Forward/Points/Proj", ProjPoints(projection.get(), PJ_FWD), radians, plane, 1e-6);
    Register("Inverse/Points/Suite",
             EachPoint([&](const UCoordinatePoint& p) { return projector.Inverse(p); }), plane,
             degrees, 1e-11);
    Register("Inverse/Points/Proj", ProjPoints(projection.get(), PJ_INV), plane, radians, 1e-13);
    Register(
        "Chain/Columns/Suite",
        [&](Points& p) { chain.TransformColumnsForward(p.east, p.north, p.height); }, plane, moved,
        1e-4);
    Register("Chain/Columns/Proj", ProjColumns(pipeline.get(), PJ_FWD), plane, moved, 1e-4);
    benchmark::RunSpecifiedBenchmarks();
}
