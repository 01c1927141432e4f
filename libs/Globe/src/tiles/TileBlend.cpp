#include "tiles/TileBlend.h"

#include "map/Layer.h"

#include <array>

namespace Globe {

namespace {

/// Red, green, blue and alpha of each pixel, 0 to 255.
using Row = std::array<float, 4 * PictureSize>;

/// The two pixels on either side of a position, and the share of the second.
struct Between {
    int first;
    int second;
    float share;
};

Between BetweenAt(double fraction, int pixels)
{
    const double position = std::clamp(fraction * pixels - 0.5, 0.0, pixels - 1.0);
    const int first = int(position);
    return {first, std::min(first + 1, pixels - 1), float(position - first)};
}

/// Reads a piece along the rows of the picture.
class PieceReader {
public:
    explicit PieceReader(const ImagePiece& piece) : m_piece(piece)
    {
        const double scale = std::ldexp(1.0, piece.key.level - piece.wanted.level);
        for (int i = 0; i < PictureSize; ++i)
            m_columns[i] =
                BetweenAt((piece.wanted.x + (i + 0.5) / PictureSize) * scale - piece.key.x,
                          piece.image.width());
    }

    /// Adds the row at this `RowFraction`, if it is the piece's.
    void addTo(Row& sum, double fraction, float weight) const
    {
        if (std::floor(std::ldexp(fraction, m_piece.wanted.level)) != m_piece.wanted.y)
            return;
        const Between rows = BetweenAt(std::ldexp(fraction, m_piece.key.level) - m_piece.key.y,
                                       m_piece.image.height());
        addLine(sum, rows.first, weight * (1 - rows.share));
        addLine(sum, rows.second, weight * rows.share);
    }

private:
    void addLine(Row& sum, int line, float weight) const
    {
        if (weight == 0)
            return;
        const uchar* pixels = m_piece.image.constScanLine(line);
        float* target = sum.data();
        for (const auto& [first, second, share] : m_columns) {
            const uchar* left = pixels + 4 * first;
            const uchar* right = pixels + 4 * second;
            for (int channel = 0; channel < 4; ++channel)
                *target++ += weight * (left[channel] + share * (right[channel] - left[channel]));
        }
    }

    const ImagePiece& m_piece;
    std::array<Between, PictureSize> m_columns;
};

void DrawOver(uchar* line, const Row& row)
{
    for (int i = 0; i < 4 * PictureSize; i += 4) {
        const float showsThrough = 1 - row[i + 3] / 255;
        for (int at = i; at < i + 4; ++at)
            line[at] = uchar(std::min(row[at] + showsThrough * line[at] + 0.5f, 255.0f));
    }
}

void DrawLayer(QImage& picture, const GeoExtent& extent, const LayerPieces& layer)
{
    const std::vector<PieceReader> readers(layer.pieces.begin(), layer.pieces.end());
    for (int line = 0; line < PictureSize; ++line) {
        const double step = extent.height() / PictureSize;
        const double north = extent.north - line * step;
        // Towards the poles a row of the picture spans several rows of web mercator.
        const double stretch = 1 / std::cos(osg::DegreesToRadians(north - step / 2));
        const int samples =
            layer.profile == Profile::SphericalMercator ? int(std::min(stretch + 0.3, 4.0)) : 1;
        Row row{};
        for (int i = 0; i < samples; ++i) {
            const double fraction = RowFraction(layer.profile, north - step * (i + 0.5) / samples);
            for (const PieceReader& reader : readers)
                reader.addTo(row, fraction, layer.opacity / samples);
        }
        DrawOver(picture.scanLine(line), row);
    }
}

} // namespace

QImage BlendTile(const TileKey& key, const std::vector<LayerPieces>& layers)
{
    QImage picture(PictureSize, PictureSize, ImageLayer::PixelFormat);
    picture.fill(Qt::transparent);
    for (const LayerPieces& layer : layers)
        if (!layer.pieces.empty())
            DrawLayer(picture, key.extent(), layer);
    return picture;
}

} // namespace Globe
