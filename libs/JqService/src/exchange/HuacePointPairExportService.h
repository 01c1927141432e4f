#pragma once

#include "InputOutputPaths.h"
#include "exchange/LocalHuacePointPairFileRepository.h"

namespace JqService {

/// Turns a control-point table into the point pairs from which CHC's programs fit their parameters.
class HuacePointPairExportService {
public:
    static JqDomain::PointPairExportResult Export(const JqDomain::InputOutputPaths& paths,
                                                  JqDomain::HuacePointPairFormat format);
};

} // namespace JqService
