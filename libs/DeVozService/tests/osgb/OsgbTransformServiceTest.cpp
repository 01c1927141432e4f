#include "osgb/OsgbTransformService.h"

#include "ErrorOf.h"
#include "TestFiles.h"
#include "osgb/MadeUpModel.h"
#include "osgb/OsgbDataset.h"
#include "osgb/OsgbMeshReader.h"
#include "osgb/OsgbOutputFolder.h"

#include <QDir>
#include <QFile>
#include <QMap>
#include <QRegularExpression>
#include <gmock/gmock.h>
#include <osg/Texture>
#include <osgDB/ObjectWrapper>
#include <osgDB/ReadFile>
#include <osgDB/Registry>
#include <proj.h>

using namespace JqDomain;
using testing::Contains;
using testing::HasSubstr;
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

osg::Image& PictureOf(osg::Node& tile)
{
    const osg::StateAttribute* texture =
        GroundOf(tile).getStateSet()->getTextureAttribute(0, osg::StateAttribute::TEXTURE);
    return *const_cast<osg::Image*>(texture->asTexture()->getImage(0));
}

constexpr int HeadBytes = 25; // of a tile, with the name of no compressor

/// The content after the head, packed; a damaged count in it goes past the end of the content.
QByteArray Compressed(const QByteArray& tile)
{
    std::ostringstream packed;
    osgDB::Registry::instance()->getObjectWrapperManager()->findCompressor("zlib")->compress(
        packed, tile.mid(HeadBytes).toStdString());
    return tile.left(HeadBytes - 5) + QByteArray("\4\0\0\0zlib", 8) +
           QByteArray::fromStdString(packed.str());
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

    QMap<QString, QByteArray> Output() const
    {
        QMap<QString, QByteArray> files;
        for (const QString& name : folder.files().filter(QRegularExpression("^out/")))
            files[name] = folder.read(name);
        return files;
    }

    osg::ref_ptr<osg::Node> Tile(const QString& path) const
    {
        return osgDB::readRefNodeFile(folder.utf8Path(path));
    }

    JqTest::TempFolder folder;
    JqTest::MadeUpModel model;
    OsgbTransformRequest request{
        .outputRoot = folder.utf8Path("out"), .source = {117}, .mayReplace = true};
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
    EXPECT_EQ(moved.srs, "EPSG:4547");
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
    EXPECT_EQ(PictureOf(*tile).data(3, 15)[0], 200);
    EXPECT_EQ(folder.read("out/Data/说明.txt"), "note");
    EXPECT_FALSE(folder.files().contains("out/Data/index.json"));
}

TEST_F(OsgbTransform, ADamagedTileCostsOnlyItself)
{
    const QString name = "模型/Data/Tile_0_0/Tile_0_0_L1.osgb";
    folder.write(name, folder.read(name).left(900));
    const auto result = Transform();
    EXPECT_TRUE(result.success);
    EXPECT_EQ(result.message, "处理完成，成功=7，失败=1");
    EXPECT_THAT(log, Contains("读取失败，" + folder.utf8Path(name)));
}

TEST_F(OsgbTransform, ASecondRunOfADamagedModelGivesWhatTheFirstGave)
{
    ASSERT_TRUE(Transform().success);
    const QString hole = "Data/Tile_0_0/Tile_0_0_L1.osgb";
    folder.write("模型/" + hole, "damaged");
    folder.write("out/.pending-killed/Data/x.osgb", "half-made");
    request.parameters.forward.CX = 1000;
    EXPECT_EQ(Transform().message, "处理完成，成功=7，失败=1");
    const QStringList files = folder.files().filter(QRegularExpression("^out/"));
    EXPECT_EQ(files.size(), 8) << files.join('\n').toStdString(); // with metadata.xml
    EXPECT_FALSE(files.contains("out/" + hole)) << "it counts from the old origin";

    const auto second = folder.read("out/metadata.xml");
    QDir(folder.path("out")).removeRecursively();
    EXPECT_EQ(Transform().succeededCount, 7);
    EXPECT_EQ(folder.read("out/metadata.xml"), second);
}

