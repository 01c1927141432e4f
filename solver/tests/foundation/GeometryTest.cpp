#include "foundation/Positions.h"
#include "foundation/SolverNumbers.h"
#include "simulator/SimulatedSpace.h"

#include <gtest/gtest.h>

namespace mostrane {
namespace {

using kerv::dMatrix;

template <class Action>
std::string MatrixError(Action action)
{
    try {
        action();
    } catch (const kerv::matrix_error& error) {
        return error.what();
    }
    return {};
}

TEST(dMatrix, InvertsWithRowExchanges)
{
    const dMatrix a(3, 3, {0, 1, 4, 5, 6, 0, 1, 2, 3});
    const dMatrix expected(3, 3, {18, 5, -24, -15, -4, 20, 4, 1, -5});
    const dMatrix error = Inverse(a) - expected;
    for (int i = 0; i < 9; ++i)
        EXPECT_NEAR(error(i / 3, i % 3), 0, 1e-12);
    EXPECT_EQ(a(0, 2), 4);
    EXPECT_EQ(Inverse(dMatrix(2, 2, {0x1p-1000, 0, 0, 1}))(0, 0), 0x1p1000);
}

TEST(dMatrix, MultipliesAndCutsRectangles)
{
    const dMatrix a(2, 3, {1, 2, 0, 4, 5, 6});
    const dMatrix product = (a * a.Transposed()) * 0.5;
    EXPECT_EQ(std::tuple(product.Rows(), product.Cols()), std::tuple(2u, 2u));
    EXPECT_EQ(std::tuple(product(0, 0), product(0, 1), product(1, 1)), std::tuple(2.5, 7, 38.5));
    EXPECT_EQ(a.SubMatrix(1, 1, 1, 2)(0, 1), 6);
}

TEST(dMatrix, NamesEachMisuse)
{
    dMatrix wide(2, 3);
    const dMatrix singular(2, 2, {1, 2, 2, 4});
    EXPECT_EQ(MatrixError([&] { wide.SubMatrix(1, 2, 1, 2); }),
              "dMatrix::operator(): Index out of range!");
    EXPECT_EQ(MatrixError([&] { wide += singular; }),
              "dMatrix::operator+= : Inconsistent matrix sizes in addition!");
    EXPECT_EQ(MatrixError([&] { wide -= singular; }),
              "dMatrix::operator-= : Inconsistent matrix sizes in subtraction!");
    EXPECT_EQ(MatrixError([&] { wide = wide * wide; }),
              "dMatrix::operator*= : Inconsistent matrix sizes in multiplication!");
    EXPECT_EQ(MatrixError([&] { Inverse(wide); }),
              "dMatrix::operator!: Inversion of a non-square matrix");
    EXPECT_EQ(MatrixError([&] { Inverse(singular); }),
              "dMatrix::operator!: Inversion of a singular matrix");
}

TEST(Positions, AgreeWithTheSimulatorFromPoleToPole)
{
    const double cases[][3] = {
        {0, 0, 0}, {45, 120, 100}, {-33, -70, 5000}, {90, 0, 20}, {-90, 0, 0}};
    for (const auto& [latitude, longitude, height] : cases) {
        const auto site = GnssSimulator::Site::At(latitude, longitude, height);
        const XYZPosition position(site.position.x, site.position.y, site.position.z);
        const BLHPosition geodetic(position);
        EXPECT_NEAR(geodetic.B, site.latitudeRad, 1e-13);
        EXPECT_NEAR(geodetic.H, height, 1e-6);
        EXPECT_LT((XYZPosition(geodetic) - position).Length(), 1e-6);

        const auto there = site.Offset({30, -40, 100}).position;
        const NEUPosition local(XYZPosition(there.x, there.y, there.z), position);
        EXPECT_LT(std::hypot(local.N - 30, local.E + 40, local.U - 100), 1e-6);
        const dMatrix vector(3, 1,
                             {there.x - position.X, there.y - position.Y, there.z - position.Z});
        EXPECT_NEAR((NEURotationMatrix(geodetic) * vector)(1, 0), -40, 1e-6);
    }
}

TEST(Positions, AzimuthRunsClockwiseFromNorth)
{
    const double cases[][3] = {{1, 0, 0},    {0, 1, 90},   {-1, 0, 180},
                               {0, -1, 270}, {1, -1, 315}, {0, 0, 0}};
    for (const auto& [north, east, degrees] : cases)
        EXPECT_NEAR(AzimuthFromNorthEast(north, east) * DegreesPerRadian, degrees, 1e-12);
}

} // namespace
} // namespace mostrane
