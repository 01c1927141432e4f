#include "TestFiles.h"
#include "drone/DroneFiles.h"
#include "drone/FlightPhotos.h"
#include "gnss/TaskProject.h"
#include "gnss/flights/DroneFlights.h"
#include "gnss/flights/DronePhotoPositions.h"
#include "gnss/flights/DronePhotoResults.h"
#include "gnss/flights/DronePhotoStatus.h"
#include "gnss/flights/FlightBases.h"

#include <QCryptographicHash>
#include <QDir>
#include <gmock/gmock.h>

#include <filesystem>

namespace {

using namespace JqDomain::Gnss;
using namespace JqService::Gnss;
using JqTest::MrkLine;
using JqTest::SitePosition;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

constexpr double WeekStart = 1714262400; // 2024-04-28

// The first exposure on the planes of 114° and 115°. PROJ's cct made them from the antenna's
// position after 0.35 s, with the steps inverse topocentric, inverse cart and tmerc on GRS80.
constexpr Triple On114{3320114.060335, 499999.884933, 49.160387};
constexpr Triple On115{3320535.099981, 403511.142640, 49.160387};

std::string FingerprintOf(const QByteArray& content)
{
    return QCryptographicHash::hash(content, QCryptographicHash::Sha256).toHex().toStdString();
}

/// One flight with one photo, on a solved trajectory that begins at second 100 of the GPS week.
class DronePhotos : public testing::Test {
protected:
    DronePhotos()
    {
        project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        addTask("T", "rover.bin");
        BaselineTask& task = project.tasks[0];
        JqTest::Solve(task, {.observationMode = "Kinematic"});
        task.outputDirectory = folder.utf8Path("out");
        writeTrajectory({{0, 1}, {0.2, 1}, {0.4, 1}, {0.6, 2}, {0.8, 2}, {1.3, 1}, {1.5, 1}});
        folder.write("F1/DJI_20240428_0001_V.JPG", JqTest::DronePhoto());
        writeMrk(MrkLine("1", 100.35).replace("     0,N\t     0,E", "120,N\t-80,E"));
        AddDroneFlights(project, {folder.utf8Path("F1/a.MRK")}, false);
    }

    BaselineTask& addTask(const std::string& id, const std::string& roverName)
    {
        project.files.push_back({.id = id + "-file", .path = "/raw/" + roverName, .mode = "动态"});
        return project.tasks.emplace_back(BaselineTask{.id = id,
                                                       .toFile = id + "-file",
                                                       .startGps = WeekStart + 90,
                                                       .endGps = WeekStart + 110});
    }

    /// Seconds and status of each epoch; the antenna moves by (1, -2, 0.5) m/s.
    void writeTrajectory(const std::vector<std::pair<double, int>>& epochs,
                         const QString& output = "out") const
    {
        QString text;
        for (const auto& [t, status] : epochs)
            text += QString::asprintf("2024/04/28 00:01:%06.3f %.4f %.4f %.4f %d 12\n", 40 + t,
                                      SitePosition[0] + t, SitePosition[1] - 2 * t,
                                      SitePosition[2] + t / 2, status);
        folder.write(output + "/trajectory.pos", text.toUtf8());
    }

    void writeMrk(const QByteArray& lines) const { folder.write("F1/a.MRK", lines); }
    DroneFlight& flight() { return project.droneFlights[0]; }
    std::string compute() { return ComputeDronePhotoPositions(project); }

    std::pair<std::string, std::string> match()
    {
        AddDroneFlights(project, {flight().mrkPath}, false);
        return {flight().taskId, flight().message};
    }

