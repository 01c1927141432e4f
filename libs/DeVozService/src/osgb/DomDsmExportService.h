#pragma once

#include "jobs/Progress.h"
#include "osgb/OsgbRecords.h"

#include <QStringList>

namespace DeVozService {

/// Makes "dsm.tif", "dom.tif" and "output.las" from the finest tiles of an oblique model, in this
/// order; a failure ends the chain. Memory holds a strip of the grid, a few tiles and the points.
class DomDsmExportService {
public:
    static JqDomain::DomDsmExportResult Export(const JqDomain::DomDsmExportRequest& request,
                                               const JqDomain::OsgbRunListener& listener,
                                               const JqShared::CancelCallback& canceled);

    /// The files that are there already and that an export would replace.
    static QStringList FindReplacedFiles(const JqDomain::DomDsmExportRequest& request);
};

} // namespace DeVozService
