#pragma once

#include "jobs/Progress.h"
#include "vector/KmlRecords.h"

namespace DeVozService {

/// KML into the system of the view that will show it. With a T47 file, one vertex that can't be
/// converted fails the whole import.
class KmlImportService {
public:
    static JqDomain::KmlImportResult Import(const JqDomain::KmlImportRequest& request,
                                            const JqShared::ProgressCallback& progress = {},
                                            const JqShared::CancelCallback& canceled = {});
};

} // namespace DeVozService
