#include "drone/PhotoPairing.h"
#include "drone/PlaceErrors.h"
#include "gnss/flights/CameraTrajectory.h"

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
        {"DJI_0023_lv (2)", "23_LV"},
        {"100_0012_0345 - 副本", "345"},
        {"100_0012_0345(1)", "345"},
        {"DJI_0023_X_LV", "23"},
        {"DJI_20240501101010", "0"},
        {"IMG_A", ""},
        {"", ""},
    };
    for (const auto& [name, key] : cases)
        EXPECT_EQ(PhotoIndexKey(name), key) << name;
}

/// Serials as an MRK file has them, two seconds apart from 10:00:01 in Beijing.
std::vector<JqDomain::DjiMrkExposure> Exposures(const std::vector<std::string>& serials)
{
    std::vector<JqDomain::DjiMrkExposure> exposures;
    for (const auto& serial : serials)
        exposures.push_back({.serial = serial,
                             .week = 2312,
                             .secondsOfWeek = 266401.4 + 2.0 * double(exposures.size())});
    return exposures;
}

/// As a drone that missed none.
void CountLines(std::vector<JqDomain::DjiMrkExposure>& exposures)
{
    for (int serial = 0; auto& exposure : exposures)
        exposure.serial = std::to_string(++serial);
}

std::vector<PhotoFile> Named(const std::vector<std::string>& names)
{
    std::vector<PhotoFile> photos;
    for (const auto& name : names)
        photos.push_back({name, "", {}});
    return photos;
}

TEST(PairPhotos, NeverGivesAnExposureItsNeighboursPhoto)
{
    using Pairs = std::vector<std::vector<std::size_t>>;
    const struct {
        const char* name;
        std::vector<std::string> serials, photos;
        std::optional<Pairs> expected;
    } cases[] = {
        {"offset", {"1", "2", "3"}, {"103", "101", "102"}, Pairs{{1}, {2}, {0}}},
        {"offset and a stray picture", {"1", "2"}, {"", "6", "7"}, Pairs{{1}, {2}}},
        {"photo missing", {"1", "2", "3"}, {"1", "3"}, Pairs{{0}, {}, {1}}},
        {"photo and last line missing, or first line", {"1", "2", "3"}, {"1", "2", "4"}, {}},
        {"first missing, or the last of a camera that counts on", {"1", "2", "3"}, {"2", "3"}, {}},
        {"last missing, or a shot that wasn't saved", {"1", "2", "3"}, {"1", "2"}, {}},
        {"a stray picture fills no gap", {"1", "2", "3"}, {"", "1", "3"}, Pairs{{1}, {}, {2}}},
        {"line missing", {"1", "3"}, {"1", "2", "3"}, Pairs{{0}, {2}}},
        {"two cameras", {"1", "2"}, {"1", "1", "2", "2"}, Pairs{{0, 1}, {2, 3}}},
        {"serial twice", {"1", "1", "2"}, {"1", "2"}, Pairs{{0}, {}, {1}}},
        {"serials without numbers", {"A", "B"}, {"5", "6"}, Pairs{{0}, {1}}},
        {"offset and photo missing",
         {"1", "2", "3", "4"},
         {"3", "4", "6"},
         Pairs{{0}, {1}, {}, {2}}},
        {"photos of the flight before", {"1", "2"}, {"1", "2", "3", "4"}, {}},
        {"counter that begins again", {"1", "2", "3"}, {"1", "9998", "9999"}, Pairs{{1}, {2}, {0}}},
        {"offset within the flight", {"1", "2", "3"}, {"3", "4", "5"}, Pairs{{0}, {1}, {2}}},
        {"one photo before the flight", {"1", "2", "3"}, {"2", "3", "4"}, Pairs{{0}, {1}, {2}}},
        {"no numbered photo", {"1"}, {""}, {}},
        {"lenses", {"01_RV", "01_LV", "02_LV"}, {"1_LV", "1_RV", "2_RV"}, Pairs{{1}, {0}, {}}},
        {"lenses and a stray picture", {"1_RV", "1_LV"}, {"", "1_LV", "1_RV"}, Pairs{{2}, {1}}},
    };
    for (const auto& c : cases) {
        const auto pairs = PairPhotos(Exposures(c.serials), Named(c.photos));
        EXPECT_EQ(pairs ? std::optional(pairs->photos) : std::nullopt, c.expected) << c.name;
    }
}

TEST(PairPhotos, TimesTellPhotosAlsoWhenTheClockWasSetInFlight)
{
    constexpr int Count = 30, Strip = 6;
    auto exposures = Exposures(std::vector<std::string>(Count));
    std::vector<PhotoFile> photos;
    for (int i = 0; i < Count; ++i) {
        exposures[i].serial = std::to_string(i + 1);
        exposures[i].secondsOfWeek += i / Strip * 10; // the drone turned
        if (i > 0)
            photos.push_back({"DJI_" + exposures[i].serial,
                              "",
                              {.takenAt = std::floor(Gnss::ExposureTime(exposures[i])) +
                                          (i < Count / 2 ? 0 : 20)}});
    }
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    EXPECT_TRUE(pairs->photos[0].empty());
    for (std::size_t i = 1; i < Count; ++i)
        EXPECT_EQ(pairs->photos[i], std::vector{i - 1});
}

