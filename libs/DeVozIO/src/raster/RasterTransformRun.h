#pragma once

#include "GdalDataset.h"
#include "coordinates/T47PointChain.h"
#include "jobs/Progress.h"
#include "raster/DomCoordinateTransformRecords.h"
#include "raster/RasterGeometry.h"

#include <QString>

namespace DeVozIO {

/// Where a raster lies before and after the transform. Both grids have the same size.
struct RasterPlacement {
    JqDomain::GeoTransform source = JqDomain::DefaultGeoTransform;
    JqDomain::GeoTransform output = JqDomain::DefaultGeoTransform;
    std::string projectionWkt;                       ///< of the output; may be empty
    std::optional<JqAlgorithm::T47PointChain> chain; ///< none for a plain copy

    /// Otherwise every pixel stays where it is in the grid.
    bool NeedsWarp() const { return chain && chain->ChangesPlane(); }
};

/// What the steps of one raster transform share. They stop it by throwing the user's sentence.
struct RasterTransformRun {
    const JqDomain::DomCoordinateTransformRequest& request;
    JqDomain::DomCoordinateTransformResult& result;
    JqDomain::DomProgressCallback progress;
    JqShared::CancelCallback canceled;
    JqGdal::Dataset file{}; ///< only while `source` is a view of it
    JqGdal::Dataset source{};
    RasterPlacement placement{};
    std::string remark{}; ///< what the user should know of the outcome

    void ReportProgress(int percentage, const char* stage, const std::string& message,
                        int completed = 0, int total = 0) const;
    void ThrowIfCanceled() const;

    /// For a step that reports fractions: they become percentages from `start` to `end`.
    JqGdal::GdalProgressBridge StepProgress(int start, int end, const char* stage,
                                            const char* message) const;
};

} // namespace DeVozIO
