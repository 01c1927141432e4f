#pragma once

#include "lineedit/LineHitTest.h"

#include <QPoint>

#include <functional>

namespace Terrolan {

/// Selecting and dragging. Lines are positions in the line set.
struct LineEditSessionAccess {
    std::function<bool(int line)> isLineSelected;
    std::function<void(int line, int vertex)> beginVertexDrag;
    /// Also clears the vertex selection.
    std::function<void(int line)> selectLine;
    std::function<void()> clearSelection;
};

/// The vertices of the edited line.
struct LineVertexEditAccess {
    int vertexCount = 0;
    int minimumVertexCount = 2;
    int* selectedVertex = nullptr; // follows an insertion or deletion
    std::function<void(int vertex)> deleteVertex;
    std::function<void()> refresh;
};

/// What "插入节点" and "删除节点" do.
struct LineEditContextMenuAccess {
    int line = -1; // the edited line; -1 for none. A press prefers it, too
    std::function<void(int segment, const JqDomain::CoordinatePoint& foot)> insertVertex;
    std::function<void(int vertex)> deleteVertex;
    std::function<bool(int vertex)> mayDelete; // every vertex, without one
};

/// The rules of editing a line, for constraint lines and merge boundaries alike. The lines' owner
/// makes one for each event and says in it how its data change. An empty function is skipped.
struct LineEditSession {
    LineEditSessionAccess interaction;
    LineVertexEditAccess vertices;
    LineEditContextMenuAccess contextMenu;
    LineEnds ends = LineEnds::Free;

    /// A press selects the line under it, or starts a drag on a vertex of the selected line. On
    /// empty ground it clears the selection and gives false.
    bool handlePress(const LineSet& lines, const JqDomain::CoordinatePoint& point,
                     double tolerance) const;

    /// Opens the menu if the point is on the edited line. True when an entry has been chosen.
    bool handleContextMenuAction(const LineSet& lines, const JqDomain::CoordinatePoint& point,
                                 double tolerance, QPoint globalPosition) const;

    /// `insert` gets the index between the segment's two ends; the new vertex is then selected.
    bool applyVertexInsertion(int segment, const std::function<void(int vertex)>& insert) const;
    /// False when the line would have too few vertices left.
    bool applyVertexDeletion(int vertex) const;
};

} // namespace Terrolan
