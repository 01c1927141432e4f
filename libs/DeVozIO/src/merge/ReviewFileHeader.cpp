#include "merge/ReviewFileHeader.h"

#include "Errors.h"
#include "LasExtraBytes.h"
#include "LasSpatialReference.h"

#include <cmath>

namespace DeVozIO {
namespace {

constexpr char MergeSoftware[] = "Terrolan Merge";

void FitAxis(int axis, const std::vector<Las::Header>& sources, Las::PointLayout& layout)
{
    double scale = INFINITY, low = INFINITY, high = -INFINITY;
    for (const Las::Header& source : sources) {
        Require(source.layout.scale[axis] > 0, "输入点云包含无效缩放精度。");
        scale = std::min(scale, source.layout.scale[axis]);
        low = std::min(low, source.minimum[axis]);
        high = std::max(high, source.maximum[axis]);
    }
    Require(low <= high, "输入点云包含无效坐标范围。");
    constexpr double MostSteps = 4294965246; // 32 bits, less a margin
    if (const double finest = (high - low) / MostSteps; scale < finest)
        scale = std::nextafter(finest, INFINITY);
    layout.scale[axis] = scale;
    layout.offset[axis] = std::round(((high - low) * 0.5 + low) / scale) * scale;
}

} // namespace

Las::Header NormalizeLasOutputFormat(const std::vector<Las::Header>& sources)
{
    Las::Header header = sources.front();
    header.generatingSoftware = MergeSoftware;
    for (const Las::Header& source : sources) {
        // With equal fields, formats differ only in being those of LAS 1.4 or not.
        if (source.layout.format.id > header.layout.format.id) {
            header.layout.format = source.layout.format;
            Las::SetSpatialReference(header, Las::ReadSpatialReference(sources.front()));
        }
        if (!source.HasAdjustedStandardGpsTime())
            header.globalEncoding &= ~Las::Header::AdjustedGpsTimeBit;
        header.minorVersion = std::max(header.minorVersion, source.minorVersion);
        Las::AddExtraFields(header, source);
    }
    for (const int axis : {0, 1, 2})
        FitAxis(axis, sources, header.layout);
    return header;
}

bool IsReviewFile(const std::string& path)
{
    try {
        return Las::ReadHeader(path).generatingSoftware == MergeSoftware;
    } catch (const std::exception&) {
        return false; // whoever reads it as a flight will say why not
    }
}

} // namespace DeVozIO
