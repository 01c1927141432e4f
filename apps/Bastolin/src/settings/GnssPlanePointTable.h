#pragma once

#include "gnss/conversion/PlanePoints.h"
#include "tables/GnssDataTable.h"

namespace DuVazuVa {

/// What the plane page shows: the project's settings, and what is computed from them, if anything.
struct PlaneContent {
    JqDomain::Gnss::ProjectionPlaneSettings settings;
    JqAlgorithm::Gnss::PlanePoints points;
    std::vector<double> maxDeformation;
    bool hasDeformation = false;
    bool hasCoordinates = false;
    bool hasTargetHeights = false;
};

/// The network's points in their order along the line, each once, as seen from one plane.
class GnssPlanePointTable : public GnssDataTable {
public:
    enum Column {
        Position,
        Name,
        Latitude,
        Longitude,
        Height,
        EllipsoidDeformation,
        HeightDeformation,
        TotalDeformation,
        Plane,
        Role,
        North,
        East,
        PlaneHeight,
    };

    GnssPlanePointTable();

    /// `plane` counts from 0. Scrolls to its first point; the current point stays current.
    void fill(const PlaneContent& content, int plane, bool onlyThatPlane);
    /// Empty while there is none.
    QString currentName() const { return cellText(currentRow(), Name); }

private:
    struct Line;
    void fillRow(int row, const Line& line, const PlaneContent& content);

    int m_firstRowOnPlane = -1;
};

} // namespace DuVazuVa
