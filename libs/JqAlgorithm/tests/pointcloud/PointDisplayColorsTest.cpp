#include "pointcloud/PointDisplayColors.h"

#include <gmock/gmock.h>

using namespace JqAlgorithm;

TEST(PointDisplayColors, EachModeGivesItsColour)
{
    const struct {
        const char* name;
        PointColoring coloring;
        JqDomain::PointCloudPackagePoint point;
        PointColor expected;
    } cases[] = {
        {"8 bits", {TrueColor, true}, {.red = 255, .green = 51}, {1, 0.2f, 0}},
        {"16 bits with a dark channel",
         {TrueColor, true},
         {.red = 200, .green = 30000, .blue = 300},
         {0, 117 / 255.0f, 1 / 255.0f}},
        {"no RGB shows heights", {TrueColor, false, 10, 50}, {.z = 15, .red = 9}, {0, 0.5f, 1}},
        {"second quarter", {ColorByElevation, true, 10, 50}, {.z = 25}, {0, 1, 0.5f}},
        {"third quarter", {ColorByElevation, true, 10, 50}, {.z = 35}, {0.5f, 1, 0}},
        {"above the range", {ColorByElevation, true, 10, 50}, {.z = 99}, {1, 0, 0}},
        {"level ground", {ColorByElevation, true, 10, 10}, {.z = 10}, {0, 1, 0}},
        {"ground", {ColorByClassification}, {.classification = 2}, {0.6f, 0.4f, 0.24f}},
        {"last class", {ColorByClassification}, {.classification = 32}, {0.25f, 0.75f, 0.85f}},
        {"class 0", {ColorByClassification}, {}, {0.72f, 0.72f, 0.72f}},
        {"class 33", {ColorByClassification}, {.classification = 33}, {0.72f, 0.72f, 0.72f}},
        {"full intensity", {ColorByIntensity}, {.intensity = 65535}, {1, 1, 1}},
        {"above white",
         {.mode = ColorByIntensity, .whiteIntensity = 255},
         {.intensity = 300},
         {1, 1, 1}},
        {"first file", {ColorBySource}, {}, {0.92f, 0.337f, 0.258f}},
        {"second file", {ColorBySource}, {.sourceIndex = 1}, {0.258f, 0.371f, 0.92f}},
        {"fourth return", {ColorByReturn}, {.returnNumber = 4}, {0.9f, 0.7f, 0.2f}},
        {"fifth return", {ColorByReturn}, {.returnNumber = 5}, {0.7f, 0.3f, 0.7f}},
        {"unknown mode", {6}, {}, {0.72f, 0.72f, 0.72f}},
    };
    for (const auto& [name, coloring, point, expected] : cases)
        EXPECT_THAT(PointDisplayColor(coloring, PointDisplayAttributes::Of(point), point.z),
                    testing::Pointwise(testing::FloatNear(0.001f), expected))
            << name;
}

TEST(PointDisplayColors, WhiteFollowsTheBitsThatTheScannerFills)
{
    const struct {
        std::uint16_t usual;
        int glints; // of 200 points
        std::uint16_t white;
    } cases[] = {{0, 0, 255},      {255, 0, 255}, {256, 0, 511},  {4095, 0, 4095},
                 {4096, 0, 65535}, {200, 2, 255}, {200, 3, 65535}};
    for (const auto [usual, glints, white] : cases) {
        std::vector<PointDisplayAttributes> sample(200, {.intensity = usual});
        std::fill_n(sample.begin(), glints, PointDisplayAttributes{.intensity = 60000});
        EXPECT_EQ(WhiteIntensityOf(sample), white) << usual << " with " << glints;
    }
}
