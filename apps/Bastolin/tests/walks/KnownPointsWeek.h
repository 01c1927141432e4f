#pragma once

#include "Surveyor.h"

namespace JqTest {

/// What the same number draws the same way.
class Draws {
protected:
    explicit Draws(unsigned number) : m_random(number) {}

    int pick(int count) { return int(m_random() % unsigned(count)); }
    double between(double low, double high)
    {
        return std::uniform_real_distribution(low, high)(m_random);
    }
    template <class Items>
    Items::value_type any(const Items& items)
    {
        return items[std::size_t(pick(int(items.size())))];
    }

    std::mt19937 m_random;
};

/// A network, what the client knows of it, and the way of the guide that its surveyor goes.
struct KnownPointsWeek : private Draws {
    struct Known {
        std::string name;
        bool plane = true, height = true;
    };

    explicit KnownPointsWeek(unsigned number) : Draws(number), site{.number = number}
    {
        placeNetwork();
        placeSystem();
        chooseKnownPoints();
        chooseWay();
    }

    SurveyedGround ground() const
    {
        SurveyedGround surveyed(site, network, client);
        surveyed.observeAnotherDay();
        return surveyed;
    }

    Site site;
    NetworkRecipe network;
    ClientSystem client;
    bool isBent = false; // the geoid, so that no plane fits it well
    std::vector<Known> known;
    bool isListed = false; // in one file, with the positions that he has measured
    bool isFitted = true;
    int heightModel = 1;
    const char* command = "gnssPlanarRigidAdjustment";

private:
    using Triple = SurveyedGround::Triple;

    void placeNetwork()
    {
        network = {
            .rows = 3 + pick(2),
            .columns = 3 + pick(3),
            .spacing = any(std::array{400., 1000., 2000., 4000.}),
            .southWest = {between(22, 42), between(102, 120), any(std::array{20., 400., 2500.})},
            .relief = any(std::array{20., 100., 600.}),
            .seed = site.number};
        site.precision = any(std::array{0.003, 0.006, 0.012});
    }

    void placeSystem()
    {
        const double longitude = network.southWest[1];
        client.meridian = 3 * std::round(longitude / 3);
        const int kind = pick(4);
        if (kind > 0) { // his own plane
            client.meridian = std::round(longitude * 6) / 6;
            client.planeHeight = std::round(network.southWest[2] / 50) * 50;
        }
        if (kind > 1) { // and his own origin
            client.centre = PlaceOf(network.southWest, client);
            client.home = {any(std::array{1000., 20000., 500000.}), any(std::array{1000., 50000.})};
        }
        if (kind > 2)
            client.turn = std::polar(1., any(std::array{-0.7, 0.004, 0.05, 1.6}));
        placeGeoid();
    }

    /// A slope, which is that of a long wave; in some mountains, of one so short that it bends.
    void placeGeoid()
    {
        isBent = pick(4) == 0;
        const double slope = any(std::array{0.005, 0.02, 0.05, 0.08}) / 1000;
        const double direction = between(0, 6.28), length = (isBent ? 60000 : 600000) / 6.2832,
                     phase = between(-1, 1);
        client.undulation = [=, origin = network.southWest, level = between(-40, 20)](auto& at) {
            const double north = (at[0] - origin[0]) * 111000;
            const double east = (at[1] - origin[1]) * 111000 * std::cos(at[0] / 57.296);
            const double along = north * std::cos(direction) + east * std::sin(direction);
            return level + slope * length * std::sin(phase + along / length);
        };
    }
    static ClientSystem::Place PlaceOf(const Triple& at, const ClientSystem& system)
    {
        const auto place = JqAlgorithm::Gnss::ToTriple(JqAlgorithm::GaussKrugerForward(
            {at[0], at[1], at[2]},
            JqDomain::MakeGaussProjectionSettings(system.meridian, system.planeHeight)));
        return {std::round(place[0]), std::round(place[1])};
    }

    void chooseKnownPoints()
    {
        std::vector<std::string> names;
        for (int i = 0; i < network.rows * network.columns; ++i)
            names.push_back(SimulatedNetwork::Name(i));
        std::ranges::shuffle(names, m_random);
        const int count = 2 + pick(7), kind = pick(10);
        for (int i = 0; i < count; ++i)
            known.push_back({.name = names[std::size_t(i)],
                             .plane = kind > 0 && (kind > 3 || i < 2 || pick(2) > 0),
                             .height = kind < 7 || i < 2 || pick(2) > 0});
    }

    void chooseWay()
    {
        const auto heights = std::ranges::count(known, true, &Known::height);
        heightModel = heights > 2;
        isListed = std::ranges::all_of(known, &Known::plane) && pick(3) == 0;
        isFitted = !isListed || client.home != client.centre || pick(3) > 0;
        if (!known[0].plane)
            command = "gnssFreeAdjustment";
        else if (isListed || pick(4) == 0)
            command = any(std::array{"gnssPlanarRigidAdjustment", "gnssSpatialRigidAdjustment",
                                     "gnssFreeAdjustment"});
    }
};

} // namespace JqTest
