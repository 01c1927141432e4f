#include "flightlayers/StripSampler.h"

#include "SplitMix64.h"
#include "flightlayers/StripIdentification.h"

namespace JqAlgorithm {
namespace {

using namespace JqDomain;

std::uint64_t StrideFor(std::uint64_t count, std::uint64_t most)
{
    return std::max<std::uint64_t>(1, (count + most - 1) / most);
}

/// Mixed, so that the shares follow no pattern of the scan.
int ValidationPartOf(std::uint64_t index)
{
    return SplitMix64(index) % 3;
}

} // namespace

StripSampler::StripSampler(const Input& input, FlightLayerAnalysisResult& run)
    : m_input(input), m_run(run), m_checkStride(StrideFor(input.pointCount, 250000)),
      m_previewStride(
          StrideFor(input.pointCount, std::max<std::uint64_t>(input.maxPreviewPoints, 10000)))
{
    samples.reserve(input.pointCount);
}

void StripSampler::Add(const PointCloudPackagePoint& point)
{
    const std::uint64_t index = m_next++;
    if (index % m_checkStride == 0)
        CheckRecording(point);
    if (limits.halved && index % 2 != 0)
        return;
    const int strip =
        point.hasGpsTime
            ? FindStripOfPoint(UnwrapGpsTime(point.gpsTime, m_run.strips.front().startGpsTime),
                               {point.x, point.y}, m_run.strips, m_input.segments)
            : -1;
    ++(strip < 0 ? m_run.unassignedPoints : m_run.assignedPoints);
    if (strip < 0 || !std::isfinite(point.x + point.y + point.z))
        return;
    if (!limits.previewStopped && samples.size() % m_previewStride == 0)
        m_run.previewPoints.push_back(
            {.x = point.x, .y = point.y, .z = point.z, .stripIndex = strip});
    samples.push_back({StripCell::At(point.x, point.y, strip, m_run.gridSize),
                       {point.x, point.y},
                       point.z,
                       ValidationPartOf(index)});
    ++m_run.strips[strip].sampleCount;
}

void StripSampler::CheckRecording(const PointCloudPackagePoint& point)
{
    ++m_run.l3CheckedPoints;
    m_run.l3ReturnAnomalies +=
        point.returnNumber == 0 || point.returnNumber > point.numberOfReturns;
    if (std::isfinite(point.x + point.y + point.z + point.gpsTime))
        m_run.l3Duplicates +=
            !m_checked.emplace(point.x, point.y, point.z, point.gpsTime, point.sourceIndex).second;
}

} // namespace JqAlgorithm
