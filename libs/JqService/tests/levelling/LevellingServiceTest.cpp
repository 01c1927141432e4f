#include "TestFiles.h"
#include "levelling/ReverseLevelingService.h"
#include "levelling/StationBookReduction.h"
#include "levelling/TriangleHeightAlgorithm.h"
#include "levelling/TriangleHeightFileRepository.h"
#include "levelling/TriangleHeightService.h"
#include "tables/Workbook.h"

#include <gmock/gmock.h>

#include <random>

using namespace JqDomain;
using namespace JqTest;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

enum { A = 1, B, C, D, E, F, G, H, I, J, K, L };

class LevellingService : public testing::Test {
protected:
    std::string In(const QString& name) const { return folder.utf8Path(name); }
    std::string Write(const QString& name, const QByteArray& bytes) const
    {
        return folder.write(name, bytes).toStdString();
    }
    JqIO::Worksheet Sheet(const QString& file, int index) const
    {
        return JqIO::Workbook::Load(folder.path(file)).value().Sheets().at(index);
    }

    const std::string gt3 = SamplePath("Jq/levelling/traverse.GT3").toStdString();
    const TriangleHeightCorrection correction{true, 0.2};
    TempFolder folder;
    using Service = JqService::TriangleHeightService;
    using Reverse = JqService::ReverseLevelingService;
};

} // namespace

TEST_F(LevellingService, TheBookOfAGt3FileAgreesWithAComputationByHand)
{
    const auto result = Service::CreateBookFromGt3({gt3, In("book.xlsx"), correction});
    ASSERT_EQ(result.message, "三角高程手簿已生成，共 3 个测站，24 行数据。");
    EXPECT_THAT(result.logLines, ElementsAre());

    const auto stations = Sheet("book.xlsx", 0);
    EXPECT_EQ(stations.Text(6, D), "269°20′0.00″");
    EXPECT_EQ(stations.Text(5, L), "1081");
    EXPECT_EQ(stations.Text(9, L), "");
    EXPECT_NEAR(*stations.Number(5, K), -7.448547, 1e-6);
    EXPECT_NEAR(*stations.Number(7, K), 18.904519, 1e-6);
    EXPECT_NEAR(*stations.Number(19, J), 13.718777 - 4.814910, 1e-5);

    const auto segments = Reverse::ImportSegments(In("book.xlsx")).segments;
    ASSERT_EQ(segments.size(), 2u);
    EXPECT_EQ(segments[0].fromName + segments[0].toName + segments[1].toName, "BM1BM2BM3");
    EXPECT_NEAR(segments[0].heightDifference, 30.218643, 1e-6);
    EXPECT_NEAR(segments[0].distance, 1617.822052, 1e-6);
    EXPECT_NEAR(segments[1].heightDifference, -16.970779, 1e-6);
}

TEST_F(LevellingService, AGt3FileGivesTheSameBookThroughHvs)
{
    ASSERT_TRUE(Service::CreateBookFromGt3({gt3, In("direct.xlsx"), correction}).success);
    ASSERT_EQ(Service::ConvertGt3ToHvs({gt3, In("a.HVS")}).message,
              "F3 设站已转换为 HVS，stations=3, observations=24, warnings=0");
    ASSERT_TRUE(Service::CreateBookFromHvs({In("a.HVS"), In("hvs.xlsx"), correction}).success);

    for (const int index : {0, 1}) {
        const auto direct = Sheet("direct.xlsx", index), throughHvs = Sheet("hvs.xlsx", index);
        for (const auto& [at, cell] : direct.Cells())
            EXPECT_EQ(throughHvs.Text(at.row, at.column), cell.Text());
    }
}

