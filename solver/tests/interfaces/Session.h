#pragma once

#include "simulator/SimulatedSky.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace GnssSimulator {

/// What a run of the functions wrote.
struct Answer {
    int code = -1;
    SolResult_t result{};
    Static_Message_t message{};

    bool operator==(const Answer& other) const
    {
        return code == other.code && std::memcmp(&result, &other.result, sizeof result) == 0 &&
               std::memcmp(&message, &other.message, sizeof message) == 0;
    }
    bool IsUntouched() const { return *this == Answer{.code = code}; }
};

using Handle = std::unique_ptr<std::uint64_t, decltype(&FreeStaticSolve)>;

/// All the input of one baseline of 5 km, for a test to change.
struct Session {
    explicit Session(const Scenario& scenario = {.duration = Hour / 2, .systems = Gps | Bds},
                     unsigned seed = 2)
        : sky(scenario), rover{.mark = base.mark.Neighbour({3000, 4000, 10}), .seed = seed}
    {
    }

    Sky sky;
    Receiver base{.mark = Site::At(30.5, 114.3, 40), .seed = 1};
    Receiver rover;
    Observations baseData = sky.Observe(base), roverData = sky.Observe(rover);
    Navigation navigation = sky.Broadcast();

    SolConfig_t config = sky.Config();
    StationInfo_t baseStation = base.Station(), roverStation = rover.Station({2, -1, 3});
    StaticObs_t baseView = baseData.View(), roverView = roverData.View();
    NavBodyData_Static_t navigationView = navigation.BodyView();

    Handle Open()
    {
        int status = 0;
        return {InitStaticSolve(&config, &baseStation, &roverStation, &status), FreeStaticSolve};
    }

    Answer Solve(const Handle& handle, Answer answer = {}) const
    {
        answer.code = GetStaticSolveResult(&baseView, &roverView, nullptr, &navigationView,
                                           handle.get(), &answer.result, &answer.message);
        return answer;
    }
    Answer Solve() { return Solve(Open()); }

    double ErrorOf(const SolResult_t& result) const
    {
        const NorthEastUp error = rover.mark.ErrorOf(result.roverPosition);
        return std::hypot(error.Horizontal(), error.up);
    }
};

} // namespace GnssSimulator
