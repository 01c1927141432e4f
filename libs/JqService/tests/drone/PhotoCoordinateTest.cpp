#include "TestFiles.h"
#include "drone/DjiPhotoCoordinateService.h"
#include "drone/DroneFiles.h"
#include "drone/FlightPhotos.h"

#include <QDir>
#include <QFile>
#include <gmock/gmock.h>

namespace {

using namespace JqDomain;
using namespace JqTest;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

const QString Unpaired = QString("错误：") + JqService::UnpairedPhotosText + "→";

struct PhotoCoordinates : testing::Test {
    static QString photoName(const QString& flight, int number)
    {
        return flight + QString::asprintf("/DJI_20240428080000_%04d_D.JPG", number);
    }

    /// Photo n is taken at second n + 0.5.
    void addFlight(const QString& flight, int photos)
    {
        QByteArray mrk, pos = PosHeader(flight.toUtf8()) + PosLine(1);
        for (int n = 1; n <= photos; ++n) {
            mrk += MrkLine(QByteArray::number(n), n + 0.5);
            pos += PosLine(n + 1);
            job.write(photoName(flight, n), DronePhoto());
        }
        request.mrkFiles.push_back(job.write(flight + "/x.MRK", mrk).toStdString());
        request.posFiles.push_back(job.write(flight + ".txt", pos).toStdString());
    }

    /// Lets a flight's photos and lines say that the drone flew round its trajectory, 12 m each
    /// time.
    void flyRound(const QString& flight, int photos)
    {
        QByteArray mrk;
        for (int n = 1; n <= photos; ++n) {
            const double latitude = 30.5 + 0.00027 * std::sin(0.4 * n),
                         longitude = 114.25 + 0.0003 * std::cos(0.4 * n);
            mrk += MrkLine(QByteArray::number(n), n + 0.5, latitude, longitude);
            sayPlace(photoName(flight, n), latitude, longitude);
        }
        job.write(flight + "/x.MRK", mrk);
    }
    void sayPlace(const QString& photo, double latitude, double longitude)
    {
        job.write(photo, "\xFF\xD8" + XmpSegment(PlaceAttributes(latitude, longitude) +
                                                 GimbalAttributes("M3E", 0, -90)));
    }

    void edit(const QString& name, const QByteArray& before, const QByteArray& after)
    {
        job.write(name, job.read(name).replace(before, after));
    }

    void useT47(const QByteArray& meridian)
    {
        request.t47Path =
            job.write("a.T47", "[T47]\nFormatVersion=3\nModel=4\nCentralMeridian=\"" + meridian +
                                   "\"\n[parameters4]\nCX=-3000000\nCY=100\n"
                                   "[parametersH]\nType=0\na=10\n")
                .toStdString();
    }

    /// Errors are kept without the job's folder.
    DjiPhotoCoordinateResult run(const JqShared::CancelCallback& canceled = {})
    {
        rows.clear();
        errors.clear();
        notes.clear();
        const auto log = [&](const std::string& text, bool isError) {
            (isError ? errors : notes)
                << QString::fromStdString(text).remove(QDir::cleanPath(job.path()) + '/');
        };
        const auto append = [&](auto batch) {
            rows.insert(rows.end(), batch.begin(), batch.end());
        };
        return Service::computePhotoCoordinates(
            request, {.postLog = log, .appendResultRows = append}, canceled);
    }

