#pragma once

#include "drone/DjiPhotoCoordinateRecords.h"
#include "jobs/Progress.h"

#include <QString>

namespace JqIO {

/// Reads the trajectory of one flight (docs/formats/drone-files.md), in UTF-8 or GBK. One bad line
/// rejects the file, and the message names it. Throws nothing; any thread may call. What a cancel
/// leaves is worth nothing.
JqDomain::DjiPosReadResult ParsePosFile(const QString& path,
                                        const JqShared::CancelCallback& canceled = {});

} // namespace JqIO
