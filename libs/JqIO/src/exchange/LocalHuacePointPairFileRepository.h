#pragma once

#include "FileWriteResult.h"
#include "exchange/ExchangeRecords.h"

namespace JqIO {

class IHuacePointPairFileRepository {
public:
    virtual ~IHuacePointPairFileRepository() = default;
    virtual JqDomain::FileWriteResult
    Write(const std::string& path, JqDomain::HuacePointPairFormat format,
          const std::vector<JqDomain::ControlPointPair>& points) const = 0;
};

/// Point pairs for CHC's office program (XML in UTF-8) and field controller (LOC in GBK). Creates
/// the folder and never throws.
class LocalHuacePointPairFileRepository final : public IHuacePointPairFileRepository {
public:
    JqDomain::FileWriteResult
    Write(const std::string& path, JqDomain::HuacePointPairFormat format,
          const std::vector<JqDomain::ControlPointPair>& points) const override;
};

} // namespace JqIO