TEST(PairPhotos, TwoFlightsInOneFolderKeepTheirPhotos)
{
    const auto photos = Named({"DJI_20240501100001_0001_V", "DJI_20240501100003_0002_V",
                               "DJI_20240501103001_0001_V", "DJI_20240501103003_0002_V",
                               "DJI_20240501100001_0001_V - 副本"});
    const auto exposures = Exposures({"1", "2"});
    const auto pairs = PairPhotos(exposures, photos, "DJI_202405011000_001_Timestamp");
    ASSERT_TRUE(pairs);
    EXPECT_EQ(pairs->photos, (std::vector<std::vector<std::size_t>>{{0, 4}, {1}}));
    EXPECT_TRUE(pairs->withoutExposure.empty());
    EXPECT_FALSE(PairPhotos(exposures, photos)); // a renamed MRK file tells no time

    for (const std::string place : {"", "王庄_", "王庄"}) {
        const auto numbered = PairPhotos(exposures,
                                         Named({place + "100_0001_0001", place + "100_0001_0002",
                                                place + "100_0002_0001", place + "100_0002_0002"}),
                                         "100_0002_Timestamp");
        ASSERT_TRUE(numbered);
        EXPECT_EQ(numbered->photos, (std::vector<std::vector<std::size_t>>{{2}, {3}})) << place;
    }

    const auto isNoCopy = [](auto...) { return false; };
    const PhotoFile inFolders[] = {{"1", "F1"}, {"2", "F1"}, {"1", "F2"}};
    EXPECT_FALSE(PairPhotos(exposures, inFolders, {}, isNoCopy));

    // Another card's flight of the same name lies beside them, told by a place.
    const auto beside = [&](const std::string& place, std::string_view flight) {
        return PairPhotos(exposures,
                          Named({place + "100_0002_0001", "王庄_100_0002_0001",
                                 "王庄_100_0002_0002", place + "100_0002_0002"}),
                          flight, isNoCopy);
    };
    ASSERT_TRUE(beside("", "100_0002_Timestamp"));
    EXPECT_EQ(beside("", "100_0002_Timestamp")->photos,
              (std::vector<std::vector<std::size_t>>{{0}, {3}}));
    EXPECT_FALSE(beside("李庄_", "100_0002_Timestamp"));
    EXPECT_FALSE(beside("", "renamed"));
}

TEST(PairPhotos, PhotosNamedAfterACamerasNextFolderGoOnWithTheFlight)
{
    const auto exposures = Exposures({"1", "2", "3", "4", "5"});
    auto photos = Named({"100_0001_0001", "100_0001_0002", "100_0001_0003", "101_0001_0004",
                         "101_0001_0005", "100_0002_0001"});
    for (std::size_t i = 0; i < photos.size(); ++i)
        photos[i].record.takenAt = std::floor(Gnss::ExposureTime(exposures[i % 5])) + i / 5 * 900;
    const auto pairs = PairPhotos(exposures, photos, "100_0001_Timestamp");
    ASSERT_TRUE(pairs);
    EXPECT_EQ(pairs->photos, (std::vector<std::vector<std::size_t>>{{0}, {1}, {2}, {3}, {4}}));
}

/// Behind 999 photos the numbers begin again, once or twice in a flight.
TEST(PairPhotos, NumbersRunOnFromFolderToFolder)
{
    constexpr int Count = 2100, OfFolder = 999;
    const struct {
        const char* name;
        bool areInFolders, haveTimes, havePlaces;
        int firstNumber, goneFolder;
        bool isPaired;
        double clockSet = 0; // in flight, by so many seconds
    } cases[] = {
        {"in folders, which alone tell", true, false, false, 1, 0, true},
        {"copied together, told by times", false, true, false, 1, 0, true},
        {"copied together, told by places", false, false, true, 1, 0, true},
        {"copied together, told by nothing", false, false, false, 1, 0, false},
        {"the flight before had begun the first folder", false, true, true, 600, 0, true},
        {"the folder amid is missing", true, true, true, 1, 1, true},
        {"the clock was set in flight", true, true, true, 1, 0, true, 1500},
    };
    auto exposures = Exposures(std::vector<std::string>(Count));
    CountLines(exposures);
    for (int i = 0; i < Count; ++i) {
        constexpr int PerStrip = 50;
        const int strip = i / PerStrip, along = i % PerStrip;
        exposures[i].latitude = 30 + (strip % 2 ? PerStrip - along : along) * 10 / 111320.;
        exposures[i].longitude = 114 + strip * 30 / 111320.;
    }
    for (const auto& c : cases) {
        std::vector<PhotoFile> photos;
        std::vector<std::vector<std::size_t>> expected(Count);
        for (int i = 0; i < Count; ++i) {
            const int counted = c.firstNumber - 1 + i, folder = counted / OfFolder;
            if (c.goneFolder > 0 && folder == c.goneFolder)
                continue;
            expected[i] = {photos.size()};
            const auto& exposure = exposures[i];
            PhotoFile& photo = photos.emplace_back();
            photo.baseName = "DJI_" + std::to_string(counted % OfFolder + 1);
            if (c.areInFolders)
                photo.folder = std::to_string(100 + folder) + "MEDIA";
            else if (folder > 0)
                photo.baseName += " (" + std::to_string(folder + 1) + ")";
            if (c.haveTimes)
                photo.record.takenAt =
                    std::floor(Gnss::ExposureTime(exposure)) + (i < 100 ? 0 : c.clockSet);
            if (c.havePlaces) {
                photo.record.latitude = exposure.latitude;
                photo.record.longitude = exposure.longitude;
            }
        }
        const auto pairs = PairPhotos(exposures, photos, {}, [](auto...) { return false; });
        ASSERT_EQ(pairs.has_value(), c.isPaired) << c.name;
        if (pairs) {
            EXPECT_EQ(pairs->photos, expected) << c.name;
        }
    }
}

