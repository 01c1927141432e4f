#include "vector/KmlImportService.h"

#include "TestFiles.h"
#include "files/TextFile.h"
#include "road/RoadKmlWriter.h"

#include <QStringEncoder>
#include <gmock/gmock.h>

using namespace JqDomain;

namespace {

class KmlImport : public testing::Test {
protected:
    static QByteArray Document(const QByteArray& placemarks)
    {
        return "<kml xmlns=\"http://www.opengis.net/kml/2.2\"><Document><Folder><name>测区</name>" +
               placemarks + "</Folder></Document></kml>";
    }

    KmlImportResult Import(const QByteArray& placemarks)
    {
        return ImportFile(Document(placemarks));
    }

    KmlImportResult ImportFile(const QByteArray& content)
    {
        request.kmlPath = folder.write("点.kml", content).toStdString();
        return DeVozService::KmlImportService::Import(request);
    }

    static QByteArray Point(const QByteArray& coordinates)
    {
        return "<Placemark><name>甲</name><Point><coordinates>" + coordinates +
               "</coordinates></Point></Placemark>";
    }

    JqTest::TempFolder folder;
    KmlImportRequest request;
};

} // namespace

TEST_F(KmlImport, ReadsEveryKindAndCountsWhatItSkips)
{
    const auto result = Import(Point("118.4,31.2,12") + Point("") + R"(
        <Placemark><name>无图形</name></Placemark>
        <Placemark><MultiGeometry>
          <LineString><coordinates>118,31 118.1,31.1</coordinates></LineString>
          <Polygon><outerBoundaryIs><LinearRing><coordinates>118,31 119,31 119,32 118,31</coordinates></LinearRing></outerBoundaryIs></Polygon>
        </MultiGeometry></Placemark>)");
    ASSERT_EQ(result.message, "KML 读取完成：点 1，线 1，面 1，跳过 2");
    EXPECT_EQ(result.features[0].name, "甲");
    EXPECT_EQ(result.features[0].parts[0][0], (CoordinatePoint{118.4, 31.2, 12}));
    EXPECT_EQ(result.features[2].name, "测区");
    EXPECT_EQ(result.features[2].kind, KmlGeometryKind::Polygon);
    EXPECT_EQ(result.features[2].parts[0].size(), 4u);
}

TEST_F(KmlImport, NamesTheLineOfAnErrorInAFileWithTracks)
{
    const QByteArray document = Document("<Placemark>\n<gx:Track><when></gx:Track></Placemark>");
    EXPECT_THAT(ImportFile(document).message, testing::ContainsRegex("KML 第 [0-9]+ 行有错误"));
}

TEST_F(KmlImport, SurvivesTracksWithoutTimesAndModelsAmongShapes)
{
    const QByteArray document = Document(R"(
        <Placemark><name>航迹</name><gx:Track xmlns:gx="http://www.google.com/kml/ext/2.2">
          <when>2024-01-01T00:00:00Z</when>
          <gx:coord>118 31 5</gx:coord><gx:coord>118.1 31.1 6</gx:coord></gx:Track></Placemark>
        <Placemark><gx:MultiTrack><gx:Track><gx:coord>118 31 5</gx:coord>
          <gx:coord>118.1 31.1 6</gx:coord></gx:Track></gx:MultiTrack></Placemark>
        <Placemark><MultiGeometry>
          <Model><Location><longitude>118</longitude><latitude>31</latitude></Location></Model>
          <LineString><coordinates>118,31 118.1,31.1</coordinates></LineString>
        </MultiGeometry></Placemark>)");
    QStringEncoder toSixteenBit(QStringEncoder::Utf16, QStringEncoder::Flag::WriteBom);
    for (const QByteArray& file : {document, QByteArray(toSixteenBit(QString(document)))}) {
        const auto result = ImportFile(file);
        ASSERT_EQ(result.message, "KML 读取完成：点 0，线 3，面 0");
        EXPECT_EQ(result.features[0].name, "航迹");
        EXPECT_EQ(result.features[0].parts[0][1], (CoordinatePoint{118.1, 31.1, 6}));
    }
}

TEST_F(KmlImport, ReadsWhatChineseProgramsWriteInGbk)
{
    const QString plain = Document(Point("118.4,31.2"));
    const auto gb = [&](const char* declaration) { return JqIO::EncodeGbk(declaration + plain); };
    for (const QByteArray& file :
         {gb(""), gb("<?xml version=\"1.0\" encoding=\"GB2312\"?>"),
          gb("<?xml version='1.0' encoding='gbk' standalone='yes'?>"),
          "<?xml version=\"1.0\" encoding=\"GB2312\"?>" + plain.toUtf8()}) {
        const auto result = ImportFile(file);
        ASSERT_EQ(result.message, "KML 读取完成：点 1，线 0，面 0");
        EXPECT_EQ(result.features[0].name, "甲");
    }
    const auto western = ImportFile("<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?>" +
                                    Document(Point("8.4,47.2")).replace("甲", "Z\xfcrich"));
    ASSERT_TRUE(western.success) << western.message;
    EXPECT_EQ(western.features[0].name, "Zürich");
}

