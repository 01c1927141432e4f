#pragma once

#include "coordinates/DeformationRecords.h"
#include "coordinates/PointTable.h"

namespace Pelorin {

/// One row a projection segment. It is the only store of the segmentation: the user may edit it.
class SegmentTable : public RoVuzizUi::PointTable {
public:
    enum Column { Label, Range, Meridian, Height, Count, Base, Direction, Reference, ColumnCount };

    explicit SegmentTable(QWidget* parent = nullptr);

    void showPlanes(const std::vector<JqDomain::ProjectionPlane>& planes);
    /// Appends an empty segment and puts the cursor on its range.
    void addRow() override;
    void renumber();

    /// A meridian or height that doesn't read is 0.
    JqDomain::SegmentRow segment(int row) const;
    /// Base and direction point are those of the row labelled with the segment's number, so a row
    /// that has moved up since the last update is not tied by points meant for another place.
    std::vector<JqDomain::SegmentRow> segments() const;
};

} // namespace Pelorin
