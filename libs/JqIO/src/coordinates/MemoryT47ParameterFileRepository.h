#pragma once

#include "FileWriteResult.h"
#include "coordinates/T47Records.h"

namespace JqIO {

/// Reads and writes files on the disk, whatever its name says: T47 parameter sets. Never throws. A
/// set that could not be loaded again is not saved, and a failed save leaves the old file whole.
/// The caller creates the folder.
class MemoryT47ParameterFileRepository {
public:
    static JqDomain::T47ParameterFileResult Load(const std::string& path);
    static JqDomain::FileWriteResult Save(const JqDomain::T47ParameterSaveRequest& request);
};

} // namespace JqIO
