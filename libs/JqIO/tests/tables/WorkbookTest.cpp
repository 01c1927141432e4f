#include "tables/Workbook.h"

#include "TestFiles.h"
#include "tables/LocalTableFileRepository.h"
#include "tables/TableFileWriter.h"

#include <gmock/gmock.h>
#include <private/qzipreader_p.h>
#include <private/qzipwriter_p.h>
#include <xlsxdocument.h>

#include <cmath>

using namespace JqIO;
using Rows = std::vector<std::vector<std::string>>;

TEST(Workbook, ValuesComeBackAndTextIsNeverAFormula)
{
    const JqTest::TempFolder folder;
    Workbook book;
    Worksheet& sheet = book.AddSheet("往测");
    book.AddSheet("高差统计").WriteNumber(3, 2, -0.00001);
    sheet.WriteText(1, 1, "=1+1");
    sheet.WriteText(1, 2, "007");
    sheet.WriteNumber(2, 1, 3457826.3202);
    sheet.WriteFormula(2, 2, "=A2*2", 6915652.6404);
    sheet.WriteFormula(2, 3, "=A2-A2", 0);
    sheet.WriteRichText(3, 1, {{"往测自", {}}, {"   ", {.underline = true}}, {"至", {}}});
    ASSERT_TRUE(book.Save(folder.path("a.xlsx")));

    const auto loaded = Workbook::Load(folder.path("a.xlsx"));
    ASSERT_TRUE(loaded);
    const Worksheet& back = loaded->Sheets().at(0);
    EXPECT_EQ(back.Text(1, 1), "=1+1");
    EXPECT_EQ(back.Formula(1, 1), "");
    EXPECT_EQ(back.Text(1, 2), "007");
    EXPECT_EQ(back.Text(2, 1), "3457826.3202");
    EXPECT_EQ(back.Formula(2, 2), "=A2*2");
    EXPECT_EQ(back.Number(2, 2), 6915652.6404);
    EXPECT_EQ(back.Number(2, 3), 0);
    EXPECT_EQ(back.Text(3, 1), "往测自   至");
    EXPECT_EQ(back.Number(9, 9), std::nullopt);
    EXPECT_EQ(loaded->FindSheet("高差统计")->Text(3, 2), "-0.00001");
}

TEST(Workbook, LayoutReachesTheFile)
{
    const JqTest::TempFolder folder;
    const CellFormat format{.fontName = "宋体",
                            .fontSize = 10,
                            .horizontal = HorizontalAlignment::Right,
                            .vertical = VerticalAlignment::Center,
                            .wrapText = true,
                            .borders = {.left = BorderLine::Hair},
                            .numberFormat = "0.000"};
    Workbook book;
    Worksheet& sheet = book.AddSheet();
    sheet.Merge({1, 1, 1, 2});
    sheet.Merge({1, 1, 1, 2});
    sheet.WriteNumber(1, 1, 1.23456);
    sheet.SetFormat(1, 1, format);
    sheet.SetFormat(1, 2, format);
    sheet.SetColumnWidth(1, 4.78);
    sheet.SetColumnWidth(2, 13);
    sheet.SetRowHeight(1, 18);
    ASSERT_TRUE(book.Save(folder.path("a.xlsx")));

    QXlsx::Document file(folder.path("a.xlsx"));
    EXPECT_EQ(file.read(1, 1).toDouble(), 1.23456);
    for (const int column : {1, 2}) {
        const QXlsx::Format saved = file.cellAt(1, column)->format();
        EXPECT_EQ(saved.fontName(), "宋体");
        EXPECT_EQ(saved.fontSize(), 10);
        EXPECT_EQ(saved.horizontalAlignment(), QXlsx::Format::AlignRight);
        EXPECT_EQ(saved.verticalAlignment(), QXlsx::Format::AlignVCenter);
        EXPECT_TRUE(saved.textWrap());
        EXPECT_EQ(saved.leftBorderStyle(), QXlsx::Format::BorderHair);
        EXPECT_EQ(saved.rightBorderStyle(), QXlsx::Format::BorderNone);
        EXPECT_EQ(saved.numberFormat(), "0.000");
    }
    EXPECT_EQ(file.currentWorksheet()->mergedCells().size(), 1);
    EXPECT_EQ(file.columnWidth(1), 4.78);
    EXPECT_EQ(file.columnWidth(2), 13);
    EXPECT_EQ(file.rowHeight(1), 18);
}