    TempFolder job;
    using Service = JqService::DjiPhotoCoordinateService;
    DjiPhotoCoordinateRequest request;
    std::vector<DjiPhotoResultRow> rows;
    QStringList errors, notes;
};

TEST_F(PhotoCoordinates, MissingPhotosAndLinesShiftNoOther)
{
    addFlight("F1", 12);
    flyRound("F1", 12);
    QFile::remove(job.path(photoName("F1", 2)));
    QFile::remove(job.path(photoName("F1", 12)));
    edit("F1/x.MRK", "4.500000", "garbled");

    EXPECT_TRUE(run().success);
    ASSERT_EQ(rows.size(), 9u);
    for (const auto& [row, number] : {std::pair{0, 1}, {1, 3}, {2, 5}}) {
        EXPECT_EQ(rows[row].photoPath, job.utf8Path(photoName("F1", number)));
        EXPECT_NEAR(rows[row].z, number + 0.25, 1e-6);
    }
    EXPECT_THAT(errors,
                ElementsAre("错误：MRK文件有 1 行无法读取→x.MRK",
                            "错误：第1架次照片数与MRK不匹配(mrk个数:11 照片数:10)→x.MRK",
                            "错误：MRK标识未找到对应照片→2、12",
                            "错误：照片未找到序号和位置都相符的MRK记录→" + photoName("F1", 4)));
}

/// The log names an exposure as without a photo, though its number is there.
TEST_F(PhotoCoordinates, WhereNumbersRunOnTheLogSaysWhichPhotoIsWhich)
{
    addFlight("F1", 12);
    flyRound("F1", 12);
    QFile::remove(job.path(photoName("F1", 5)));
    const QString note = "照片编号与MRK序号不一致，已按位置、时间和顺序对应："
                         "DJI_20240428080000_0005_D→6";
    EXPECT_TRUE(run().success);
    EXPECT_THAT(notes, testing::Not(testing::Contains(note)));
    for (int number = 5; number < 12; ++number)
        QFile::rename(job.path(photoName("F1", number + 1)), job.path(photoName("F1", number)));
    EXPECT_TRUE(run().success);
    EXPECT_THAT(notes, testing::Contains(note));
    EXPECT_THAT(errors, testing::Contains("错误：MRK标识未找到对应照片→5"));
}

TEST_F(PhotoCoordinates, ABadSortieIsSkippedAndTheOthersGoOn)
{
    for (const char* flight : {"A", "B", "C", "D"})
        addFlight(flight, flight[0] == 'B' ? 1 : 3);
    job.write("A/x.MRK", "cut");
    QFile::remove(job.path(photoName("B", 1)));
    QFile::remove(job.path(photoName("C", 1))); // unless the camera counted on

    EXPECT_EQ(run().message, "全部计算完成：照片总数 7，固定解 3，浮动解 0，单点解 0；"
                             "3 个架次没有结果，原因见日志");
    EXPECT_THAT(errors,
                ElementsAre("错误：MRK文件解析为空 → x.MRK", "错误：MRK目录未找到JPG照片 → B",
                            "错误：第3架次照片数与MRK不匹配(mrk个数:3 照片数:2)→x.MRK",
                            Unpaired + "x.MRK"));
}

TEST_F(PhotoCoordinates, APhotoWithoutAPositionKeepsItsRowInTheCsv)
{
    addFlight("F,%1", 5);
    job.write(photoName("F,%1", 2), "no photo");
    edit("F,%1.txt", PosLine(1), PosLine(1, "浮动"));
    edit("F,%1.txt", PosLine(6), PosLine(30));
    edit("F,%1.txt", "点名: F,%1", "点名: f");

    EXPECT_THAT(run().counts, testing::FieldsAre(2, 1, 2));
    EXPECT_THAT(errors,
                ElementsAre("错误：照片读取错误→" + photoName("F,%1", 2),
                            "错误：未找到时间节点→" + photoName("F,%1", 5), "单点解照片→共 2 张",
                            "  " + photoName("F,%1", 2), "  " + photoName("F,%1", 5)));
    rows.resize(2);
    EXPECT_TRUE(Service::ExportCsv(job.utf8Path("a.csv"), rows, true).success);
    const QByteArray csv = '"' + job.path(photoName("F,%1", 1)).toUtf8() +
                           "\",30.5000000000,114.2500000000,1.2500,12.3000000000,-90.0000000000,"
                           "0.0000000000,0.20,0.30,0\r\n\"" +
                           job.path(photoName("F,%1", 2)).toUtf8() +
                           "\",0.0000000000,0.0000000000,0.0000,0.0000000000,0.0000000000,"
                           "0.0000000000,5.00,10.00,-1\r\n";
    EXPECT_EQ(job.read("a.csv"), csv);
    const bool savedOnFullDisk = [&] {
        const FullDisk full(50);
        return Service::ExportCsv(job.utf8Path("a.csv"), rows, false).success;
    }();
    EXPECT_FALSE(savedOnFullDisk);
    EXPECT_EQ(job.read("a.csv"), csv);

    request.readGimbalAngles = false;
    EXPECT_EQ(run().counts.singleCount, 1);
    EXPECT_EQ(rows.at(0).pitch, 0);
}

TEST_F(PhotoCoordinates, ThePhotosOwnPlacesShowMistakes)
{
    addFlight("F1", 12); // on a trajectory at 30.5°, 114.25°
    flyRound("F1", 12);
    const QByteArray line = job.read("F1/x.MRK").split('\n')[1] + '\n';
    edit("F1/x.MRK", line, MrkLine("2", 2.5, 30.5, 114.251));
    sayPlace(photoName("F1", 2), 30.5, 114.251);
    sayPlace(photoName("F1", 8), 0, 0); // without satellites
    sayPlace(photoName("F1", 4), 30.5, 114.249);
    EXPECT_EQ(run().message,
              "全部计算完成：照片总数 12，固定解 11，浮动解 0，单点解 0；"
              "1 张照片无法确定是哪次曝光拍的，未列入结果；1 张照片的位置可疑，原因见日志");
    EXPECT_THAT(errors, ElementsAre("错误：MRK标识未找到对应照片→4",
                                    "错误：无法确定照片是哪一次曝光拍的，没有给出位置→" +
                                        photoName("F1", 4),
                                    "错误：1 张照片的计算位置远离照片自带的位置，最远 96 米，"
                                    "请核实照片编号、轨迹和基站坐标→x.MRK"));
}

TEST_F(PhotoCoordinates, ABaseHeightAboveSeaLevelShowsInAllHeights)
{
    for (const char* flight : {"F1", "F2"})
        addFlight(flight, 40);
    QByteArray lowered = PosHeader("F1");
    for (int second = 1; second <= 41; ++second)
        lowered += PosLine(second).replace("E," + QByteArray::number(second) + '.',
                                           "E," + QByteArray::number(second - 27) + '.');
    job.write("F1.txt", lowered);
    EXPECT_THAT(run().message, testing::EndsWith("固定解 80，浮动解 0，单点解 0；"
                                                 "1 个架次的高程可疑，原因见日志"));
    EXPECT_THAT(errors, ElementsAre("错误：计算的大地高与无人机自带的相差约 27 米，"
                                    "请核实解算POS时填写的基站高程是不是大地高→x.MRK"));
}

TEST_F(PhotoCoordinates, WhatACameraPutIntoASecondFolderIsAskedFor)
{
    addFlight("F1", 1001);
    flyRound("F1", 1001);
    for (const int number : {1000, 1001})
        QFile::remove(job.path(photoName("F1", number)));
    const auto result = run();
    EXPECT_TRUE(result.hasDoubts);
    EXPECT_THAT(result.message, testing::EndsWith("；1 个架次的照片不全，原因见日志"));
    EXPECT_THAT(
        errors.last().toStdString(),
        testing::StartsWith("错误：从第 1000 次起，有 2 次曝光没有照片：相机在一个文件夹里"));
}

TEST_F(PhotoCoordinates, EachLensGetsItsOwnPhotoAndYaw)
{
    addFlight("F1", 0);
    job.write("F1/x.MRK", MrkLine("1_rv", 1) + MrkLine("1_lv", 1));
    for (const char* name : {"F1/DJI_0001_LV.JPG", "F1/DJI_0001_RV.JPG"})
        job.write(name, DronePhoto("L3", 30, 0));

    EXPECT_TRUE(run().success);
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0].photoPath, job.utf8Path("F1/DJI_0001_RV.JPG"));
    EXPECT_NEAR(rows[0].yaw, 52.5, 1e-9);
    EXPECT_NEAR(rows[1].yaw, 7.5, 1e-9);
}

