#include "TestFiles.h"
#include "files/TextFile.h"
#include "levelling/ReverseLevelingFileRepository.h"
#include "levelling/TriangleHeightFileRepository.h"
#include "levelling/TriangleHeightService.h"
#include "tables/Workbook.h"
#include "tables/WorkbookPackage.h"

#include <QRegularExpression>

#include <gmock/gmock.h>

#include <array>

using namespace JqIO;
using namespace JqTest;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

enum { A = 1, B, C, D, E, F, G, H, I, J, K };

QByteArray Reading(const QByteArray& name, int side, const QByteArray& staff = "1.5")
{
    return "1," + name + ",0,1," + QByteArray::number(side) + ",30," + staff + '\n';
}

/// 60 m long and 0.5 m up.
QByteArray Station(const QByteArray& back, const QByteArray& fore)
{
    return Reading(back, 1).repeated(2) + Reading(fore, 2, "1.0").repeated(2);
}

class LevellingBook : public testing::Test {
protected:
    JqDomain::InputOutputPaths Paths(const QByteArray& input) const
    {
        return {folder.write("in.csv", input).toStdString(), folder.utf8Path("out/book.xlsx")};
    }
    Workbook Book() const { return Workbook::Load(folder.path("out/book.xlsx")).value(); }

    TempFolder folder;
    using Service = JqService::TriangleHeightService;
};

} // namespace

TEST_F(LevellingBook, ReadsGbkWithItsReadingsInAnyOrder)
{
    const QByteArray odd = "1,A,0,1,3,30,1.5\r1,A,0,1,1,30\r\n\n1,A,0,1,1,30,x\n";
    const QByteArray mixed =
        Reading("12", 2, "1.1") + Reading("起点", 1).repeated(2) + Reading("12", 2, "1.2");
    const QByteArray text =
        odd + mixed + Station("12", "基点甲").repeated(2) + Station("基点甲", "13");

    const auto file = Service::ReadDl502File(Paths(EncodeGbk(text)));

    ASSERT_EQ(file.stations.size(), 4u);
    EXPECT_EQ(file.stations[0].back2.pointName, "起点");
    EXPECT_EQ(file.stations[0].fore2.staffReading, 1.2);
    EXPECT_EQ(file.message, "DL502 数据文件解析完成，共 4 个测站，18 行数据。");
}

TEST_F(LevellingBook, ReadsDigitsCorrectedWithAChineseInputMethod)
{
    const auto file = Service::ReadDl502File(
        Paths(Reading("A", 1).repeated(2) + Reading("1", 2, "１．０") + Reading("1", 2, "1.0")));
    ASSERT_EQ(file.stations.size(), 1u);
    EXPECT_EQ(file.stations[0].fore1.staffReading, 1.0);
}

TEST_F(LevellingBook, RoundTripAgreesWithAComputationByHand)
{
    const auto result =
        Service::CreateRoundTripBook(Paths(ReadBytes(SamplePath("Jq/levelling/round-trip.csv"))));
    ASSERT_EQ(result.message, "DL502 往返手簿已生成，往测 3 站，返测 3 站，共 2 个测段。");

    const struct {
        const char* sheet;
        int row, column;
        double value;
        const char* formula;
    } cases[] = {
        {"往测", 10, C, 30.11, "=(C8+C9)/2"},    {"往测", 11, C, 0.42, "=C10-E10"},
        {"往测", 11, E, 0.42, "=C11"},           {"往测", 15, E, -0.16, "=E11+C15"},
        {"往测", 8, J, -0.0002, "=H8-I8"},       {"往测", 10, J, -0.0004, "=J8-J9"},
        {"往测", 10, K, 0.4214, "=(H10+I10)/2"}, {"返测", 12, A, 2, ""},
        {"返测", 14, H, 0.4653, "=H12-H13"},     {"高差统计", 3, B, 0.8864, ""},
        {"高差统计", 3, C, 0.8864, ""},          {"高差统计", 3, F, 143, ""},
        {"高差统计", 4, D, -0.0002, "=B4-C4"},   {"高差统计", 4, E, -0.9114, "=(B4+C4)/2"},
        {"高差汇总", 4, C, 0.4652, ""},          {"高差汇总", 5, G, 49.7, ""},
    };
    const Workbook book = Book();
    for (const auto& [name, row, column, value, formula] : cases) {
        SCOPED_TRACE(testing::Message() << name << " row " << row << " column " << column);
        EXPECT_NEAR(book.FindSheet(name)->Number(row, column).value(), value, 1e-9);
        EXPECT_EQ(book.FindSheet(name)->Formula(row, column), formula);
    }
    EXPECT_TRUE(book.FindSheet("返测")->Text(1, C).startsWith("返测自"));
}

