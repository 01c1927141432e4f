#pragma once

#include "map/Layer.h"

#include <memory>

namespace Terrolan {

/// Serves the tiles of a .jdem package, whose tiling is the globe's own. A tile that the package
/// lacks is declined; one that can't be read has no data. Every hundredth request to any such layer
/// adds a line of figures to "system/jqt-perf.log".
class LocalJqtElevationLayer final : public Globe::ElevationLayer {
public:
    /// Takes effect at the next `open`.
    void setFilePath(const QString& path);
    /// While this is set, a tile with holes is declined as a whole.
    void setHasUnderlyingElevation(bool has) { m_hasUnderlyingElevation = has; }
    /// While this is off, no tile has data. The package stays open.
    void setServingEnabled(bool enabled) { m_servingEnabled = enabled; }
    /// True when another file has taken the package's place. The layer still serves the old one.
    bool isOutdated() const;

    Globe::GeoHeightField createHeightFieldImplementation(const Globe::TileKey& key,
                                                          Globe::TileRequest& request) override;

private:
    struct Package;

    Globe::Status openImplementation() override;

    QString m_path;
    std::atomic<std::shared_ptr<Package>> m_package;
    std::atomic<bool> m_hasUnderlyingElevation = false;
    std::atomic<bool> m_servingEnabled = true;
};

} // namespace Terrolan
