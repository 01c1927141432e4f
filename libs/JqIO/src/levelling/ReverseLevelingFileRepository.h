#pragma once

#include "levelling/Dl502Records.h"
#include "levelling/ReverseLevelingRecords.h"

#include <span>

namespace JqIO {

class IReverseLevelingFileRepository {
public:
    virtual ~IReverseLevelingFileRepository() = default;

    /// From the first sheet with "高差统计" in its name; none when it names fewer than two points.
    virtual std::vector<JqDomain::LevelingSegment>
    ReadSegments(const std::string& workbookPath) const = 0;

    /// Creates the folder and returns the file's absolute path.
    virtual std::string
    WriteSimulatedReadings(const std::string& path,
                           std::span<const JqDomain::Dl502Station> stations) const = 0;
};

/// Handbooks in, simulated DL502 files out; each of those begins with `SimulatedDataMark`. Throws
/// the message for the user. Holds no state: any thread may use it.
class ReverseLevelingFileRepository final : public IReverseLevelingFileRepository {
public:
    std::vector<JqDomain::LevelingSegment>
    ReadSegments(const std::string& workbookPath) const override;
    std::string
    WriteSimulatedReadings(const std::string& path,
                           std::span<const JqDomain::Dl502Station> stations) const override;
};

} // namespace JqIO