TEST_F(PhotoCoordinates, TheSummaryCountsPhotosAndNotExposures)
{
    addFlight("F1", 3);
    job.write("F1/DJI_20240428080000_0001_T.JPG", DronePhoto());
    QFile::remove(job.path(photoName("F1", 2)));
    EXPECT_EQ(run().message, "全部计算完成：照片总数 4，固定解 3，浮动解 0，单点解 0");
}

TEST_F(PhotoCoordinates, GivesPlaneCoordinatesWithT47)
{
    addFlight("F1", 1);
    useT47("114:00:00.00000E");
    EXPECT_TRUE(run().success);
    EXPECT_TRUE(Service::ExportCsv(job.utf8Path("a.csv"), rows, false).success);
    // PROJ projects the point to 523999.7690 east, 3375568.3074 north.
    EXPECT_THAT(job.read("a.csv").toStdString(),
                testing::HasSubstr("JPG,524099.7690,375568.3074,11.2500,"));
    edit("a.T47", "[T47]", "[T47]\nMeridianSide=2"); // from the site's plane to the country's
    EXPECT_TRUE(run().success);
    EXPECT_NEAR(rows.at(0).x, 6375568.3074, 0.001);
    EXPECT_NEAR(rows.at(0).z, -8.75, 0.001);

    useT47("087:00:00.00000E");
    EXPECT_EQ(run().message, "T47坐标转换失败，计算已停止");
    EXPECT_THAT(rows, IsEmpty());
    EXPECT_THAT(errors,
                Contains("  输入坐标：纬度=30.500000000000，经度=114.250000000000，高程=1.2500"));

    job.write("a.T47", "nonsense");
    EXPECT_EQ(run().message, "参数加载失败，未开始解算");
}

