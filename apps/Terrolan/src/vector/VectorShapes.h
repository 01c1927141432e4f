#pragma once

#include "layers/LayerId.h"
#include "vector/KmlRecords.h"
#include "view/ConstraintOverlayData.h"

#include <span>

namespace Terrolan {

Polyline ToOverlayLine(std::span<const JqDomain::CoordinatePoint> vertices);

/// What a view draws of one KML layer, or of its part whose heights count from the ground.
struct KmlShapes {
    LayerId layerId;
    bool areAboveGround = false;
    std::vector<Polyline> lines;
    std::vector<Polyline> rings;
    std::vector<osg::Vec3d> points;
    std::vector<ConstraintLabel> labels;
};

/// Every point gets a label; a line or polygon only when it has a name of its own.
/// `inDegrees` tells longitudes and latitudes from metres.
KmlShapes CollectKmlShapes(const LayerId& layerId, std::span<const JqDomain::KmlFeature> features,
                           bool inDegrees = false);

/// What a view draws of the user's own lines.
struct DrawnShapes {
    struct Line {
        LayerId layerId; // empty for the drawing in progress
        Polyline vertices;

        bool operator==(const Line&) const = default;
    };

    std::vector<Line> lines;
    Polyline preview;
    int selectedLine = -1; // among `lines`
    int selectedVertex = -1;
    bool dragging = false;

    bool operator==(const DrawnShapes&) const = default;
};

} // namespace Terrolan
