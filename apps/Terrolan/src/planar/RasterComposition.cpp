#include "planar/RasterComposition.h"

#include "jobs/ParallelFor.h"
#include "raster/RasterFootprint.h"

#include <osg/Texture>

namespace Terrolan {

namespace {

struct RampStop {
    double position;
    osg::Vec3d color;
};

const RampStop DsmColorRamp[] = {
    {0.00, {0, 120, 82}},   {0.18, {0, 165, 92}},    {0.42, {0, 210, 88}},    {0.68, {35, 245, 72}},
    {0.84, {105, 255, 92}}, {0.94, {185, 255, 125}}, {1.00, {245, 255, 170}},
};

const double LightZenithRad = osg::DegreesToRadians(48.0);
const double LightAzimuthRad = osg::DegreesToRadians(130.0);
/// Towards the light: east, north, up.
const osg::Vec3d Light(std::sin(LightZenithRad) * std::sin(LightAzimuthRad),
                       -std::sin(LightZenithRad) * std::cos(LightAzimuthRad),
                       std::cos(LightZenithRad));

/// Heights with NaN for no-data; beyond its border it repeats the border.
struct ReliefGrid {
    int width;
    int height;
    std::vector<float> values = std::vector<float>(std::size_t(width) * height);

    std::size_t index(int column, int row) const
    {
        return std::size_t(std::clamp(row, 0, height - 1)) * width +
               std::clamp(column, 0, width - 1);
    }

    float at(int column, int row) const { return values[index(column, row)]; }

    template <class Work>
    void forEachCell(const Work& work) const
    {
        JqShared::ParallelFor(height, JqShared::HardwareThreads(), [&](std::size_t row, unsigned) {
            for (int column = 0; column < width; ++column)
                work(column, int(row), row * width + column);
        });
    }
};

/// A 5 x 5 binomial mean that leaves no-data out: first along the rows, then along the columns.
ReliefGrid SmoothElevationGrid(ReliefGrid grid)
{
    static constexpr float Weights[] = {1, 4, 6, 4, 1};
    std::vector<osg::Vec2f> sums(grid.values.size()); // of weighted heights, and of weights
    grid.forEachCell([&](int column, int row, std::size_t cell) {
        osg::Vec2d sum;
        for (int i = 0; i < 5; ++i)
            if (const double value = grid.at(column + i - 2, row); !std::isnan(value))
                sum += osg::Vec2d(value, 1) * Weights[i];
        sums[cell] = sum;
    });
    grid.forEachCell([&](int column, int row, std::size_t cell) {
        if (std::isnan(grid.values[cell]))
            return;
        osg::Vec2d sum;
        for (int i = 0; i < 5; ++i)
            sum += osg::Vec2d(sums[grid.index(column, row + i - 2)]) * Weights[i];
        grid.values[cell] = float(sum.x() / sum.y());
    });
    return grid;
}

/// Along a grid's rows and up its columns. There a north-up one has its east and north.
class GridLight {
public:
    explicit GridLight(const JqDomain::GeoTransform& place) : m_cell(JqAlgorithm::PixelSides(place))
    {
        m_light.set((Light.x() * place[1] + Light.y() * place[4]) / m_cell.x,
                    -(Light.x() * place[2] + Light.y() * place[5]) / m_cell.y, Light.z());
    }