TEST_F(OsgbTransform, AModelThatLiesElsewhereIsRefused)
{
    const auto declare = [&](const QByteArray& srs) {
        folder.write("模型/metadata.xml",
                     folder.read("模型/metadata.xml").replace("EPSG:4548", srs));
    };
    declare("EPSG:32650");
    EXPECT_THAT(Transform().message, HasSubstr("“WGS 84 / UTM zone 50N”与原始坐标中央子午线"));
    request.source.isConfirmed = true;
    EXPECT_TRUE(Transform().success);
    EXPECT_EQ(DeVozIO::ScanOsgbDataset(folder.path("out")).srs, "EPSG:4547");

    folder.write("模型/metadata.xml",
                 folder.read("模型/metadata.xml").replace("EPSG:32650", "ENU:30.7,117.05"));
    EXPECT_THAT(Transform().message, StartsWith("模型在局部坐标系 ENU:30.7,117.05 中"));
}

TEST_F(OsgbTransform, NoCutNoBrokenSetAndNoStrayIndexEndsTheProgram)
{
    const QByteArray whole = folder.read("模型/Data/Tile_0_0/Tile_0_0.osgb");
    const std::uint32_t indices[] = {0, 1, 3}, stray[] = {0, 1, 0x7fffffff};
    QByteArrayList damaged{
        QByteArray(whole).replace("DrawElementsUInt", "DrawElementsUInx"),
        QByteArray(whole).replace(QByteArrayView(reinterpret_cast<const char*>(indices), 12),
                                  QByteArrayView(reinterpret_cast<const char*>(stray), 12))};
    for (int size = 0; size < whole.size(); size += 13) {
        damaged << whole.left(size);
        if (size > HeadBytes)
            damaged << Compressed(whole.left(size));
    }
    for (int number = 0; const QByteArray& tile : damaged)
        folder.write(QString("模型/Data/damaged%1.osgb").arg(number++), tile);
    const auto result = Transform();
    EXPECT_EQ(result.failedCount, damaged.size());
    EXPECT_EQ(result.succeededCount, 8);
}

TEST_F(OsgbTransform, APictureHigherThanItsPixelsCostsOneTile)
{
    const QString name = "模型/Data/Tile_0_0/Tile_0_0_L1.osgb";
    QByteArray tile = folder.read(name);
    const int size[] = {16, 16, 1};
    const qsizetype place = tile.indexOf(QByteArrayView(reinterpret_cast<const char*>(size), 12),
                                         tile.indexOf("osg::Image"));
    ASSERT_GT(place, 0);
    tile[place + 5] = 0x7f;
    folder.write(name, tile);
    EXPECT_EQ(Transform().message, "处理完成，成功=7，失败=1");
    EXPECT_FALSE(DeVozIO::ReadOsgbTile(folder.utf8Path(name), {}).loaded);
}

TEST_F(OsgbTransform, ADamagedLengthTakesNoGigabytes)
{
    const QString name = "模型/Data/Tile_0_0/Tile_0_0_L1.osgb";
    const QByteArray whole = folder.read(name);
    const qsizetype place = whole.indexOf("osg::Geode") - 1; // the length's last byte
    ASSERT_GT(place, 0);
    const auto megabytes = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss / 1024;
    };
    const auto before = megabytes();
    folder.write(name, QByteArray(whole).replace(place, 1, "\x7f"));
    EXPECT_FALSE(DeVozIO::ReadOsgbTile(folder.utf8Path(name), {}).loaded);
    EXPECT_LT(megabytes() - before, 500);
}

