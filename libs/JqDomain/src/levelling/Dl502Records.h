#pragma once

#include <string>
#include <vector>

// Spirit levelling with the DL502 digital level.
namespace JqDomain {

/// Stands in every file and on every sheet whose readings were generated and not measured.
inline constexpr char SimulatedDataMark[] = "模拟数据，非实测";

struct Dl502Reading {
    std::string pointName;
    double sightDistance = 0;
    double staffReading = 0;
};

/// One set-up of the level: each of the two staffs is read twice.
struct Dl502Station {
    Dl502Reading back1;
    Dl502Reading back2;
    Dl502Reading fore1;
    Dl502Reading fore2;
    int stationNumber = 0; // from 1, in the order of the file
};

struct [[nodiscard]] Dl502ReadResult {
    bool success = false;
    std::string sourcePath;
    std::vector<Dl502Station> stations;
    bool isSimulated = false; // the file carries SimulatedDataMark
    std::vector<std::string> warnings;
    std::string message;
};

/// One station, or the sum of several.
struct LevellingRun {
    double heightDifference = 0;
    double length = 0;
};

/// The stretch up to a point, levelled once or twice. Both runs count in the same direction.
struct LevellingSection {
    std::string endPoint;
    LevellingRun forward;
    LevellingRun backward;
    std::string startPoint = {}; // only where a line begins: not at the end before
    std::string remark = {};     // what makes the sums doubtful
};

/// What a levelling book shows. A one-way book has no return run and no pairs.
struct LevellingBook {
    bool isSimulated = false;
    std::vector<Dl502Station> forward;
    std::vector<Dl502Station> backward;
    std::vector<LevellingSection> sections;
    std::vector<LevellingSection> pairs; // each station with its return observation
};

struct [[nodiscard]] RoundTripBookResult {
    bool success = false;
    std::string outputPath;
    int forwardStations = 0;
    int backwardStations = 0;
    int sections = 0;
    std::vector<std::string> warnings; // `message` ends with them
    std::string message;
};

/// Of the one-way book, and of the observation book, whose `stations` are its lines.
struct [[nodiscard]] ServiceRunResult {
    bool success = false;
    std::string outputPath;
    int stations = 0;
    int sections = 0;
    std::vector<std::string> warnings; // `message` ends with them
    std::string message;
};

} // namespace JqDomain