TEST(Workbook, AFullDiskKeepsTheOldBook)
{
    const JqTest::TempFolder folder;
    const QString path = folder.write("a.xlsx", "old");
    {
        const JqTest::FullDisk full(500);
        EXPECT_FALSE(SaveTextWorkbook(path, {{"a"}}));
    }
    EXPECT_EQ(folder.read("a.xlsx"), "old");
}

TEST(TableReader, ReadsTheUsedRangeOfTheFirstSheet)
{
    const JqTest::TempFolder folder;
    Workbook book;
    Worksheet& sheet = book.AddSheet("b");
    book.AddSheet("a").WriteText(1, 1, "other");
    sheet.WriteText(2, 2, " “点1” ");
    sheet.WriteNumber(2, 4, 40000000);
    sheet.WriteText(3, 2, " ");
    sheet.WriteFormula(5, 3, "=1+1", 2);
    ASSERT_TRUE(book.Save(folder.path("a.XLSX")));

    const auto result = LocalTableFileRepository::Read(folder.utf8Path("a.XLSX"));
    EXPECT_EQ(result.cells, (Rows{{"点1", "", "40000000"}, {"", "2", ""}}));
    EXPECT_EQ(result.message, "xlsx 文件已读取 " + result.path + ", rows=2");
}

/// A workbook with one sheet, as a script would write it: with a part that is named in another
/// case, and one that is left out.
void WriteForeignBook(const QString& path, const QByteArray& sheet)
{
    const QByteArray kinds = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
    const auto link = [&](const char* kind, const char* target,
                          const QByteArray& others = {}) -> QByteArray {
        return "<Relationships><Relationship Id=\"r1\" Type=\"" + kinds + kind + "\" Target=\"" +
               target + "\"/>" + others + "</Relationships>";
    };
    QZipWriter zip(path);
    zip.addFile("[Content_Types].xml", "<Types/>");
    zip.addFile("_rels/.rels", link("/officeDocument", "xl/workbook.xml"));
    zip.addFile("xl/_rels/workbook.xml.rels",
                link("/worksheet", "/xl/worksheets/s.xml",
                     "<Relationship Id=\"r2\" Type=\"" + kinds +
                         "/styles\" Target=\"Styles.xml\"/>"
                         "<Relationship Id=\"r3\" Type=\"" +
                         kinds + "/sharedStrings\" Target=\"texts.xml\"/>"));
    zip.addFile("xl/styles.xml", "<styleSheet><cellXfs><xf numFmtId='0'/><xf numFmtId='46'/>"
                                 "</cellXfs></styleSheet>");
    zip.addFile("xl/workbook.xml", "<workbook xmlns:r='" + kinds +
                                       "'><sheets><sheet name='S' r:id='r1'/></sheets></workbook>");
    zip.addFile("xl/worksheets/s.xml", "<worksheet><dimension ref='A1'/>" + sheet + "</worksheet>");
    zip.close();
}

