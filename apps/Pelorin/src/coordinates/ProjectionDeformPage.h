#pragma once

#include "coordinates/CoordinateContext.h"
#include "coordinates/DeformationCalculator.h"
#include "coordinates/DeformationSheet.h"
#include "coordinates/DeformationTable.h"
#include "coordinates/SegmentTable.h"

#include <memory>

namespace Pelorin {

/// The rows that have a name and a position on the ellipsoid, in the table's order.
struct DeformationPoints {
    std::vector<JqDomain::SegmentationPoint> points;
    std::vector<int> rows;
    std::string refusal; ///< why a row with coordinates is missing
};

/// Shows how much the projection on a meridian and height of the user's choice, or on those of the
/// point's segment, deforms lengths at each point. The rows are of the parameter panel's source
/// kind; plane rows lie on its plane.
class ProjectionDeformPage : public QWidget {
    Q_OBJECT
public:
    explicit ProjectionDeformPage(const RoVuzizUi::CoordinateContext& context,
                                  QWidget* parent = nullptr);
    ~ProjectionDeformPage() override;

    DeformationTable& table() const;
    SegmentTable& segmentTable() const;
    /// Places the segmentation's controls below the page's own.
    void addSegmentControls(QLayout* controls);

    std::string centralMeridianText() const;
    std::string projectionHeightText() const;
    /// In the log: of the two, what belongs to other points.
    void nameTakenOver();
    bool exportsProjectedCoordinates() const;

    /// For the fields as they stand now, whatever the segments say.
    JqAlgorithm::DeformationCalculator calculator() const;
    DeformationPoints collectDeformationPoints() const;

    /// Replaces both tables by those of a file.
    void showSheet(const JqAlgorithm::DeformationSheet& sheet, const QString& file);
    /// Judges every row on the plane of its segment, or on the page's own while it has none.
    void recomputeDeformationTable();

signals:
    /// The segments are gone, and whatever was computed from them is void.
    void pointOrderChanged();

private:
    void buildLayout();
    void connectWidgets();
    void computeDeformationRows(int first, int end);
    void updateDeformationStatistics();
    void showCurrentSegmentPoints();
    void onSegmentsChanged();
    void onDeformationCellChanged(int row, int column);
    void onHeaderClicked(int column);
    bool sortDeformationTable(int column, bool descending);
    void showSortState(int column, bool descending);
    void moveDeformationPoint(int delta);
    void onDeformationPointOrderChanged();

    struct Impl;
    std::unique_ptr<Impl> m;
};

} // namespace Pelorin