TEST_F(PhotoCoordinates, RawFilesDecideWhichTrajectoryIsAFlights)
{
    addFlight("F1", 1);
    addFlight("F2", 1);
    job.write("F1/raw/f2_PPKRAW.bin", "");
    EXPECT_EQ(run().message, "校验失败，未开始解算");
    const QString stopped = "错误：MRK与POS未能完全一一匹配，已停止解算";
    EXPECT_THAT(errors, ElementsAre("错误：多个MRK匹配到同一POS文件 → F1/x.MRK → F2.txt",
                                    "错误：多个MRK匹配到同一POS文件 → F2/x.MRK → F2.txt", stopped));

    job.write("F2/F1.RTK", "");
    edit("F2.txt", "固定", "浮动");
    EXPECT_TRUE(run().success);
    EXPECT_EQ(rows.at(0).solution.rtk + rows.at(1).solution.rtk, "FDGD");

    job.write("F2/F2.RTK", "");
    request.mrkFiles.push_back(job.write("G/x.MRK", "").toStdString());
    EXPECT_FALSE(run().success);
    EXPECT_THAT(errors, ElementsAre("错误：POS文件数少于MRK文件数（MRK：3，POS：2）",
                                    "错误：未匹配MRK文件 → G/x.MRK",
                                    "错误：MRK匹配到多个POS文件 → F2/x.MRK → F1.txt",
                                    "错误：MRK匹配到多个POS文件 → F2/x.MRK → F2.txt", stopped));

    job.write("F1.txt", job.read("F1.txt").chopped(40));
    EXPECT_EQ(run().message, "POS文件校验失败，未开始解算");
    EXPECT_THAT(errors.at(1).toStdString(),
                testing::StartsWith("错误：POS读取失败 → F1.txt | 第6行"));
}

TEST_F(PhotoCoordinates, TenFlightsFindTheirOwnTrajectories)
{
    for (int flight = 1; flight <= 10; ++flight)
        addFlight("F" + QString::number(flight), 1);
    EXPECT_EQ(run().counts.fixCount, 10);
}

TEST_F(PhotoCoordinates, APhotoInASharedFolderNeverServesTwoFlights)
{
    for (const QString flight : {"F1", "F2"}) {
        addFlight(flight, 1);
        request.mrkFiles.back() =
            job.write("all/" + flight + "_Timestamp.MRK", job.read(flight + "/x.MRK"))
                .toStdString();
        job.write("all/" + flight + "_PPKRAW.bin", "");
        job.write("all/" + flight + "_0001.JPG", DronePhoto());
    }
    edit("F2.txt", "固定", "浮动");
    EXPECT_TRUE(run().success);
    EXPECT_THAT(errors, IsEmpty());
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0].solution.rtk + rows[1].solution.rtk, "GDFD");
    EXPECT_THAT(rows[1].photoPath, testing::EndsWith("F2_0001.JPG"));

    QFile::rename(job.path("all/F1_0001.JPG"), job.path("all/DJI_0001.JPG"));
    EXPECT_TRUE(run().success);
    ASSERT_EQ(rows.size(), 2u) << "the photo that the other flight leaves is known";
    EXPECT_THAT(rows[0].photoPath, testing::EndsWith("DJI_0001.JPG"));

    QFile::remove(job.path("all/F2_0001.JPG"));
    EXPECT_TRUE(run().success);
    EXPECT_THAT(rows, IsEmpty());
    EXPECT_THAT(errors, testing::Contains(Unpaired + "F1_Timestamp.MRK"));
}

/// Their times are the same, but only because the clock stood still.
TEST_F(PhotoCoordinates, AnotherFlightsPhotoOfOneNumberIsNoSecondLens)
{
    addFlight("F1", 2);
    const auto write = [&](const QString& name, double yaw) {
        job.write("F1/" + name + ".JPG", "\xFF\xD8" + ExifSegment("2024:01:01 00:00:00") +
                                             XmpSegment(GimbalAttributes("M3E", yaw, -90)) +
                                             "\xFF\xDA");
    };
    for (int n = 1; n <= 2; ++n) {
        QFile::remove(job.path(photoName("F1", n)));
        write("DJI_000" + QString::number(n), 10 * n);
    }
    EXPECT_TRUE(run().success);
    EXPECT_EQ(rows.size(), 2u);

    write("DJI_0001 (2)", 50);
    EXPECT_TRUE(run().success);
    EXPECT_THAT(rows, IsEmpty());
    EXPECT_THAT(errors, testing::Contains(Unpaired + "x.MRK"));
}

TEST_F(PhotoCoordinates, StopsBetweenPhotos)
{
    addFlight("F1", 45);
    const auto result = run([&] { return !rows.empty(); });
    EXPECT_TRUE(result.canceled && !result.success);
    EXPECT_EQ(rows.size(), 20u);
    EXPECT_THAT(errors, ElementsAre("计算已中止"));
    EXPECT_TRUE(run([] { return true; }).canceled) << "while it reads the trajectory";
    EXPECT_THAT(errors, ElementsAre("计算已中止"));
    EXPECT_TRUE(run().success);
    EXPECT_EQ(rows.size(), 45u);
}

} // namespace
