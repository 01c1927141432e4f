#include "globe/GlobeGround.h"

#include "camera/GlobeCamera.h"

namespace Terrolan {

std::optional<double> GlobeGround::heightAt(const osg::Vec3d& up) const
{
    const double longitudeRad = std::atan2(up.y(), up.x());
    const double latitudeRad = std::atan2(up.z(), std::hypot(up.x(), up.y()));
    const double height = terrain.valid() ? terrain->heightAt(osg::RadiansToDegrees(longitudeRad),
                                                              osg::RadiansToDegrees(latitudeRad))
                                          : 0;
    if (const auto model = models.valid() ? ModelHeightAt(*models, up) : std::nullopt)
        return std::max(*model, height);
    return height != 0 ? std::optional(height) : std::nullopt;
}

std::optional<double> ModelHeightAt(osg::Group& models, const osg::Vec3d& up)
{
    // A ray exactly along the edge between two triangles can miss both; one a millimetre beside it
    // can't.
    const osg::Vec3d aside(1.3e-3, 0.7e-3, 0.3e-3);
    const auto surface =
        Globe::PickAlong(models, Globe::AlongNormal(up, Globe::HighestGround) + aside,
                         Globe::AlongNormal(up, Globe::LowestGround) + aside);
    return surface ? std::optional(surface->height) : std::nullopt;
}

} // namespace Terrolan
