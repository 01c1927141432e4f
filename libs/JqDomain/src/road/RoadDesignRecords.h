#pragma once

#include <cmath>
#include <string>
#include <vector>

// A road as HINTCAD's files describe it. X is north and Y east; azimuths are radians from north
// towards east. A station is continuous, running on without jumps, unless it is a text.
namespace JqDomain {

inline constexpr double InfiniteRadius = 9999;

inline bool IsInfiniteRadius(double radius)
{
    return std::abs(radius - InfiniteRadius) <= 1e-10;
}

/// A place where the station numbers jump.
struct ChainEquation {
    double backStation = 0;  // the number before
    double aheadStation = 0; // and after

    /// Positive for a long chain, where numbers occur twice.
    double difference() const { return backStation - aheadStation; }
};

using ChainEquations = std::vector<ChainEquation>;

/// A station as its text shows it. Chain equations cut a road into sections with numbers of their
/// own.
struct DisplayedStation {
    int section = 0;
    double number = 0;
};

struct HintcadProject {
    bool ok = false; // it names a plan file
    std::string planFilePath;
    std::string jdFilePath;
    std::string groundLineFilePath;
    std::string profileFilePath;
    ChainEquations chainEquations;
    std::string message;
};

struct TerrainPoint {
    double position = 0;  // station on a ground line, offset on a cross section
    double elevation = 0; // on a cross section, above its centre
    std::string label;    // on a ground line, the station as written
};

/// Both sides begin with the centre point.
struct CrossSection {
    std::string stationText;
    std::vector<TerrainPoint> left;
    std::vector<TerrainPoint> right;
};

struct PlanElement {
    int turn = 1; // 1 to the right, −1 to the left
    double length = 0;
    double spiralParameter = 0;
    double startRadius = InfiniteRadius;
    double endRadius = InfiniteRadius;
    std::string typeCode; // "1" straight, "3" arc, any other a spiral
    double startX = 0, startY = 0;
    double endX = 0, endY = 0;
    double startStation = 0, endStation = 0;
    double startAzimuth = 0, endAzimuth = 0;
};

/// With its curve and the straight before it. For the first point the curve's end is the road's
/// start.
struct IntersectionPoint {
    double straightLength = 0;
    double spiralInLength = 0;
    double arcLength = 0;
    double spiralOutLength = 0;
    double deflection = 0; // negative to the left
    double incomingAzimuth = 0;
    double curveStartStation = 0, curveEndStation = 0;
    double curveEndX = 0, curveEndY = 0;
    double spiralInStartRadius = 0, spiralInEndRadius = 0;
    double arcRadius = 0;
    double spiralOutStartRadius = 0, spiralOutEndRadius = 0;
};

struct VerticalIntersection {
    double station = 0;
    double elevation = 0;
    double radius = 0;
};

/// A grade line, or with a radius a parabolic vertical curve.
struct ProfileSegment {
    double startStation = 0, endStation = 0;
    double startElevation = 0;
    double gradeIn = 0, gradeOut = 0;
    double radius = 0;
};

struct RoadStation {
    std::string stationText; // with the letter of its chain section, if the road has equations
    double station = 0;
    DisplayedStation displayed = {};
    double x = 0; // both −1 off the alignment; in a KML, latitude and longitude
    double y = 0;
    double designHeight = 0;   // −1 off the profile; not a number without one
    bool isOffProfile = false; // a real height may be −1, too
    double groundHeight = 0;
    double azimuth = 0;
};

} // namespace JqDomain
