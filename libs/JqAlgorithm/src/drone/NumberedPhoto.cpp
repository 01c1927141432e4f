#include "drone/NumberedPhoto.h"

#include "AngleUnits.h"
#include "text/TextColumns.h"

namespace JqAlgorithm {

std::optional<NumberedPhoto> NumberedPhotoOf(const std::string& key)
{
    const auto number = JqShared::FieldAs<int>(std::string_view(key).substr(0, key.find('_')));
    if (!number || *number < 0 || *number > NumberedPhoto::LastNumber)
        return std::nullopt;
    return NumberedPhoto{*number, key.ends_with("_LV") ? 1 : key.ends_with("_RV") ? 2 : 0};
}

std::complex<double> OffsetFromOwnPlace(double latitude, double longitude,
                                        const JqDomain::DjiGimbalAngles& photo)
{
    constexpr double MetresPerDegree = 111320;
    if (latitude == 0 && longitude == 0) // as an MRK line has it without satellites
        return {NAN, NAN};
    const double east =
        std::remainder(longitude - photo.longitude, 360) * std::cos(latitude * RadiansPerDegree);
    return std::complex(latitude - photo.latitude, east) * MetresPerDegree;
}

double DistanceFromOwnPlace(double latitude, double longitude,
                            const JqDomain::DjiGimbalAngles& photo)
{
    return std::abs(OffsetFromOwnPlace(latitude, longitude, photo));
}

} // namespace JqAlgorithm
