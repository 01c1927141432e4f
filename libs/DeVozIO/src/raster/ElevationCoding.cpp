#include "raster/ElevationCoding.h"

#include <gdal_priv.h>

namespace DeVozIO {

ElevationCoding ReadElevationCoding(GDALRasterBand& band)
{
    int hasNoData = 0;
    const double noData = band.GetNoDataValue(&hasNoData);
    return {hasNoData != 0, noData, band.GetScale(), band.GetOffset()};
}

} // namespace DeVozIO
