#pragma once

#include "layers/LayerId.h"
#include "lineedit/LineEditSession.h"
#include "lineedit/PickQuery.h"
#include "vector/PolylineGeometry.h"

#include <QAction>

namespace Terrolan {

class GlobeController;
class VectorOverlays;
struct DrawnShapes;
struct ViewEvent;
struct WorkbenchContext;

/// A drawn line. A polygon's last point repeats its first.
struct ConstraintLineItem {
    LayerId id;                   // its number comes with the last point
    JqAlgorithm::Polyline points; // on the globe: longitude, latitude, height
    bool visible = true;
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
        LayerId line;
        int vertex = -1;
        bool dragging = false;
        double height = 0; // of the vertex, when the drag began
    };

    /// The lines that a view shows.
    struct ShownLines {
        LineSet polylines;
        std::vector<LayerId> ids;

        int indexOf(const LayerId& id) const;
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
    void takeSharedHeights(ConstraintLineItem& line);

    std::optional<PickQuery> pickGround(const ViewEvent& event) const;
    std::optional<PickQuery> pickGroundOrComplain(const ViewEvent& event) const;
    std::optional<JqDomain::CoordinatePoint> pickCloudPoint(const ViewEvent& event);
    JqDomain::CoordinatePoint settle(const JqDomain::CoordinatePoint& point, bool hasHeight,
                                     LayerKind kind, ViewKind view);
    JqDomain::CoordinatePoint overGround(JqDomain::CoordinatePoint point, bool hasHeight);
    bool isGroundless(const JqDomain::CoordinatePoint& vertex) const;
    qsizetype countGroundless(const JqAlgorithm::Polyline& line) const;
    void forgetFormerPlaces();
    QString remarkOnHeight(const JqDomain::CoordinatePoint& vertex) const;

    ConstraintLineItem* findVectorFeature(const LayerId& id);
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
    void selectVectorConstraintLine(const LayerId& id);
    void clearSelection();
    bool maySave(const LineSet& lines) const;
    bool zoomToConstraintLine(const LayerId& id, const QString& label);
    void saveConstraintLinesDxf();

    WorkbenchContext& m_context;
    GlobeController& m_globe;
    VectorOverlays& m_overlays;
    std::vector<ConstraintLineItem> m_lines;
    LineSet m_saved;                                     // as they stand in the last DXF file
    std::vector<LayerId> m_savedIds;                     // while any line is left
    std::vector<JqDomain::CoordinatePoint> m_groundless; // as they were placed, beside all ground
    std::optional<Drawing> m_drawing;
    QAction m_giveUp, m_takeBack;
    Selection m_selection;
    int m_nextNumber = 1;
};

} // namespace Terrolan
