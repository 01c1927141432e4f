#pragma once

#include "coordinates/MemoryT47ParameterFileRepository.h"
#include "vector/KmlFeatureReader.h"

#include <memory>

namespace DeVozService {

class IKmlImportService {
public:
    virtual ~IKmlImportService() = default;
    virtual JqDomain::KmlImportResult Import(const JqDomain::KmlImportRequest& request) const = 0;
};

/// KML into the system of the view that will show it. With a T47 file, one vertex that can't be
/// converted fails the whole import.
class KmlImportService final : public IKmlImportService {
public:
    JqDomain::KmlImportResult Import(const JqDomain::KmlImportRequest& request) const override;

private:
    JqDomain::KmlImportResult ImportThroughT47(const JqDomain::KmlImportRequest& request) const;

    std::unique_ptr<DeVozIO::IKmlFeatureReader> m_reader =
        std::make_unique<DeVozIO::KmlFeatureReader>();
    std::unique_ptr<JqIO::IT47ParameterFileRepository> m_parameterFiles =
        std::make_unique<JqIO::MemoryT47ParameterFileRepository>();
};

} // namespace DeVozService
