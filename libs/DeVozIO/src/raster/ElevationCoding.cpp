#include "raster/ElevationCoding.h"

#include <gdal_priv.h>

namespace DeVozIO {

ElevationCoding ReadElevationCoding(GDALRasterBand& band)
{
    int hasNoData = 0;
    const double noData = band.GetNoDataValue(&hasNoData);
    const double scale = band.GetScale();
    return {hasNoData != 0, noData, scale == 0 ? 1 : scale, band.GetOffset()};
}

} // namespace DeVozIO
