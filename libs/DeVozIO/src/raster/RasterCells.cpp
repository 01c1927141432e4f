#include "raster/RasterCells.h"

#include "GdalDataset.h"

namespace DeVozIO {

RasterCells GuessRasterCells(const std::string& path)
{
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    const JqGdal::Dataset raster = JqGdal::OpenRaster(path);
    if (!raster || raster->GetRasterCount() == 0)
        return RasterCells::Unknown;
    GDALRasterBand& band = *raster->GetRasterBand(1);
    if (raster->GetRasterCount() >= 3 || band.GetColorTable())
        return RasterCells::Colours;
    if (band.GetRasterDataType() == GDT_Byte)
        return RasterCells::LikelyColours;
    return RasterCells::LikelyHeights; // a second band may tell their holes
}

} // namespace DeVozIO
