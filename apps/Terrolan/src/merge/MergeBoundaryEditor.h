#pragma once

#include "lineedit/LineEditSession.h"
#include "merge/PointCloudMergeRecords.h"

namespace Terrolan {

class OsgPlanarWidget;
struct PickQuery;
struct ViewEvent;
struct WorkbenchContext;

/// Shows a merge's polygons and trajectories in the planar view, and lets the user reshape the
/// polygons there. Polygons that share corners keep sharing them, so that no ground falls between
/// them or to both. It rests in the dual view and in the profile mode.
class MergeBoundaryEditor {
public:
    using Polygons = std::vector<JqDomain::PointCloudMergeBoundaryPolygon>;

    explicit MergeBoundaryEditor(WorkbenchContext& context);

    /// An empty one ends the editing.
    void setModel(const JqDomain::PointCloudMergeBoundaryModel& model);
    /// As the user left them.
    const Polygons& polygons() const { return m_polygons; }
    /// Whether corrections would be lost: the polygons are neither the model's nor merged.
    bool hasCorrections() const;
    void markMerged() { m_known = m_polygons; }

private:
    bool isEditing() const;
    bool handle(const ViewEvent& event);
    bool press(const ViewEvent& event, const PickQuery& pick);
    bool dragTo(const PickQuery& pick);
    bool endDrag();
    LineSet mergeBoundaryPolylines() const;
    std::vector<LineVertex> cornersAt(const JqDomain::CoordinatePoint& place) const;
    void insertCorner(int segment, const JqDomain::CoordinatePoint& place);
    /// Not where a seam ends: its polygons would no longer meet.
    bool mayDeleteCorner(int vertex) const;
    void deleteCorner(int vertex);
    LineEditSession buildMergeSession();
    std::vector<JqDomain::CoordinatePoint>& selectedRing()
    {
        return m_polygons[m_selected.line].ring;
    }
    void updateMergeBoundaryOverlay();

    WorkbenchContext& m_context;
    OsgPlanarWidget& m_view;
    Polygons m_polygons;
    Polygons m_known; // of the model, or of the last merge
    LineVertex m_selected;
    std::vector<LineVertex> m_dragged; // the selected vertex and all that share its place
    bool m_snapped = false;
};

} // namespace Terrolan