/// Its folder was full in flight, and neither times nor a number that is there again tell that.
TEST(PairPhotos, ACounterThatBeginsAnewInFlightRunsOn)
{
    constexpr int Count = 60, BeforeChange = 20, OfFolder = 999;
    auto exposures = Exposures(std::vector<std::string>(Count));
    CountLines(exposures);
    for (const bool havePlaces : {true, false}) {
        std::vector<PhotoFile> photos;
        for (int i = 0; i < Count; ++i) {
            exposures[i].latitude = 30 + i * 10 / 111320.;
            exposures[i].longitude = 114;
            const int counted = OfFolder - BeforeChange + i;
            photos.push_back({"DJI_" + std::to_string(counted % OfFolder + 1), "", {}});
            if (havePlaces) {
                photos[i].record.latitude = exposures[i].latitude;
                photos[i].record.longitude = exposures[i].longitude;
            }
        }
        const auto pairs = PairPhotos(exposures, photos);
        ASSERT_TRUE(pairs) << havePlaces;
        for (std::size_t i = 0; i < Count; ++i)
            EXPECT_EQ(pairs->photos[i], std::vector{i}) << havePlaces;
    }
}

/// Two shots were lost where it turned: with all photos one exposure on, and those of the way back
/// one exposure before, none were lost, and the places are all off to one side.
TEST(PairPhotos, AShortFlightAmongAnothersPhotosKeepsItsExactPlaces)
{
    constexpr int PerStrip = 13, Count = 2 * PerStrip, Others = 230;
    constexpr double Metre = 1 / 111320.;
    auto exposures = Exposures(std::vector<std::string>(Count));
    CountLines(exposures);
    std::vector<PhotoFile> photos;
    std::vector<std::vector<std::size_t>> expected(Count);
    const auto take = [&](double north, double east) {
        photos.push_back({"DJI_" + std::to_string(photos.size() + 1),
                          "",
                          {.latitude = 30 + north * Metre, .longitude = 114 + east * Metre}});
    };
    for (int i = 0; i < Count; ++i) {
        const int strip = i / PerStrip, along = i % PerStrip;
        const double uneven = 0.15 * std::sin(5 * i), east = 10 * strip,
                     north = 3 * (strip ? PerStrip - 1 - along : along) + uneven;
        exposures[i].secondsOfWeek = 266401.4 + 0.7 * i + 6 * strip;
        exposures[i].latitude = 30 + north * Metre;
        exposures[i].longitude = 114 + east * Metre;
        if (i == 0 || i == PerStrip - 1 || i == PerStrip || i == Count - 1)
            continue;
        expected[i] = {photos.size()};
        take(north, east);
    }
    for (int i = 0; i < Others; ++i)
        take(3 * (i % 46), 100 + 10 * (i / 46));
    const auto [begin, end] = TimeOfFlight(exposures);
    const auto pairs = PairPhotos(exposures, photos, {}, {}, {.rivals = {{end + 600, end + 800}}});
    ASSERT_TRUE(pairs);
    EXPECT_EQ(pairs->photos, expected);
}

TEST(PairPhotos, PhotosOfOneNameAreOnePictureOrOfTwoFlights)
{
    const auto exposures = Exposures({"1", "2"});
    const auto photos = Named({"DJI_0001", "DJI_0002", "DJI_0001 (2)"});
    const auto pair = [&](bool isCopy) {
        return PairPhotos(exposures, photos, {}, [&](auto...) { return isCopy; });
    };
    ASSERT_TRUE(pair(true));
    EXPECT_EQ(pair(true)->photos, (std::vector<std::vector<std::size_t>>{{0, 2}, {1}}));
    EXPECT_FALSE(pair(false));
}

TEST(PairPhotos, APhotoThatWasPickedOutBelongsToTheOtherLensesPhotosToo)
{
    const PhotoFile photos[] = {
        {"1_V", "F/best"}, {"1_T", "F"}, {"1_V", "F"}, {"2_T", "F"}, {"2_V", "F"}};
    const auto pair = [&](bool isCopy) {
        return PairPhotos(Exposures({"1", "2"}), photos, {}, [&](auto...) { return isCopy; });
    };
    ASSERT_TRUE(pair(true));
    EXPECT_EQ(pair(true)->photos, (std::vector<std::vector<std::size_t>>{{0, 1, 2}, {3, 4}}));
    EXPECT_FALSE(pair(false)) << "two flights";
}