/// The archive as writers make it that don't know in advance how large it gets.
QByteArray WithWideSizes(const QString& path)
{
    const auto append = [](QByteArray& bytes, auto... numbers) {
        (bytes.append(reinterpret_cast<const char*>(&numbers), sizeof(numbers)), ...);
    };
    constexpr quint16 none = 0;
    constexpr quint16 version = 45;
    constexpr quint32 inExtras = 0xFFFFFFFF;
    const QZipReader source(path);
    QByteArray archive;
    QByteArray directory;
    for (const auto& part : source.fileInfoList()) {
        const QByteArray name = part.filePath.toUtf8();
        const quint16 nameSize = name.size();
        const quint64 start = archive.size();
        archive += "PK\3\4";
        append(archive, version, none, none, none, none, part.crc, inExtras, inExtras, nameSize,
               quint16(20));
        archive += name;
        append(archive, quint16(1), quint16(16), part.size, part.size);
        archive += source.fileData(part.filePath);
        directory += "PK\1\2";
        append(directory, version, version, none, none, none, none, part.crc, inExtras, inExtras,
               nameSize, quint16(28), none, none, none, none, none, inExtras);
        directory += name;
        append(directory, quint16(1), quint16(24), part.size, part.size, start);
    }
    const quint64 count = source.count();
    const quint64 directorySize = directory.size();
    const quint64 directoryAt = archive.size();
    const quint64 endAt = directoryAt + directorySize;
    archive += directory + "PK\6\6";
    append(archive, quint64(44), version, version, none, none, none, none, count, count,
           directorySize, directoryAt);
    archive += "PK\6\7";
    append(archive, none, none, endAt, quint32(1));
    archive += "PK\5\6";
    append(archive, none, none, quint16(0xFFFF), quint16(0xFFFF), inExtras, inExtras, none);
    return archive;
}

TEST(TableReader, ReadsWorkbooksOfOtherWriters)
{
    const QByteArray far = "<row r='2'><c r='XFD2'><v>1</v></c></row>";
    const struct {
        QByteArray sheet;
        Rows rows;
    } cases[] = {
        {"<sheetData><row r='1'><c t='inlineStr' r='A1'><is><t>007</t></is></c>"
         "<c r='B1'><v>39.299999999999997</v></c><c r='C1'><v>1E-3</v></c>"
         "<c r='D1' s='1'><v>1.5</v></c></row></sheetData>",
         {{"007", "39.3", "0.001", "36:00:00"}}},
        {"<sheetData><row><c><v>1</v></c><c><v>2</v></c></row><row><c><v>3</v></c></row>"
         "</sheetData>",
         {{"1", "2"}, {"3", ""}}},
        {"<cols><col min='1' max='2147483647' width='9'/></cols><sheetData><row r='1'>"
         "<c r='A1'><v>1</v></c></row>" +
             far + "</sheetData>",
         {{"1"}}},
    };
    const JqTest::TempFolder folder;
    for (const auto& c : cases) {
        WriteForeignBook(folder.path("a.xlsx"), c.sheet);
        folder.write("wide.xlsx", WithWideSizes(folder.path("a.xlsx")));
        for (const char* file : {"a.xlsx", "wide.xlsx"})
            EXPECT_EQ(LocalTableFileRepository::Read(folder.utf8Path(file)).cells, c.rows)
                << file << c.sheet.toStdString();
    }
}

TEST(TableReader, RefusesWorkbooksThatFillTheMemoryOrMissTheirTexts)
{
    const JqTest::TempFolder folder;
    for (const QByteArray& sheet :
         {QByteArray(70 << 20, ' '),
          QByteArray("<a>").repeated(200) + QByteArray("</a>").repeated(200),
          QByteArray("<sheetData><row><c r='XFE1'><v>1</v></c></row></sheetData>"),
          QByteArray("<sheetData><row><c t='s'><v>0</v></c></row></sheetData>")}) {
        WriteForeignBook(folder.path("a.xlsx"), sheet);
        EXPECT_FALSE(LocalTableFileRepository::Read(folder.utf8Path("a.xlsx")).success)
            << sheet.left(30).toStdString();
    }
}

TEST(TableWriter, CsvUnderAWorkbooksNameIsAWorkbook)
{
    const JqTest::TempFolder folder;
    const QByteArray csv = "\xEF\xBB\xBF桩号,X\r\n\"K0,5\",12.300\r\n";
    for (const char* name : {"a.csv", "a.xlsx", "A.XLSX"}) {
        ASSERT_EQ(SaveCsvText(folder.path(name), csv), SaveOutcome::Saved);
        EXPECT_EQ(LocalTableFileRepository::Read(folder.utf8Path(name)).cells,
                  (Rows{{"桩号", "X"}, {"K0,5", "12.300"}}))
            << name;
    }
    EXPECT_EQ(folder.read("a.csv"), csv);
}

