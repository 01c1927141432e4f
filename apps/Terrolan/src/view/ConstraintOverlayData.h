#pragma once

#include <osg/Vec3d>
#include <osg/Vec4f>

#include <string>
#include <vector>

namespace Terrolan {

/// Map coordinates: X east, Y north, Z height.
using Polyline = std::vector<osg::Vec3d>;

/// Null when the index is out of range.
template <class Item>
const Item* ItemAt(const std::vector<Item>& items, int index)
{
    return index >= 0 && index < std::ssize(items) ? &items[index] : nullptr;
}

struct ConstraintLabel {
    std::string text;
    osg::Vec3d position;

    bool operator==(const ConstraintLabel&) const = default;
};

/// Draw-order keys, one for each polyline, point and label: a higher key draws later, on top.
struct VectorOverlayOrder {
    static constexpr int TopKey = 10000;

    std::vector<int> lineOrder;
    std::vector<int> pointOrder;
    std::vector<int> labelOrder;
    int buildingOrder = TopKey;

    /// What has no key of its own lies on top.
    static int keyAt(const std::vector<int>& keys, std::size_t index)
    {
        return index < keys.size() ? keys[index] : TopKey;
    }
};

/// While it is active, the segments at the selected vertex are highlighted.
struct OverlayEditSegment {
    osg::Vec3d start;
    osg::Vec3d end;
    bool active = false;
};

struct OverlayCursor {
    osg::Vec3d position;
    bool shown = false;
};

/// The vector overlay, computed once and handed to every view.
struct ConstraintOverlayData {
    std::vector<Polyline> polylines; ///< one of fewer than two vertices draws nothing
    std::vector<osg::Vec3d> points;
    std::vector<ConstraintLabel> labels;
    Polyline drawingPath;  ///< the open line that is being drawn
    int selectedLine = -1; ///< the line that is being edited
    int selectedVertex = -1;
    VectorOverlayOrder order;
    osg::Vec4f color{1, 0, 0, 1};
    OverlayEditSegment editSegment;
    OverlayCursor cursor;
    bool visible = true;
};

} // namespace Terrolan
