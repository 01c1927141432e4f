#pragma once

#include "drone/DjiFlightRecords.h"

namespace JqIO {

/// Reads the MRK exposure files of drone flights and draws them as KML. Failures are in the
/// results.
class LocalDjiFlightPhotoKmlFileRepository {
public:
    /// Lines that are no exposures are counted and passed over.
    static JqDomain::DjiMrkReadResult ReadMrkFile(const std::string& path);

    /// One KML file with the route and the photos of every MRK file below the photo folder.
    static JqDomain::DjiFlightPhotoKmlResult
    WriteFlightPhotoKml(const JqDomain::DjiFlightPhotoKmlRequest& request);
};

} // namespace JqIO
