#pragma once

#include "LasReader.h"
#include "LasWriter.h"
#include "jobs/Progress.h"

namespace DeVozIO {

/// Moves all points of a LAS or LAZ file, on all cores and in memory that doesn't grow with the
/// file. It takes two passes, since the new offset must be known before the first point is stored.
/// Throws `Las::Error`, or `Canceled`.
class LasCloudTransformer {
public:
    /// In place; a point that fails becomes NaN. Several threads call it at once.
    using Move = std::function<void(std::span<double> east, std::span<double> north,
                                    std::span<double> height)>;
    using PointsDone = std::function<void(std::uint64_t count)>;

    struct Survey {
        Las::Xyz offset{}; // whole units below the moved points
        std::uint64_t failedCount = 0;
        std::vector<std::uint64_t> firstFailed; // at most three indexes
    };

    LasCloudTransformer(const std::string& path, Move move, JqShared::CancelCallback canceled);
    const Las::Header& header() const { return m_workers.front().reader->GetHeader(); }

    Survey SurveyPoints(const PointsDone& done);

    /// The writer's layout is the input's, with the survey's offset.
    void WritePoints(Las::Writer& writer, const Las::Xyz& offset, const PointsDone& done);

private:
    struct Worker {
        std::unique_ptr<Las::Reader> reader;
        std::array<std::vector<double>, 3> moved;
        std::vector<Las::Xyz> positions;
    };

    Worker& ReadAndMove(std::uint64_t chunk, Las::PointBlock& block, unsigned worker);
    std::uint64_t ChunkCount() const;
    std::uint64_t PointsBefore(std::uint64_t chunk) const;

    std::string m_path;
    Move m_move;
    JqShared::CancelCallback m_canceled;
    std::vector<Worker> m_workers;
    std::uint64_t m_chunkPoints;
};

} // namespace DeVozIO
