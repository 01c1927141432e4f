#include "TestFiles.h"
#include "files/TextFile.h"
#include "tables/LocalTableFileRepository.h"

#include <gtest/gtest.h>

using JqIO::LocalTableFileRepository;

namespace {

using JqDomain::TextRow;
using Rows = JqDomain::TextRows;

TEST(TextTable, ReadsTextByTheLine)
{
    const JqTest::TempFolder folder;
    folder.write("a.txt", "\xB5\xE3"
                          "1, 2 ,,\"a,b\"\r\n  \r\n\"P2\"\t3   4\r\n"
                          "P3\xA3\xAC"
                          "5\xA3\xAC 6\nP4\xA3\xACx 7 8\n,,\n\x1A");
    const auto result = LocalTableFileRepository::Read(folder.utf8Path("a.txt"));
    EXPECT_TRUE(result.success);
    EXPECT_EQ(
        result.cells,
        (Rows{{"点1", "2", "", "a,b"}, {"P2", "3", "4"}, {"P3", "5", "6"}, {"P4，x", "7", "8"}}));
    EXPECT_EQ(result.columns, 4);
}

TEST(TextTable, CommasPartValuesThatHoldBlanks)
{
    const JqTest::TempFolder folder;
    for (const TextRow& row : {TextRow{"CP01", "45 29 02.3", "109 36 02.0"},
                               {"CP01", "N45° 29′ 02.3″", "E109° 36′ 02.0″", "45.6"},
                               {"1", "2544101.865", "387514.278", "46.705", "2024 05 10 12 00 39"}})
        for (const char* comma : {",", ", ", "，"}) {
            QStringList cells;
            for (const std::string& cell : row)
                cells << QString::fromStdString(cell);
            folder.write("a.txt", cells.join(comma).toUtf8());
            EXPECT_EQ(LocalTableFileRepository::Read(folder.utf8Path("a.txt")).cells, Rows{row});
        }
    folder.write("a.txt", "王庄,1 3456.1 5678.2\nK2 3456.1 5678.2 45.6 路口,2号楼\n"
                          "K3 3456 5678 45 2号楼,东侧\n");
    EXPECT_EQ(LocalTableFileRepository::Read(folder.utf8Path("a.txt")).cells,
              (Rows{{"王庄,1", "3456.1", "5678.2"},
                    {"K2", "3456.1", "5678.2", "45.6", "路口,2号楼"},
                    {"K3", "3456", "5678", "45", "2号楼,东侧"}}));
}

TEST(TextTable, TabsPartCellsOrAlignThem)
{
    const struct {
        const char* table;
        QByteArray text;
        Rows rows;
    } cases[] = {
        // A spreadsheet saves one tab between cells, and some of these are empty.
        {"no x at P1",
         "点名\tX\tY\tH\nP1\t\t500123\t40\nP2\t3456\t500124\t41\n",
         {{"点名", "X", "Y", "H"}, {"P1", "", "500123", "40"}, {"P2", "3456", "500124", "41"}}},
        {"empty cells anywhere, names with blanks",
         "点名\tB\tL\tH\tx\ty\th\r\nGPS 02\t31.25\t117\t40\t\t\t42\r\n"
         "北 山\t31 15 40\t117\t\t1\t2\t\r\nBM 3\t\t\t\t\t\t25\r\n\t1\t2\t3\t\t\t\r\n\t\t\t\t\t\t\r\n",
         {{"点名", "B", "L", "H", "x", "y", "h"},
          {"GPS 02", "31.25", "117", "40", "", "", "42"},
          {"北 山", "31 15 40", "117", "", "1", "2"},
          {"BM 3", "", "", "", "", "", "25"},
          {"", "1", "2", "3"}}},
        {"no header",
         "GPS 01\t3456\t5678\nGPS 02\t3457\t5679\nGPS 03\t\t5680\n",
         {{"GPS 01", "3456", "5678"}, {"GPS 02", "3457", "5679"}, {"GPS 03", "", "5680"}}},
        {"below a title in the middle",
         "\t\t\t\t某工程\n点名\tX\tY\tH\nP1\t\t500123\t40\nP2\t3456\t500124\t41\n",
         {{"", "", "", "", "某工程"},
          {"点名", "X", "Y", "H"},
          {"P1", "", "500123", "40"},
          {"P2", "3456", "500124", "41"}}},
        {"only a title fills the first column alone",
         "某工程\t\t\t\t\nA1\t31\t117\t\t3456\nA2\t31\t\t40\t3456\n",
         {{"某工程"}, {"A1", "31", "117", "", "3456"}, {"A2", "31", "", "40", "3456"}}},
        {"no full line",
         "P1\t\t500123\t40\nP2\t3456\t\t41\n",
         {{"P1", "", "500123", "40"}, {"P2", "3456", "", "41"}}},
        {"an empty column ends the full line",
         "Name\tx\ty\th\t\nBM 3\t\t\t25\t\nGPS 1\t1\t2\t\tnew\n",
         {{"Name", "x", "y", "h"}, {"BM 3", "", "", "25"}, {"GPS 1", "1", "2", "", "new"}}},
        {"an editor has cut the tabs at the ends",
         "Name\tx\ty\th\nGPS 1 2\t1\nGPS 2\n",
         {{"Name", "x", "y", "h"}, {"GPS 1 2", "1"}, {"GPS", "2"}}},
        {"commas in cells",
         "点名\tX\tY\t备注\nP1\t\"3,456.5\"\t\t路口,东侧\nP2\t1\t2\t二级，稳，新，好\nP3，\t1，\t2\n"
         "P4\t1\t2\t二级,稳,新,好\n注：甲，乙\t\t\t\n",
         {{"点名", "X", "Y", "备注"},
          {"P1", "3,456.5", "", "路口,东侧"},
          {"P2", "1", "2", "二级，稳，新，好"},
          {"P3", "1", "2"},
          {"P4", "1", "2", "二级,稳,新,好"},
          {"注：甲，乙"}}},
        // People align columns with as many tabs as it takes.
        {"after short names and numbers",
         "Name\tx\ty\th\nA\t\t3456\t5678\t20\nLongname\t3456\t56\t\t20\nB\t1  2\n",
         {{"Name", "x", "y", "h"},
          {"A", "3456", "5678", "20"},
          {"Longname", "3456", "56", "20"},
          {"B", "1", "2"}}},
        {"with a remark",
         "点名\tX\tY\tH\t备注\nK1\t\t1\t2\t3\t稳,新\nK2\t\t1\t2\t3\nK100+200\t1\t2\t\t3\n",
         {{"点名", "X", "Y", "H", "备注"},
          {"K1", "1", "2", "3", "稳,新"},
          {"K2", "1", "2", "3"},
          {"K100+200", "1", "2", "3"}}},
        {"only short names", "A\t\t1\t2\nB\t\t3\t4\n", {{"A", "", "1", "2"}, {"B", "", "3", "4"}}},
        {"three tabs",
         "A\t\t\t1\t2\nJust a long name\t1\t2\nLongname\t\t1\t2\n",
         {{"A", "1", "2"}, {"Just a long name", "1", "2"}, {"Longname", "1", "2"}}},
        {"all moved in", "\tA\t1\t2\n\tB\t3\t4\n", {{"", "A", "1", "2"}, {"", "B", "3", "4"}}},
        {"two between all, and a value lacks",
         "Name\t\tx\t\ty\nA\t\t1\t\t2\nB\t\t\t\t4\n",
         {{"Name", "", "x", "", "y"}, {"A", "", "1", "", "2"}, {"B", "", "", "", "4"}}},
        {"only at the ends",
         "A,1,2\t\t\t\nB 3 4\t\t\t\n点，5，6\t\t\t\n",
         {{"A", "1", "2"}, {"B", "3", "4"}, {"点", "5", "6"}}},
        {"behind commas", "点，\t1，\t2\nB,\t\t1,\t2\n", {{"点", "1", "2"}, {"B", "1", "2"}}},
        {"before commas, so that a spreadsheet keeps long numbers",
         "桩\t,1\t,2\t\nB\t,1\t,2\t\n\"C\t\",\"1\t\",\"2\t\"\n",
         {{"桩", "1", "2"}, {"B", "1", "2"}, {"C", "1", "2"}}},
    };
    const JqTest::TempFolder folder;
    for (const auto& c : cases)
        EXPECT_EQ(LocalTableFileRepository::Read(folder.write("a.txt", c.text).toStdString()).cells,
                  c.rows)
            << c.table;
}

TEST(TextTable, EmptyCellsStayInTheirColumnsInALargeTableToo)
{
    const JqTest::TempFolder folder;
    const Rows pair{{"P1", "", "500123", "40"}, {"P2", "3456", "", "41"}};
    QByteArray text;
    Rows expected;
    for (int i = 0; i < 4000; ++i) {
        text += "P1\t\t500123\t40\nP2\t3456\t\t41\n";
        expected.insert(expected.end(), pair.begin(), pair.end());
    }
    folder.write("a.txt", text);
    EXPECT_TRUE(LocalTableFileRepository::Read(folder.utf8Path("a.txt")).cells == expected);
}

TEST(TextTable, KeepsEveryRowInOrderWhereverItsEncodingShows)
{
    QString text;
    JqDomain::TextRows expected;
    for (int i = 0; i < 40000; ++i) {
        text += QString(i % 2 ? "P%1, 1.5 ,\r\n" : " P%1\t1.5  2\r").arg(i);
        expected.push_back({"P" + std::to_string(i), "1.5", i % 2 ? "" : "2"});
    }
    text += "\n\u3000\n桥头,3";
    expected.push_back({"桥头", "3"});

    const JqTest::TempFolder folder;
    for (const QByteArray& bytes :
         {text.toUtf8(), text.toUtf8().prepend("\xEF\xBB\xBF"), JqIO::EncodeGbk(text)}) {
        folder.write("table.txt", bytes);
        EXPECT_TRUE(LocalTableFileRepository::Read(folder.utf8Path("table.txt")).cells == expected);
    }
}

} // namespace
