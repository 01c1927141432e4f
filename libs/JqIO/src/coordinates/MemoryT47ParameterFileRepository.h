#pragma once

#include "FileWriteResult.h"
#include "coordinates/T47Records.h"

namespace JqIO {

class IT47ParameterFileRepository {
public:
    virtual ~IT47ParameterFileRepository() = default;
    virtual JqDomain::T47ParameterFileResult Load(const std::string& path) const = 0;
    virtual JqDomain::FileWriteResult
    Save(const JqDomain::T47ParameterSaveRequest& request) const = 0;
};

/// Reads and writes T47 parameter files; never throws. A set that could not be loaded again is not
/// saved, and a failed save leaves the old file whole. The caller creates the folder.
class MemoryT47ParameterFileRepository final : public IT47ParameterFileRepository {
public:
    JqDomain::T47ParameterFileResult Load(const std::string& path) const override;
    JqDomain::FileWriteResult Save(const JqDomain::T47ParameterSaveRequest& request) const override;
};

} // namespace JqIO
