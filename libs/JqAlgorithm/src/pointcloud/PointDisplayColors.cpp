#include "pointcloud/PointDisplayColors.h"

#include <cmath>
#include <vector>

namespace JqAlgorithm {

namespace {

constexpr PointColor Grey = {0.72f, 0.72f, 0.72f};

// From class 1 on.
constexpr PointColor ClassColors[] = {
    {0.78f, 0.78f, 0.78f}, {0.6f, 0.4f, 0.24f},   {0.2f, 0.8f, 0.36f},   {0.1f, 0.6f, 0.2f},
    {0.02f, 0.4f, 0.12f},  {0.85f, 0.24f, 0.16f}, {0.95f, 0.1f, 0.1f},   {0.65f, 0.35f, 0.85f},
    {0.12f, 0.45f, 0.85f}, {0.95f, 0.8f, 0.2f},   {0.75f, 0.6f, 0.5f},   {0.95f, 0.15f, 0.75f},
    {0.35f, 0.9f, 0.9f},   {0.15f, 0.7f, 0.95f},  {0.55f, 0.3f, 0.85f},  {0.85f, 0.45f, 0.95f},
    {1.0f, 0.55f, 0.1f},   {0.8f, 0.05f, 0.55f},  {0.1f, 0.65f, 0.6f},   {0.55f, 0.65f, 0.15f},
    {0.3f, 0.9f, 0.65f},   {0.2f, 0.5f, 1.0f},    {0.95f, 0.45f, 0.25f}, {0.45f, 0.75f, 0.2f},
    {0.1f, 0.8f, 0.75f},   {0.25f, 0.65f, 0.95f}, {0.5f, 0.45f, 0.95f},  {0.8f, 0.35f, 0.9f},
    {0.95f, 0.35f, 0.6f},  {0.85f, 0.6f, 0.15f},  {0.5f, 0.8f, 0.45f},   {0.25f, 0.75f, 0.85f},
};

// The first is for all numbers but 1 to 4.
constexpr PointColor ReturnColors[] = {
    {0.7f, 0.3f, 0.7f},  {0.85f, 0.85f, 0.85f}, {0.25f, 0.6f, 0.85f},
    {0.2f, 0.8f, 0.45f}, {0.9f, 0.7f, 0.2f},
};

PointColor GoldenRatioHue(std::size_t index)
{
    constexpr float saturation = 0.72f, v = 0.92f;
    const float hue = float(std::fmod(double(index) * 0.6180339887498949 + 0.02, 1.0)) * 6;
    const float f = hue - std::floor(hue);
    const float p = v * (1 - saturation);
    const float q = v * (1 - f * saturation);
    const float t = v * (1 - (1 - f) * saturation);
    const PointColor sectors[] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
    return sectors[int(hue) % 6];
}

} // namespace

std::uint16_t WhiteIntensityOf(std::span<const PointDisplayAttributes> sample)
{
    for (const std::uint16_t white : {255, 511, 1023, 2047, 4095}) {
        const std::size_t brighter = std::ranges::count_if(
            sample, [white](const auto& point) { return point.intensity > white; });
        if (brighter <= sample.size() / 100)
            return white;
    }
    return UINT16_MAX;
}

PointColor PointDisplayColor(const PointColoring& coloring, const PointDisplayAttributes& point,
                             double z)
{
    switch (coloring.mode) {
    case TrueColor:
        if (coloring.hasRgb)
            return {point.red / 255.0f, point.green / 255.0f, point.blue / 255.0f};
        [[fallthrough]];
    case ColorByElevation:
        return ElevationRampColor(z, coloring.zMin, coloring.zMax);
    case ColorByClassification:
        return ClassificationColor(point.classification);
    case ColorByIntensity: {
        const float grey = std::min(point.intensity / float(coloring.whiteIntensity), 1.0f);
        return {grey, grey, grey};
    }
    case ColorBySource:
        return PointCloudLayerColor(point.sourceIndex);
    case ColorByReturn:
        return ReturnColors[point.returnNumber < std::size(ReturnColors) ? point.returnNumber : 0];
    default:
        return Grey;
    }
}

PointColor ElevationRampColor(double z, double zMin, double zMax)
{
    const double share = zMax - zMin > 0 ? (z - zMin) / (zMax - zMin) : 0.5;
    const float s = share > 0 ? float(std::min(share, 1.0)) : 0;
    if (s < 0.25f)
        return {0, 4 * s, 1};
    if (s < 0.5f)
        return {0, 1, 1 - 4 * (s - 0.25f)};
    if (s < 0.75f)
        return {4 * (s - 0.5f), 1, 0};
    return {1, 1 - 4 * (s - 0.75f), 0};
}

PointColor ClassificationColor(std::uint8_t classification)
{
    const bool listed = classification >= 1 && classification <= std::size(ClassColors);
    return listed ? ClassColors[classification - 1] : Grey;
}

PointColor PointCloudLayerColor(std::uint16_t index)
{
    static const auto table = [] {
        std::vector<PointColor> colors(65536);
        for (std::size_t i = 0; i < colors.size(); ++i)
            colors[i] = GoldenRatioHue(i);
        return colors;
    }();
    return table[index];
}

} // namespace JqAlgorithm
