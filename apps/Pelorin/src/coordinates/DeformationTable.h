#pragma once

#include "coordinates/DeformationCalculator.h"
#include "coordinates/PointTable.h"
#include "coordinates/ProjectionPointDelegate.h"

namespace Pelorin {

/// The points of a route, in its order, with their deformations.
class DeformationTable : public RoVuzizUi::PointTable {
public:
    enum Column {
        Name,
        First,
        Second,
        Height,
        EllipsoidTerm,
        HeightTerm,
        Total,
        Segment,
        ColumnCount
    };

    explicit DeformationTable(QWidget* parent = nullptr);

    void refreshHeaders(JqDomain::CoordinateKind kind);
    QString caption(int column) const { return horizontalHeaderItem(column)->text(); }

    /// A row that only separates segments, and is no point.
    bool isSegmentMarkerRow(int row) const;
    /// The name and the three values.
    JqDomain::TextRow pointCells(int row) const { return texts(row, Name, EllipsoidTerm); }

    void showDeformation(int row, const JqAlgorithm::DeformationCalculator::Terms& terms);
    /// Δ₁, Δ₂, Δ and segment number as a file stored them.
    void showStoredResults(int row, const JqDomain::TextRow& results);

    /// Row j becomes the one that stood at `order[j]`; the current row moves along. False when
    /// nothing moves.
    bool applyDeformationRowOrder(const std::vector<int>& order);

    /// Marks a segment's points and hides all others but its base and direction point. Where the
    /// range isn't found, as for an empty segment, every row is shown.
    void showSegment(const JqDomain::SegmentRow& segment);

private:
    void markOverLimit(int row, double total);
    void markPoint(int row, bool member, TieRole role);
};

} // namespace Pelorin
