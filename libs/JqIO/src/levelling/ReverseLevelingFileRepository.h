#pragma once

#include "levelling/Dl502Records.h"
#include "levelling/ReverseLevelingRecords.h"

#include <span>

namespace JqIO {

/// Handbooks in, simulated DL502 files out; each of those begins with `SimulatedDataMark`. Throws
/// the message for the user.
class ReverseLevelingFileRepository {
public:
    /// From the first sheet with "高差统计" in its name; none when it names fewer than two points.
    static std::vector<JqDomain::LevelingSegment> ReadSegments(const std::string& workbookPath);

    /// Creates the folder and returns the file's absolute path.
    static std::string WriteSimulatedReadings(const std::string& path,
                                              std::span<const JqDomain::Dl502Station> stations);
};

} // namespace JqIO