TEST(PairPhotos, PlacesTellPhotosThatAreNumberedOn)
{
    constexpr double Metre = 1 / 111320.;
    constexpr std::size_t Count = 40; // exposures on a straight line
    const struct {
        const char* name;
        double step, offset; // of the exposures, and of the photos' own places; metres
        std::size_t again;   // so many of the last photos were taken anew
        bool isPaired;
    } cases[] = {
        {"one flight", 20, 1, 0, true},
        {"a slow one, whose places are all off", 1, 2.5, 0, true},
        {"the last strip flown again", 20, 1, 8, true},
        {"all flown again", 20, 1, Count, false},
    };
    for (const auto& c : cases) {
        std::vector<std::string> serials, names;
        for (std::size_t i = 1; i <= Count + c.again; ++i)
            names.push_back("DJI_" + std::to_string(i));
        serials.resize(Count);
        auto exposures = Exposures(serials);
        for (std::size_t i = 0; i < Count; ++i) {
            exposures[i].serial = std::to_string(i + 1);
            exposures[i].latitude = 30 + double(i) * c.step * Metre;
            exposures[i].longitude = 114;
        }
        auto photos = Named(names);
        for (std::size_t i = 0; i < photos.size(); ++i)
            photos[i].record = {.latitude = exposures[i < Count ? i : i - c.again].latitude +
                                            c.offset * Metre,
                                .longitude = 114};
        const auto pairs = PairPhotos(exposures, photos);
        ASSERT_EQ(pairs.has_value(), c.isPaired) << c.name;
        for (std::size_t i = 0; pairs && i < Count; ++i)
            EXPECT_EQ(pairs->photos[i], std::vector{i}) << c.name;
    }
}

/// Their numbers run on from the flight before, and they have no times.
TEST(PairPhotos, PlacesTellPhotosOfWhichOnlyAPartWasKept)
{
    constexpr int Count = 100, Strip = 20, First = 33, Last = 71, CountedBefore = 500;
    constexpr double Metre = 1 / 111320.;
    auto exposures = Exposures(std::vector<std::string>(Count));
    CountLines(exposures);
    std::vector<PhotoFile> photos;
    for (int i = 0; i < Count; ++i) {
        const int strip = i / Strip, along = strip % 2 == 0 ? i % Strip : Strip - 1 - i % Strip;
        exposures[i].latitude = 30 + 15 * along * Metre;
        exposures[i].longitude = 114 + 30 * strip * Metre;
        if (i >= First && i <= Last)
            photos.push_back(
                {"DJI_" + std::to_string(CountedBefore + i + 1),
                 "",
                 {.latitude = exposures[i].latitude, .longitude = exposures[i].longitude}});
    }
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    for (std::size_t i = 0; i < photos.size(); ++i)
        EXPECT_EQ(pairs->photos[First + i], std::vector{i});
}

/// A straight flight in steps of 10 m and 2 s, as a drone with a clock five minutes off takes it.
/// Its timer isn't exact: before the event, the photos' whole seconds are the next ones.
TEST(PairPhotos, PlaceAndTimeTellWhereAShotWasLost)
{
    constexpr int Count = 40, Event = 20;
    const struct {
        const char* name;
        bool hasLine, hasPhoto; // of the event
        std::size_t without;    // photos
    } cases[] = {
        {"an ordinary one", true, true, 0},
        {"not saved", true, false, 0},
        {"taken by hand, without a line", false, true, 1},
        {"neither", false, false, 0},
    };
    for (const auto& c : cases) {
        auto exposures = Exposures(std::vector<std::string>(Count));
        std::vector<PhotoFile> photos;
        std::vector<std::vector<std::size_t>> expected;
        for (int i = 0; i < Count; ++i) {
            exposures[i].latitude = 30 + i * 10 / 111320.;
            exposures[i].longitude = 114;
            exposures[i].secondsOfWeek += i > Event - 8 && i < Event ? 0.02 : 0;
            const bool hasPhoto = i != Event || c.hasPhoto;
            if (i != Event || c.hasLine)
                expected.emplace_back(hasPhoto, photos.size());
            if (hasPhoto)
                photos.push_back({"DJI_" + std::to_string(photos.size() + 1),
                                  "",
                                  {.latitude = exposures[i].latitude,
                                   .longitude = 114,
                                   .takenAt = std::floor(Gnss::ExposureTime(exposures[i]) +
                                                         8 * 3600 + 300.59)}});
        }
        if (!c.hasLine)
            exposures.erase(exposures.begin() + Event);
        CountLines(exposures);
        const auto pairs = PairPhotos(exposures, photos, "DJI_202405011000_001_Timestamp");
        ASSERT_TRUE(pairs) << c.name;
        EXPECT_EQ(pairs->photos, expected) << c.name;
        EXPECT_EQ(pairs->withoutExposure.size(), c.without) << c.name;
    }
}

/// Nothing tells which one it was, but where the drone stood still each photo's position is known.
TEST(PairPhotos, AShotThatIsLostWhereTheDroneStoodStillTakesNoPosition)
{
    constexpr int Count = 30, Lost = 14;
    const struct {
        const char* name;
        double drift, climb; // from shot to shot, metres
        bool isStill;
    } cases[] = {
        {"hover", 0.01, 0, true},
        {"climb", 0.01, 1, false},
        {"a receiver that had lost the satellites", 0, 0, false},
    };
    for (const auto& c : cases) {
        auto exposures = Exposures(std::vector<std::string>(Count));
        std::vector<PhotoFile> photos;
        for (int i = 0; i < Count; ++i) {
            const int stopped = std::clamp(i - 10, 0, 10);
            exposures[i].serial = std::to_string(i + 1);
            exposures[i].latitude = 30 + ((i - stopped) * 10 + i % 2 * c.drift) / 111320;
            exposures[i].longitude = 114;
            exposures[i].ellipsoidHeight = 100 + c.climb * stopped;
            if (i != Lost)
                photos.push_back({"DJI_" + std::to_string(photos.size() + 1),
                                  "",
                                  {.latitude = exposures[i].latitude, .longitude = 114}});
        }
        const auto pairs = PairPhotos(exposures, photos);
        ASSERT_TRUE(pairs) << c.name;
        // Of the first and the last shot there, the drone may have been moving at one.
        EXPECT_EQ(pairs->unclear.size() <= 2, c.isStill) << c.name;
        for (std::size_t i = 0; i < Count; ++i)
            for (const std::size_t photo : pairs->photos[i])
                EXPECT_NEAR(photos[photo].record.latitude, exposures[i].latitude, 1e-6) << c.name;
    }
}