TEST_F(LevellingBook, ALostReadingStopsItAtThatStation)
{
    const QByteArray next = Station("2", "B");
    const QByteArray cases[] = {
        Reading("1", 1).repeated(2) + Reading("2", 2) + next,
        Reading("1", 1) + Reading("2", 2).repeated(2) + next, // two of each side, but other names
    };
    for (const QByteArray& rest : cases)
        EXPECT_EQ(Service::CreateOneWayBook(Paths(Station("A", "1") + rest)).message,
                  "第 2 测站前后视读数不成对，请检查原始数据");
    EXPECT_EQ(Service::CreateRoundTripBook(Paths("")).message,
              "DL502 数据文件中未找到有效观测记录");
    EXPECT_EQ(Service::CreateRoundTripBook({"none.csv", folder.utf8Path("b.xlsx")}).message,
              "无法打开文件：none.csv");
    EXPECT_THAT(folder.files(), ElementsAre("in.csv"));
}

TEST_F(LevellingBook, ARoundTripThatLacksAnyReadingGivesNoBook)
{
    const QList<QByteArray> lines =
        ReadBytes(SamplePath("Jq/levelling/round-trip.csv")).trimmed().split('\n');
    for (const std::array order : {std::array{0, 1, 2, 3}, std::array{0, 2, 3, 1}}) {
        for (qsizetype lost = 0; lost < lines.size(); ++lost) {
            QList<QByteArray> rest;
            for (qsizetype i = 0; i < lines.size(); ++i)
                if (i != lost)
                    rest << lines[i / 4 * 4 + order[i % 4]];
            EXPECT_EQ(Service::CreateRoundTripBook(Paths(rest.join('\n'))).message,
                      "第 " + std::to_string(lost / 4 + 1) +
                          " 测站前后视读数不成对，请检查原始数据")
                << "line " << lost + 1;
        }
    }
    for (const int station : {1, 3, 5}) {
        QList<QByteArray> rest = lines;
        rest.remove(station * 4, 4);
        EXPECT_THAT(Service::CreateRoundTripBook(Paths(rest.join('\n'))).message,
                    HasSubstr("第 " + std::to_string(station) + " 测站没有返测，"));
    }
    EXPECT_THAT(folder.files(), ElementsAre("in.csv"));
}

TEST_F(LevellingBook, ReadingsThatContradictEachOtherAreNamed)
{
    const QByteArray first = Station("A", "1").repeated(2);
    const QByteArray typed =
        Reading("1", 1) + Reading("1", 1, "1.05") + Reading("B", 2).repeated(2);
    const QByteArray slipped = Reading("1", 1, "1.53").repeated(2) + Reading("B", 2).repeated(2);
    const QByteArray right = Reading("1", 1, "1.51").repeated(2) + Reading("B", 2).repeated(2);
    for (const QByteArray& wrong : {typed, slipped})
        EXPECT_THAT(Service::CreateRoundTripBook(Paths(first + right + wrong)).message,
                    HasSubstr("测站 2（1—B）的各次观测相差过大"));
    EXPECT_THAT(Service::CreateOneWayBook(Paths(Station("A", "1") + typed)).message,
                HasSubstr("测站 2（1—B）的各次观测相差过大"));
    EXPECT_THAT(Service::CreateOneWayBook(Paths(Station("A", "1") + right + slipped)).message,
                testing::Not(HasSubstr("相差过大"))); // given up, and measured again
    const QByteArray rough = Reading("1", 1).repeated(2) + Reading("B", 2).repeated(2);
    EXPECT_THAT(Service::CreateRoundTripBook(Paths(first + right + rough)).warnings, ElementsAre());
}

