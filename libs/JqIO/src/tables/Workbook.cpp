#include "tables/Workbook.h"

#include "FindRecord.h"
#include "files/AtomicFile.h"
#include "tables/SheetPages.h"

#include <QBuffer>
#include <QRegularExpression>
#include <private/qzipreader_p.h>
#include <private/qzipwriter_p.h>

#include <xlsxcellformula.h>
#include <xlsxdocument.h>
#include <xlsxrichstring.h>
#include <xlsxworkbook.h>

#include <algorithm>

namespace JqIO {
namespace {

using XlsxFormat = QXlsx::Format;

XlsxFormat ToXlsxFont(const CellFormat& format)
{
    XlsxFormat result;
    if (!format.fontName.empty())
        result.setFontName(QString::fromStdString(format.fontName));
    if (format.fontSize > 0)
        result.setFontSize(format.fontSize);
    if (format.underline)
        result.setFontUnderline(XlsxFormat::FontUnderlineSingle);
    if (format.superscript)
        result.setFontScript(XlsxFormat::FontScriptSuper);
    return result;
}

XlsxFormat ToXlsxFormat(const CellFormat& format)
{
    // In the order of our own enumerations.
    constexpr XlsxFormat::HorizontalAlignment horizontal[] = {
        XlsxFormat::AlignHGeneral, XlsxFormat::AlignLeft, XlsxFormat::AlignHCenter,
        XlsxFormat::AlignRight};
    constexpr XlsxFormat::VerticalAlignment vertical[] = {
        XlsxFormat::AlignBottom, XlsxFormat::AlignVCenter, XlsxFormat::AlignTop};
    constexpr XlsxFormat::BorderStyle lines[] = {XlsxFormat::BorderNone, XlsxFormat::BorderHair,
                                                 XlsxFormat::BorderThin};

    XlsxFormat result = ToXlsxFont(format);
    result.setHorizontalAlignment(horizontal[int(format.horizontal)]);
    result.setVerticalAlignment(vertical[int(format.vertical)]);
    result.setTextWrap(format.wrapText);
    result.setShrinkToFit(!format.wrapText); // centred text would lose both its ends
    result.setLeftBorderStyle(lines[int(format.borders.left)]);
    result.setRightBorderStyle(lines[int(format.borders.right)]);
    result.setTopBorderStyle(lines[int(format.borders.top)]);
    result.setBottomBorderStyle(lines[int(format.borders.bottom)]);
    if (!format.numberFormat.empty())
        result.setNumberFormat(QString::fromStdString(format.numberFormat));
    return result;
}

bool WriteCell(QXlsx::Worksheet& target, CellPosition at, const Cell& cell,
               const XlsxFormat& format)
{
    const auto* number = std::get_if<double>(&cell.value);
    if (!cell.formula.isEmpty())
        return target.writeFormula(at.row, at.column, cell.formula, format, number ? *number : 0);
    if (number)
        return target.writeNumeric(at.row, at.column, *number, format);
    if (const auto* runs = std::get_if<std::vector<TextRun>>(&cell.value); runs && !runs->empty()) {
        QXlsx::RichString text;
        for (const TextRun& run : *runs)
            text.addFragment(run.text, ToXlsxFont(run.format));
        return target.writeString(at.row, at.column, text, format);
    }
    const QString text = cell.Text();
    return text.isEmpty() ? target.writeBlank(at.row, at.column, format)
                          : target.writeString(at.row, at.column, text, format);
}

bool WriteSheet(QXlsx::Worksheet& target, const Worksheet& sheet)
{
    std::vector<XlsxFormat> formats;
    for (const CellFormat& format : sheet.Formats())
        formats.push_back(format == CellFormat() ? XlsxFormat() : ToXlsxFormat(format));

    bool written = true;
    for (const auto& [position, cell] : sheet.Cells())
        written &= WriteCell(target, position, cell, formats[cell.formatIndex]);
    // A range that is listed twice makes Excel call the file damaged.
    auto merges = sheet.Merges();
    std::ranges::sort(merges);
    merges.erase(std::unique(merges.begin(), merges.end()), merges.end());
    for (const auto& [top, left, bottom, right] : merges)
        written &= target.mergeCells(QXlsx::CellRange(top, left, bottom, right));
    for (const auto& [column, width] : sheet.ColumnWidths())
        written &= target.setColumnWidth(column, column, width);
    for (const auto& [row, height] : sheet.RowHeights())
        written &= target.setRowHeight(row, row, height);
    return written;
}

/// The package again, with each part as `edit` gives it back.
template <class Edit>
QByteArray RewrittenPackage(const QZipReader& package, QZipWriter::CompressionPolicy compression,
                            const Edit& edit)
{
    QBuffer target;
    target.open(QIODevice::WriteOnly);
    QZipWriter writer(&target);
    writer.setCompressionPolicy(compression);
    for (const QZipReader::FileInfo& part : package.fileInfoList())
        writer.addFile(part.filePath, edit(part.filePath, package.fileData(part.filePath)));
    writer.close();
    return target.data();
}

} // namespace

bool Workbook::Save(const QString& path) const
{
    QXlsx::Document document;
    for (const Worksheet& sheet : m_sheets) {
        auto* target = static_cast<QXlsx::Worksheet*>(document.workbook()->addSheet(sheet.Name()));
        if (!target || !WriteSheet(*target, sheet))
            return false;
        if (const int rows = sheet.Layout().titleRows; rows > 0)
            document.defineName("_xlnm.Print_Titles",
                                QString("='%1'!$1:$%2").arg(sheet.Name()).arg(rows), {},
                                sheet.Name());
    }
    document.workbook()->setActiveSheet(0);

    // Packed in memory, since the library takes no notice of a failed write.
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    if (!document.saveAs(&buffer))
        return false;
    buffer.seek(0);
    const QByteArray package = RewrittenPackage(
        QZipReader(&buffer), QZipWriter::AutoCompress,
        [&](const QString& part, const QByteArray& content) {
            static const QRegularExpression sheetPart(R"(^xl/worksheets/sheet(\d+)\.xml$)");
            const int number = sheetPart.match(part).captured(1).toInt();
            return number > 0 && number <= std::ssize(m_sheets)
                       ? WithPrintLayout(content, m_sheets[number - 1])
                       : content;
        });
    return SaveFile(path, package) == SaveOutcome::Saved;
}

Worksheet& Workbook::AddSheet(const QString& name)
{
    return m_sheets.emplace_back(name);
}

const Worksheet* Workbook::FindSheet(const QString& name) const
{
    return JqShared::FindRecord(m_sheets, &Worksheet::Name, name);
}

} // namespace JqIO
