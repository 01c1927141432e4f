#pragma once

#include "levelling/ReverseLevelingRecords.h"

namespace JqService {

/// From known height differences to a simulated DL502 file, which says that it is one. Failures are
/// in the results; nothing is thrown.
class ReverseLevelingService {
public:
    /// The sections of a levelling or triangle-height book.
    static JqDomain::SegmentImportResult ImportSegments(const std::string& workbookPath);

    /// Why `Generate` would refuse the request; empty when it would not.
    static std::string CheckRequest(const JqDomain::ReverseLevelingRequest& request);

    /// Other readings every time.
    static JqDomain::ReverseLevelingResult
    Generate(const JqDomain::ReverseLevelingRequest& request);
};

} // namespace JqService
