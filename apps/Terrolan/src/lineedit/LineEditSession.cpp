#include "lineedit/LineEditSession.h"

#include <QMenu>

#include <algorithm>

namespace Terrolan {

namespace {

template <class Function, class... Arguments>
void CallIfSet(const Function& function, const Arguments&... arguments)
{
    if (function)
        function(arguments...);
}

void FinishVertexEdit(const LineVertexEditAccess& vertices, int selected)
{
    if (vertices.selectedVertex)
        *vertices.selectedVertex = selected;
    CallIfSet(vertices.refresh);
}

} // namespace

bool LineEditSession::handlePress(const LineSet& lines, const JqDomain::CoordinatePoint& point,
                                  double tolerance) const
{
    const auto [vertex, segment] = LineEditHitTest(lines, point, tolerance, contextMenu.line, ends);
    if (!vertex && !segment) {
        CallIfSet(interaction.clearSelection);
        return false;
    }
    if (vertex && interaction.beginVertexDrag && interaction.isLineSelected &&
        interaction.isLineSelected(vertex->line))
        interaction.beginVertexDrag(vertex->line, vertex->vertex);
    else
        CallIfSet(interaction.selectLine, vertex ? vertex->line : segment->line);
    return true;
}

bool LineEditSession::handleContextMenuAction(const LineSet& lines,
                                              const JqDomain::CoordinatePoint& point,
                                              double tolerance, QPoint globalPosition) const
{
    const auto [vertex, segment] = LineEditHitTest(lines, point, tolerance, contextMenu.line, ends);
    const bool onVertex = vertex && vertex->line == contextMenu.line;
    const bool onSegment = segment && segment->line == contextMenu.line;
    if (!onVertex && !onSegment)
        return false;

    QMenu menu;
    QAction* insert = menu.addAction("插入节点");
    insert->setEnabled(onSegment);
    QAction* remove = menu.addAction("删除节点");
    remove->setEnabled(onVertex &&
                       (!contextMenu.mayDelete || contextMenu.mayDelete(vertex->vertex)));
    const QAction* chosen = menu.exec(globalPosition);
    if (chosen == insert)
        CallIfSet(contextMenu.insertVertex, segment->segment, segment->foot);
    else if (chosen == remove)
        CallIfSet(contextMenu.deleteVertex, vertex->vertex);
    return chosen != nullptr;
}

bool LineEditSession::applyVertexInsertion(int segment,
                                           const std::function<void(int vertex)>& insert) const
{
    if (!insert)
        return false;
    const int vertex = std::clamp(segment + 1, 0, std::max(vertices.vertexCount, 0));
    insert(vertex);
    FinishVertexEdit(vertices, vertex);
    return true;
}

bool LineEditSession::applyVertexDeletion(int vertex) const
{
    if (vertex < 0 || vertex >= vertices.vertexCount ||
        vertices.vertexCount <= vertices.minimumVertexCount || !vertices.deleteVertex)
        return false;
    vertices.deleteVertex(vertex);
    FinishVertexEdit(vertices, -1);
    return true;
}

} // namespace Terrolan
