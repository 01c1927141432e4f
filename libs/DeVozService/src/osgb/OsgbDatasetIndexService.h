#pragma once

#include "FileWriteResult.h"
#include "jobs/Progress.h"
#include "osgb/ObliqueIndexData.h"

#include <QString>

#include <optional>

namespace DeVozService {

/// An oblique model as the globe gets it.
struct OsgbGlobePlaces {
    JqDomain::ObliqueIndexData index{};
    /// The same model where its metadata.xml says, when the T47 set puts it somewhere else.
    std::optional<JqDomain::ObliqueIndexData> declared{};
};

/// Builds, reads and writes the index that places an oblique model. It opens no tile and holds no
/// state. Paths may have backslashes.
class OsgbDatasetIndexService {
public:
    /// The T47 file gives the model its place on the globe. It may be empty, missing or damaged:
    /// that shows in `coordTransformMode` and fails no build. Nor does a folder without metadata.
    static JqDomain::ObliqueIndexResult
    buildIndexFromDirectory(const QString& folder, const QString& parameterFile,
                            const JqShared::CancelCallback& canceled = {});
    static JqDomain::ObliqueIndexResult
    buildIndexFromMetadataFile(const QString& metadataPath, const QString& parameterFile,
                               const JqShared::CancelCallback& canceled = {});

    /// The metadata's place also serves a model that no T47 set has placed, or that none can.
    static OsgbGlobePlaces findGlobePlaces(const JqDomain::ObliqueIndexData& index);

    static JqDomain::ObliqueIndexResult loadIndex(const QString& path);
    static JqDomain::FileWriteResult saveIndex(const JqDomain::ObliqueIndexData& index,
                                               const QString& path);

    /// "/obl/City" gives "/obl/City/City.json".
    static QString defaultIndexPath(const QString& folder);
};

} // namespace DeVozService
