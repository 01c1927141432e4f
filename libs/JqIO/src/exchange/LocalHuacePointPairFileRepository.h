#pragma once

#include "FileWriteResult.h"
#include "exchange/ExchangeRecords.h"

namespace JqIO {

/// Point pairs for CHC's office program (XML in UTF-8) and field controller (LOC in GBK). Creates
/// the folder and never throws.
class LocalHuacePointPairFileRepository {
public:
    static JqDomain::FileWriteResult Write(const std::string& path,
                                           JqDomain::HuacePointPairFormat format,
                                           const std::vector<JqDomain::ControlPointPair>& points);
};

} // namespace JqIO
