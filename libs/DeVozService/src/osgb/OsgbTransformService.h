#pragma once

#include "jobs/Progress.h"
#include "osgb/OsgbRecords.h"

namespace DeVozService {

class IOsgbTransformService {
public:
    virtual ~IOsgbTransformService() = default;
    virtual JqDomain::OsgbTransformResult
    Transform(const JqDomain::OsgbTransformRequest& request,
              const JqDomain::OsgbRunListener& listener,
              const JqShared::CancelCallback& canceled) const = 0;
};

/// Copies an oblique model into another folder, carried through a T47 set and counted from the
/// moved origin. A tile that fails is logged and stops no other. An earlier result in that
/// folder is replaced only when every tile has succeeded. The cancel callback is asked from
/// several threads.
class OsgbTransformService final : public IOsgbTransformService {
public:
    JqDomain::OsgbTransformResult
    Transform(const JqDomain::OsgbTransformRequest& request,
              const JqDomain::OsgbRunListener& listener,
              const JqShared::CancelCallback& canceled) const override;
};

} // namespace DeVozService
