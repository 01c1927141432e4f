#include "globe/ModelHeight.h"

#include "camera/GlobeCamera.h"

namespace Terrolan {

namespace {

double HeightOf(osg::Node& model, const osg::Vec3d& up)
{
    const osg::BoundingSphere& bound = model.getBound();
    const double middle = Globe::ToGeographic(bound.center()).value_or(Globe::GeoPoint()).height;
    // A ray exactly along the edge between two triangles can miss both; one a millimetre beside it
    // can't.
    const osg::Vec3d aside(1.3e-3, 0.7e-3, 0.3e-3);
    const auto surface =
        Globe::PickAlong(model, Globe::AlongNormal(up, middle + bound.radius()) + aside,
                         Globe::AlongNormal(up, middle - bound.radius()) + aside);
    return surface ? surface->height : middle;
}

} // namespace

std::optional<double> ModelHeightAt(osg::Group& models, const osg::Vec3d& up)
{
    for (unsigned i = 0; i < models.getNumChildren(); ++i) {
        osg::Node& model = *models.getChild(i);
        const osg::Vec3d toModel = model.getBound().center() - Globe::AlongNormal(up, 0);
        if (model.getNodeMask() && (toModel ^ up).length() <= model.getBound().radius())
            return HeightOf(model, up);
    }
    return {};
}

} // namespace Terrolan