TEST(TableReader, ADamagedWorkbookIsNeverReadInPart)
{
    QList<QStringList> points;
    for (int i = 0; i < 500; ++i)
        points.append({QString("P%1").arg(i), QString::number(30 + std::sin(i), 'f', 9)});
    const JqTest::TempFolder folder;
    ASSERT_TRUE(SaveTextWorkbook(folder.path("a.xlsx"), points));
    const Rows sound = LocalTableFileRepository::Read(folder.utf8Path("a.xlsx")).cells;
    ASSERT_EQ(sound.size(), 500);

    const QByteArray bytes = folder.read("a.xlsx");
    int refused = 0;
    for (int i = 0; i < 200; ++i) {
        QByteArray damaged = bytes;
        damaged[bytes.size() * i / 200] ^= char(1 << i % 8);
        folder.write("damaged.xlsx", damaged);
        const auto table = LocalTableFileRepository::Read(folder.utf8Path("damaged.xlsx"));
        EXPECT_TRUE(!table.success || table.cells == sound) << i;
        refused += !table.success;
    }
    EXPECT_GT(refused, 100);
}

TEST(TableReader, AnglesThatASpreadsheetTookForTimesComeAsTyped)
{
    const struct {
        double value;
        const char *format, *text;
    } cases[] = {
        {1.32508884930556, "[h]:mm:ss", "31:48:07.67658"},
        {0.325, "mm:ss.0", "7:48:00"},
        {4.99999999999999, "h:mm", "120:00:00"},
        {-1.5, "[$-804][h]\"时\"mm\"分\"", "-36:00:00"},
        {45000.5, "yyyy/m/d h:mm", "45000.5"},
        {31.5, "0.00\"h\"", "31.5"},
    };
    const JqTest::TempFolder folder;
    Workbook book;
    Worksheet& sheet = book.AddSheet();
    for (int row = 0; const auto& c : cases)
        sheet.WriteNumber(++row, 1, c.value, {.numberFormat = c.format});
    ASSERT_TRUE(book.Save(folder.path("a.xlsx")));
    const auto table = LocalTableFileRepository::Read(folder.utf8Path("a.xlsx"));
    ASSERT_EQ(table.rows, int(std::size(cases)));
    for (int row = 0; const auto& c : cases)
        EXPECT_EQ(table.cells[row++][0], c.text) << c.format;
}

TEST(TableReader, SaysWhyThereIsNoTable)
{
    const JqTest::TempFolder folder;
    ASSERT_TRUE(SaveTextWorkbook(folder.path("empty.xlsx"), {}));
    folder.write("cut.xlsx", folder.read("empty.xlsx").left(500));
    folder.write("text.xlsx", "a,b");
    Workbook second;
    second.AddSheet("封面").SetFormat(1, 1, {.wrapText = true});
    second.AddSheet("成果").WriteText(1, 1, "P1");
    ASSERT_TRUE(second.Save(folder.path("second.xlsx")));
    constexpr char notOpened[] = "xlsx 文件无法打开，请在表格软件中打开后另存为 xlsx 或 csv";
    const struct {
        std::string path;
        bool success;
        const char* message;
    } cases[] = {
        {"", false, "表格文件路径为空"},
        {folder.utf8Path(), false, "表格文件不存在"},
        {folder.utf8Path("cut.xlsx"), false, notOpened},
        {folder.utf8Path("text.xlsx"), false, notOpened},
        {folder.utf8Path("second.xlsx"), false, "第一个工作表是空的，请把要读的工作表移到最前面"},
        {folder.utf8Path("empty.xlsx"), true, "xlsx 文件已读取 空表"},
    };
    for (const auto& c : cases) {
        const auto result = LocalTableFileRepository::Read(c.path);
        EXPECT_EQ(result.success, c.success) << c.path;
        EXPECT_EQ(result.message, c.message);
    }
}
