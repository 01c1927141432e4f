#pragma once

#include "jobs/Progress.h"
#include "osgb/OsgbRecords.h"

namespace DeVozService {

/// Copies an oblique model into another folder, carried through a T47 set and counted from the
/// moved origin. A tile that fails is logged and stops no other; the run succeeds when every tile
/// has been written but for damaged ones. Only then does an earlier result in that folder go, and
/// only with the request's leave. The cancel callback is asked from several threads.
class OsgbTransformService {
public:
    static JqDomain::OsgbTransformResult Transform(const JqDomain::OsgbTransformRequest& request,
                                                   const JqDomain::OsgbRunListener& listener,
                                                   const JqShared::CancelCallback& canceled);
};

} // namespace DeVozService