TEST_F(LevellingService, NeitherTheOrderOfTheShotsNorSidePointsChangeATraverse)
{
    std::vector<std::string> log;
    const auto observed = JqIO::TriangleHeightFileRepository::ReadGt3Observations(gt3, log);
    std::mt19937 random(41);
    for (int run = 0; run < 100 && !HasFailure(); ++run) {
        SCOPED_TRACE(run);
        std::vector<TriangleHeightObservation> mixed;
        for (const auto& station : JqAlgorithm::SplitAtStations(observed)) {
            mixed.push_back(*station.record);
            const auto first = std::ssize(mixed);
            std::ranges::copy(station.shots, std::back_inserter(mixed));
            TriangleHeightObservation side{
                .pointName = "P5", .code = run % 2 ? "108" : "", .slopeDistance = 90};
            for (side.zenithAngle = 88; side.zenithAngle < (run % 3 ? 273 : 89);
                 side.zenithAngle += 184)
                mixed.push_back(side);
            std::shuffle(mixed.begin() + first, mixed.end(), random);
        }
        const auto sums = JqAlgorithm::SumBookSections(
            JqAlgorithm::TriangleHeightAlgorithm::ReduceBookStations(mixed, correction, log));
        ASSERT_EQ(sums.sections.size(), 2u);
        EXPECT_EQ(sums.sections[0].startPoint + sums.sections[0].endPoint, "BM1BM2");
        EXPECT_EQ(sums.sections[1].startPoint + sums.sections[1].endPoint, "BM3");
        EXPECT_NEAR(sums.sections[0].forward.heightDifference, 30.218643, 1e-3);
        EXPECT_NEAR(sums.sections[1].forward.heightDifference, -16.970779, 1e-3);
        EXPECT_THAT(sums.warnings, ElementsAre());
    }
}

TEST_F(LevellingService, AStationMeasuredAgainCountsOnceAndTheBookSaysSo)
{
    ASSERT_TRUE(Service::ConvertGt3ToHvs({gt3, In("a.HVS")}).success);
    const QByteArray text = folder.read("a.HVS");
    const qsizetype second = text.indexOf("STATION,Z2"), third = text.indexOf("STATION,Z3");
    const std::string twice =
        Write("b.HVS", QByteArray(text).insert(third, text.sliced(second, third - second)));

    const auto result = Service::CreateBookFromHvs({twice, In("book.xlsx"), correction});
    const std::string warning = "测站 Z2（1—BM2）为重测，先前的观测未计入";
    EXPECT_THAT(result.logLines, ElementsAre(warning));
    const auto sections = Sheet("book.xlsx", 1);
    EXPECT_EQ(sections.Text(3, D).toStdString(), warning);
    EXPECT_EQ(sections.Text(4, D), "");
    const auto segments = Reverse::ImportSegments(In("book.xlsx")).segments;
    ASSERT_EQ(segments.size(), 2u);
    EXPECT_NEAR(segments[0].heightDifference, 30.218643, 1e-6);
    EXPECT_NEAR(segments[1].heightDifference, -16.970779, 1e-6);
}

TEST_F(LevellingService, FilesWithoutUsableRecordsReplaceNothing)
{
    const std::string old = Write("old", "old"),
                      junk = Write("junk", "\n<name>P(1), ?</name>_1_,2_+<a>,3");
    const std::string oneFace = Write("left.HVS", "A,108,0,90,100,1.5\n");

    for (const std::string& input : {In("none"), junk})
        EXPECT_EQ(Service::ConvertGt3ToHvs({input, old}).message,
                  "GT3 文件解析失败或无有效观测数据");
    EXPECT_EQ(Service::CreateBookFromGt3({junk, old}).message, "GT3 文件解析失败或无有效观测数据");
    EXPECT_EQ(Service::CreateBookFromGt3({gt3, ""}).message, "F3 直出 Excel 输入或输出路径为空");
    EXPECT_EQ(Service::CreateBookFromHvs({junk, old}).message, "HVS 文件解析失败或无有效观测数据");
    const auto unreduced = Service::CreateBookFromHvs({oneFace, old});
    EXPECT_EQ(unreduced.message, "未能从 HVS 数据中构建出测站观测块");
    EXPECT_THAT(unreduced.logLines, testing::Contains(HasSubstr("目标 A")));
    const std::string sections = Write("road.csv", "桩号,序号,左距,右距,高程,宽\n"
                                                   "K1,1,-12,12,30,4\nK1,2,-8,200,31,4\n"
                                                   "K2,1,-12,15,30,4\nK2,2,-8,210,31,4\n");
    const auto refused = Service::CreateBookFromHvs({sections, old});
    EXPECT_EQ(refused.message, "未能从 HVS 数据中构建出测站观测块");
    EXPECT_THAT(refused.logLines, ElementsAre(HasSubstr("请核对所选文件")));
    EXPECT_EQ(folder.read("old"), "old");
}

