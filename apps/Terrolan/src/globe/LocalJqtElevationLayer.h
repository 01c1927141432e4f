#pragma once

#include "map/Layer.h"

#include <memory>

namespace Terrolan {

/// Serves the tiles of a .jdem package, whose tiling is the globe's own. A tile that the package
/// lacks or that can't be read is declined. Every hundredth request to any such layer adds a line
/// of figures to "system/jqt-perf.log".
class LocalJqtElevationLayer final : public Globe::ElevationLayer {
public:
    /// Takes effect at the next `open`.
    void setFilePath(const QString& path);
    /// True when another file has taken the package's place. The layer still serves the old one.
    bool isOutdated() const;

    Globe::GeoHeightField createHeightFieldImplementation(const Globe::TileKey& key,
                                                          Globe::TileRequest& request) override;
    std::optional<float> exactHeightAt(double longitude, double latitude) const override;

private:
    struct Package;

    Globe::Status openImplementation() override;

    QString m_path;
    std::atomic<std::shared_ptr<Package>> m_package;
};

} // namespace Terrolan
