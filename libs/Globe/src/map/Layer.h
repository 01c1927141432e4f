#pragma once

#include "geo/GeoHeightField.h"
#include "geo/TileKey.h"
#include "net/TileRequest.h"

#include <QImage>

#include <mutex>

namespace Globe {

struct Status {
    enum Code { Ok, ResourceUnavailable, ConfigurationError };

    Code code = Ok;
    QString message;

    bool isOk() const { return code == Ok; }
};

/// Which tiles a layer has.
struct Coverage {
    Profile profile = Profile::GlobalGeodetic;
    int minLevel = 0;
    int maxLevel = DeepestLevel;
    GeoExtent extent = GeoExtent::world();
    /// Of an elevation layer that knows them. The globe then looks for its tiles up there.
    std::optional<HeightRange> heights;

    bool touches(const TileKey& key) const { return extent.overlaps(key.extent(profile)); }
};

/// A source of tiles. It is set up, opened and closed on the GUI thread. Loader threads ask it for
/// tiles, several at once, and may still be doing so after it was closed.
class Layer {
public:
    virtual ~Layer() = default;

    const QString& name() const { return m_name; }
    void setName(const QString& name) { m_name = name; }
    bool isVisible() const { return m_visible; }
    void setVisible(bool visible) { m_visible = visible; }
    float opacity() const { return m_opacity; }
    void setOpacity(float opacity) { m_opacity = std::clamp(opacity, 0.0f, 1.0f); }

    /// Never waits for the network.
    Status open();
    void close() { m_open = false; }
    bool isOpen() const { return m_open; }

    /// An online layer is asked for a tile only after it has answered for the tile's parent.
    virtual bool isOnline() const { return false; }
    /// How many threads are worth running for it.
    virtual int loaderCount() const { return isOnline() ? 6 : 2; }

    /// Nothing as long as the layer has to ask its server; a loader then calls `findCoverage`.
    std::optional<Coverage> coverage() const;
    virtual void findCoverage(TileRequest&) {}

protected:
    virtual Status openImplementation() = 0;
    void setCoverage(const Coverage& coverage);

private:
    QString m_name;
    bool m_visible = true;
    float m_opacity = 1;
    bool m_open = false;
    mutable std::mutex m_coverageMutex;
    std::optional<Coverage> m_coverage;
};

class ImageLayer : public Layer {
public:
    /// The format of every picture on the globe. Rows run from the north.
    static constexpr QImage::Format PixelFormat = QImage::Format_RGBA8888_Premultiplied;

    /// A tile of the layer's own profile, of any size; null when there is none.
    virtual QImage createImage(const TileKey& key, TileRequest& request) = 0;
};

/// Its tiles are geodetic. Samples without data hold `NoDataHeight`.
class ElevationLayer : public Layer {
public:
    /// An invalid field declines the tile: the layer below or the coarser level stands in.
    virtual GeoHeightField createHeightFieldImplementation(const TileKey& key,
                                                           TileRequest& request) = 0;

    /// For picks: the finest height that the layer has, or `NoDataHeight`. Nothing from a layer
    /// that can't tell at once; then what is drawn counts. GUI thread only.
    virtual std::optional<float> exactHeightAt(double, double) const { return std::nullopt; }
};

} // namespace Globe