    /// 0.38 to 1.
    double shadeAt(const ReliefGrid& grid, int column, int row) const
    {
        const double centre = grid.at(column, row);
        const auto z = [&](int right, int up) {
            const double value = grid.at(column + right, row - up);
            return std::isnan(value) ? centre : value;
        };
        const double rising = z(1, 1) - z(-1, -1);
        const double falling = z(1, -1) - z(-1, 1);
        const osg::Vec3d normal(-(rising + falling + 2 * (z(1, 0) - z(-1, 0))) / (8 * m_cell.x),
                                -(rising - falling + 2 * (z(0, 1) - z(0, -1))) / (8 * m_cell.y), 1);
        return 0.38 +
               0.62 * std::pow(std::clamp(normal * m_light / normal.length(), 0.0, 1.0), 1.55);
    }

private:
    JqDomain::RasterPoint m_cell;
    osg::Vec3d m_light;
};

osg::Vec4ub ShadedRampColor(double position, double shade)
{
    const RampStop* upper = DsmColorRamp + 1;
    while (position > upper->position && upper + 1 != std::end(DsmColorRamp))
        ++upper;
    const RampStop& lower = upper[-1];
    const double part = (position - lower.position) / (upper->position - lower.position);
    const osg::Vec3d color = lower.color + (upper->color - lower.color) * part;
    const auto channel = [&](int i) { return std::uint8_t(int(color[i]) * shade); };
    return {channel(0), channel(1), channel(2), 255};
}

} // namespace

void RangeFinder::add(std::span<const float> stored, const ElevationCoding& coding)
{
    for (const float sample : stored) {
        if (IsValidElevationSample(sample, coding)) {
            m_range.minimum = std::min(m_range.minimum, coding.height(sample));
            m_range.maximum = std::max(m_range.maximum, coding.height(sample));
            ++m_count;
        }
    }
}

std::optional<ElevationRange> RangeFinder::range(std::size_t minSamples, double minSpread) const
{
    if (m_count >= minSamples && m_range.maximum - m_range.minimum > minSpread)
        return m_range;
    return std::nullopt;
}

osg::ref_ptr<osg::Image> MakeTextureImage(int width, int height)
{
    osg::ref_ptr image = new osg::Image;
    image->allocateImage(width, height, 1, GL_RGBA, GL_UNSIGNED_BYTE);
    image->setInternalTextureFormat(GL_RGBA);
    return image;
}

std::span<osg::Vec4ub> TexelsOf(osg::Image& image)
{
    return {reinterpret_cast<osg::Vec4ub*>(image.data()), std::size_t(image.s()) * image.t()};
}

void ComposeRelief(osg::Image& image, std::span<const float> stored, const ElevationCoding& coding,
                   const ElevationRange& range, const JqDomain::GeoTransform& place)
{
    ReliefGrid heights{image.s(), image.t()};
    heights.forEachCell([&](int, int, std::size_t cell) {
        heights.values[cell] =
            coding.isNoData(stored[cell]) ? NAN : float(coding.height(stored[cell]));
    });
    const ReliefGrid smoothed = SmoothElevationGrid(std::move(heights));

    const GridLight light(place);
    const double spread = std::max(range.maximum - range.minimum, 1e-9);
    const auto texels = TexelsOf(image);
    smoothed.forEachCell([&](int column, int row, std::size_t cell) {
        if (!IsValidElevationSample(stored[cell], coding)) {
            texels[cell] = {};
            return;
        }
        const double part =
            std::clamp((coding.height(stored[cell]) - range.minimum) / spread, 0.0, 1.0);
        texels[cell] = ShadedRampColor(std::pow(part, 0.82), light.shadeAt(smoothed, column, row));
    });
}

void FeatherDsmAlpha(osg::Image& image, int featherWidth, const RasterEdges& edges)
{
    if (featherWidth < 1)
        return;
    const auto texels = TexelsOf(image);
    std::vector<std::uint8_t> validity(texels.size());
    std::ranges::transform(texels, validity.begin(), [](osg::Vec4ub texel) { return texel.a(); });
    const auto distances = DistancesToHoles(validity, image.s(), image.t(), featherWidth, edges);
    for (std::size_t i = 0; i < texels.size(); ++i)
        if (validity[i]) // which 0 would deny
            texels[i].a() = std::uint8_t(
                std::max(1.0, 255 * SmoothStep(double(distances[i]) / featherWidth) + 0.5));
}

} // namespace Terrolan
