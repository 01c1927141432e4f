#pragma once

#include "CoordinatePoint.h"
#include "coordinates/SourceCoordinates.h"
#include "coordinates/T47Records.h"

#include <cstdint>
#include <functional>

namespace JqDomain {

/// An oblique model: tiles whose vertices count from the origin that its metadata.xml gives.
struct OsgbDatasetScan {
    std::string root;
    std::string metadataPath;
    std::vector<std::string> osgbFiles; // absolute
    std::vector<std::string> rootFiles; // the coarsest tiles, relative to `root`
    int xmlFileCount = 0;
    std::string srs;
    CoordinatePoint origin; // east first, whatever the file's order
};

/// Called from any thread of a run; either may be empty.
struct OsgbRunListener {
    void Log(const std::string& line) const
    {
        if (logMessage)
            logMessage(line);
    }
    /// Of one tile or file; the run goes on.
    void Error(const std::string& line) const
    {
        if (logError)
            logError(line);
        else
            Log(line);
    }
    void Progress(int percent) const
    {
        if (progressChanged)
            progressChanged(percent);
    }

    std::function<void(const std::string& line)> logMessage;
    std::function<void(int percent)> progressChanged;
    std::function<void(const std::string& line)> logError{};
};

struct OsgbTransformRequest {
    OsgbDatasetScan dataset;
    std::string outputRoot;
    T47ParameterSet parameters;
    SourceCoordinates source{};
    bool mayReplace = false; ///< the user agreed to lose what lies in the output folder
};

struct [[nodiscard]] OsgbTransformResult {
    bool success = false;
    bool canceled = false;
    int succeededCount = 0;
    int failedCount = 0; // damaged tiles: no run can convert them
    std::string message; // why the run couldn't start or go on
};

/// In the order in which the window offers them.
enum class OutputKind { Dsm, Dom, DomDsm, Points, DomPoints, DsmPoints, All };

inline bool HasPoints(OutputKind kind)
{
    return kind >= OutputKind::Points;
}

inline bool HasDsm(OutputKind kind)
{
    return kind == OutputKind::Dsm || kind == OutputKind::DomDsm || kind >= OutputKind::DsmPoints;
}

inline bool HasDom(OutputKind kind)
{
    return kind != OutputKind::Dsm && kind != OutputKind::Points && kind != OutputKind::DsmPoints;
}

enum class PointMode { AllVertices, Spaced };

struct DomDsmExportRequest {
    OsgbDatasetScan dataset;
    std::string outputDirectory;
    OutputKind outputKind = OutputKind::All;
    PointMode pointMode = PointMode::AllVertices;
    double pointSpacing = 0.2;
    double resolution = 0.2;
};

/// The paths are those of the products that were written, also when a later one failed.
struct [[nodiscard]] DomDsmExportResult {
    bool success = false;
    bool canceled = false;
    std::string domPath;
    std::string dsmPath;
    std::string lasPath;
    double resolution = 0;
    int columns = 0;
    int rows = 0;
    std::size_t lasPointCount = 0;
    std::size_t lostTileCount = 0; // missing or damaged: the products may have holes there
    std::string message;
};

} // namespace JqDomain
