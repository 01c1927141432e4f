#pragma once

#include "drone/LocalDjiFlightPhotoKmlFileRepository.h"

#include <memory>

namespace JqService {

class IDjiFlightPhotoKmlService {
public:
    virtual ~IDjiFlightPhotoKmlService() = default;
    virtual JqDomain::DjiMrkReadResult ReadMrkFile(const std::string& path) const = 0;
    virtual JqDomain::DjiFlightPhotoKmlResult
    WriteFlightPhotoKml(const JqDomain::DjiFlightPhotoKmlRequest& request) const = 0;
};

/// Reads MRK exposure files and draws them as KML. Failures are in the results; nothing is thrown.
class DjiFlightPhotoKmlService final : public IDjiFlightPhotoKmlService {
public:
    JqDomain::DjiMrkReadResult ReadMrkFile(const std::string& path) const override
    {
        return m_files->ReadMrkFile(path);
    }

    JqDomain::DjiFlightPhotoKmlResult
    WriteFlightPhotoKml(const JqDomain::DjiFlightPhotoKmlRequest& request) const override
    {
        return m_files->WriteFlightPhotoKml(request);
    }

private:
    std::unique_ptr<JqIO::IDjiFlightPhotoKmlFileRepository> m_files =
        std::make_unique<JqIO::LocalDjiFlightPhotoKmlFileRepository>();
};

} // namespace JqService
