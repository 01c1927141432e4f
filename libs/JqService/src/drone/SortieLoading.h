#pragma once

#include "drone/DjiFlightRecords.h"
#include "drone/PhotoRunReport.h"

#include <QFileInfo>
#include <QStringList>

namespace JqService {

/// One flight with all that its photo positions need.
struct Sortie {
    QFileInfo mrkFile;
    QStringList files; ///< all in the MRK file's folder tree, sorted
    JqDomain::DjiPosReadResult pos{};
    std::vector<JqDomain::DjiMrkExposure> exposures{}; ///< none when the file can't be read
};

/// Reads the POS files, gives each MRK file its own, and reads the exposures. Throws the run's
/// final status when a POS file is bad, the files don't match one to one, or after a cancel.
std::vector<Sortie> LoadSorties(const JqDomain::DjiPhotoCoordinateRequest& request,
                                const PhotoRunReport& report,
                                const JqShared::CancelCallback& canceled);

} // namespace JqService