TEST_F(OsgbTransform, AJpegKeepsItsBytes)
{
    const QString name = "Data/Tile_0_0/Tile_0_0_L1.osgb";
    const auto tile = Tile("模型/" + name);
    PictureOf(*tile).setFileName("ground.jpg");
    const osg::ref_ptr options = new osgDB::Options("WriteImageHint=IncludeFile JPEG_QUALITY 40");
    ASSERT_TRUE(osgDB::writeNodeFile(*tile, folder.utf8Path("模型/" + name), options));
    const QByteArray before = folder.read("模型/" + name);
    const qsizetype begin = before.indexOf("\xFF\xD8\xFF"), end = before.lastIndexOf("\xFF\xD9");
    ASSERT_TRUE(begin > 0 && end > begin);

    ASSERT_TRUE(Transform().success);
    EXPECT_TRUE(folder.read("out/" + name).contains(before.mid(begin, end + 2 - begin)));
}

TEST_F(OsgbTransform, ACompressedTileIsRead)
{
    const QString name = "模型/Data/Tile_0_0/Tile_0_0_L1.osgb";
    const osg::ref_ptr options = new osgDB::Options("Compressor=zlib WriteImageHint=IncludeData");
    ASSERT_TRUE(osgDB::writeNodeFile(*Tile(name), folder.utf8Path(name), options));
    EXPECT_TRUE(Transform().success);
}

TEST_F(OsgbTransform, AFullDiskEndsTheRunAndLeavesNothing)
{
    const JqTest::FullDisk full(3000);
    EXPECT_THAT(Transform().message, StartsWith("写出失败，"));
    EXPECT_EQ(Output().keys(), QStringList());
}

TEST_F(OsgbTransform, AnEarlierResultIsReplacedWholeOrNotAtAll)
{
    ASSERT_TRUE(Transform().success);
    const auto earlier = Output();

    request.parameters.forward.CX = 1000;
    std::atomic<int> asked = 0;
    EXPECT_TRUE(Transform([&] { return ++asked > 5; }).canceled);
    {
        const JqTest::FullDisk full(3000);
        EXPECT_FALSE(Transform().success);
    }
    EXPECT_TRUE(Output() == earlier);

    ASSERT_TRUE(Transform().success);
    EXPECT_EQ(Output().keys(), earlier.keys());
    for (const QString& name : earlier.keys())
        EXPECT_TRUE(folder.read(name) != earlier[name]) << name.toStdString();
}

TEST_F(OsgbTransform, AnotherSitesResultGoesWholeAndOnlyWithLeave)
{
    ASSERT_TRUE(Transform().success);
    folder.write("out/说明.txt", "mine");
    folder.write("out/out.json", "the old place");
    folder.write("out/other/metadata.xml", "another model");
    folder.write("out/other/Data/a.osgb", "another model");
    const auto first = Output();

    QDir(folder.path("模型")).removeRecursively();
    model.origin.x() += 25000;
    model.blocksPerSide = 1;
    model.WriteTo(folder.utf8Path("模型"));
    folder.write("模型/Data/新.osgb", folder.read("模型/Data/Tile_0_0/Tile_0_0.osgb"));
    request.mayReplace = false;
    EXPECT_EQ(Transform().message, "输出目录已有文件，未允许替换");
    EXPECT_EQ(DeVozService::FindReplacedFiles(request).size(), 9);

    request.mayReplace = true;
    folder.write("out/Data/新.osgb/in the way", "");
    EXPECT_THAT(Transform().message, StartsWith("无法换入转换成果"));
    QDir(folder.path("out/Data/新.osgb")).removeRecursively();
    EXPECT_TRUE(Output() == first);

    ASSERT_TRUE(Transform().success);
    EXPECT_EQ(Output().keys(),
              (QStringList{"out/Data/Tile_0_0/Tile_0_0.osgb", "out/Data/Tile_0_0/Tile_0_0_L1.osgb",
                           "out/Data/新.osgb", "out/metadata.xml", "out/other/Data/a.osgb",
                           "out/other/metadata.xml", "out/说明.txt"}));
    EXPECT_EQ(QDir(folder.path("out/Data")).entryList(QDir::Dirs | QDir::NoDotAndDotDot),
              QStringList("Tile_0_0"));
}

