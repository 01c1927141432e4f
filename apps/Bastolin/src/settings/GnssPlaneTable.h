#pragma once

#include "settings/GnssPlanePointTable.h"

namespace DuVazuVa {

/// The projection planes, one a row. Their ends, meridians, heights and ties can be typed in; an
/// invalid number is refused with a warning.
class GnssPlaneTable : public GnssDataTable {
public:
    enum Column {
        Number,
        FirstPoint,
        LastPoint,
        Meridian,
        Height,
        PointCount,
        BasePoint,
        DirectionPoint,
        Reference,
        MaxDeformation,
    };

    GnssPlaneTable();

    /// Sends no signals. The current row stays current, as far as there still is one.
    void fill(const PlaneContent& content, bool hasAdjustment);
    /// Takes an edited cell into the planes. Neighbours share a point, so its edit changes both.
    void readCell(int row, int column,
                  std::vector<JqDomain::Gnss::ProjectionPlaneSegment>& planes) const;

private:
    void fillRow(int row, const PlaneContent& content, bool hasAdjustment);
};

} // namespace DuVazuVa