TEST_F(LevellingBook, TwoLinesInOneFileKeepTheirOwnStarts)
{
    const auto outAndBack = [](const QByteArray& a, const QByteArray& b) {
        return Station(a, b).repeated(2);
    };
    const auto expectTwoLines = [&](const std::string& message) {
        EXPECT_THAT(message, HasSubstr("共 2 个测段"));
        const auto segments = ReverseLevelingFileRepository::ReadSegments(Paths("").outputPath);
        ASSERT_EQ(segments.size(), 2u);
        EXPECT_EQ(segments[0].fromName + segments[0].toName, "BM1BM2");
        EXPECT_EQ(segments[1].fromName + segments[1].toName, "BM7BM8");
        EXPECT_NEAR(segments[1].heightDifference, 1, 1e-9);
    };
    expectTwoLines(Service::CreateOneWayBook(Paths(Station("BM1", "1") + Station("1", "BM2") +
                                                   Station("BM7", "1") + Station("1", "BM8")))
                       .message);
    expectTwoLines(
        Service::CreateRoundTripBook(Paths(outAndBack("BM1", "1") + outAndBack("1", "BM2") +
                                           outAndBack("BM7", "1") + outAndBack("1", "BM8")))
            .message);
}

TEST_F(LevellingBook, ARunThatBeginsWithTheForeReadingStartsAtItsBackPoint)
{
    const QByteArray back = Reading("BM2", 1), fore = Reading("1", 2, "1.0");
    ASSERT_TRUE(
        Service::CreateOneWayBook(Paths(fore + back + back + fore + Station("1", "BM1"))).success);
    const auto segments = ReverseLevelingFileRepository::ReadSegments(Paths("").outputPath);
    ASSERT_EQ(segments.size(), 1u);
    EXPECT_EQ(segments[0].fromName + segments[0].toName, "BM2BM1");
}

TEST_F(LevellingBook, EitherBookNamesTheOtherForAFileOfItsKind)
{
    const auto expectMarked = [&](const std::string& message, const char* station,
                                  const char* otherBook, int column) {
        EXPECT_THAT(message, HasSubstr(station));
        EXPECT_THAT(message, HasSubstr(otherBook));
        EXPECT_THAT(Book().FindSheet("高差统计")->Text(3, column).toStdString(),
                    HasSubstr(station));
    };
    const QByteArray way = Station("A", "1") + Station("1", "B");
    expectMarked(Service::CreateRoundTripBook(Paths(way + way)).message,
                 "第 1、2 测站的后视点或前视点不同", "请用 DL502 往测手簿", H);

    const QByteArray roundTrip = ReadBytes(SamplePath("Jq/levelling/round-trip.csv"));
    expectMarked(Service::CreateOneWayBook(Paths(roundTrip)).message, "测站 2（BM1—1）、4（1—BM2）",
                 "请用 DL502 往返手簿", D);
    EXPECT_NEAR(Book().FindSheet("高差统计")->Number(3, B).value(), 0.8864, 1e-9);
    EXPECT_NEAR(Book().FindSheet("高差统计")->Number(4, B).value(), -0.9113, 1e-9);
}

TEST_F(LevellingBook, APointNameNeverBecomesAFormula)
{
    ASSERT_TRUE(Service::CreateOneWayBook(Paths(Station("=1+1", "B"))).success);
    EXPECT_EQ(Book().FindSheet("往测")->Text(8, B), "=1+1");
    EXPECT_EQ(Book().FindSheet("往测")->Formula(8, B), "");
}

