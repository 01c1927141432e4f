#pragma once

#include "map/Layer.h"

#include <memory>
#include <vector>

namespace Globe {

/// The stack of layers. The terrain follows every change of it, and of a layer's visibility and
/// opacity, with its next frame. GUI thread only.
class Map {
public:
    /// A map file is XML with an empty root `<map>`. Null for anything else.
    static std::shared_ptr<Map> read(const QString& path);

    /// From the bottom up.
    const std::vector<std::shared_ptr<Layer>>& layers() const { return m_layers; }

    /// On top. A closed layer is opened; if that fails it is listed all the same, but not shown.
    void addLayer(std::shared_ptr<Layer> layer);
    void removeLayer(const Layer* layer);
    void moveLayer(const Layer* layer, std::size_t index);

private:
    std::vector<std::shared_ptr<Layer>> m_layers;
};

} // namespace Globe
