#include "view/UnlitShading.h"

#include "view/ViewWindow.h"

#include <QImage>
#include <gtest/gtest.h>
#include <osg/Geometry>
#include <osg/TexMat>
#include <osg/Texture2D>
#include <osg/TextureRectangle>
#include <osgViewer/Viewer>

using namespace Terrolan;

namespace {

/// Two texels side by side.
template <class Texture = osg::Texture2D>
osg::ref_ptr<Texture> texture(QColor left, QColor right = Qt::black)
{
    const osg::ref_ptr image = new osg::Image;
    image->allocateImage(2, 1, 1, GL_RGB, GL_UNSIGNED_BYTE);
    for (auto* texel = reinterpret_cast<osg::Vec3ub*>(image->data()); QColor color : {left, right})
        (texel++)->set(color.red(), color.green(), color.blue());
    const osg::ref_ptr made = new Texture(image);
    made->setFilter(osg::Texture::MIN_FILTER, osg::Texture::NEAREST);
    made->setFilter(osg::Texture::MAG_FILTER, osg::Texture::NEAREST);
    return made;
}

/// Fills the view. Each coordinate set has one value for all corners.
osg::ref_ptr<osg::Geometry> plate(const std::map<unsigned, float>& sets)
{
    const osg::ref_ptr quad = osg::createTexturedQuadGeometry({-1, -1, 0}, {2, 0, 0}, {0, 2, 0});
    quad->setTexCoordArray(0, nullptr);
    for (const auto& [set, s] : sets) {
        const osg::ref_ptr places = new osg::Vec2Array;
        places->resize(4, {s, 0.5});
        quad->setTexCoordArray(set, places);
    }
    return quad;
}

void put(osg::Node& node, unsigned unit, osg::StateAttribute* attribute)
{
    node.getOrCreateStateSet()->setTextureAttribute(unit, attribute);
}

TEST(UnlitShading, TexturesShowAsTheyAreAlsoOnGeometryThatJoinsLater)
{
    constexpr float Left = 0.25, Right = 0.75;
    const QColor orange(255, 128, 0);
    const struct {
        const char* what;
        std::map<unsigned, float> sets;
        std::function<void(osg::Node& parent, osg::Node& own)> dress;
        QColor expected;
    } cases[] = {
        {"inherited", {{0, Left}}, [&](auto& up, auto&) { put(up, 0, texture(orange)); }, orange},
        {"its own wins",
         {{0, Left}},
         [&](auto& up, auto& own) {
             put(up, 0, texture(Qt::red));
             put(own, 0, texture(orange));
         },
         orange},
        {"borrowed coordinates",
         {{0, Right}},
         [&](auto&, auto& own) { put(own, 1, texture(Qt::red, orange)); },
         orange},
        {"a product, each with its coordinates",
         {{0, Left}, {1, Right}},
         [&](auto&, auto& own) {
             put(own, 0, texture(orange));
             put(own, 1, texture(Qt::black, Qt::cyan));
         },
         QColor(0, 128, 0)},
        {"a product of one set, the second with a matrix",
         {{0, Left}},
         [&](auto& up, auto& own) {
             put(own, 0, texture(orange));
             put(own, 2, texture(Qt::black, Qt::magenta));
             put(up, 2, new osg::TexMat(osg::Matrix::translate(0.5, 0, 0)));
         },
         Qt::red},
        {"a rectangle counts in texels",
         {{0, 1.5}},
         [&](auto&, auto& own) { put(own, 0, texture<osg::TextureRectangle>(Qt::red, orange)); },
         orange},
    };

    const osg::ref_ptr model = new osg::Group;
    InstallOsgbUnlitShading(model);
    InstallOsgbUnlitShading(model);
    EXPECT_FALSE(model->getUpdateCallback()->getNestedCallback());
    ViewWindow window;
    window.resize(40, 40);
    window.ensureInitialized();
    window.viewer()->setSceneData(model);
    window.viewer()->getCamera()->setProjectionMatrixAsOrtho(-1, 1, -1, 1, -10, 10);
    window.viewer()->getCamera()->setViewMatrix(osg::Matrix::translate(0, 0, -2));
    for (const auto& c : cases) {
        const osg::ref_ptr tile = new osg::Group;
        tile->addChild(plate(c.sets));
        c.dress(*tile, *tile->getChild(0));
        model->removeChildren(0, model->getNumChildren());
        model->addChild(tile);
        EXPECT_EQ(window.captureImage().pixelColor(20, 20).name().toStdString(),
                  c.expected.name().toStdString())
            << c.what;
    }
}

} // namespace
