#include "coordinates/ProjectionSegmentation.h"

#include "coordinates/GaussKrugerProjector.h"
#include "text/AngleText.h"

#include <algorithm>
#include <limits>

namespace JqAlgorithm {

using namespace JqDomain;

namespace {

/// Both ends belong to it; `first` is also the `last` of the segment before.
struct Segment {
    int first = 0;
    int last = 0;
};

struct HeightSpan {
    double lowest = std::numeric_limits<double>::infinity();
    double highest = -std::numeric_limits<double>::infinity();

    HeightSpan With(const HeightSpan& other) const
    {
        return {std::min(lowest, other.lowest), std::max(highest, other.highest)};
    }
    HeightSpan With(double height) const { return With(HeightSpan{height, height}); }
    double Size() const { return highest - lowest; }
};

class Segmenter {
public:
    Segmenter(const std::vector<SegmentationPoint>& points, int minimumSpacing,
              const JqShared::CancelCallback& cancelProbe)
        : m_points(points), m_spacing(minimumSpacing), m_cancelProbe(cancelProbe)
    {
        Probe();
    }

    void Scan(double threshold, int run);
    void AbsorbShortStart(int run);
    bool SplitAtSteepestStep();
    void MergeDownTo(int count);
    int Count() const { return static_cast<int>(m_segments.size()); }
    ProjectionPlane Plane(int index) const;

private:
    void Probe() const { JqShared::ThrowIfCanceled(m_cancelProbe, "自动分段已取消"); }
    int LastIndex() const { return static_cast<int>(m_points.size()) - 1; }
    int FirstBeyond(int start, double threshold) const;
    HeightSpan SpanOf(Segment segment) const;

    const std::vector<SegmentationPoint>& m_points;
    int m_spacing;
    const JqShared::CancelCallback& m_cancelProbe;
    std::vector<Segment> m_segments;
};

/// The first point that stretches the heights from `start` beyond the threshold; else the end.
int Segmenter::FirstBeyond(int start, double threshold) const
{
    auto span = HeightSpan().With(m_points[start].height);
    int index = start + 1;
    for (; index <= LastIndex(); ++index) {
        Probe();
        span = span.With(m_points[index].height);
        if (span.Size() > threshold)
            break;
    }
    return index;
}

// A span only grows, so every point after the first one beyond the threshold is beyond it too:
// a run is long enough when that many points are left.
void Segmenter::Scan(double threshold, int run)
{
    if (LastIndex() < 1)
        return;
    int start = 0;
    while (true) {
        const int beyond = FirstBeyond(start, threshold);
        if (LastIndex() - beyond + 1 < run || beyond - start < std::max(m_spacing, 2))
            break;
        m_segments.push_back({start, beyond - 1});
        start = beyond - 1;
    }
    if (m_segments.empty() || LastIndex() - start >= m_spacing)
        m_segments.push_back({start, LastIndex()});
    else
        m_segments.back().last = LastIndex();
}

void Segmenter::AbsorbShortStart(int run)
{
    while (Count() >= 2 && m_segments[0].last - m_segments[0].first < run) {
        m_segments[1].first = m_segments[0].first;
        m_segments.erase(m_segments.begin());
    }
}

bool Segmenter::SplitAtSteepestStep()
{
    double steepest = -1;
    int owner = -1;
    int cut = 0;
    for (int index = 0; index < Count(); ++index) {
        Probe();
        const auto [first, last] = m_segments[index];
        const int firstOwned = index == 0 ? first : first + 1;
        for (int k = first; k < last; ++k) {
            const double step = std::abs(m_points[k + 1].height - m_points[k].height);
            if (k - firstOwned + 1 >= m_spacing && last - k >= m_spacing && step > steepest) {
                steepest = step;
                owner = index;
                cut = k;
            }
        }
    }
    if (owner < 0)
        return false;
    const Segment rest{cut, m_segments[owner].last};
    m_segments[owner].last = cut;
    m_segments.insert(m_segments.begin() + owner + 1, rest);
    return true;
}

HeightSpan Segmenter::SpanOf(Segment segment) const
{
    HeightSpan span;
    for (int i = segment.first; i <= segment.last; ++i)
        span = span.With(m_points[i].height);
    return span;
}

void Segmenter::MergeDownTo(int count)
{
    std::vector<HeightSpan> spans;
    for (const Segment segment : m_segments)
        spans.push_back(SpanOf(segment));
    const auto joined = [&spans](int left) { return spans[left].With(spans[left + 1]); };
    while (Count() > count) {
        Probe();
        int flattest = 0;
        for (int left = 1; left + 1 < Count(); ++left) {
            if (joined(left).Size() < joined(flattest).Size())
                flattest = left;
        }
        spans[flattest] = joined(flattest);
        m_segments[flattest].last = m_segments[flattest + 1].last;
        spans.erase(spans.begin() + flattest + 1);
        m_segments.erase(m_segments.begin() + flattest + 1);
    }
}

ProjectionPlane Segmenter::Plane(int index) const
{
    Probe();
    const auto [first, last] = m_segments[index];
    const auto points = std::span(m_points).subspan(first, last - first + 1);
    double longitudes = 0;
    double heights = 0;
    for (const auto& point : points) {
        longitudes += point.longitude;
        heights += point.height;
    }
    const double meridian = std::round(longitudes / points.size() * 60) / 60;
    const double height = std::round(heights / points.size() / 10) * 10;

    // Only to refuse a plane that can't take all of its points.
    const GaussKrugerProjector projector(MakeGaussProjectionSettings(meridian, height));
    for (const auto& point : points)
        projector.Forward({point.latitude, point.longitude, point.height});

    ProjectionPlane plane{.rangeLabel = points.front().name + '~' + points.back().name,
                          .centralMeridianText = JqShared::FormatDmsAngle(meridian, 'E'),
                          .projectionHeight = height,
                          .pointCount = last - first + (index == 0 ? 1 : 0),
                          .firstIndex = first,
                          .lastIndex = last};
    if (index > 0) {
        plane.basePoint = m_points[first].name;
        plane.directionPoint = m_points[std::max(first - 1, m_segments[index - 1].first)].name;
        plane.referencePlane = std::to_string(index);
    }
    return plane;
}

} // namespace

std::vector<ProjectionPlane> SegmentProjectionPlanes(const std::vector<SegmentationPoint>& points,
                                                     double heightDifference, int consecutivePoints,
                                                     int requestedPlanes, int minimumSpacing,
                                                     const JqShared::CancelCallback& cancelProbe)
{
    const int run = std::max(1, consecutivePoints);
    Segmenter segmenter(points, minimumSpacing, cancelProbe);
    segmenter.Scan(heightDifference, run);
    segmenter.AbsorbShortStart(run);
    if (requestedPlanes > 0) {
        while (segmenter.Count() < requestedPlanes && segmenter.SplitAtSteepestStep()) {
        }
        segmenter.MergeDownTo(requestedPlanes);
    }
    std::vector<ProjectionPlane> planes;
    for (int index = 0; index < segmenter.Count(); ++index)
        planes.push_back(segmenter.Plane(index));
    return planes;
}

} // namespace JqAlgorithm
