#include "stages/FixedNormals.h"

#include <gtest/gtest.h>

namespace mostrane {
namespace {

TEST(Combination, HasTheTextbookWavelengthsAndIonosphere)
{
    const struct {
        int slot, mode;
        double wavelength, ionoFactor;
    } cases[] = {
        {SlotGps, ModeL1, 0.1903, 1},           {SlotGps, ModeL2, 0.2442, 1.6469},
        {SlotGps, ModeLn, 0.1070, 1.2833},      {SlotGps, ModeLw, 0.8619, -1.2833},
        {SlotGps, ModeLc, 0.1903, 0},           {SlotBds, ModeLw, 0.8470, -1.3171},
        {SlotGalileo, ModeLw, 0.7514, -1.3391}, {SlotBdsSecondGroup, ModeLw, 1.0247, -1.2533},
    };
    for (const auto& c : cases) {
        const Combination combination = ComputeCombination(BuildFrequencyTable({})[c.slot], c.mode);
        EXPECT_NEAR(combination.wavelength, c.wavelength, 1e-4) << c.slot << " " << c.mode;
        EXPECT_NEAR(combination.ionoFactor, c.ionoFactor, 1e-4) << c.slot << " " << c.mode;
    }
}

TEST(ComputeDop, MeetsTheClosedFormOfASymmetricSky)
{
    // One satellite overhead and four on the horizon.
    const NEUPosition sky[] = {{0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}};
    const double squares[] = {2.5, 2.25, 1, 1.25, 0.25};
    const auto dop = ComputeDop(sky);
    ASSERT_TRUE(dop);
    for (int i = 0; i < 5; ++i)
        EXPECT_NEAR(Square((*dop)[i]), squares[i], 1e-12);
    EXPECT_FALSE(ComputeDop(std::span(sky, 4)));
    EXPECT_FALSE(ComputeDop(std::vector(5, sky[0])));
}

TEST(ZenithDelayModel, ResetsOnlyTheMostAbsurdSpan)
{
    SolveData data;
    data.zenithDelayEstimation = data.twoStationFlag = true;
    data.zwdSpans = {{.roverDelay = 3.1, .baseDelay = 3}, {.roverDelay = 0.6}, {.baseDelay = 0.7}};
    ZenithDelayModel model(data, ModeLc, true);
    EXPECT_EQ(model.ConstrainLargestZenithDelay(), 2);
    EXPECT_EQ(model.ConstrainLargestZenithDelay(), 1);
    EXPECT_EQ(model.ConstrainLargestZenithDelay(), -1);
}

} // namespace
} // namespace mostrane
