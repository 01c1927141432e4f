#pragma once

#include "geo/Geodesy.h"
#include "tiles/LayerFeed.h"
#include "tiles/TileBlend.h"

#include <unordered_map>

namespace Globe {

/// The decoded tiles of one image layer, which neighbouring pictures share, and what is known
/// about those that aren't there. GUI thread only.
class ImageFeed : public LayerFeed {
public:
    ImageFeed(std::shared_ptr<Layer> layer, const RetryTimes& retry)
        : LayerFeed(std::move(layer), retry), m_retryAfter(retry.afterFailure)
    {
    }

    /// At the start of a frame, with the place in the middle of the view. True when something has
    /// come.
    bool takeImages(std::uint64_t frame, const GeoPoint& middle);

    enum class Progress {
        Final,   ///< nothing better will come
        Loading, ///< a better image has been asked for
        Stalled, ///< it has failed, and will be tried again
    };
    struct Best {
        /// Its image is null when there is none at all.
        ImagePiece piece;
        Progress progress;
    };
    /// The tile's own image or its nearest ancestor's. Asks for what is lacking.
    Best bestFor(const TileKey& wanted, double distance);

    /// Lets go of the images that were used longest ago, but of none that this frame uses.
    void trim(qsizetype bytes);
    /// These are fetched anew.
    void forget(const GeoExtent& extent, int minLevel, int maxLevel);

private:
    struct Entry {
        TileKey key;
        Outcome outcome = Outcome::Answered;
        QImage image; // null once it has been let go
        Clock::time_point time;
        std::uint64_t lastUsedFrame = 0;
    };

    Entry* entryOf(const TileKey& key);
    Progress pursue(TileKey target, double distance);
    bool isBesidePicture(const TileKey& key);
    bool isInTheMiddle(const TileKey& key) const;

    Clock::duration m_retryAfter;
    std::unordered_map<std::uint64_t, Entry> m_entries;
    qsizetype m_bytes = 0;
    std::uint64_t m_frame = 0;
    GeoPoint m_middle;
    std::uint64_t m_generation = 0;
};

} // namespace Globe
