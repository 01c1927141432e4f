#pragma once

#include "LasSpatialReference.h"
#include "flightlayers/FlightLayerRecords.h"
#include "pointcloud/PointCloudPackageRecords.h"
#include "trajectory/SbetReader.h"

// The files of a LiDAR sortie, as the layering analysis reads them. Failures are thrown.
namespace DeVozIO {

struct LasTileInfo {
    JqDomain::JlasSourceRecord file; // its extent is the header's
    Las::SpatialReference spatialReference;
    bool projectionConflict = false; // the WKT record won over other GeoTIFF keys
};

/// Reads no point.
LasTileInfo ReadLasTileInfo(const std::string& path);

struct CloudExtent {
    JqDomain::MapExtent range;
    bool headerIsWrong = false;
};

/// Of the points. The first, middle and last ones tell whether the header is right, and only when
/// it isn't are all of them read.
CloudExtent ReadCloudExtent(const std::string& path, const JqShared::CancelCallback& canceled);

std::string DescribeCoordinateReference(const Las::SpatialReference& system, bool wktPreferred);

/// Without samples that lack an attitude, and with times in the week nearest to the reference.
JqAlgorithm::Track ReadAlignedTrack(const std::string& path, double referenceGpsTime,
                                    const SbetToCloudTransform& transform,
                                    const JqShared::CancelCallback& canceled);

/// The accuracy that the navigation solution claims. Files that can't be read are passed over.
JqDomain::SmrmsgAccuracySummary SummarizeSmrmsg(const std::vector<std::string>& paths,
                                                const JqShared::CancelCallback& canceled);

} // namespace DeVozIO
