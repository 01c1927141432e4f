#include "files/AtomicFile.h"
#include "tables/Workbook.h"

#include <QBuffer>
#include <private/qzipwriter_p.h>

#include <algorithm>
#include <numeric>

namespace JqIO {
namespace {

constexpr qsizetype LongestText = 32'767; // a limit of the file format

std::string ColumnName(std::size_t column)
{
    std::string name;
    for (auto rest = column + 1; rest > 0; rest = (rest - 1) / 26)
        name.insert(name.begin(), char('A' + (rest - 1) % 26));
    return name;
}

/// Control characters have no place in XML.
void AppendEscaped(std::string& xml, const QString& text)
{
    for (const char c : text.toUtf8()) {
        if (c == '&')
            xml += "&amp;";
        else if (c == '<')
            xml += "&lt;";
        else if (c == '>')
            xml += "&gt;";
        else if (static_cast<unsigned char>(c) >= ' ' || c == '\t' || c == '\n')
            xml += c;
    }
}

/// Each column as wide as its longest text: a number that is cut still looks complete.
std::vector<double> ColumnWidths(const QList<QStringList>& rows, std::size_t columns)
{
    constexpr double least = 9, most = 80;
    std::vector<double> widths(columns, least);
    for (const QStringList& row : rows)
        for (std::size_t column = 0; const QString& text : row) {
            widths[column] = std::clamp(WidthOf(text), widths[column], most);
            ++column;
        }
    return widths;
}

std::string ColumnsXml(const std::vector<double>& widths)
{
    std::string xml;
    for (std::size_t column = 0; const double width : widths) {
        const std::string number = std::to_string(++column);
        xml += "<col min=\"" + number + "\" max=\"" + number + "\" width=\"" +
               std::to_string(width) + "\" customWidth=\"1\"/>";
    }
    return xml.empty() ? xml : "<cols>" + xml + "</cols>";
}

/// A table that is much wider than a page is printed along it, or its digits would be tiny.
const char* PageXml(const std::vector<double>& widths)
{
    constexpr double wide = 130;
    return std::accumulate(widths.begin(), widths.end(), 0.0) > wide
               ? "<pageSetup paperSize=\"9\" fitToHeight=\"0\" orientation=\"landscape\"/>"
               : "<pageSetup paperSize=\"9\" fitToHeight=\"0\"/>";
}

/// Made piece by piece: with millions of cells, each temporary text would count.
std::string SheetXml(const QList<QStringList>& rows, const std::vector<std::string>& columns)
{
    constexpr std::size_t usualCellSize = 70;
    std::string xml;
    xml.reserve((rows.size() + 1) * (columns.size() + 1) * usualCellSize);
    xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?><worksheet xmlns=\"http://schemas."
          "openxmlformats.org/spreadsheetml/2006/main\">"
          "<sheetPr><pageSetUpPr fitToPage=\"1\"/></sheetPr>";
    const std::vector<double> widths = ColumnWidths(rows, columns.size());
    xml.append(ColumnsXml(widths)).append("<sheetData>");
    for (std::size_t row = 0; const QStringList& cells : rows) {
        const std::string number = std::to_string(++row);
        xml.append("<row r=\"").append(number).append("\">");
        for (std::size_t column = 0; const QString& text : cells) {
            const std::string& name = columns[column++];
            if (text.isEmpty())
                continue;
            const bool hasOuterBlanks = text.front().isSpace() || text.back().isSpace();
            xml.append("<c r=\"").append(name).append(number).append("\" t=\"inlineStr\"><is><t");
            xml.append(hasOuterBlanks ? " xml:space=\"preserve\">" : ">");
            AppendEscaped(xml, text);
            xml.append("</t></is></c>");
        }
        xml.append("</row>");
    }
    xml.append("</sheetData>").append(PageXml(widths)).append("</worksheet>");
    return xml;
}

QByteArray Package(const std::string& sheet)
{
    const QByteArray head = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>";
    const QByteArray schemas = "http://schemas.openxmlformats.org/";
    const QByteArray relations = schemas + "officeDocument/2006/relationships";
    const auto link = [&](const char* kind, const char* target) {
        return head + "<Relationships xmlns=\"" + schemas +
               "package/2006/relationships\"><Relationship Id=\"rId1\" Type=\"" + relations + kind +
               "\" Target=\"" + target + "\"/></Relationships>";
    };
    const QByteArray type = "application/vnd.openxmlformats-officedocument.spreadsheetml.";
    QBuffer target;
    target.open(QIODevice::WriteOnly);
    QZipWriter zip(&target);
    zip.addFile("[Content_Types].xml",
                head + "<Types xmlns=\"" + schemas +
                    "package/2006/content-types\"><Default Extension=\"rels\" "
                    "ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
                    "<Override PartName=\"/xl/workbook.xml\" ContentType=\"" +
                    type +
                    "sheet.main+xml\"/><Override PartName=\"/xl/worksheets/sheet1.xml\" "
                    "ContentType=\"" +
                    type + "worksheet+xml\"/></Types>");
    zip.addFile("_rels/.rels", link("/officeDocument", "xl/workbook.xml"));
    zip.addFile("xl/workbook.xml",
                head + "<workbook xmlns=\"" + schemas + "spreadsheetml/2006/main\" xmlns:r=\"" +
                    relations +
                    "\"><sheets><sheet name=\"Sheet1\" sheetId=\"1\" r:id=\"rId1\"/></sheets>"
                    "<definedNames><definedName name=\"_xlnm.Print_Titles\" localSheetId=\"0\">"
                    "Sheet1!$1:$1</definedName></definedNames></workbook>");
    zip.addFile("xl/_rels/workbook.xml.rels", link("/worksheet", "worksheets/sheet1.xml"));
    zip.addFile("xl/worksheets/sheet1.xml",
                QByteArray::fromRawData(sheet.data(), qsizetype(sheet.size())));
    zip.close();
    return target.data();
}

} // namespace

bool SaveTextWorkbook(const QString& path, const QList<QStringList>& rows)
{
    std::vector<std::string> columns;
    for (const QStringList& row : rows) {
        const auto fits = [](const QString& text) { return text.size() <= LongestText; };
        if (row.size() > Worksheet::MostColumns || !std::ranges::all_of(row, fits))
            return false;
        while (std::ssize(columns) < row.size())
            columns.push_back(ColumnName(columns.size()));
    }
    return rows.size() <= Worksheet::MostRows &&
           SaveFile(path, Package(SheetXml(rows, columns))) == SaveOutcome::Saved;
}

} // namespace JqIO
