#include "pointcloud/LasCloudTransformer.h"

#include "jobs/ParallelFor.h"

#include <cmath>

namespace DeVozIO {
namespace {

/// As many as LAZ files pack together, so that a reader seeks for free.
constexpr std::uint64_t UsualChunkPoints = 50000;
constexpr std::uint64_t MostChunkBytes = 4 << 20;
constexpr std::uint64_t ChunksPerBatch = 32;

} // namespace

LasCloudTransformer::LasCloudTransformer(const std::string& path, Move move,
                                         JqShared::CancelCallback canceled)
    : m_path(path), m_move(std::move(move)), m_canceled(std::move(canceled)),
      m_workers(JqShared::HardwareThreads())
{
    m_workers.front().reader = std::make_unique<Las::Reader>(path);
    m_chunkPoints = std::min(UsualChunkPoints, MostChunkBytes / header().layout.RecordLength());
}

std::uint64_t LasCloudTransformer::ChunkCount() const
{
    return (header().pointCount + m_chunkPoints - 1) / m_chunkPoints;
}

std::uint64_t LasCloudTransformer::PointsBefore(std::uint64_t chunk) const
{
    return std::min(chunk * m_chunkPoints, header().pointCount);
}

LasCloudTransformer::Worker&
LasCloudTransformer::ReadAndMove(std::uint64_t chunk, Las::PointBlock& block, unsigned worker)
{
    if (worker == 0)
        JqShared::ThrowIfCanceled(m_canceled);
    Worker& own = m_workers[worker];
    if (!own.reader)
        own.reader = std::make_unique<Las::Reader>(m_path);
    own.reader->Seek(PointsBefore(chunk));
    if (!own.reader->Read(block, m_chunkPoints))
        throw Las::Error("文件在转换期间被改动");

    auto& [east, north, height] = own.moved;
    const std::size_t count = block.Size();
    for (auto& column : own.moved)
        column.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        east[i] = block.X(i);
        north[i] = block.Y(i);
        height[i] = block.Z(i);
    }
    m_move(east, north, height);
    return own;
}

LasCloudTransformer::Survey LasCloudTransformer::SurveyPoints(const PointsDone& done)
{
    std::vector<Las::PointBlock> blocks(m_workers.size());
    std::vector<Survey> parts(m_workers.size(), {.offset = {INFINITY, INFINITY, INFINITY}});
    JqShared::ParallelFor(ChunkCount(), m_workers.size(), [&](std::size_t chunk, unsigned worker) {
        const auto& [east, north, height] = ReadAndMove(chunk, blocks[worker], worker).moved;
        Survey& part = parts[worker];
        Las::Xyz low = part.offset;
        for (std::size_t i = 0; i < east.size(); ++i) {
            low = {std::min(low[0], east[i]), std::min(low[1], north[i]),
                   std::min(low[2], height[i])};
            if (std::isnan(east[i]) && ++part.failedCount <= 3)
                part.firstFailed.push_back(PointsBefore(chunk) + i);
        }
        part.offset = low;
        if (worker == 0)
            done(PointsBefore(chunk + 1));
    });

    Survey survey;
    for (const Survey& part : parts) {
        survey.failedCount += part.failedCount;
        survey.firstFailed.insert(survey.firstFailed.end(), part.firstFailed.begin(),
                                  part.firstFailed.end());
    }
    std::ranges::sort(survey.firstFailed);
    survey.firstFailed.resize(std::min<std::uint64_t>(survey.failedCount, 3));
    for (int axis = 0; axis < 3; ++axis) {
        const double lowest = std::ranges::min(parts, {}, [axis](const Survey& part) {
                                  return part.offset[axis];
                              }).offset[axis];
        survey.offset[axis] = std::isfinite(lowest) ? std::floor(lowest) : 0;
    }
    done(header().pointCount);
    return survey;
}

void LasCloudTransformer::WritePoints(Las::Writer& writer, const Las::Xyz& offset,
                                      const PointsDone& done)
{
    // One job writes the last batch while the others make the next.
    std::vector<Las::PointBlock> making, writing;
    for (std::uint64_t first = 0; first < ChunkCount() || !making.empty();
         first += ChunksPerBatch) {
        std::swap(making, writing);
        making.resize(std::min(ChunksPerBatch, ChunkCount() - std::min(first, ChunkCount())));
        JqShared::ParallelFor(
            making.size() + 1, m_workers.size(), [&](std::size_t job, unsigned worker) {
                if (job == 0) {
                    for (const Las::PointBlock& block : writing)
                        writer.Write(block);
                    return;
                }
                Las::PointBlock& block = making[job - 1];
                Worker& own = ReadAndMove(first + job - 1, block, worker);
                own.positions.resize(block.Size());
                for (std::size_t i = 0; i < own.positions.size(); ++i)
                    own.positions[i] = {own.moved[0][i], own.moved[1][i], own.moved[2][i]};
                block.SetPositions(own.positions, header().layout.scale, offset);
            });
        JqShared::ThrowIfCanceled(m_canceled);
        done(PointsBefore(first));
    }
}

} // namespace DeVozIO
