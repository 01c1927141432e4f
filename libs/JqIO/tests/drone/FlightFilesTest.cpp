#include "TestFiles.h"
#include "drone/DroneFiles.h"
#include "drone/LocalDjiFlightPhotoKmlFileRepository.h"
#include "drone/XmpGimbalReader.h"

#include <gmock/gmock.h>

namespace {

using namespace JqIO;
using namespace JqTest;

struct FlightFiles : testing::Test {
    TempFolder folder;
    using Repository = LocalDjiFlightPhotoKmlFileRepository;

    auto read(const QByteArray& text)
    {
        return Repository::ReadMrkFile(folder.write("架次1/a.MRK", text).toStdString());
    }
    auto writeKml(const QString& name = "all.kml")
    {
        return Repository::WriteFlightPhotoKml({folder.utf8Path(), folder.utf8Path(name)});
    }
};

TEST_F(FlightFiles, ReadsAnMrkLine)
{
    const auto result =
        read("\xEF\xBB\xBF"
             "a1\t123456.789 [2100 -12,n 34,E 156,V -90,lat 113.5,Lon 56.7,ELLH\r\n\r\n");
    ASSERT_TRUE(result.success);
    EXPECT_EQ(result.flightName, "架次1");
    EXPECT_EQ(result.invalidLineCount, 0);
    EXPECT_THAT(result.exposures,
                testing::ElementsAre(testing::FieldsAre("A1", 2100, 123456.789, -0.012, 0.034,
                                                        0.156, -90, 113.5, 56.7)));
}

TEST_F(FlightFiles, CountsBadMrkLinesAndReadsOn)
{
    const std::pair<const char*, const char*> faults[] = {
        {"10.000000", "nan"}, {"[2312]", "[x]"},       {"0,N", "0,E"},    {"0,E", ",E"},
        {"250,V", "250,V,x"}, {"30.5,", "90.000001,"}, {"114.25", "181"}, {"Ellh", "El\n"}};
    for (const auto& [good, bad] : faults) {
        const auto result = read(MrkLine("1", 10).replace(good, bad) + MrkLine("2", 12));
        EXPECT_GE(result.invalidLineCount, 1) << bad;
        ASSERT_EQ(result.exposures.size(), 1u) << bad;
        EXPECT_EQ(result.exposures[0].serial, "2");
    }
    EXPECT_EQ(read("title\n").message, "MRK 文件中没有有效照片曝光点");
    EXPECT_EQ(Repository::ReadMrkFile(folder.utf8Path("架次1")).message, "MRK 文件不存在");
}

TEST(XmpAttribute, MayStandInEitherQuotes)
{
    for (const char* packet : {"<x a:Yaw=\"+1'5\" b=\"2\"", "<x a:Yaw='+1\"5' b='2'"})
        EXPECT_EQ(XmpAttributeValue(packet, "a:Yaw").size(), 4u) << packet;
    EXPECT_EQ(XmpAttributeValue("a:Yaw='cut", "a:Yaw"), "");
}

TEST_F(FlightFiles, DrawsEveryFlightInPathOrder)
{
    folder.write("C/x.mrk", MrkLine("<1>", 5).replace("114.25", "113.123456789"));
    folder.write("b&b/x.MRK", MrkLine("1", 1) + "cut\n" + MrkLine("2", 2));
    folder.write("A/empty.MRK", "title\n");
    folder.write("A/x.mrk.bak", MrkLine("9", 9));
    folder.write(".hidden/x.MRK", MrkLine("9", 9));

    EXPECT_THAT(writeKml("new/deep/all.kml"),
                testing::FieldsAre(true, 3, 2, 3, 1, 2, folder.utf8Path("new/deep/all.kml"),
                                   "所有架次照片 KML 已生成，架次=2，照片=3"));
    const QByteArray kml = folder.read("new/deep/all.kml");
    EXPECT_TRUE(kml.startsWith(
        "<?xml version=\"1.0\"?>\n<kml xmlns=\"http://www.opengis.net/kml/2.2\">\n    <Document>"));
    qsizetype position = 0;
    for (const char* text :
         {">b&amp;b<", ">航线<", ">114.25,30.5,1\n114.25,30.5,2<", ">照片流水号<", "<href></href>",
          ">C<", ">&lt;1&gt;<", ">113.123456789,30.5,5<", "</kml>"}) {
        position = kml.indexOf(text, position);
        ASSERT_GE(position, 0) << text;
    }
}

TEST_F(FlightFiles, AFailureLeavesTheOldKmlWhole)
{
    folder.write("all.kml", "old");
    EXPECT_EQ(writeKml().message, "所选目录及其子目录中没有 MRK 文件");
    folder.write("a.MRK", "title");
    EXPECT_EQ(writeKml().message, "全部 MRK 文件均未包含有效照片曝光点");
    folder.write("a.MRK", MrkLine("1", 1));
    EXPECT_EQ(writeKml("all.kml/x.kml").message, "无法创建 KML 输出目录");
    const auto result = [&] {
        const FullDisk full(100);
        return writeKml();
    }();
    EXPECT_THAT(result, testing::FieldsAre(false, 1, 0, 1, 0, 0, "", "KML 输出文件写入不完整"));
    EXPECT_EQ(folder.read("all.kml"), "old");
}

TEST_F(FlightFiles, FindsTheGimbalAnglesOnlyInAWholeJpegHead)
{
    const QByteArray start = "\xFF\xD8", attributes = GimbalAttributes("M3E", 12.3, -90);
    const QByteArray xmp = XmpSegment(attributes);
    const QByteArray thumbnail = JpegSegment('\xE2', "\xFF\xDA" + QByteArray(40000, '\xFF'));
    EXPECT_THAT(ReadXmpGimbalAngles(folder.write("a.jpg", start + thumbnail + "\xFF\x01\xFF" +
                                                              DronePhoto().mid(2))),
                testing::FieldsAre("M3E", 12.3, -90, 0, true, testing::IsNan(), testing::IsNan(),
                                   testing::IsNan()));
    for (const char* longitude : {"Longitude", "Longtitude"}) // drones write both
        EXPECT_THAT(ReadXmpGimbalAngles(folder.write(
                        "a.jpg", start + XmpSegment(PlaceAttributes(30.5, -114.25, longitude) +
                                                    attributes))),
                    testing::FieldsAre("M3E", 12.3, -90, 0, true, 30.5, -114.25, testing::IsNan()));
    const std::pair<QByteArray, double> times[] = {
        {"2024:05:01 10:00:01", 1714557601}, // as if the drone's clock were UTC
        {QByteArray("2024:05:02 08:00:00") + '\0' + "2024:05:01 10:00:01", 1714557601}, // edited
        {"0000:00:00 00:00:00", NAN},
        {"2024:05:01 10:00", NAN},
    };
    for (const auto& [text, seconds] : times)
        EXPECT_THAT(ReadXmpGimbalAngles(folder.write("a.jpg", start + ExifSegment(text))).takenAt,
                    testing::NanSensitiveDoubleEq(seconds))
            << text.toStdString();

    const std::pair<const char*, QByteArray> unreadable[] = {
        {"no JPEG", "PN" + xmp},
        {"behind the image data", start + JpegSegment('\xDA', "x") + xmp},
        {"cut", start + xmp.chopped(1)},
        {"length 1", start + QByteArray("\xFF\xE0\x00\x01", 4) + xmp},
        {"no roll", start + XmpSegment(QByteArray(attributes).replace("Roll", "Other"))},
        {"no number", start + XmpSegment(QByteArray(attributes).replace("-90.00", "inf"))},
    };
    for (const auto& [name, bytes] : unreadable)
        EXPECT_FALSE(ReadXmpGimbalAngles(folder.write("a.jpg", bytes)).valid) << name;
    EXPECT_FALSE(ReadXmpGimbalAngles(folder.path("missing.jpg")).valid);
}

} // namespace
