#include "view/ViewWindow.h"

#include "ViewAtRest.h"
#include "WindowEvents.h"
#include "view/FirstDraws.h"
#include "view/LabelFont.h"
#include "view/UnlitShading.h"

#include <QPaintEvent>
#include <QThread>
#include <QWidget>
#include <gtest/gtest.h>
#include <osg/Geometry>
#include <osg/PagedLOD>
#include <osg/Texture2D>
#include <osgDB/Registry>
#include <osgText/Text>

using namespace Terrolan;
using namespace JqTest;

namespace {

/// Red, over the upper left quarter of the square -1..1.
osg::ref_ptr<osg::Geometry> redQuarter()
{
    osg::ref_ptr quad = osg::createTexturedQuadGeometry({-1, 0, 0}, {1, 0, 0}, {0, 1, 0});
    osg::ref_ptr colors = new osg::Vec4Array;
    colors->push_back({1, 0, 0, 1});
    quad->setColorArray(colors, osg::Array::BIND_OVERALL);
    osg::ref_ptr program = new osg::Program;
    program->addShader(new osg::Shader(osg::Shader::VERTEX, R"(#version 330
        in vec4 osg_Vertex; in vec4 osg_Color; uniform mat4 osg_ModelViewProjectionMatrix;
        out vec4 color;
        void main() { gl_Position = osg_ModelViewProjectionMatrix * osg_Vertex; color = osg_Color; })"));
    program->addShader(new osg::Shader(osg::Shader::FRAGMENT, R"(#version 330
        in vec4 color; out vec4 fragColor;
        void main() { fragColor = color; })"));
    quad->getOrCreateStateSet()->setAttribute(program);
    return quad;
}

void showFromAbove(ViewWindow& window, osg::Node* scene)
{
    osg::ref_ptr root = new osg::Group;
    root->addChild(scene);
    window.viewer()->setSceneData(root);
    osg::Camera* camera = window.viewer()->getCamera();
    camera->setClearColor({0, 0, 1, 1});
    camera->setComputeNearFarMode(osg::Camera::DO_NOT_COMPUTE_NEAR_FAR);
    camera->setProjectionMatrixAsOrtho2D(-1, 1, -1, 1);
    camera->setViewMatrix(osg::Matrix());
}

void expectRedQuarter(const QImage& image, QSize size)
{
    ASSERT_EQ(image.size(), size);
    const QPoint centre(size.width() / 2, size.height() / 2);
    EXPECT_EQ(image.pixelColor(centre - QPoint(1, 1)), Qt::red);
    EXPECT_EQ(image.pixelColor(centre - QPoint(1, 0)), Qt::blue);
    EXPECT_EQ(image.pixelColor(centre - QPoint(0, 1)), Qt::blue);
}

} // namespace

TEST(ViewWindow, WindowsThatWereNeverShownDrawOneSceneAndOutliveEachOther)
{
    const auto scene = redQuarter();
    ViewWindow second;
    second.resize(300, 100);
    showFromAbove(second, scene);
    {
        ViewWindow first;
        first.resize(200, 160);
        showFromAbove(first, scene);
        expectRedQuarter(first.captureImage(), {200, 160});
        expectRedQuarter(second.captureImage(), {300, 100});
    }
    expectRedQuarter(second.captureImage(), {300, 100});

    second.shutdown();
    EXPECT_TRUE(second.captureImage().isNull());
}

TEST(ViewWindow, ThePointsOfANewThingAreDrawnWhereThoseOfARemovedOneWereInMemory)
{
    struct Corners : osg::Vec3Array {
        explicit Corners(float x)
        {
            for (const osg::Vec3 corner :
                 {osg::Vec3(x, 1, 0), {x, 0, 0}, {x + 1, 0, 0}, {x + 1, 1, 0}})
                push_back(corner);
        }
        static void* operator new(std::size_t)
        {
            alignas(osg::Vec3Array) static std::byte memory[sizeof(osg::Vec3Array)];
            return memory;
        }
        static void operator delete(void*) {}
    };
    ViewWindow window;
    window.resize(200, 160);
    const osg::ref_ptr quad = redQuarter();
    quad->setNormalArray(nullptr);
    quad->setTexCoordArray(0, nullptr);
    showFromAbove(window, quad);
    for (const bool isRight : {false, true}) {
        quad->setVertexArray(nullptr);
        quad->setVertexArray(new Corners(isRight ? 0 : -1));
        const QImage image = window.captureImage();
        EXPECT_EQ(image.pixelColor(50, 40), isRight ? Qt::blue : Qt::red);
        EXPECT_EQ(image.pixelColor(150, 40), isRight ? Qt::red : Qt::blue);
    }
}

TEST(ViewWindow, FollowsItsContainerAndRestsWhenNothingChanges)
{
    auto* window = new ViewWindow;
    showFromAbove(*window, redQuarter());
    const std::unique_ptr<QWidget> container(QWidget::createWindowContainer(window));
    container->resize(200, 160);
    container->show();
    ASSERT_TRUE(waitUntilExposed(*window));
    container->resize(400, 300);
    // The display server may still tell of the former size for a while.
    QImage image;
    ASSERT_TRUE(waitUntil([&] {
        image = window->captureImage();
        return image.size() == QSize(400, 300);
    }));
    expectRedQuarter(image, {400, 300});

    EXPECT_TRUE(ComesToRest(*window));
}

TEST(ViewWindow, AnExposureMayComeBehindTheClose)
{
    ViewWindow window;
    window.resize(200, 160);
    showFromAbove(window, redQuarter());
    window.show();
    ASSERT_TRUE(waitUntilExposed(window));
    window.close();
    QPaintEvent exposure(QRect(0, 0, 200, 160));
    QCoreApplication::sendEvent(&window, &exposure);

    window.show();
    ASSERT_TRUE(waitUntilExposed(window));
    expectRedQuarter(window.captureImage(), {200, 160});
}

TEST(ViewWindow, PagedTilesJoinWithoutInput)
{
    struct SlowTile : osgDB::ReadFileCallback {
        osgDB::ReaderWriter::ReadResult readNode(const std::string&, const osgDB::Options*) override
        {
            QThread::msleep(300);
            return redQuarter().release();
        }
    };
    osg::ref_ptr options = new osgDB::Options;
    options->setReadFileCallback(new SlowTile);
    osg::ref_ptr tiles = new osg::PagedLOD;
    tiles->setDatabaseOptions(options);
    tiles->setCenter({});
    tiles->setRadius(2);
    tiles->setFileName(0, "tile.osgb");
    tiles->setRange(0, 0, 1e6);

    ViewWindow window;
    window.resize(200, 160);
    showFromAbove(window, tiles);
    window.show();
    ASSERT_TRUE(waitUntil([&] { return tiles->getNumChildren() == 1; }));
    expectRedQuarter(window.captureImage(), window.size());
}

TEST(ViewWindow, WhatIsDrawnInPortionsJoinsWithoutInputAndWithItsOwnTexture)
{
    struct Window : ViewWindow {
        QImage shown; // by the last frame
        void afterFrame() override
        {
            shown = QImage(deviceSize(), QImage::Format_RGBA8888);
            glReadPixels(0, 0, shown.width(), shown.height(), GL_RGBA, GL_UNSIGNED_BYTE,
                         shown.bits());
        }
    };
    const osg::ref_ptr scene = new osg::Group;
    const QColor colors[] = {Qt::red, Qt::green, Qt::yellow, Qt::white};
    for (int i = 0; i < 4; ++i) {
        const osg::ref_ptr image = new osg::Image;
        image->allocateImage(4, 4, 1, GL_RGB, GL_UNSIGNED_BYTE);
        image->setColor({colors[i].redF(), colors[i].greenF(), colors[i].blueF(), 1}, 0, 0);
        for (int texel = 1; texel < 16; ++texel)
            std::copy_n(image->data(), 3, image->data(texel % 4, texel / 4));
        const osg::ref_ptr strip =
            osg::createTexturedQuadGeometry({-1 + 0.5f * i, -1, 0}, {0.5f, 0, 0}, {0, 2, 0});
        strip->getOrCreateStateSet()->setTextureAttributeAndModes(0, new osg::Texture2D(image));
        InstallOsgbUnlitShading(strip);
        const osg::ref_ptr tile = new osg::Group;
        tile->addChild(strip);
        DrawInPortions(*tile);
        scene->addChild(tile);
    }
    Window window;
    window.resize(200, 160);
    showFromAbove(window, scene);
    window.show();
    const auto isComplete = [&] {
        for (int i = 0; i < 4; ++i)
            if (window.shown.isNull() || window.shown.pixelColor(25 + 50 * i, 80) != colors[i])
                return false;
        return true;
    };
    EXPECT_TRUE(waitUntil(isComplete));
    EXPECT_TRUE(ComesToRest(window));
    EXPECT_TRUE(isComplete());
}

TEST(ViewWindow, DrawsLabels)
{
    osg::ref_ptr label = new osgText::Text;
    label->setFont(LabelFont());
    label->setCharacterSize(1);
    label->setAlignment(osgText::Text::CENTER_CENTER);
    label->setText("H");
    ViewWindow window;
    window.resize(100, 100);
    showFromAbove(window, label);

    const QImage image = window.captureImage();
    int white = 0;
    for (int y = 0; y < 100; ++y)
        for (int x = 0; x < 100; ++x)
            white += qRed(image.pixel(x, y)) > 200;
    EXPECT_GT(white, 100);
    EXPECT_LT(white, 700) << "a filled box instead of a letter";
}

TEST(ViewWindow, DrawsTheLastOfLabelsThatShareAPlaceUntilThereIsRoom)
{
    const osg::ref_ptr labels = new osg::Group;
    DrawLabelsWithRoom(*labels);
    for (const auto& [text, x] : {std::pair("III", 0.0), {"MMM", 0.1}, {"MMM", -0.6}}) {
        const auto label = MakeLabel(text);
        label->setPosition({float(x), 0, 0});
        labels->addChild(label);
    }
    ViewWindow window;
    window.resize(200, 100);
    showFromAbove(window, labels);
    const auto imageWithout = [&](std::initializer_list<int> hidden) {
        for (const int i : hidden)
            labels->getChild(i)->setNodeMask(0);
        const QImage image = window.captureImage();
        for (const int i : hidden)
            labels->getChild(i)->setNodeMask(~0u);
        return image;
    };
    const QImage crowded = imageWithout({});
    EXPECT_EQ(crowded, imageWithout({0}));
    EXPECT_NE(crowded, imageWithout({1}));
    EXPECT_NE(crowded, imageWithout({2}));

    window.viewer()->getCamera()->setProjectionMatrixAsOrtho2D(-0.1, 0.2, -1, 1);
    EXPECT_NE(imageWithout({}), imageWithout({0}));
    EXPECT_NE(imageWithout({}), imageWithout({1}));
}
