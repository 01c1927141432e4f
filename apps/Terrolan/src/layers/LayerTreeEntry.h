#pragma once

#include "layers/LayerId.h"

namespace Terrolan {

/// One layer as a tree lists it and as the saved state holds it.
struct LayerTreeEntry {
    LayerId id;
    QString name;
    QString category; // "plot", "kml", "model", "annotation", "imagery", "elevation", "vector" or
                      // "pointcloud"
    bool visible = true;
    int order = 0; // the row within the category

    bool operator==(const LayerTreeEntry&) const = default;
};

} // namespace Terrolan