/// Their names count a second a photo, and the MRK file has one place for all.
TEST(PairPhotos, ACompleteFlightNeedsNeitherTimesNorPlacesThatFit)
{
    constexpr int Count = 40;
    auto exposures = Exposures(std::vector<std::string>(Count));
    std::vector<PhotoFile> photos;
    for (int i = 0; i < Count; ++i) {
        exposures[i].serial = std::to_string(i + 1);
        exposures[i].secondsOfWeek += 8. * i;
        exposures[i].latitude = 30.5;
        exposures[i].longitude = 114;
        photos.push_back({"DJI_202405011000" + std::string(i < 9 ? "0" : "") +
                              std::to_string(i + 1) + '_' + exposures[i].serial + "_V",
                          "",
                          {}});
    }
    const auto pairs = PairPhotos(exposures, photos, "DJI_202405011000_001");
    ASSERT_TRUE(pairs);
    for (std::size_t i = 0; i < Count; ++i)
        EXPECT_EQ(pairs->photos[i], std::vector{i});

    for (const std::size_t gone : {0, Count - 1}) { // or a shot was lost
        auto others = photos;
        others.erase(others.begin() + std::ptrdiff_t(gone));
        EXPECT_FALSE(PairPhotos(exposures, others, "DJI_202405011000_001"));
    }
}

/// Their numbers are those of the first photos, and all lie in one folder.
TEST(PairPhotos, TheNextFlightsPhotosTakeNoExposureOfThisOne)
{
    constexpr std::size_t Count = 20, Next = 3;
    auto exposures = Exposures(std::vector<std::string>(Count + Next));
    std::vector<PhotoFile> photos;
    for (std::size_t i = 0; i < exposures.size(); ++i) {
        exposures[i].serial = std::to_string(i % Count + 1);
        exposures[i].secondsOfWeek += 8. * double(i);
        exposures[i].latitude = 30 + double(i) * 100 / 111320;
        exposures[i].longitude = 114;
        photos.push_back({"DJI_" + exposures[i].serial + (i < Count ? "" : " (2)"),
                          "",
                          {.latitude = exposures[i].latitude,
                           .longitude = 114,
                           .takenAt = std::floor(Gnss::ExposureTime(exposures[i]))}});
    }
    exposures.resize(Count);
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    for (std::size_t i = 0; i < Count; ++i)
        EXPECT_EQ(pairs->photos[i], std::vector{i});
}

/// Its place fits none, though its number does.
TEST(PairPhotos, APhotoWithoutALineBesideALostShotGetsNone)
{
    constexpr int Count = 30, WithoutLine = 14;
    auto exposures = Exposures(std::vector<std::string>(Count));
    std::vector<PhotoFile> photos;
    for (int i = 0; i < Count; ++i) {
        exposures[i].latitude = 30 + i * 1.2 / 111320;
        exposures[i].longitude = 114;
        if (i != WithoutLine + 1)
            photos.push_back({"DJI_" + std::to_string(photos.size() + 1),
                              "",
                              {.latitude = exposures[i].latitude, .longitude = 114}});
    }
    exposures.erase(exposures.begin() + WithoutLine);
    CountLines(exposures);
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    for (std::size_t i = 0; i < exposures.size(); ++i)
        EXPECT_EQ(pairs->photos[i], i == WithoutLine ? std::vector<std::size_t>() : std::vector{i});
}

/// Less than a second apart, neighbours fit by time as well: exact places tell what was lost.
TEST(PairPhotos, TwoLostShotsOfADenseFlightShiftNoPhoto)
{
    constexpr int Count = 40, PerStrip = 10;
    auto exposures = Exposures(std::vector<std::string>(Count));
    std::vector<PhotoFile> photos;
    std::vector<std::vector<std::size_t>> expected;
    for (int i = 0; i < Count; ++i) {
        const int strip = i / PerStrip, along = i % PerStrip;
        auto& exposure = exposures[i];
        exposure.serial = std::to_string(i + 1);
        exposure.secondsOfWeek = 266401.4 + 0.95 * i + 6 * strip;
        exposure.latitude = 30 + (strip % 2 ? PerStrip - 1 - along : along) * 7 / 111320.;
        exposure.longitude = 114 + strip * 30 / 111320.;
        const bool isLost = i == 19 || i == 25;
        expected.emplace_back(!isLost, photos.size());
        if (!isLost)
            photos.push_back({"DJI_" + std::to_string(photos.size() + 1),
                              "",
                              {.latitude = exposure.latitude,
                               .longitude = exposure.longitude,
                               .takenAt = std::floor(Gnss::ExposureTime(exposure) + 0.2)}});
    }
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    EXPECT_EQ(pairs->photos, expected);
}

