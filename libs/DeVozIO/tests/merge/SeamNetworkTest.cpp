#include "merge/SeamNetwork.h"

#include "ErrorOf.h"
#include "merge/MadeUpFlight.h"

#include <gtest/gtest.h>

using namespace DeVozIO;
using namespace JqAlgorithm;
using JqTest::MadeUpFlight;

namespace {

struct Block {
    EastNorth start;
    int lines = 6;
    double length = 600;
    bool northwards = false;
};

/// Blocks flown in this order, and their territories.
class Survey {
public:
    Survey(const std::vector<Block>& blocks, double rotation, double radius = 52)
        : m_frame{.rotation = rotation}
    {
        std::vector<SourceCoverage> sources;
        for (const Block& block : blocks) {
            const SurveyLines lines = ExtractSurveyLines({{{Fly(block)}}}).front();
            EXPECT_EQ(std::ssize(lines), block.lines);
            const double direction = EstimateSourceDirection(lines),
                         spacing = EstimateLineSpacing(lines, direction);
            EXPECT_NEAR(spacing, 100, 0.01);
            sources.push_back({lines, direction, radius, double(sources.size()),
                               BuildSurveyLineCoverage(lines, direction, spacing, radius)});
        }
        m_polygons = ComputeGeneralizedBoundaries(sources);
    }

    /// The numbers of all blocks that own the place.
    std::string OwnersOf(EastNorth place) const
    {
        std::string owners;
        for (std::size_t i = 0; i < m_polygons.size(); ++i)
            if (m_polygons[i].Intersects(Shape::Point(m_frame.ToMap(place))))
                owners += std::to_string(i);
        return owners;
    }

private:
    Track Fly(const Block& block) const
    {
        const MadeUpFlight flight{MadeUpFlight::Lawnmower({}, block.length, block.lines)};
        Track track;
        for (int i = 0; i <= flight.Duration() * 10; ++i) {
            const EastNorth place = flight.PlaceAfter(i * 0.1);
            track.push_back(
                {i * 0.1,
                 m_frame.ToMap(block.start +
                               (block.northwards ? EastNorth{place.north, place.east} : place))});
        }
        return track;
    }

    MadeUpFlight m_frame;
    std::vector<Shape> m_polygons;
};

void ExpectOwners(const std::vector<Block>& blocks,
                  const std::vector<std::pair<EastNorth, const char*>>& places, double radius = 52)
{
    for (double rotation = 0; rotation < 6.3; rotation += 0.27) {
        SCOPED_TRACE(rotation);
        EXPECT_EQ(ErrorOf([&] {
                      const Survey survey(blocks, rotation, radius);
                      for (const auto& [place, owner] : places)
                          EXPECT_EQ(survey.OwnersOf(place), owner)
                              << place.east << ' ' << place.north;
                  }),
                  "");
    }
}

} // namespace

TEST(SeamNetwork, SideBySideTheLaterFlightKeepsItsWholeSwath)
{
    ExpectOwners({{{0, 0}, 3}, {{0, 300}, 3}}, {{{300, 247.9}, "0"}, {{300, 248.1}, "1"}});
    ExpectOwners({{{0, 300}, 3}, {{0, 0}, 3}}, {{{300, 251.9}, "1"}, {{300, 252.1}, "0"}});
}

TEST(SeamNetwork, EndToEndTheSeamRunsBetweenTheLineEnds)
{
    ExpectOwners({{{0, 0}}, {{620, 30}}}, {{{608, 260}, "0"}, {{614, 260}, "1"}});
}

TEST(SeamNetwork, TwoBlocksMeetALongerOneInAT)
{
    ExpectOwners({{{0, 0}, 12}, {{620, 30}}, {{620, 630}}}, {{{590, 260}, "0"},
                                                             {{590, 900}, "0"},
                                                             {{640, 260}, "1"},
                                                             {{640, 900}, "2"},
                                                             {{900, 570}, "1"},
                                                             {{900, 590}, "2"}});
}

TEST(SeamNetwork, ABlockAcrossTheEndsOfTwoOthersMayBeFlownFirst)
{
    for (const double radius : {52, 90})
        ExpectOwners({{{620, 300}, 8}, {{0, 600}}, {{0, 0}}},
                     {{{640, 700}, "0"},
                      {{590, 900}, "1"},
                      {{300, 700}, "1"},
                      {{590, 260}, "2"},
                      {{300, 400}, "2"}},
                     radius);
}

TEST(SeamNetwork, SeamsOfCrossingBlocksMeetAtAJunction)
{
    ExpectOwners({{{0, 0}}, {{620, 30}, 12}, {{-40, 560}, 6, 600, true}},
                 {{{300, 260}, "0"}, {{900, 260}, "1"}, {{900, 900}, "1"}, {{200, 900}, "2"}});
}

TEST(SeamNetwork, WhereSeamsFailEveryFlightStillKeepsItsOwnGround)
{
    const std::pair<std::vector<Block>, std::vector<std::pair<EastNorth, const char*>>> cases[] = {
        {{{{0, 0}}, {{2000, 0}}}, {{{300, 250}, "0"}, {{2300, 250}, "1"}}},
        {{{{0, 0}, 3}, {{620, 30}, 3}}, {{{300, 100}, "0"}, {{900, 130}, "1"}}},
        {{{{0, 0}, 8}, {{0, 800}, 5}, {{695, 0}, 13, 300}},
         {{{300, 350}, "0"}, {{300, 1000}, "1"}, {{850, 600}, "2"}, {{660, 900}, "2"}}},
        {{{{0, 0}}, {{620, 600}}, {{0, 600}}, {{620, 0}}},
         {{{300, 250}, "0"}, {{900, 850}, "1"}, {{300, 850}, "2"}, {{900, 250}, "3"}}},
    };
    for (const auto& [blocks, places] : cases)
        ExpectOwners(blocks, places);
}