    JqTest::TempFolder folder;
    Project project;
};

TEST_F(DronePhotos, AgreeWithAnIndependentComputation)
{
    ASSERT_EQ(compute(), "");
    const DronePhoto& photo = flight().photos.at(0);
    EXPECT_THAT(photo.coordinate, Pointwise(DoubleNear(1e-4), On114));
    EXPECT_EQ(std::tie(photo.status, photo.yaw, photo.pitch), std::tuple(1, 12.3, -90.0));
    const QStringList row = DronePhotoTableRow(flight(), photo);
    ASSERT_EQ(row.size(), DronePhotoTableHeaders().size());
    EXPECT_EQ(row[2], "2024-04-28 00:01:22.35000");
    EXPECT_EQ(row[8], "49.16039");
}

TEST_F(DronePhotos, SayWhyTheyHaveNoPosition)
{
    const struct {
        const char* serial;
        double second;
        const char* message;
    } cases[] = {
        {"1", 99.999, "曝光时间超出轨迹范围"},
        {"2", 100, "固定解；照片精度待检核"},
        {"3", 100.5, "两侧解状态不一致或非固定；照片精度待检核"},
        {"4", 100.8, "浮点解；照片精度待检核"},
        {"5", 101, "曝光时刻跨轨迹缺测段"},
        {"6", 101.501, "曝光时间超出轨迹范围"},
        {"7", 100.1, "照片缺失"},
        {"8", 100.1, "照片序号重复"},
        {"0010_LV", 101.5, "固定解；照片精度待检核"},
    };
    QByteArray lines;
    for (const auto& exposure : cases)
        lines += MrkLine(exposure.serial, exposure.second);
    writeMrk(lines);
    for (const char* number : {"2", "3", "4", "5", "6", "6 - 副本", "6(1)", "9"})
        folder.write(QString("F1/DJI_%1.JPG").arg(number), {});
    folder.write("F1/DJI_0008_V.jpg", {});
    folder.write("F1/DJI_0008_W.TIF", {});
    folder.write("F1/DJI_0010_LV.JPG", JqTest::DronePhoto("L3", 30, 0));

    DronePhotoProgress last;
    ASSERT_EQ(ComputeDronePhotoPositions(project, {}, [&](const auto& now) { last = now; }), "");
    ASSERT_EQ(flight().photos.size(), std::size(cases));
    for (std::size_t i = 0; i < std::size(cases); ++i)
        EXPECT_EQ(flight().photos[i].message, cases[i].message) << i;
    EXPECT_NEAR(flight().photos.back().yaw, 7.5, 1e-9);
    EXPECT_EQ(std::tie(last.completedFlights, last.positionedPhotos, last.fixedPhotos,
                       last.floatPhotos, last.failedPhotos),
              std::tuple(1, 4, 2, 1, 5));
    EXPECT_EQ(flight().photos[5].path, folder.utf8Path("F1/DJI_6.JPG"));
    EXPECT_EQ(flight().message, "照片计算完成，3 个曝光点没有轨迹数据，1 张照片没有对应的曝光记录");
}

TEST_F(DronePhotos, DeletedOnesAreNamedTogether)
{
    writeMrk(MrkLine("1", 100.1) + MrkLine("2", 100.2) + MrkLine("3", 100.3) + MrkLine("4", 100.4) +
             MrkLine("5", 100.5));
    for (const char* number : {"3", "5"})
        folder.write(QString("F1/DJI_20240428_000%1_V.JPG").arg(number), {});
    std::vector<std::string> errors;
    const auto listen = [&](const DronePhotoProgress& now) {
        if (now.level == DronePhotoProgress::Error)
            errors.push_back(now.message);
    };
    ASSERT_EQ(ComputeDronePhotoPositions(project, {}, listen), "");
    EXPECT_THAT(errors, ElementsAre(flight().mrkPath + " / 2、4：照片缺失"));
}

TEST_F(DronePhotos, GoWhenNobodyKnowsWhichExposureIsTheirs)
{
    ASSERT_EQ(compute(), "");
    folder.write("F1/DJI_0002.JPG", {});
    std::filesystem::remove(folder.utf8Path("F1/DJI_20240428_0001_V.JPG"));
    writeMrk(MrkLine("1", 100.1) + MrkLine("2", 100.2));
    ASSERT_EQ(compute(), "");
    EXPECT_EQ(flight().message, JqService::UnpairedPhotosText);
    EXPECT_THAT(flight().photos, testing::IsEmpty());
}

TEST_F(DronePhotos, ABaseFileThatChangedAfterItsImportIsNamedOnce)
{
    const auto base = folder.write("BASE.26o", "corrected").toStdString();
    project.files.push_back(
        {.id = "base", .path = base, .fingerprint = FingerprintOf("corrected")});
    project.tasks[0].fromFile = "base";
    const auto warnings = [this] {
        std::vector<std::string> messages;
        EXPECT_EQ(ComputeDronePhotoPositions(project, {},
                                             [&](const auto& now) {
                                                 if (now.level == DronePhotoProgress::Warning)
                                                     messages.push_back(now.message);
                                             }),
                  "");
        return messages;
    };
    EXPECT_THAT(warnings(), testing::IsEmpty());
    project.files.back().fingerprint = FingerprintOf("as imported");
    EXPECT_THAT(warnings(), ElementsAre(testing::StartsWith(base + "：基站文件在导入之后改动过")));
    std::filesystem::remove(base);
    EXPECT_THAT(warnings(), testing::IsEmpty());
}

TEST_F(DronePhotos, ABaseThatIsOnlyRoughlyPlacedIsNamed)
{
    project.files.push_back(
        {.id = "base", .station = "N2", .hasPosition = true, .position = SitePosition});
    project.tasks[0].fromFile = "base";
    AdjustmentResult adjusted;
    adjusted.points = {{.name = "N2",
                        .xyz = {SitePosition[0], SitePosition[1] + 2.5, SitePosition[2]},
                        .geodetic = {30.5, 114.25, 34.5}}};
    using testing::HasSubstr;
    EXPECT_THAT(WarnOfRoughBases(project, nullptr),
                ElementsAre(HasSubstr("请在“站点”页点选 N2，填写或确认它的准确坐标")));
    EXPECT_THAT(WarnOfRoughBases(project, &adjusted),
                ElementsAre(AllOf(HasSubstr("离它的平差坐标 2.50 米"),
                                  HasSubstr("纬度 30°30′00.00000″，经度 114°15′00.00000″，"
                                            "大地高 34.500 米"))));

    adjusted.points[0].xyz[1] = SitePosition[1] + 0.02;
    EXPECT_THAT(WarnOfRoughBases(project, &adjusted), testing::IsEmpty()) << "a good one";
    project.files.back().importWarnings = {EditedPositionNote};
    EXPECT_THAT(WarnOfRoughBases(project, nullptr), testing::IsEmpty()) << "the user's own";
    project.files.back().importWarnings.clear();
    project.files.back().path = "/base/modifyRinex/N2.26o";
    EXPECT_THAT(WarnOfRoughBases(project, nullptr), testing::IsEmpty()) << "Quillet wrote it";
    project.files.back().path.clear();
    project.controls = {{.id = "n2", .coordinate = SitePosition}};
    EXPECT_THAT(WarnOfRoughBases(project, nullptr), testing::IsEmpty());

    project.tasks[0].result.ppkBaseWarning = "相差约 27 m";
    EXPECT_THAT(WarnOfRoughBases(project, nullptr),
                ElementsAre("相差约 27 m。全部照片会一起偏移这么多"));
}

TEST_F(DronePhotos, StayWhenTheirFlightFails)
{
    ASSERT_EQ(compute(), "");
    const auto photos = flight().photos;
    EXPECT_EQ(ComputeDronePhotoPositions(project, [] { return true; }), "照片计算已取消");
    writeTrajectory({{0, 1}, {0.4, 1}, {0.4, 1}});
    ASSERT_EQ(compute(), "");
    EXPECT_EQ(flight().message, "轨迹为空或时标重复、倒退，未计算照片");
    project.tasks[0].current = false;
    ASSERT_EQ(compute(), "");
    EXPECT_EQ(flight().message, "轨迹已过期；请点击照片POS计算重算");
    EXPECT_EQ(flight().photos, photos);
}

TEST_F(DronePhotos, FlightsFindTheirTask)
{
    using Match = std::pair<std::string, std::string>;
    EXPECT_EQ(flight().message, "按唯一曝光时间覆盖匹配");
    addTask("U", "second.rtk").endGps = WeekStart + 100.3495;
    addTask("too short", "f1.bin").endGps = WeekStart + 100.348;
    addTask("record point", "f1.bin").recordIndex = 1;
    addTask("static", "f1.bin");
    project.files.back().mode = "静态";
    EXPECT_EQ(match(), Match("T", ""));
    flight().taskId.clear();
    EXPECT_EQ(match(), Match("", "存在多个轨迹候选，请在架次管理中指定"));
    folder.write("F1/SECOND.Rtk", {});
    EXPECT_EQ(match(), Match("U", "按源文件名和曝光时段匹配"));

    writeMrk(MrkLine("1", 100) + "rubbish\n");
    EXPECT_EQ(match(), Match("U", "MRK 存在无法解析的记录，请检查文件"));
    writeMrk(MrkLine("1", 604800));
    EXPECT_EQ(match(), Match("", "MRK GPS 周或周内秒无效"));
    writeMrk(MrkLine("1", 500));
    EXPECT_EQ(match(), Match("", "未找到覆盖曝光时段的动态轨迹任务"));
    EXPECT_EQ(project.droneFlights.size(), 1u);
}

TEST_F(DronePhotos, ATaskThatCoversSomeExposuresIsEnough)
{
    using Match = std::pair<std::string, std::string>;
    writeMrk(MrkLine("1", 100) + MrkLine("2", 101) + MrkLine("3", 102) + MrkLine("4", 200));
    for (ObservationFile& file : project.files)
        std::tie(file.startGps, file.endGps) = std::pair(WeekStart, WeekStart + 300);
    project.tasks[0].startGps = WeekStart + 100.5;
    const BaselineTask late = project.tasks[0];
    BaselineTask& first = project.tasks.emplace_back(late);
    first.id = "first";
    std::tie(first.startGps, first.endGps) = std::pair(WeekStart, WeekStart + 100.5);

    flight().taskId.clear();
    EXPECT_EQ(match(), Match("T", "已关联覆盖曝光点最多的轨迹"));
    flight().taskId = "first"; // by hand
    EXPECT_EQ(match(), Match("first", ""));

    // Another drone in the air may be covered better.
    flight().taskId.clear();
    addTask("U", "u.bin").endGps = WeekStart + 300;
    EXPECT_EQ(match().first, "T") << "that one's file doesn't hold the whole flight";
    project.files.back().endGps = WeekStart + 300;
    flight().taskId.clear();
    EXPECT_EQ(match(), Match("", "存在多个轨迹候选，请在架次管理中指定"));
}

TEST_F(DronePhotos, TakeWhatTheirTrajectoryLacksFromOthersOfTheSameRover)
{
    writeMrk(MrkLine("1", 100.1) + MrkLine("2", 100.5) + MrkLine("3", 101.1) + MrkLine("4", 120));
    for (const char* name : {"F1/DJI_0002_V.JPG", "F1/DJI_0003_V.JPG", "F1/DJI_0004_V.JPG"})
        folder.write(name, JqTest::DronePhoto());
    project.tasks[0].endGps = WeekStart + 100.6;
    BaselineTask next = project.tasks[0];
    next.id = "next";
    std::tie(next.startGps, next.endGps) = std::pair(WeekStart + 101, WeekStart + 110);
    next.hasResult = false;
    project.tasks.push_back(next);

    std::vector<std::string> taskIds;
    ASSERT_EQ(PrepareDronePhotoComputation(project, taskIds), "");
    EXPECT_THAT(taskIds, ElementsAre("next"));
    project.tasks[1].state = "失败";
    ASSERT_EQ(PrepareDronePhotoComputation(project, taskIds), "");
    EXPECT_THAT(taskIds, ElementsAre());
    writeTrajectory({{0, 1}, {0.2, 1}, {0.4, 1}, {0.6, 1}});
    ASSERT_EQ(compute(), "");
    EXPECT_EQ(flight().message, "照片计算完成，2 个曝光点没有轨迹数据");

    project.tasks[1].hasResult = true;
    project.tasks[1].outputDirectory = folder.utf8Path("more");
    writeTrajectory({{1, 1}, {1.2, 1}, {1.4, 1}}, "more");
    EXPECT_FALSE(DronePhotoState(project).photoResultsCurrent);
    ASSERT_EQ(compute(), "");
    EXPECT_EQ(flight().message, "照片计算完成，1 个曝光点没有轨迹数据");
    EXPECT_EQ(flight().photos.at(2).message, "固定解；照片精度待检核");
    EXPECT_NEAR(flight().photos[2].sourceCartesian[0] - flight().photos[1].sourceCartesian[0], 0.6,
                1e-3);
    EXPECT_EQ(flight().photos.at(3).message, "曝光时间超出轨迹范围");
    EXPECT_TRUE(DronePhotoState(project).photoResultsCurrent);
    writeTrajectory({{1, 1}, {1.2, 2}, {1.4, 1}}, "more");
    EXPECT_FALSE(DronePhotoState(project).photoResultsCurrent);
}

TEST_F(DronePhotos, TheirSignatureKeepsItsStoredForm)
{
    project.tasks[0].inputSignature = "in";
    project.tasks[0].outputVersion = "out";
    project.projection.sevenForward.Km = 0.1;
    flight().photoDirectory = folder.utf8Path("one");
    QFile photo(folder.write("one/照.jpg", "abc"));
    ASSERT_TRUE(photo.open(QIODevice::Append));
    photo.setFileTime(QDateTime::fromMSecsSinceEpoch(1714262400123), QFile::FileModificationTime);

    const QByteArray bytes = "drone-photo-2Tinout" + folder.read("out/trajectory.pos") +
                             folder.read("F1/a.MRK") +
                             "1;114;0;500000;0;0;0;0;6378137;298.25722210100002;3;0;1;0;1;1;0;"
                             "6378137;298.25722210100002;0;0;0;1;0;0;0;0;0;0;0;"
                             "0;0;0;0;0;0;0.10000000000000001;照.jpg3;1714262400123;";
    EXPECT_EQ(DronePhotoInputSignature(project, flight()),
              QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex().toStdString());
}

TEST_F(DronePhotos, GoStaleWithAnyInput)
{
    const std::function<void()> changes[] = {
        [&] { project.tasks[0].outputVersion += "x"; }, [&] { writeTrajectory({{0, 1}, {1, 1}}); },
        [&] { writeMrk(MrkLine("1", 100.2)); },         [&] { folder.write("F1/notes.txt", {}); },
        [&] { project.projection.falseNorthing = 1; },
    };
    const auto longAgo = std::filesystem::file_time_type::clock::now() - std::chrono::hours(1);
    DroneSignatureCache cache;
    EXPECT_EQ(DronePhotoState(project, &cache), (DronePhotoFlags{true, false, false}));
    EXPECT_EQ(CheckDronePhotoExport(project), "暂无照片成果，请先计算");
    std::filesystem::last_write_time(folder.utf8Path("F1"), longAgo);
    for (const auto& change : changes) {
        ASSERT_EQ(compute(), "");
        EXPECT_EQ(DroneFlightStatusText(project, flight(), &cache), "照片已计算；照片计算完成");
        change();
        EXPECT_EQ(DronePhotoState(project, &cache), (DronePhotoFlags{true, true, false}));
        EXPECT_EQ(CheckDronePhotoExport(project), "存在过期照片成果，请先重新计算");
    }
}

TEST_F(DronePhotos, FollowTheCoordinateSettings)
{
    ASSERT_EQ(compute(), "");
    Project after = project;
    after.projection.centralMeridian = 115;
    ASSERT_EQ(RefreshDronePhotosAfterSettingsChange(project, after), "");
    EXPECT_THAT(after.droneFlights[0].photos[0].coordinate, Pointwise(DoubleNear(1e-4), On115));
    EXPECT_TRUE(DronePhotoState(after).photoResultsCurrent);

    after = project;
    after.sourceEllipsoid.semiMajorAxis += 100;
    ASSERT_EQ(RefreshDronePhotosAfterSettingsChange(project, after), "");
    EXPECT_NEAR(after.droneFlights[0].photos[0].sourceGeodetic[2], On114[2] - 100, 0.2);

    after = project;
    after.projection.configured = false;
    EXPECT_EQ(RefreshDronePhotosAfterSettingsChange(project, after),
              "照片坐标自动更新失败：请先在工程设置中填写目标投影参数");
    EXPECT_EQ(after.droneFlights, project.droneFlights);
    folder.write("F1/notes.txt", {}); // stale photos are left alone
    EXPECT_EQ(RefreshDronePhotosAfterSettingsChange(project, after), "");
}

TEST_F(DronePhotos, PreparationNamesWhatIsMissing)
{
    std::vector<std::string> taskIds;
    const auto prepare = [&] { return PrepareDronePhotoComputation(project, taskIds); };
    EXPECT_EQ(prepare(), "");
    EXPECT_TRUE(taskIds.empty());
    project.droneFlights.push_back(flight());
    folder.write("out/trajectory.pos", {});
    EXPECT_EQ(prepare(), "");
    EXPECT_THAT(taskIds, ElementsAre("T"));
    project.tasks[0].processingEnabled = false;
    EXPECT_EQ(prepare(), "a.MRK：关联轨迹任务已停用，请先启用基线处理。");
    flight().photoDirectory = folder.utf8Path("out");
    EXPECT_EQ(prepare(), "a.MRK：照片目录不存在或没有照片，请在架次管理中指定。");
    writeMrk({});
    EXPECT_EQ(prepare(), "a.MRK：MRK 缺失、为空或有无法解析的曝光记录，请检查。"
                         "不再需要的架次可以在架次管理中移除。");
}

TEST_F(DronePhotos, AreExportedEastFirst)
{
    flight().photos = {
        {.path = "/a,b.jpg",
         .status = 1,
         .valid = true,
         .hasPose = true,
         .yaw = 1.5,
         .pitch = -90,
         .coordinate = {1, 2, 3}},
        {.path = "/c.jpg", .status = 2, .valid = true, .coordinate = {4, 5, 6}},
        {.key = "7"},
    };
    ASSERT_EQ(WriteDronePhotoPositions(project, folder.utf8Path("pos.csv")), "");
    EXPECT_EQ(
        folder.read("pos.csv"),
        "\"/a,b.jpg\",2.0000,1.0000,3.0000,1.5000000000,-90.0000000000,0.0000000000,0.03,0.06,1\n"
        "/c.jpg,5.0000,4.0000,6.0000,0.0000000000,0.0000000000,0.0000000000,0.20,0.30,0\n"
        "7,0.0000,0.0000,0.0000,0.0000000000,0.0000000000,0.0000000000,5.00,10.00,-1\n");
    EXPECT_EQ(WriteDronePhotoPositions(project, folder.utf8Path("no/pos.csv")),
              "无法创建照片成果文件");
}

} // namespace