/// Two long strips, to and fro, on which all photos' own places lie nearer to the next exposure.
TEST(PairPhotos, TimesTellShotsThatAreASecondApart)
{
    constexpr int PerStrip = 40;
    constexpr double Metre = 1 / 111320.;
    auto exposures = Exposures(std::vector<std::string>(2 * PerStrip));
    std::vector<PhotoFile> photos;
    for (int i = 0; i < 2 * PerStrip; ++i) {
        auto& exposure = exposures[i];
        exposure.serial = std::to_string(i + 1);
        exposure.secondsOfWeek = exposures[0].secondsOfWeek + i;
        exposure.latitude = 30 + std::min(i, 2 * PerStrip - i) * 4 * Metre;
        exposure.longitude = 114;
        photos.push_back({"DJI_" + exposure.serial,
                          "",
                          {.latitude = exposure.latitude + 2.5 * Metre,
                           .longitude = 114,
                           .takenAt = std::floor(Gnss::ExposureTime(exposure))}});
    }
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    for (std::size_t i = 0; i < photos.size(); ++i)
        EXPECT_EQ(pairs->photos[i], std::vector{i});
}

/// Of a flight one line and one photo are missing: as many are left of each, and neither places nor
/// times tell. But in the MRK file the drone seems to fly on for twice the time, and twice as far.
TEST(PairPhotos, AGapBetweenLinesTellsThatOneIsMissing)
{
    constexpr int Count = 60, Missing = 20;
    for (const bool isMissing : {false, true}) {
        auto exposures = Exposures(std::vector<std::string>(Count + isMissing));
        std::vector<std::string> names;
        for (std::size_t i = 0; i < exposures.size(); ++i) {
            exposures[i].latitude = 30 + double(i) * 15 / 111320;
            exposures[i].longitude = 114;
        }
        if (isMissing)
            exposures.erase(exposures.begin() + Missing);
        for (auto& exposure : exposures) {
            exposure.serial = std::to_string(names.size() + 1);
            names.push_back("DJI_" + exposure.serial);
        }
        EXPECT_EQ(PairPhotos(exposures, Named(names)).has_value(), !isMissing);
    }
}

/// A receiver's error drifts by more than the drone flies from shot to shot.
TEST(PairPhotos, PlacesThatDriftTellWhereAShotOrALineWasLost)
{
    constexpr int Count = 80, PerStrip = 20, Lost = 47;
    constexpr double Metre = 1 / 111320.;
    for (const bool isLine : {false, true}) {
        auto exposures = Exposures(std::vector<std::string>(Count));
        std::vector<PhotoFile> photos;
        for (int i = 0; i < Count; ++i) {
            const int strip = i / PerStrip, along = i % PerStrip;
            exposures[i].latitude = 30 + (strip % 2 ? PerStrip - 1 - along : along) * 4 * Metre;
            exposures[i].longitude = 114 + strip * 25 * Metre;
            const double drift = 5 * std::sin(i / 13.), noise = (i * 7 % 5 - 2) * 0.05;
            if (i != Lost || isLine)
                photos.push_back(
                    {"DJI_" + std::to_string(photos.size() + 1),
                     "",
                     {.latitude = exposures[i].latitude + (drift + noise) * Metre,
                      .longitude = exposures[i].longitude + (drift / 2 - noise) * Metre}});
        }
        if (isLine)
            exposures.erase(exposures.begin() + Lost);
        CountLines(exposures);
        const auto pairs = PairPhotos(exposures, photos);
        ASSERT_TRUE(pairs);
        for (std::size_t i = 0; i < exposures.size(); ++i)
            if (std::abs(int(i) - Lost) > 1) {
                const std::size_t photo = i < Lost ? i : isLine ? i + 1 : i - 1;
                EXPECT_EQ(pairs->photos[i], std::vector{photo}) << isLine << ' ' << i;
            }
    }
}

/// Both fit, for both flights have a shot each second; but then the others were taken at no flight.
TEST(PairPhotos, APhotoIsOfTheFlightThatLetsTheOtherHaveTheRest)
{
    constexpr int Count = 40, Later = 600;
    auto exposures = Exposures(std::vector<std::string>(Count));
    std::vector<PhotoFile> photos;
    for (const int later : {0, Later})
        for (int i = 0; i < Count; ++i) {
            exposures[i].serial = std::to_string(i + 1);
            exposures[i].secondsOfWeek = 266401.4 + i + (i > 15) * 7;
            photos.push_back({"DJI_" + exposures[i].serial + (later ? " (2)" : ""),
                              "",
                              {.takenAt = std::floor(Gnss::ExposureTime(exposures[i]) + later) +
                                          8 * 3600 - 100}});
        }
    const auto [begin, end] = TimeOfFlight(exposures);
    for (const bool isFirst : {true, false}) {
        const double other = isFirst ? Later : -Later;
        const auto pairs =
            PairPhotos(exposures, photos, {}, {}, {.rivals = {{begin + other, end + other}}});
        ASSERT_TRUE(pairs);
        for (std::size_t i = 0; i < Count; ++i)
            EXPECT_EQ(pairs->photos[i], std::vector{i + (isFirst ? 0 : Count)}) << isFirst << i;
    }
}

