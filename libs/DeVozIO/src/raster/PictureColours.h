#pragma once

#include <gdal_priv.h>

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

namespace DeVozIO {

/// How the stored values of a raster become the colours of a picture. Both map views and the .jdom
/// builder ask here, so that a file looks the same everywhere. Bands count from 1.
struct PictureColours {
    using Rgba = std::array<std::uint8_t, 4>;

    /// Red, green and blue; a grey picture and one with a palette have the same band three times.
    std::array<int, 3> bands{1, 2, 3};
    GDALDataType sampleType = GDT_Byte; ///< GDT_Byte, GDT_UInt16 or GDT_Float32 holds them all
    int alphaBand = 0;                  ///< 0 for none
    /// The raster has a mask of its own that says where there is a picture.
    bool isMasked = false;
    /// For each colour band. A pixel is a hole where all bands that have such a value hold it: a
    /// single 0 is an ordinary part of many colours.
    std::array<std::optional<double>, 3> noData;
    double white = 255;        ///< the stored value that means full brightness
    std::vector<Rgba> palette; ///< the colour of each stored value; often empty

    /// Whatever the file says, there is a picture everywhere.
    void fillHoles()
    {
        alphaBand = 0;
        isMasked = false;
        noData = {};
    }

    bool isGrey() const { return bands[0] == bands[1] && bands[1] == bands[2]; }

    bool isHole(double red, double green, double blue) const
    {
        const double stored[] = {red, green, blue};
        bool known = false;
        for (int i = 0; i < 3; ++i) {
            if (noData[i] && float(stored[i]) != float(*noData[i]))
                return false;
            known = known || noData[i].has_value();
        }
        return known;
    }

    std::uint8_t brightness(double stored) const
    {
        const double part = stored * 255 / white;
        return part >= 255 ? 255 : part > 0 ? std::uint8_t(part) : 0;
    }

    Rgba colourOf(double red, double green, double blue) const
    {
        if (palette.empty())
            return {brightness(red), brightness(green), brightness(blue), 255};
        return red >= 0 && red < double(palette.size()) ? palette[std::size_t(red)] : Rgba{};
    }
};

/// Reads a few pixels where nothing else tells the range of values.
PictureColours ChoosePictureColours(GDALDataset& dataset);

} // namespace DeVozIO