TEST_F(LevellingService, HvsBecomesCalculationDataHeightsAndAnObservationBook)
{
    ASSERT_TRUE(Service::ConvertGt3ToHvs({gt3, In("a.HVS")}).success);
    ASSERT_TRUE(Service::ConvertHvsToCalculationData(
                    {In("a.HVS"), In("new/hh"), In("table"), correction, 2})
                    .success);
    ASSERT_TRUE(
        Service::CalculateTriangleHeights({In("new/hh"), In("detail"), In("summary"), correction})
            .success);
    EXPECT_EQ(folder.read("summary"), "BM1,BM2,30.2186,1.6178\nBM2,BM3,-16.9708,2.4625\n");

    EXPECT_EQ(folder.read("table").count(','), 18 * 14);
    EXPECT_EQ(Service::WriteObservationBook({In("table"), In("book.xlsx")}).stations, 18);
    const auto sheet = Sheet("book.xlsx", 0);
    EXPECT_EQ(sheet.Text(2, F), "盘左");
    EXPECT_EQ(sheet.Text(3, F), "90.4004");
}

TEST_F(LevellingService, TablesAreSavedDespiteABrokenLimitButNotAfterAFailedSave)
{
    const std::string data = Write("hh", "HH,A,0,B,0,0\nx,90,100,1\nx,90,100,0\n");

    EXPECT_EQ(Service::CalculateTriangleHeights({data, In("hh/detail"), In("summary")}).message,
              "无法创建输出目录");
    EXPECT_THAT(folder.files(), ElementsAre("hh"));

    const auto result = Service::CalculateTriangleHeights({data, In("detail"), In("summary")});
    EXPECT_FALSE(result.success);
    EXPECT_EQ(result.message, "三角高程计算存在错误, errors=1, warnings=0");
    EXPECT_THAT(folder.files(), ElementsAre("detail", "hh", "summary"));
}

TEST_F(LevellingService, ImportFallsBackOnOtherColumnsAndSaysWhatIsMissing)
{
    const auto import = [&](const QString& name, const QList<QStringList>& rows) {
        JqIO::Workbook book;
        auto& sheet = book.AddSheet(name);
        for (int row = 0; row < rows.size(); ++row)
            for (int column = 0; column < rows[row].size(); ++column)
                sheet.WriteText(row + 1, column + 1, rows[row][column]);
        EXPECT_TRUE(book.Save(folder.path("book.xlsx")));
        return Reverse::ImportSegments(In("book.xlsx"));
    };
    const auto segments =
        import("一标高差统计",
               {{"点号"}, {"A"}, {" "}, {"B", "-", "", "", "2.5", "0", "80"}, {"C", "1"}})
            .segments;
    ASSERT_EQ(segments.size(), 2u);
    EXPECT_EQ(segments[0].heightDifference, 2.5);
    EXPECT_EQ(segments[0].distance, 80);
    EXPECT_EQ(segments[1].distance, 100);

    const auto edited = import("高差统计", {{"点号", "高差", "距离"},
                                            {"A"},
                                            {"B", "2.5", "80", "", "", "", "已复核"},
                                            {"C", "约 3 m", "90"}})
                            .segments;
    ASSERT_EQ(edited.size(), 2u);
    EXPECT_EQ(edited[0].distance, 80);
    EXPECT_EQ(Reverse::CheckRequest({edited, In("a.csv")}), "第 2 行高差无效");

    EXPECT_EQ(import("其他", {{"x"}}).message, "未在 Excel 中找到【高差统计】工作表");
    EXPECT_EQ(import("高差统计", {{"点号"}}).message, "【高差统计】工作表中无数据行");
    EXPECT_THAT(import("高差统计", {{"点号"}, {"A"}}).message, HasSubstr("数据不足"));
    EXPECT_EQ(Reverse::ImportSegments(gt3).message, "无法打开 Excel 文件：" + gt3);
}
