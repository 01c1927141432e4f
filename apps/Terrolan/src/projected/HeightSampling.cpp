#include "projected/HeightSampling.h"

#include "jobs/ParallelFor.h"
#include "raster/RasterFootprint.h"

#include <algorithm>
#include <set>

namespace Terrolan {

namespace {

/// Unpacking a larger block would hold up the window.
constexpr double MaxBlockBytes = 8 << 20;
constexpr double MaxBytesAtOnce = 4 * MaxBlockBytes;

/// Where a place falls between two samples along one axis.
struct Between {
    int first = 0;
    int second = 0;
    double share = 0; // of the second

    /// `pixel` is in source pixels, of which `Span` from `start` were read into `samples`.
    Between(double pixel, int start, int span, int samples)
    {
        const double place = std::clamp((pixel - start) * samples / span - 0.5, 0.0, samples - 1.0);
        first = int(place);
        second = std::min(first + 1, samples - 1);
        share = place - first;
    }

    int nearest() const { return share < 0.5 ? first : second; }
};

std::optional<double> StoredValueAt(const RasterBlock& block, const ElevationCoding& coding,
                                    const Between& x, const Between& y)
{
    const auto at = [&](int column, int row) {
        return block.samples<float>()[std::size_t(row) * block.width + column];
    };
    const auto isValid = [&](float value) { return coding.isHeight(value); };
    const float corners[] = {at(x.first, y.first), at(x.second, y.first), at(x.first, y.second),
                             at(x.second, y.second)};
    if (std::ranges::all_of(corners, isValid))
        return std::lerp(std::lerp(corners[0], corners[1], x.share),
                         std::lerp(corners[2], corners[3], x.share), y.share);
    const float nearest = at(x.nearest(), y.nearest());
    return isValid(nearest) ? std::optional<double>(nearest) : std::nullopt;
}

/// Both ends belong to the raster, whatever the rounding.
bool IsOn(double pixel, int size)
{
    return pixel > -1e-4 && pixel < size + 1e-4;
}

/// What must be unpacked for these places.
double CountBytes(const ImageLayerEntry& layer, GDALRasterBand& band,
                  const std::vector<Place>& places)
{
    int width = 0, height = 0;
    band.GetBlockSize(&width, &height);
    std::set<std::pair<int, int>> blocks;
    for (const Place& place : places) {
        const auto pixel = JqAlgorithm::PixelAt(layer.geoTransform, place.east, place.north);
        blocks.emplace(int(pixel.x) / width, int(pixel.y) / height);
    }
    return double(blocks.size()) * width * height *
           GDALGetDataTypeSizeBytes(band.GetRasterDataType());
}

std::optional<double> ReadHeight(const ImageLayerEntry& layer, GDALRasterBand& band,
                                 const Place& place)
{
    const auto [north, east] = place;
    const double rim = layer.pixelSize();
    const auto window = PixelWindowOver(layer, {east - rim, east + rim, north - rim, north + rim});
    RasterBlock block{window.width, window.height, GDT_Float32, {}};
    block.data.resize(sizeof(float) * window.width * window.height);
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    if (band.RasterIO(GF_Read, window.x, window.y, window.width, window.height, block.data.data(),
                      window.width, window.height, GDT_Float32, 0, 0, nullptr) != CE_None)
        return {};
    return HeightInBlock(layer, block, window, east, north);
}

void ReadMissing(const ImageLayerEntry& layer, PlaceHeights& heights,
                 const JqShared::CancelCallback& canceled)
{
    std::vector<PlaceHeights::value_type*> missing;
    for (auto& entry : heights)
        if (!entry.second)
            missing.push_back(&entry);
    const unsigned parts = (JqShared::HardwareThreads() + 1) / 2; // the others draw
    JqShared::ParallelFor(parts, parts, [&](std::size_t part, unsigned) {
        const JqGdal::Dataset file = JqGdal::OpenRaster(layer.name);
        GDALRasterBand* band = BandAtLevel(file.get(), 1, -1);
        const std::size_t end = band ? missing.size() * (part + 1) / parts : 0;
        for (std::size_t i = missing.size() * part / parts; i < end; ++i) {
            JqShared::ThrowIfCanceled(canceled);
            missing[i]->second = ReadHeight(layer, *band, missing[i]->first);
        }
    });
}

} // namespace

std::optional<double> HeightInBlock(const ImageLayerEntry& layer, const RasterBlock& block,
                                    const JqDomain::PixelWindow& window, double east, double north)
{
    const auto pixel = JqAlgorithm::PixelAt(layer.geoTransform, east, north);
    if (!IsOn(pixel.x, layer.width) || !IsOn(pixel.y, layer.height))
        return {};
    const auto stored =
        StoredValueAt(block, layer.coding, {pixel.x, window.x, window.width, block.width},
                      {pixel.y, window.y, window.height, block.height});
    const double height = stored ? layer.coding.height(*stored) : NAN;
    return std::isfinite(height) ? std::optional(height) : std::nullopt;
}

std::optional<double> PointHeights::heightAt(const std::vector<const ImageLayerEntry*>& models,
                                             const Place& place)
{
    for (auto model = models.rbegin(); model != models.rend(); ++model)
        if (const auto height = heightOn(**model, place))
            return height;
    return {};
}

GDALRasterBand* PointHeights::bandOf(const ImageLayerEntry& layer)
{
    const auto [entry, isNew] = m_files.try_emplace(layer.name);
    if (isNew)
        entry->second = JqGdal::OpenRaster(layer.name);
    return BandAtLevel(entry->second.get(), 1, -1);
}

std::optional<double> PointHeights::heightOn(const ImageLayerEntry& layer, const Place& place)
{
    if (!layer.extent.Contains(place.east, place.north))
        return {};
    if (const auto known = layer.placeHeights->find(place); known != layer.placeHeights->end())
        return known->second;
    GDALRasterBand* band = bandOf(layer);
    if (!band || CountBytes(layer, *band, {place}) > MaxBlockBytes)
        return {};
    return ReadHeight(layer, *band, place);
}

void PointHeights::readAhead(const std::vector<const ImageLayerEntry*>& models,
                             const std::vector<Place>& places, std::function<void()> arrived)
{
    std::vector<std::pair<PlaceHeights*, Place>> unread;
    double bytes = 0;
    for (const ImageLayerEntry* model : models) {
        std::vector<Place> own;
        for (const Place& place : places) {
            if (!model->extent.Contains(place.east, place.north) ||
                model->placeHeights->contains(place))
                continue;
            own.push_back(place);
            unread.emplace_back(model->placeHeights.get(), place);
        }
        if (GDALRasterBand* band = own.empty() ? nullptr : bandOf(*model))
            bytes += CountBytes(*model, *band, own);
    }
    if (bytes <= MaxBytesAtOnce)
        return;

    for (const auto& [heights, place] : unread)
        heights->try_emplace(place);
    std::vector<std::pair<ImageLayerEntry, PlaceHeights>> work;
    for (const ImageLayerEntry* model : models) {
        work.emplace_back(*model, *model->placeHeights);
        work.back().first.standIn = nullptr; // nodes of the scene must not end on the other thread
    }
    m_reader.start(
        [work = std::move(work)](const JqShared::JobControl& control) mutable {
            for (auto& [model, heights] : work)
                ReadMissing(model, heights, control.canceled);
            return std::move(work);
        },
        [arrived = std::move(arrived)](const auto& done) {
            for (const auto& [model, heights] : done)
                *model.placeHeights = heights;
            arrived();
        });
}

void PointHeights::refresh(const std::vector<const ImageLayerEntry*>& models)
{
    m_reader.abandon();
    m_files.clear();
    for (const ImageLayerEntry* model : models) {
        const bool hasChanged = model->file != ReadSourceFileSignature(model->name);
        std::erase_if(*model->placeHeights,
                      [=](const auto& known) { return hasChanged || !known.second; });
    }
}

} // namespace Terrolan