TEST_F(KmlImport, ProjectsEastFirstByEpsgCodeAndByT47)
{
    const auto expectAt = [&](double east, double north) {
        const auto result = Import(Point("118.4,31.2345678"));
        ASSERT_TRUE(result.success) << result.message;
        EXPECT_NEAR(result.features[0].parts[0][0].x, east, 0.001);
        EXPECT_NEAR(result.features[0].parts[0][0].y, north, 0.001);
    };
    request = {.targetKind = KmlTargetKind::StandardCrs, .targetCrs = "EPSG:4548"};
    expectAt(633383.7453, 3457826.3202); // by PROJ

    QByteArray set = "[T47]\nFormatVersion=3\nModel=4\nCentralMeridian=\"117:00:00.00000E\"\n"
                     "[parameters4]\nCX=100\nCY=-50\n";
    const QString t47 = folder.write("a.T47", set);
    request = {.targetKind = KmlTargetKind::LocalT47, .t47ParameterFile = t47.toStdString()};
    expectAt(633333.7453, 3457926.3202);
    // From the site's plane to the country's.
    folder.write("a.T47", set.replace("[T47]", "[T47]\nMeridianSide=2"));
    expectAt(633433.7453, 3457726.3202);
    EXPECT_THAT(Import(Point("100,31")).message,
                testing::StartsWith("KML 要素执行 T47 坐标转换失败：目标高斯投影要求"));
}

TEST_F(KmlImport, AT47FileConvertsOnlyHeightsThatMayBeEllipsoidal)
{
    const QString t47 = folder.write("h.T47", "[T47]\nFormatVersion=3\nModel=4\n"
                                              "CentralMeridian=\"117:00:00.00000E\"\n"
                                              "[parametersH]\nType=0\na=-25\n");
    request = {.targetKind = KmlTargetKind::LocalT47, .t47ParameterFile = t47.toStdString()};
    const auto expect = [](const KmlImportResult& result, KmlHeights heights, double height) {
        ASSERT_TRUE(result.success) << result.message;
        EXPECT_EQ(result.features[0].heights, heights);
        EXPECT_NEAR(result.features[0].parts[0][0].z, height, 1e-6);
    };
    const auto point = [&](const char* mode, const char* height) {
        return Import(QByteArray("<Placemark><Point><altitudeMode>") + mode +
                      "</altitudeMode><coordinates>117,31," + height +
                      "</coordinates></Point></Placemark>");
    };
    expect(point("absolute", "600"), KmlHeights::Absolute, 575);
    expect(point("absolute", "0"), KmlHeights::Absolute, 0); // none is known
    expect(point("relativeToGround", "30"), KmlHeights::AboveGround, 30);
    expect(point("clampToGround", "0"), KmlHeights::OnGround, 0);
    expect(Import(Point("117,31,0")), KmlHeights::OnGround, 0);
    expect(Import("<Placemark><Track><altitudeMode>absolute</altitudeMode><coord>117 31 600</coord>"
                  "<coord>117.1 31 600</coord></Track></Placemark>"),
           KmlHeights::Absolute, 575);

    JqDomain::RoadKmlContent road;
    road.parts = {.centreLine = false, .absoluteAltitude = true};
    road.stationPoints.resize(1);
    road.stationPoints[0].x = 31;
    road.stationPoints[0].y = 117;
    road.stationPoints[0].designHeight = 600;
    expect(ImportFile(QByteArray::fromStdString(JqIO::WriteRoadKml(road))), KmlHeights::AboveSea,
           600);
}

TEST_F(KmlImport, RefusesWhatIsNoKml)
{
    using testing::AllOf, testing::HasSubstr, testing::StartsWith;
    EXPECT_THAT(ImportFile("").message, StartsWith("KML 文件内容为空："));
    EXPECT_THAT(ImportFile("PK\3\4zipped").message, HasSubstr("解压"));
    EXPECT_THAT(ImportFile("<kml><Docu").message,
                AllOf(StartsWith("KML 文件无法打开："), HasSubstr("ERROR parsing kml 点.kml")));
    EXPECT_EQ(Import(Point("")).message, "KML 中没有可加载的点、线或面要素");

    const QString other = folder.write("other.geojson", R"({"type":"Point","coordinates":[1,2]})");
    const auto redirected =
        ImportFile("<OGRVRTDataSource><OGRVRTLayer name=\"other\"><SrcDataSource>" +
                   other.toUtf8() + "</SrcDataSource></OGRVRTLayer></OGRVRTDataSource>");
    EXPECT_THAT(redirected.message, StartsWith("KML 文件无法打开："));
}