TEST_F(OsgbTransform, AnOriginalIsNeverReplaced)
{
    model.WriteTo(folder.utf8Path("out"));
    const auto original = Output();
    EXPECT_EQ(Transform().message, "输出目录里有原始模型，不能替换，请另选输出目录");
    QFile::remove(folder.path("out/metadata.xml"));
    EXPECT_EQ(Transform().message, "输出目录里有原始模型，不能替换，请另选输出目录");
    EXPECT_EQ(Output().size(), original.size() - 1);
}

TEST_F(OsgbTransform, ARunKilledWhileItSwappedModelsDoesNotBlockTheNext)
{
    ASSERT_TRUE(Transform().success);
    const auto whole = Output();
    QFile::remove(folder.path("out/metadata.xml"));
    EXPECT_FALSE(Transform().success) << "nothing tells whose tiles these are";
    folder.write("out/.pending-swap", "");
    EXPECT_TRUE(Transform().success);
    EXPECT_EQ(Output().keys(), whole.keys());
    EXPECT_FALSE(QFile::exists(folder.path("out/.pending-swap")));
}

TEST_F(OsgbTransform, AStoppedRunLeavesNoPartOfAModel)
{
    std::atomic<int> asked = 0;
    const auto result = Transform([&] { return ++asked > 5; });
    EXPECT_TRUE(result.canceled);
    EXPECT_FALSE(result.success);
    EXPECT_EQ(Output().keys(), QStringList());
    EXPECT_THROW(DeVozIO::ScanOsgbDataset(folder.path("模型"), [] { return true; }),
                 JqShared::Canceled);
}

TEST_F(OsgbTransform, AModelIsNotMixedWithOthersBelowIt)
{
    const auto tilesOf = [&](const QString& name) {
        return DeVozIO::ScanOsgbDataset(folder.path(name)).osgbFiles.size();
    };
    folder.write("模型/Data/metadata.xml", folder.read("模型/metadata.xml"));
    EXPECT_EQ(tilesOf("模型"), 8u) << "a copy of the metadata makes no second model";

    request.outputRoot = folder.utf8Path(); // beside the model's own folder
    ASSERT_TRUE(Transform().success);
    EXPECT_EQ(tilesOf(""), 8u);

    QFile::remove(folder.path("metadata.xml"));
    request.outputRoot = folder.utf8Path("out");
    ASSERT_TRUE(Transform().success);
    EXPECT_EQ(ErrorOf([&] { tilesOf(""); }),
              "输入目录里有几个坐标原点不同的模型，请选择其中一个模型的文件夹");
}

TEST_F(OsgbTransform, ModelsSideBySideAreConvertedOneByOne)
{
    QDir(folder.path("模型")).removeRecursively();
    for (const char* block : {"模型/块1", "模型/块2"})
        model.WriteTo(folder.utf8Path(block));
    EXPECT_EQ(Transform().message, "输入目录里有几个模型，请选择其中一个模型的文件夹");
    EXPECT_EQ(Output().keys(), QStringList());
}

TEST_F(OsgbTransform, NothingIsWrittenIntoTheInput)
{
    QFile::link(folder.path("模型"), folder.path("link"));
    for (const char* output : {"模型", "模型/sub", "link"}) {
        request.outputRoot = folder.utf8Path(output);
        EXPECT_EQ(Transform().message, "输出目录不能与输入目录相同或位于输入目录内") << output;
    }
}

TEST_F(OsgbTransform, AnOriginWithItsNorthingFirstIsTheSamePlace)
{
    ASSERT_TRUE(Transform().success);
    const QByteArray expected = folder.read("out/metadata.xml");
    folder.write("模型/metadata.xml",
                 folder.read("模型/metadata.xml")
                     .replace("520000.000000,3450000.000000", "3450000.000000,520000.000000"));
    ASSERT_TRUE(Transform().success);
    EXPECT_EQ(folder.read("out/metadata.xml"), expected);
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
