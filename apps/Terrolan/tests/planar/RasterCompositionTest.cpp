#include "planar/RasterComposition.h"

#include <gmock/gmock.h>

using namespace Terrolan;

namespace {

constexpr int Side = 16;
constexpr int Middle = 8 * Side + 8;

template <class Value>
std::vector<float> samplesOf(Value value)
{
    std::vector<float> samples;
    for (int i = 0; i < Side * Side; ++i)
        samples.push_back(float(value(i % Side, i / Side)));
    return samples;
}

std::vector<osg::Vec4ub> relief(const std::vector<float>& samples,
                                const ElevationCoding& coding = {},
                                const JqDomain::GeoTransform& place = {0, 2, 0, 0, 0, -2})
{
    const osg::ref_ptr image = MakeTextureImage(Side, Side);
    ComposeRelief(*image, samples, coding, {100, 200}, place);
    return {TexelsOf(*image).begin(), TexelsOf(*image).end()};
}

TEST(ReliefTest, FlatGroundAtTheLowestHeightIsDarkGreen)
{
    EXPECT_EQ(relief(samplesOf([](int, int) { return 100; }))[Middle], osg::Vec4ub(0, 85, 58, 255));
}

TEST(ReliefTest, SlopesAreShadedByTheirAspect)
{
    for (const auto& [east, north] : {std::pair{0.5, 0.0}, {-0.5, 0.0}, {0.0, 0.7}, {0.3, -0.4}}) {
        const auto texels = relief(samplesOf(
            [=](int x, int y) { return 200 + 2 * (x - 8) * east + 2 * (8 - y) * north; }));
        // The textbook form, by slope and aspect.
        const double slope = std::atan(std::hypot(east, north));
        const double aspect = M_PI / 2 - std::atan2(north, -east);
        const double zenith = 48 * M_PI / 180, azimuth = 130 * M_PI / 180;
        const double light = std::cos(zenith) * std::cos(slope) +
                             std::sin(zenith) * std::sin(slope) * std::cos(azimuth - aspect);
        EXPECT_NEAR(texels[Middle].g(), 255 * (0.38 + 0.62 * std::pow(light, 1.55)), 1) << east;
    }
}

TEST(ReliefTest, ATurnedGridIsLitFromTheSameSide)
{
    const auto middleOf = [](const JqDomain::GeoTransform& place) {
        const auto centre = JqDomain::ApplyGeoTransform(place, 8, 8);
        return relief(samplesOf([&](int x, int y) {
                          const auto at = JqDomain::ApplyGeoTransform(place, x, y);
                          return 150 + 0.4 * (at.x - centre.x) - 0.3 * (at.y - centre.y);
                      }),
                      {}, place)[Middle];
    };
    const osg::Vec4ub upright = middleOf({0, 2, 0, 0, 0, -2});
    EXPECT_NE(upright, relief(samplesOf([](int, int) { return 150; }))[Middle]);
    EXPECT_EQ(upright, middleOf({0, 2, 0, 0, 0, 2})); // from south to north
    for (const double degrees : {35, 90, 180, 270}) {
        const double c = 2 * std::cos(degrees * M_PI / 180), s = 2 * std::sin(degrees * M_PI / 180);
        EXPECT_EQ(middleOf({0, c, s, 0, s, -c}), upright) << degrees;
    }
}

TEST(ReliefTest, HolesAreTransparentAndCastNoShade)
{
    const osg::Vec4ub flat = relief(samplesOf([](int, int) { return 150; }))[Middle];
    for (const double noData : {double(NAN), -9999.9}) {
        auto samples = samplesOf([](int, int) { return 150; });
        samples[Middle] = float(noData);
        samples[0] = 0;
        const auto texels = relief(samples, {true, noData});
        EXPECT_EQ(texels[Middle].a(), 0);
        EXPECT_EQ(texels[0].a(), 0);
        EXPECT_EQ(texels[Middle + 1], flat);
    }
}

TEST(ReliefTest, ScaledSamplesLookLikeTheirHeights)
{
    EXPECT_EQ(relief(samplesOf([](int x, int) { return 4 * (x - 8); }), {true, -32768, 0.25, 150}),
              relief(samplesOf([](int x, int) { return 150 + x - 8; })));
}

TEST(FeatherTest, FadesFromTheRastersEdgesAndFromHolesOnly)
{
    const osg::ref_ptr image = MakeTextureImage(60, 1);
    const auto texels = TexelsOf(*image);
    std::ranges::fill(texels, osg::Vec4ub(1, 2, 3, 255));
    texels[36].a() = 0;
    FeatherDsmAlpha(*image, 12, {.left = true});
    const std::pair<int, int> expected[] = {{0, 5},  {1, 19}, {5, 128}, {11, 255}, {30, 128},
                                            {35, 5}, {36, 0}, {37, 5},  {59, 255}};
    for (const auto& [column, alpha] : expected)
        EXPECT_EQ(texels[column].a(), alpha) << column;
}

} // namespace
