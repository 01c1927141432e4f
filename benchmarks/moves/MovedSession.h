#pragma once

#include "FieldPair.h"

enum class Manner {
    Still,
    Bumped,    // the phases run on
    Shaken,    // half of the satellites are lost for a moment
    Restarted, // the file goes on after a break, with new phases
    CarriedOff,
    CarriedIn,
    TakenAlong, // to the next mark, some minutes away
    Unpacked,   // at a car, from where it is carried to its mark
};

struct Case {
    const char* name;
    Manner manner = Manner::Still;
    double size = 0;               // metres
    double from = 0.03, to = 0.97; // when, as shares of the session
    double longestPause = 3;       // minutes; two in five restarts take no time
    bool isDisturbed = false;      // by a wave in the ionosphere
    double hidden = 0;             // under trees: the share of the time that each satellite is
    bool isLowCost = false;        // receivers with one frequency and noisy ranges
};

/// What two receivers observed while the rover did what a case says.
struct MovedSession {
    /// From a real hour, or simulated. The same number makes the same session.
    MovedSession(const Case& trial, int number, const FieldPair* hour);

    int number;
    double minutes, moment; // its length, and when the rover moved
    std::vector<EpochObs_t> base, rover;
    StaticConfig_t config;
    std::function<StaticNav_t()> navigation;
    GnssSimulator::Site mark; // the rover's

private:
    void Simulate(const Case& trial);
    void Cut(const Case& trial, const FieldPair& hour);
};
