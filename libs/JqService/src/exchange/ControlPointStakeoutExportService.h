#pragma once

#include "InputOutputPaths.h"
#include "exchange/ExchangeRecords.h"

namespace JqService {

/// Writes each control point twice for a field controller: in its construction coordinates, and,
/// named "…-2000", in the three-degree zone of CGCS2000 that suits the whole table.
class ControlPointStakeoutExportService {
public:
    static JqDomain::PointPairExportResult Export(const JqDomain::InputOutputPaths& request);
};

} // namespace JqService
