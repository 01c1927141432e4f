#pragma once

#include "drone/DjiFlightRecords.h"

namespace JqIO {

class IDjiFlightPhotoKmlFileRepository {
public:
    virtual ~IDjiFlightPhotoKmlFileRepository() = default;

    /// Lines that are no exposures are counted and passed over.
    virtual JqDomain::DjiMrkReadResult ReadMrkFile(const std::string& path) const = 0;

    /// One KML file with the route and the photos of every MRK file below the photo folder.
    virtual JqDomain::DjiFlightPhotoKmlResult
    WriteFlightPhotoKml(const JqDomain::DjiFlightPhotoKmlRequest& request) const = 0;
};

/// Reads the MRK exposure files of drone flights and draws them as KML. Failures are in the
/// results. Holds no state: any thread may use it.
class LocalDjiFlightPhotoKmlFileRepository final : public IDjiFlightPhotoKmlFileRepository {
public:
    JqDomain::DjiMrkReadResult ReadMrkFile(const std::string& path) const override;
    JqDomain::DjiFlightPhotoKmlResult
    WriteFlightPhotoKml(const JqDomain::DjiFlightPhotoKmlRequest& request) const override;
};

} // namespace JqIO
