#pragma once

#include "pointcloud/PointCloudRecords.h"

#include <span>

// The colours of points, the same in every display.
namespace JqAlgorithm {

/// In the order of the workbench's colour box. Any other number gives grey.
enum PointColorMode : int {
    TrueColor,
    ColorByClassification,
    ColorByIntensity,
    ColorByElevation,
    ColorBySource,
    ColorByReturn,
};

/// Red, green and blue from 0 to 1.
using PointColor = std::array<float, 3>;

/// LAS files hold colours in 8 or in 16 bits. One channel above 255 decides for all three.
constexpr std::array<std::uint8_t, 3> EightBitColor(std::uint16_t red, std::uint16_t green,
                                                    std::uint16_t blue)
{
    const int shift = (red | green | blue) > 255 ? 8 : 0;
    return {std::uint8_t(red >> shift), std::uint8_t(green >> shift), std::uint8_t(blue >> shift)};
}

/// All that it takes, beside the height, to colour a point again in another mode.
struct PointDisplayAttributes {
    std::uint8_t red = 0;
    std::uint8_t green = 0;
    std::uint8_t blue = 0;
    std::uint8_t classification = 0;
    std::uint8_t returnNumber = 0;
    std::uint16_t intensity = 0;
    std::uint16_t sourceIndex = 0;

    static PointDisplayAttributes Of(const JqDomain::PointCloudPackagePoint& p)
    {
        const auto [r, g, b] = EightBitColor(p.red, p.green, p.blue);
        return {r, g, b, p.classification, p.returnNumber, p.intensity, p.sourceIndex};
    }
};

/// How one cloud is coloured. Without RGB, true colour shows the heights.
struct PointColoring {
    int mode = TrueColor;
    bool hasRgb = false;
    double zMin = 0;
    double zMax = 0;
    std::uint16_t whiteIntensity = UINT16_MAX;
};

/// The intensity that is shown as white in a cloud of which these points are a sample. LAS asks
/// for 16 bits, but many scanners fill only 8 to 12, which would be black on black. When 99 % of
/// the points fit into so few bits, it is the largest number of those bits; else 65535.
std::uint16_t WhiteIntensityOf(std::span<const PointDisplayAttributes> sample);

/// `z` is the point's own height, not an offset from a display origin.
PointColor PointDisplayColor(const PointColoring& coloring, const PointDisplayAttributes& point,
                             double z);

/// From blue at the bottom through cyan, green and yellow to red.
PointColor ElevationRampColor(double z, double zMin, double zMax);
PointColor ClassificationColor(std::uint8_t classification);
/// For source files and for layers: neighbouring numbers get far-apart hues.
PointColor PointCloudLayerColor(std::uint16_t index);

} // namespace JqAlgorithm