TEST_F(LevellingBook, NoOutputReplacesItsOwnInput)
{
    const std::string path = folder.path("in.csv").toStdString();
    const QByteArray readings = Station("A", "B").repeated(2);
    folder.write("in.csv", readings);
    const JqDomain::InputOutputPaths same{path, folder.utf8Path("./in.csv")};
    for (const std::string& message :
         {Service::CreateRoundTripBook(same).message, Service::CreateOneWayBook(same).message,
          Service::ConvertGt3ToHvs(same).message, Service::WriteObservationBook(same).message})
        EXPECT_EQ(message, "输出文件不能与输入文件相同");
    EXPECT_EQ(folder.read("in.csv"), readings);
}

TEST_F(LevellingBook, AFullDiskLeavesTheOldFilesWhole)
{
    const auto paths = Paths(Station("A", "B"));
    folder.write("out/book.xlsx", "old");
    {
        const FullDisk full(100);
        EXPECT_EQ(Service::CreateOneWayBook(paths).message, "Excel 手簿保存失败");
        EXPECT_EQ(JqIO::TriangleHeightFileRepository::SaveTextFile(
                      {paths.outputPath, std::string(200, 'x')})
                      .message,
                  "无法写入输出文件");
    }
    EXPECT_EQ(folder.read("out/book.xlsx"), "old");
    EXPECT_THAT(folder.files(), ElementsAre("in.csv", "out/book.xlsx"));
}

TEST_F(LevellingBook, SimulatedReadingsAreMarkedInTheFileAndOnEverySheet)
{
    using Reverse = ReverseLevelingFileRepository;
    const JqDomain::Dl502Station station{
        {"A", 35.27, 1.4}, {"A", 35.3, 1.4002}, {"B", 35, 1}, {"B", 35, 1}};
    const JqDomain::InputOutputPaths paths{
        Reverse::WriteSimulatedReadings(folder.utf8Path("in.csv"), std::vector(2, station)),
        folder.utf8Path("out/book.xlsx")};
    EXPECT_THAT(folder.read("in.csv").toStdString(),
                testing::StartsWith("模拟数据，非实测\n0001,A,0,1,1,35.27,1.40000,0.00000,\n"
                                    "0002,A,0,1,1,35.30,1.40020,0.00000,\n"
                                    "0003,B,0,1,2,35.00,1.00000,0.40010,\n"));

    const auto expectMarked = [&](const std::string& message) {
        EXPECT_THAT(message, HasSubstr("模拟数据，非实测"));
        const Workbook book = Book();
        for (const Worksheet& sheet : book.Sheets())
            EXPECT_TRUE((sheet.Text(1, A) + sheet.Text(1, C)).contains("模拟数据，非实测"))
                << sheet.Name().toStdString();
        EXPECT_EQ(Reverse::ReadSegments(paths.outputPath).at(0).fromName, "A");
    };
    expectMarked(Service::CreateRoundTripBook(paths).message);
    expectMarked(Service::CreateOneWayBook(paths).message);
}

TEST_F(LevellingBook, NoStationIsCutByAPageAndNoNameByItsColumn)
{
    QByteArray text;
    for (int i = 0; i < 40; ++i) {
        const QByteArray km = "DK12+" + QByteArray::number(100 + i);
        text += Station(km + "左",
                        i == 39 ? "GPS-BM101" : "DK12+" + QByteArray::number(101 + i) + "左");
    }
    ASSERT_TRUE(Service::CreateOneWayBook(Paths(text)).success);

    const QString sheet =
        WorkbookPackage(folder.read("out/book.xlsx")).Part("xl/worksheets/sheet1.xml");
    const QRegularExpression column("<col min=\"2\" max=\"2\" width=\"([0-9.]+)\"");
    EXPECT_GE(column.match(sheet).captured(1).toDouble(), 11) << "DK12+100左 has ten half widths";
    std::vector<int> pageEnds;
    for (const auto& page : QRegularExpression("<brk id=\"(\\d+)\"").globalMatch(sheet))
        pageEnds.push_back(page.captured(1).toInt());
    ASSERT_THAT(pageEnds, testing::SizeIs(testing::Ge(3)));
    for (const int row : pageEnds)
        EXPECT_EQ((row - 7) % 4, 0) << row;
}
