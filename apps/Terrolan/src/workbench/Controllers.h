#pragma once

#include "coordinates/CoordinateToolController.h"
#include "flightlayers/FlightLayerController.h"
#include "globe/GlobeController.h"
#include "globe/OnlineLayerController.h"
#include "globe/TerrainLayerController.h"
#include "merge/MergeController.h"
#include "osgb/OsgbLayerController.h"
#include "pointcloud/PointCloudController.h"
#include "pointcloud/PointCloudPickController.h"
#include "profile/PointCloudProfileController.h"
#include "raster/PlanarRasterController.h"
#include "raster/ProjectedRasterController.h"
#include "shell/WorkbenchContext.h"
#include "vector/BuildingController.h"
#include "vector/DrawingController.h"
#include "vector/KmlController.h"
#include "vector/VectorOverlays.h"

namespace Terrolan {

/// The workbench's controllers, one line each: `KmlController kml{context, globe};`. A controller
/// may be given those above it; the way back is a signal. They go in reverse order, after the
/// shutdown and before the context and the widgets.
struct Controllers {
    WorkbenchContext& context;

    // The globe and its terrain
    GlobeController globe{context};
    OnlineLayerController onlineLayers{context, globe};
    TerrainLayerController terrainLayers{context, globe};

    // Rasters and models
    PlanarRasterController planarRasters{context};
    ProjectedRasterController projectedRasters{context};
    OsgbLayerController osgbLayers{context, globe};

    // Point clouds
    PointCloudController pointClouds{context};
    PointCloudPickController picking{context, pointClouds};
    PointCloudProfileController profile{context, pointClouds, picking};

    // Vectors
    VectorOverlays vectorOverlays{context, globe};
    KmlController kml{context, globe, vectorOverlays};
    DrawingController drawing{context, globe, vectorOverlays};
    BuildingController buildings{context, planarRasters};

    // Merging
    MergeController merge{context, picking, profile};

    // Tools with a window of their own
    FlightLayerController flightLayers{context, pointClouds};
    CoordinateToolController coordinateTools{context};
};

} // namespace Terrolan
