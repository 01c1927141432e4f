#pragma once

#include "lineedit/LineEditSession.h"
#include "lineedit/PickQuery.h"
#include "vector/PolylineGeometry.h"
#include "view/ViewKind.h"

#include <QAction>

namespace Terrolan {

class GlobeController;
class VectorOverlays;
struct DrawnShapes;
struct ViewEvent;
struct WorkbenchContext;

/// Where a drawn line is shown. `Shared` lines come from the dual view and show in both its sides.
enum class DrawingPlace { Planar, Projected, Shared, OnGlobe };

/// A drawn line. A polygon's last point repeats its first.
struct ConstraintLineItem {
    int id = 0;
    DrawingPlace place = DrawingPlace::Planar;
    JqAlgorithm::Polyline points; // on the globe: longitude, latitude, height
    bool visible = true;

    QString name() const { return QString("矢量 %1").arg(id); }
    QString layerId() const;
    bool belongsTo(ViewKind view) const;
};

/// Drawing lines and polygons in any view. Those of the two map views are constraint lines: they
/// can be selected, edited vertex by vertex and saved as DXF. All last as long as the window.
class DrawingController {
public:
    DrawingController(WorkbenchContext& context, GlobeController& globe, VectorOverlays& overlays);

    /// In the order of their drawing.
    const std::vector<ConstraintLineItem>& lines() const { return m_lines; }
    /// The line that is being drawn; null while none is.
    const ConstraintLineItem* unfinishedLine() const
    {
        return m_drawing ? &m_drawing->line : nullptr;
    }

private:
    struct Drawing {
        bool polygon = false;
        ConstraintLineItem line; // its first point decides its place
        std::optional<JqDomain::CoordinatePoint> cursor;
    };

    struct Selection {
        int lineId = -1;
        int vertex = -1;
        bool dragging = false;
        double height = 0; // of the vertex, when the drag began
    };

    /// The lines that a view shows.
    struct ShownLines {
        LineSet polylines;
        std::vector<int> ids;

        int indexOf(int id) const;
    };

    void bindCommands();
    void bindKeys();
    void addLayerFamilies();
    bool handle(const ViewEvent& event);

    void startDrawing(bool polygon);
    /// A single point is no line: it gives the drawing up.
    void finishDrawing(bool closePolygon);
    /// Asks before it loses a line.
    void giveUpDrawing();
    void takeBackPoint();
    void dropDrawing();
    /// Escape and the backspace key belong to a drawing while there is one.
    void setDrawing(std::optional<Drawing> drawing);
    /// Whether the last DXF file holds the line as it is now.
    bool isSaved(const ConstraintLineItem& line) const;
    bool isDrawingUnsaved() const;
    /// Empty while all are saved.
    QString describeUnsaved() const;
    QString describeDeleted() const;
    void clearDrawing();
    bool handleDrawingEvent(const ViewEvent& event);
    bool addPoint(const ViewEvent& event);
    void shareDrawing();
    void takeSharedHeights(ConstraintLineItem& line) const;
    DrawingPlace placeOfDrawingIn(ViewKind view) const;

    std::optional<PickQuery> pickGround(const ViewEvent& event) const;
    std::optional<PickQuery> pickGroundOrComplain(const ViewEvent& event) const;
    std::optional<JqDomain::CoordinatePoint> pickCloudPoint(const ViewEvent& event);
    JqDomain::CoordinatePoint withSharedHeight(JqDomain::CoordinatePoint point, DrawingPlace place,
                                               ViewKind view) const;
    QString remarkOnHeight(const JqDomain::CoordinatePoint& point, DrawingPlace place,
                           ViewKind view, bool isSnapped) const;

    ConstraintLineItem* findVectorFeature(int id);
    ConstraintLineItem* findLayer(const QString& layerId);
    ShownLines shownLines(ViewKind view) const;
    JqAlgorithm::Polyline placedIn(ViewKind view, JqAlgorithm::Polyline line) const;
    DrawnShapes shapesOf(ViewKind view) const;
    void updateOverlays();

    // ConstraintLineEditing.cpp
    bool handleEditingEvent(const ViewEvent& event);
    bool handleEditingPress(const ViewEvent& event);
    LineEditSession buildConstraintSession(ViewKind view, const ShownLines& shown);
    void dragVertex(const ViewEvent& event);
    void endDrag();
    void selectVectorConstraintLine(int id);
    void clearSelection();
    bool zoomToConstraintLine(const QString& layerId, const QString& label);
    void saveConstraintLinesDxf();

    WorkbenchContext& m_context;
    GlobeController& m_globe;
    VectorOverlays& m_overlays;
    std::vector<ConstraintLineItem> m_lines;
    LineSet m_saved;             // as they stand in the last DXF file
    std::vector<int> m_savedIds; // while any line is left
    std::optional<Drawing> m_drawing;
    QAction m_giveUp, m_takeBack;
    Selection m_selection;
    int m_nextVectorId = 1;
};

} // namespace Terrolan