/// Up a wall and down beside that, where it turns, and with it the antenna beside the camera.
TEST(PairPhotos, ADroneMayTurnItsAntenna)
{
    constexpr int Count = 16, Up = 11;
    constexpr double Metre = 1 / 111320., Beside = 0.47, Apart = 4;
    auto exposures = Exposures(std::vector<std::string>(Count));
    std::vector<PhotoFile> photos;
    for (int i = 0; i < Count; ++i) {
        const bool isUp = i < Up;
        exposures[i].serial = std::to_string(i + 1);
        exposures[i].secondsOfWeek = 266402.85 + 2.945 * i;
        exposures[i].latitude = 30 + (isUp ? 0 : Apart) * Metre + i % 3 * 0.03 * Metre;
        exposures[i].longitude = 114;
        photos.push_back({"DJI_" + exposures[i].serial,
                          "",
                          {.latitude = exposures[i].latitude + (isUp ? 0 : Beside) * Metre,
                           .longitude = 114 + (isUp ? Beside : 0) * Metre,
                           .takenAt = std::floor(Gnss::ExposureTime(exposures[i]))}});
    }
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    for (std::size_t i = 0; i < Count; ++i)
        EXPECT_EQ(pairs->photos[i], std::vector{i});
}

/// Each photo has the place where the drone was a quarter of a second before, also round a corner:
/// the first and the last one, and those of a drone that hovers most of the time.
TEST(PairPhotos, LatePlacesRoundCornersTakeNoPosition)
{
    constexpr double Metre = 1 / 111320., Speed = 10, Late = 0.25, Strip = 8, Turn = 1;
    for (const double hover : {0., 12.}) { // seconds behind each turn
        const double round = Strip + Turn + hover;
        const auto placeAt = [&](double second) { // seconds of flight to the north and the east
            const int strip = int(second / round);
            const double along = second - strip * round, north = std::min(along, Strip);
            return std::pair(strip % 2 ? Strip - north : north,
                             strip * Turn + std::clamp(along - Strip, 0., Turn));
        };
        auto exposures = Exposures(std::vector<std::string>(60));
        std::vector<PhotoFile> photos;
        for (std::size_t i = 0; i < exposures.size(); ++i) {
            const double second = Strip + 0.1 + double(i) * 0.79;
            const auto [north, east] = placeAt(second);
            const auto [northBefore, eastBefore] = placeAt(second - Late);
            exposures[i].secondsOfWeek = 266402 + second;
            exposures[i].latitude = 30 + north * Speed * Metre;
            exposures[i].longitude = 114 + east * Speed * Metre;
            photos.push_back({"DJI_" + std::to_string(i + 1),
                              "",
                              {.latitude = 30 + northBefore * Speed * Metre,
                               .longitude = 114 + eastBefore * Speed * Metre}});
        }
        CountLines(exposures);
        const auto pairs = PairPhotos(exposures, photos);
        ASSERT_TRUE(pairs);
        for (std::size_t i = 0; i < exposures.size(); ++i)
            EXPECT_EQ(pairs->photos[i], std::vector{i}) << hover;
    }
}

/// There several photos in a row are off by as much.
TEST(PlaceErrors, LatePlacesRoundCornersAreNoDrift)
{
    constexpr int Count = 80;
    constexpr double Speed = 10, Late = 0.2;
    for (const bool isCorner : {true, false}) {
        std::vector<FlightMoments::Photo> photos(Count);
        std::vector<FlightMoments::Exposure> exposures(Count);
        std::vector<PhotoMatch> matches;
        for (int i = 0; i < Count; ++i) {
            const bool isOff = i % 20 < 5;
            exposures[i].place = i * Speed;
            exposures[i].velocity = Speed;
            exposures[i].velocityError = isCorner && isOff ? Speed / 2 : 0;
            photos[i].place = exposures[i].place - Late * Speed +
                              PlaneOffset(0, isOff ? 0.8 : (i * 7 % 5 - 2) * 0.02);
            matches.push_back({&photos[i], &exposures[i]});
        }
        PlaceErrors errors;
        errors.Learn(matches, Speed);
        EXPECT_EQ(errors.drift.share == 0, isCorner);
    }
}

constexpr int Strip = 20, Turn = 4; // seconds

/// Of a drone that flies to and fro.
std::pair<double, double> PlaceAt(double second)
{
    constexpr double Metre = 1 / 111320.;
    const double strip = std::floor(second / (Strip + Turn)),
                 on = std::min(second - strip * (Strip + Turn), double(Strip)),
                 turning = std::max(0., second - strip * (Strip + Turn) - Strip) / Turn;
    const double along = std::fmod(strip, 2) == 0 ? on : Strip - on;
    return {30 + 12 * along * Metre, 114 + 15 * (strip + turning) * Metre};
}

