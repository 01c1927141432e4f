#pragma once

#include "coordinates/CoordinateCells.h"
#include "gnss/NetworkRecords.h"
#include "tables/GnssDataTable.h"

namespace DuVazuVa {

JqAlgorithm::CoordinatePairKind SourceKindOf(const JqDomain::Gnss::CommonPointRow& point);

/// The common points as the user types them, each with its two switches and residuals.
class GnssCommonPointTable : public GnssDataTable {
    Q_OBJECT
public:
    using Points = std::vector<JqDomain::Gnss::CommonPointRow>;
    enum Column {
        InPlaneFit,
        InHeightFit,
        Name,
        SourceFirst,
        SourceSecond,
        SourceHeight,
        TargetNorth,
        TargetEast,
        TargetHeight,
        PlaneResidual,
        HeightResidual,
    };

    GnssCommonPointTable();

    /// One for each row.
    const Points& points() const { return m_points; }
    void setPoints(Points points);
    /// An empty one, ready for typing.
    void addPoint();
    void removeSelectedPoints();

    bool isChecked(int row, Column column) const;
    /// Some take part in the height fit.
    bool hasHeights() const;
    /// None does, and some could.
    bool leavesHeightsOut() const;
    void takeInHeights();
    void showResidual(int row, Column column, const QString& text, const QString& toolTip = {});
    void clearResiduals();
    /// By the kind of coordinates that all points have; or by that of the first, as a fit goes.
    void showSourceHeaders();
    void showSourceHeadersOfFirstPoint();
    /// From the name on, with the header: UTF-8 with a byte-order mark, every field quoted.
    QByteArray toCsv() const;

signals:
    void pointsChanged();

protected:
    /// Enter goes on to the next text, and from the last one to a new point.
    void keyPressEvent(QKeyEvent* event) override;

private:
    void goOn();
    void fillRow(int row);
    void readRow(int row);
    void toggleColumn(int column);
    void setChecked(int column, bool checked, bool (*isMeant)(const Points::value_type& point));
    void noteChange();
    void showCheckHeader(Column column);

    Points m_points;
};

} // namespace DuVazuVa
