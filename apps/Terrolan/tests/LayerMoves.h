#pragma once

#include <QString>

#include <algorithm>
#include <span>

namespace JqTest {

/// Moves a layer within its category, or the other way where it can't, and gives the entry of the
/// tree's menu that does the same. Empty when it is alone.
template <class Layer>
QString MoveInCategory(std::span<Layer> category, Layer* layer, bool up, bool far)
{
    Layer *first = &category.front(), *last = &category.back();
    if (first == last)
        return {};
    if (layer == last || (up && layer != first)) {
        std::rotate(far ? first : layer - 1, layer, layer + 1);
        return far ? "置顶" : "向上";
    }
    std::rotate(layer, layer + 1, far ? last + 1 : layer + 2);
    return far ? "置底" : "向下";
}

} // namespace JqTest
