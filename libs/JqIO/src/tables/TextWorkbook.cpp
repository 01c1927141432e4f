#include "files/AtomicFile.h"
#include "tables/Workbook.h"

#include <QBuffer>
#include <private/qzipwriter_p.h>

#include <algorithm>

namespace JqIO {
namespace {

// The limits of the file format.
constexpr qsizetype MostRows = 1'048'576;
constexpr qsizetype MostColumns = 16'384;
constexpr qsizetype LongestText = 32'767;

QByteArray ColumnName(int column)
{
    QByteArray name;
    for (int rest = column + 1; rest > 0; rest = (rest - 1) / 26)
        name.prepend(char('A' + (rest - 1) % 26));
    return name;
}

/// Control characters have no place in XML.
void AppendEscaped(QByteArray& xml, const QString& text)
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

QByteArray SheetXml(const QList<QStringList>& rows, const std::vector<QByteArray>& columns)
{
    QByteArray xml = "<?xml version=\"1.0\" encoding=\"UTF-8\"?><worksheet xmlns=\"http://"
                     "schemas.openxmlformats.org/spreadsheetml/2006/main\"><sheetData>";
    for (qsizetype row = 0; row < rows.size(); ++row) {
        const QByteArray number = QByteArray::number(row + 1);
        xml += "<row r=\"" + number + "\">";
        for (qsizetype column = 0; column < rows[row].size(); ++column) {
            const QString& text = rows[row][column];
            if (text.isEmpty())
                continue;
            xml += "<c r=\"" + columns[column] + number + "\" t=\"inlineStr\"><is><t";
            xml +=
                text.front().isSpace() || text.back().isSpace() ? " xml:space=\"preserve\">" : ">";
            AppendEscaped(xml, text);
            xml += "</t></is></c>";
        }
        xml += "</row>";
    }
    return xml += "</sheetData></worksheet>";
}

QByteArray Package(const QByteArray& sheet)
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
                    "</workbook>");
    zip.addFile("xl/_rels/workbook.xml.rels", link("/worksheet", "worksheets/sheet1.xml"));
    zip.addFile("xl/worksheets/sheet1.xml", sheet);
    zip.close();
    return target.data();
}

} // namespace

bool SaveTextWorkbook(const QString& path, const QList<QStringList>& rows)
{
    std::vector<QByteArray> columns;
    for (const QStringList& row : rows) {
        const auto fits = [](const QString& text) { return text.size() <= LongestText; };
        if (row.size() > MostColumns || !std::ranges::all_of(row, fits))
            return false;
        while (std::ssize(columns) < row.size())
            columns.push_back(ColumnName(int(columns.size())));
    }
    return rows.size() <= MostRows &&
           SaveFile(path, Package(SheetXml(rows, columns))) == SaveOutcome::Saved;
}

} // namespace JqIO
