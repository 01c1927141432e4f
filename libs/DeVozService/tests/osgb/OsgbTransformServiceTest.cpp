#include "osgb/OsgbTransformService.h"

#include "ErrorOf.h"
#include "TestFiles.h"
#include "osgb/MadeUpModel.h"
#include "osgb/OsgbDataset.h"

#include <QFile>
#include <QMap>
#include <gmock/gmock.h>
#include <osgDB/ReadFile>
#include <proj.h>

using namespace JqDomain;
using testing::Contains;
using testing::StartsWith;

namespace {

const osg::Geode& GroundOf(const osg::Node& tile)
{
    return *(tile.asGeode() ? tile.asGeode() : tile.asGroup()->getChild(0)->asGeode());
}

const osg::Vec3Array& VerticesOf(const osg::Node& tile, unsigned geometry)
{
    return dynamic_cast<const osg::Vec3Array&>(
        *GroundOf(tile).getDrawable(geometry)->asGeometry()->getVertexArray());
}

class OsgbTransform : public testing::Test {
protected:
    OsgbTransform()
    {
        auto& set = request.parameters;
        set.modelIdentifier = "t47-four-parameter";
        set.coefficients = {0, 0, 0, 1};
        set.centralMeridianText = "114:00:00.00000E";
        set.forward = {.CX = -3000000, .CY = 123.456, .a = 2};
        model.southWest = {2500, -3000};
        model.WriteTo(folder.utf8Path("模型"));
    }

    OsgbTransformResult Transform(JqShared::CancelCallback canceled = {})
    {
        request.dataset = DeVozIO::ScanOsgbDataset(folder.path("模型"));
        return DeVozService::OsgbTransformService::Transform(
            request, {[&](const std::string& line) { log.push_back(line); }}, canceled);
    }

    osg::ref_ptr<osg::Node> Tile(const QString& path) const
    {
        return osgDB::readRefNodeFile(folder.utf8Path(path));
    }

    JqTest::TempFolder folder;
    JqTest::MadeUpModel model;
    OsgbTransformRequest request{.outputRoot = folder.utf8Path("out"),
                                 .sourceCentralMeridian = 117};
    std::vector<std::string> log;
};

} // namespace

TEST_F(OsgbTransform, FarVerticesOfEveryLevelLandWherePROJPutsThem)
{
    const std::unique_ptr<PJ, PJ* (*)(PJ*)> proj(
        proj_create(
            nullptr,
            "+proj=pipeline +ellps=GRS80 +step +inv +proj=tmerc +lon_0=117 +x_0=500000 "
            "+step +proj=tmerc +lon_0=114 +x_0=500000 +step +proj=affine +xoff=123.456 +yoff=-3000000 +zoff=2"),
        proj_destroy);
    ASSERT_EQ(Transform().message, "处理完成，成功=8，失败=0");
    const OsgbDatasetScan moved = DeVozIO::ScanOsgbDataset(folder.path("out"));
    EXPECT_EQ(moved.srs, "EPSG:4548");
    const osg::Vec3d origin(moved.origin.x, moved.origin.y, moved.origin.z);
    for (const QString name : {"/Data/Tile_1_0/Tile_1_0.osgb", "/Data/Tile_1_0/Tile_1_0_L1.osgb"}) {
        const auto before = Tile("模型" + name), after = Tile("out" + name);
        for (const unsigned geometry : {0, 1}) {
            ASSERT_EQ(VerticesOf(*after, geometry).size(), VerticesOf(*before, geometry).size());
            for (std::size_t i = 0; const osg::Vec3d vertex : VerticesOf(*before, geometry)) {
                const osg::Vec3d world = model.origin + vertex;
                const PJ_XYZ expected =
                    proj_trans(proj.get(), PJ_FWD, proj_coord(world.x(), world.y(), world.z(), 0))
                        .xyz;
                const osg::Vec3d found = origin + osg::Vec3d(VerticesOf(*after, geometry)[i++]);
                ASSERT_LT((found - osg::Vec3d(expected.x, expected.y, expected.z)).length(), 0.001);
            }
        }
    }
}

TEST_F(OsgbTransform, TheModelStillPagesInAndKeepsItsPictures)
{
    folder.write("模型/Data/说明.txt", "note");
    folder.write("模型/Data/index.json", "{}");
    ASSERT_TRUE(Transform().success);
    const auto tile = Tile("out/Data/Tile_0_1/Tile_0_1.osgb");
    const auto& level = dynamic_cast<const osg::PagedLOD&>(*tile);
    EXPECT_EQ(level.getFileName(1), "Tile_0_1_L1.osgb");
    EXPECT_EQ(level.getDatabasePath().find("模型"), std::string::npos);
    EXPECT_EQ(level.getMinRange(1), 200);
    EXPECT_LT((level.getCenter() - Tile("out/Data/Tile_0_1/Tile_0_1_L1.osgb")->getBound().center())
                  .length(),
              0.01);
    const osg::Image* picture = GroundOf(*tile)
                                    .getStateSet()
                                    ->getTextureAttribute(0, osg::StateAttribute::TEXTURE)
                                    ->asTexture()
                                    ->getImage(0);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->data(3, 15)[0], 200);
    EXPECT_EQ(folder.read("out/Data/说明.txt"), "note");
    EXPECT_FALSE(folder.files().contains("out/Data/index.json"));
}

