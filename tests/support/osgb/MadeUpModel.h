#pragma once

#include <osg/Geode>
#include <osg/Geometry>
#include <osg/PagedLOD>
#include <osg/Texture2D>
#include <osgDB/WriteFile>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>

namespace JqTest {

/// An oblique model of square blocks, each a coarse tile that pages in a fine one. The ground of a
/// block is red in its northern half and blue in its southern. Whoever includes this links
/// PkgConfig::OSG.
struct MadeUpModel {
    osg::Vec3d origin{520000, 3450000, 30};
    int epsg = 4548;
    osg::Vec2d southWest{0, 0}; // from the origin
    int blocksPerSide = 2;
    double blockSize = 20;
    int fineCellsPerSide = 10;
    bool mixedWinding = true; // half of the triangles face down
    std::function<double(double x, double y)> height = [](double x, double y) {
        return 0.1 * x - 0.05 * y;
    };

    static std::string BlockName(int column, int row)
    {
        return "Tile_" + std::to_string(column) + '_' + std::to_string(row);
    }

    void WriteTo(const std::filesystem::path& folder) const
    {
        for (int block = 0; block < blocksPerSide * blocksPerSide; ++block)
            WriteBlock(folder / "Data", block % blocksPerSide, block / blocksPerSide);
        std::ofstream(folder / "metadata.xml")
            << std::fixed << "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
            << "<ModelMetadata version=\"1\">\n  <SRS>EPSG:" << epsg << "</SRS>\n  <SRSOrigin>"
            << origin.x() << ',' << origin.y() << ',' << origin.z()
            << "</SRSOrigin>\n</ModelMetadata>\n";
    }

private:
    void WriteBlock(const std::filesystem::path& data, int column, int row) const
    {
        const std::string name = BlockName(column, row);
        const osg::Vec2d corner = southWest + osg::Vec2d(column, row) * blockSize;
        const osg::ref_ptr coarse = new osg::PagedLOD;
        coarse->setRangeMode(osg::LOD::PIXEL_SIZE_ON_SCREEN);
        coarse->addChild(Ground(corner, 1), 0, 200);
        coarse->setFileName(1, name + "_L1.osgb");
        coarse->setRange(1, 200, 1e30f);
        coarse->setCenter(coarse->getChild(0)->getBound().center());
        coarse->setRadius(coarse->getChild(0)->getBound().radius());

        std::filesystem::create_directories(data / name);
        Write(*coarse, data / name / (name + ".osgb"));
        Write(*Ground(corner, fineCellsPerSide), data / name / (name + "_L1.osgb"));
    }

    static void Write(const osg::Node& tile, const std::filesystem::path& path)
    {
        const osg::ref_ptr options = new osgDB::Options("WriteImageHint=IncludeData");
        if (!osgDB::writeNodeFile(tile, path, options))
            throw std::runtime_error("can't write " + path.string());
    }

    /// Two geometries that share their arrays, with half of the triangles each.
    osg::ref_ptr<osg::Geode> Ground(osg::Vec2d corner, int cells) const
    {
        const osg::ref_ptr vertices = new osg::Vec3Array;
        const osg::ref_ptr places = new osg::Vec2Array;
        const unsigned side = cells + 1;
        for (unsigned i = 0; i < side * side; ++i) {
            const osg::Vec2d place = osg::Vec2d(i % side, i / side) / cells;
            const osg::Vec2d at = corner + place * blockSize;
            vertices->push_back(osg::Vec3d(at, height(at.x(), at.y())));
            places->push_back(place * 0.98 + osg::Vec2d(0.01, 0.01));
        }
        const osg::ref_ptr ground = new osg::Geode;
        const osg::ref_ptr texture = new osg::Texture2D(Picture());
        for (const auto axis : {osg::Texture::WRAP_S, osg::Texture::WRAP_T})
            texture->setWrap(axis, osg::Texture::CLAMP_TO_EDGE);
        ground->getOrCreateStateSet()->setTextureAttributeAndModes(0, texture);
        for (const bool upper : {false, true}) {
            const osg::ref_ptr triangles = new osg::DrawElementsUInt(GL_TRIANGLES);
            for (unsigned i = 0; i < side * cells; ++i)
                if (i % side != side - 1)
                    triangles->asVector().insert(triangles->end(),
                                                 {i, i + (upper ? side : 1), i + side + 1});
            if (upper && !mixedWinding)
                std::ranges::reverse(triangles->asVector());
            const osg::ref_ptr geometry = new osg::Geometry;
            geometry->setVertexArray(vertices);
            geometry->setTexCoordArray(0, places);
            geometry->addPrimitiveSet(triangles);
            ground->addDrawable(geometry);
        }
        return ground;
    }

    static osg::ref_ptr<osg::Image> Picture()
    {
        const osg::ref_ptr image = new osg::Image;
        image->allocateImage(16, 16, 1, GL_RGB, GL_UNSIGNED_BYTE);
        image->setFileName("ground.png");
        for (int i = 0; i < 256; ++i)
            *reinterpret_cast<osg::Vec3ub*>(image->data(i % 16, i / 16)) =
                i < 128 ? osg::Vec3ub(20, 40, 200) : osg::Vec3ub(200, 40, 20);
        return image;
    }
};

} // namespace JqTest
