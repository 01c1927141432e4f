#include "drone/PhotoPairing.h"

#include <gtest/gtest.h>

namespace {

using namespace JqAlgorithm;

TEST(PhotoIndexKey, ReadsTheNamesOfAllCameras)
{
    const std::pair<const char*, const char*> cases[] = {
        {"DJI_20240501101010_0007_V", "7"},
        {"DJI_20240501101010_0001_T", "1"},
        {"DJI_20240501101010_0007_Zenmuse-L1-mission", "7"},
        {"100_0012_0345", "345"},
        {"0042", "42"},
        {"DJI_0023_lv_5", "23_LV"},
        {"DJI_0023_X_LV", "23"},
        {"DJI_20240501101010", "0"},
        {"IMG_A", ""},
        {"", ""},
    };
    for (const auto& [name, key] : cases)
        EXPECT_EQ(PhotoIndexKey(name), key) << name;
    EXPECT_EQ(ExposureIndexKey("0023"), "23");
    EXPECT_EQ(ExposureIndexKey("0023_lv"), "23_LV");
    EXPECT_EQ(ExposureIndexKey("a01"), "A01");
}

TEST(PairPhotos, NeverGivesAnExposureItsNeighboursPhoto)
{
    constexpr std::nullopt_t none = std::nullopt;
    const struct {
        const char* name;
        std::vector<std::string> serials, photos;
        std::optional<PhotoPairs> expected;
    } cases[] = {
        {"offset", {"1", "2", "3"}, {"103", "101", "102"}, {{1, 2, 0}}},
        {"offset and a stray picture", {"1", "2"}, {"", "6", "7"}, {{1, 2}}},
        {"photo missing", {"1", "2", "3"}, {"1", "2", "4"}, {{0, 1, none}}},
        {"first and last missing", {"1", "2", "3", "4"}, {"2", "3"}, {{none, 0, 1, none}}},
        {"a stray picture fills no gap", {"1", "2", "3"}, {"", "1", "2"}, {{1, 2, none}}},
        {"line missing", {"1", "3"}, {"1", "2", "3"}, {{0, 2}}},
        {"two cameras", {"1", "2"}, {"1", "1", "2", "2"}, {{0, 2}}},
        {"serial twice", {"1", "1", "2"}, {"1", "2"}, {{0, none, 1}}},
        {"serials without numbers", {"A", "B"}, {"5", "6"}, {{0, 1}}},
        {"offset and photo missing", {"1", "2", "3", "4"}, {"3", "4", "6"}, none},
        {"no numbered photo", {"1"}, {""}, none},
        {"lenses", {"01_RV", "01_LV", "02_LV"}, {"1_LV", "1_RV", "2_RV"}, {{1, 0, none}}},
        {"lenses and a stray picture", {"1_RV", "1_LV"}, {"", "1_LV", "1_RV"}, {{2, 1}}},
    };
    for (const auto& c : cases) {
        std::vector<JqDomain::DjiMrkExposure> exposures;
        for (const auto& serial : c.serials)
            exposures.push_back({.serial = serial});
        EXPECT_EQ(PairPhotos(exposures, c.photos), c.expected) << c.name;
    }
}

} // namespace