TEST_F(OsgbTransform, ADamagedTileStopsNoOtherButFailsTheRun)
{
    const QString name = "模型/Data/Tile_0_0/Tile_0_0_L1.osgb";
    folder.write(name, folder.read(name).left(900));
    const auto result = Transform();
    EXPECT_FALSE(result.success);
    EXPECT_EQ(result.message, "处理失败，成功=7，失败=1");
    EXPECT_THAT(log, Contains("读取失败，" + folder.utf8Path(name)));
}

TEST_F(OsgbTransform, NoCutNoBrokenSetAndNoStrayIndexEndsTheProgram)
{
    const QByteArray whole = folder.read("模型/Data/Tile_0_0/Tile_0_0.osgb");
    const std::uint32_t indices[] = {0, 1, 3}, stray[] = {0, 1, 0x7fffffff};
    QByteArrayList damaged{
        QByteArray(whole).replace("DrawElementsUInt", "DrawElementsUInx"),
        QByteArray(whole).replace(QByteArrayView(reinterpret_cast<const char*>(indices), 12),
                                  QByteArrayView(reinterpret_cast<const char*>(stray), 12))};
    for (int size = 0; size < whole.size(); size += 13)
        damaged << whole.left(size);
    for (int number = 0; const QByteArray& tile : damaged)
        folder.write(QString("模型/Data/damaged%1.osgb").arg(number++), tile);
    const auto result = Transform();
    EXPECT_EQ(result.failedCount, damaged.size());
    EXPECT_EQ(result.succeededCount, 8);
}

TEST_F(OsgbTransform, ACompressedTileIsRead)
{
    const QString name = "模型/Data/Tile_0_0/Tile_0_0_L1.osgb";
    const osg::ref_ptr options = new osgDB::Options("Compressor=zlib WriteImageHint=IncludeData");
    ASSERT_TRUE(osgDB::writeNodeFile(*Tile(name), folder.utf8Path(name), options));
    EXPECT_TRUE(Transform().success);
}

TEST_F(OsgbTransform, AFullDiskLeavesNoHalfTile)
{
    const JqTest::FullDisk full(3000);
    EXPECT_EQ(Transform().failedCount, 4);
    EXPECT_THAT(log, Contains(StartsWith("写出失败，")));
    EXPECT_EQ(folder.files().filter("out/").filter("_L1"), QStringList());
}

TEST_F(OsgbTransform, AnEarlierResultIsReplacedWholeOrNotAtAll)
{
    const auto output = [&] {
        QMap<QString, QByteArray> files;
        for (const QString& name : folder.files().filter("out/"))
            files[name] = folder.read(name);
        return files;
    };
    ASSERT_TRUE(Transform().success);
    const auto earlier = output();

    request.sourceCentralMeridian = 114;
    std::atomic<int> asked = 0;
    EXPECT_TRUE(Transform([&] { return ++asked > 12; }).canceled);
    {
        const JqTest::FullDisk full(3000);
        EXPECT_FALSE(Transform().success);
    }
    EXPECT_TRUE(output() == earlier);

    ASSERT_TRUE(Transform().success);
    EXPECT_EQ(output().keys(), earlier.keys());
    for (const QString& name : earlier.keys())
        EXPECT_TRUE(folder.read(name) != earlier[name]) << name.toStdString();
}

TEST_F(OsgbTransform, ACancelIsNoSuccess)
{
    const auto result = Transform([] { return true; });
    EXPECT_TRUE(result.canceled);
    EXPECT_FALSE(result.success);
}

TEST_F(OsgbTransform, NothingIsWrittenIntoTheInput)
{
    QFile::link(folder.path("模型"), folder.path("link"));
    for (const char* output : {"模型", "模型/sub", "link"}) {
        request.outputRoot = folder.utf8Path(output);
        EXPECT_EQ(Transform().message, "输出目录不能与输入目录相同或位于输入目录内") << output;
    }
}

TEST_F(OsgbTransform, UnfitMetadataIsNamed)
{
    for (const auto& [xml, error] :
         {std::pair{"<M><SRSOrigin>1,2</SRSOrigin></M>", "SRSOrigin 格式无效"},
          {"<M><SRSOrigin>1,x,2</SRSOrigin></M>", "SRSOrigin 数值无效"},
          {"<M><SRS>", "metadata.xml 解析失败"}}) {
        folder.write("模型/metadata.xml", xml);
        EXPECT_EQ(ErrorOf([&] { DeVozIO::ScanOsgbDataset(folder.path("模型")); }), error);
    }
    folder.write("模型/metadata.xml", "<M/>");
    EXPECT_THAT(Transform().message, StartsWith("metadata.xml 未找到 SRSOrigin"));
}