/// Places that are a second late fit the exposures before. But a photo that was taken before the
/// take-off only seems to complete a flight whose last one is gone.
TEST(PairPhotos, LatePlacesShiftNoCompleteFlight)
{
    constexpr int Count = 80;
    for (const bool isComplete : {true, false}) {
        auto exposures = Exposures(std::vector<std::string>(Count));
        std::vector<PhotoFile> photos;
        const auto secondOf = [](int i) { return 1 + i + Turn * (i / Strip); };
        for (int i = 0; i < Count; ++i) {
            exposures[i].secondsOfWeek = 266402.4 + secondOf(i);
            std::tie(exposures[i].latitude, exposures[i].longitude) = PlaceAt(secondOf(i));
            const double second = isComplete ? secondOf(i) : i > 0 ? secondOf(i - 1) : 0;
            const auto [latitude, longitude] = PlaceAt(second - (isComplete ? 0.95 : 0));
            photos.push_back({"DJI_" + std::to_string(i + 1),
                              "",
                              {.latitude = latitude,
                               .longitude = longitude,
                               .takenAt = std::floor(Gnss::ExposureTime(exposures[0]) + second)}});
        }
        CountLines(exposures);
        const auto pairs = PairPhotos(exposures, photos);
        ASSERT_TRUE(pairs) << isComplete;
        for (std::size_t i = 0; i + 1 < Count; ++i)
            EXPECT_EQ(pairs->photos[i], std::vector{i + !isComplete}) << isComplete;
    }
}

/// A photo has the place that the drone knew last, up to a second before, or two, and one a wrong
/// one. But where a photo is gone at one end and a line at the other, the numbers only seem to run
/// from the first line to the last.
TEST(PairPhotos, PlacesRenewedOnceASecondTakeNoPosition)
{
    constexpr int Count = 100, Wrong = 50;
    const struct {
        const char* name;
        int shift;
        double late;
        bool isRenewed, isRough;
        int from = 0; // the first photo that the shift moves
    } cases[] = {
        {"up to a second late", 0, 0, true, true},
        {"up to two seconds late", 0, 1, true, true},
        {"exact, but for one", 0, 0, false, false},
        {"the first photo and the last line are gone", 1, 0, false, false},
        {"the first photo and the last line are gone, places are rough", 1, 0, false, true},
        {"the last photo and the first line are gone, places are a little late", -1, 0.2, false,
         false},
        {"a shot amid and the last line are gone, places are rough", 1, 0, false, true, 30},
    };
    const auto secondOf = [](int i) { return 1.88 + i + i * 3 % 5 * 0.01; };
    for (const auto& [name, shift, late, isRenewed, isRough, from] : cases) {
        const bool isComplete = shift == 0;
        const auto shotOf = [&](int i) { return i < from ? i : i + shift; };
        auto exposures = Exposures(std::vector<std::string>(Count));
        std::vector<PhotoFile> photos;
        for (int i = 0; i < Count; ++i) {
            exposures[i].secondsOfWeek = 266400.42 + secondOf(i);
            std::tie(exposures[i].latitude, exposures[i].longitude) = PlaceAt(secondOf(i));
            const double second = secondOf(shotOf(i)) - late;
            const auto [latitude, longitude] = PlaceAt(isRenewed ? std::floor(second) : second);
            const double rough = isRough * (i * 7 % 5 - 2) * 1e-5;
            photos.push_back(
                {"DJI_" + std::to_string(Count + 1 + i),
                 "",
                 {.latitude = latitude + rough,
                  .longitude = longitude - rough + (i == Wrong ? 3e-4 : 0),
                  .takenAt = std::floor(Gnss::ExposureTime(exposures[0]) + shotOf(i))}});
        }
        CountLines(exposures);
        const auto pairs = PairPhotos(exposures, photos);
        ASSERT_EQ(pairs.has_value(), isComplete || from > 0) << name;
        for (int i = 0; pairs && i < Count; ++i)
            EXPECT_TRUE(pairs->photos[i] == std::vector{std::size_t(shotOf(i))} ||
                        (!isComplete && pairs->photos[i].empty()))
                << name << ", photo " << i;
    }
}

TEST(PairPhotos, PhotosThatWereNamedAnewGoByTheirNewNumbers)
{
    constexpr int Count = 30, Missing = 12;
    auto exposures = Exposures(std::vector<std::string>(Count));
    CountLines(exposures);
    std::vector<PhotoFile> photos;
    for (int i = 0; i < Count; ++i) {
        exposures[i].latitude = 30 + i * 15 / 111320.;
        exposures[i].longitude = 114;
        photos.push_back({i == Missing ? "" : "村东 (" + std::to_string(i + 1) + ')',
                          "",
                          {.latitude = exposures[i].latitude,
                           .longitude = 114,
                           .takenAt = std::floor(Gnss::ExposureTime(exposures[i]))}});
    }
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    for (std::size_t i = 0; i < Count; ++i)
        EXPECT_EQ(pairs->photos[i].size(), i != Missing) << i;
}

TEST(PairPhotos, AFewPhotosOfASlowFlightGoByTheirNumbers)
{
    std::vector<std::string> serials, names;
    for (int i = 1; i <= 22; ++i) {
        if (i != 10) // a lost line
            serials.push_back(std::to_string(i));
        if (i != 9 && i != 22)
            names.push_back("DJI_" + std::to_string(i));
    }
    auto exposures = Exposures(serials);
    const auto latitudeOf = [](const std::string& key) { return 30 + std::stoi(key) / 111320.; };
    for (auto& exposure : exposures) {
        exposure.latitude = latitudeOf(exposure.serial);
        exposure.longitude = 114;
    }
    auto photos = Named(names);
    for (PhotoFile& photo : photos)
        photo.record = {.latitude = latitudeOf(PhotoIndexKey(photo.baseName)), .longitude = 114};
    const auto pairs = PairPhotos(exposures, photos);
    ASSERT_TRUE(pairs);
    EXPECT_EQ(pairs->photos[0], std::vector<std::size_t>{0});
}

} // namespace
