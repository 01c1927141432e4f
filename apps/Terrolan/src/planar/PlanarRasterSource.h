#pragma once

#include "planar/RasterComposition.h"
#include "planar/TexturePlan.h"

#include <QString>

#include <atomic>
#include <memory>

namespace Terrolan {

/// Whether the path, folders included, has "dsm", "dem", "dtm", "elevation" or "高程" in it.
bool IsElevationRasterPath(const std::string& path);

/// An open raster file that gives texture images. `read` runs on one thread at a time, and the
/// other functions may be called meanwhile.
class PlanarRasterSource {
public:
    virtual ~PlanarRasterSource() = default;

    const RasterLevels& levels() const { return m_levels; }
    /// The coordinate system that the file declares; may be empty.
    const std::string& system() const { return m_system; }
    virtual bool isElevation() const { return false; }
    /// Whether the picture of the whole raster comes before the first sharp one: where there are no
    /// small levels, any read may take long.
    virtual bool beginsCoarse() const = 0;

    /// Nothing when the view lies beside the raster.
    virtual std::optional<TexturePlan> planTexture(const MapViewport& view) const = 0;
    /// The whole raster. Nothing where that can't be had quickly or at all.
    virtual std::optional<TexturePlan> planCoarseTexture(const MapViewport& view) const = 0;
    /// Throws the user's text, also soon after the flag is raised.
    virtual osg::ref_ptr<osg::Image> read(const TexturePlan& plan, int featherWidth,
                                          const std::atomic<bool>& cancel) = 0;

    /// What the user should know about the file; usually empty.
    virtual QString remark() const { return {}; }

    /// Lines for the log.
    virtual QString describeStart(const TexturePlan& plan) const = 0;
    virtual QString describeEnd(const TexturePlan& plan, qint64 elapsedMs) const = 0;
    virtual QString describeFailure(const QString& message) const = 0;

protected:
    RasterLevels m_levels;
    std::string m_system;
};

/// These throw the user's text.
std::unique_ptr<PlanarRasterSource> OpenJdomSource(const std::string& path);
std::unique_ptr<PlanarRasterSource> OpenGdalSource(const std::string& path);

} // namespace Terrolan
