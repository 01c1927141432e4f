#include "exchange/BatchAngleFile.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/CsvFields.h"
#include "tables/Workbook.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace JqIO {
namespace {

using namespace JqDomain;
using namespace JqShared;

QString AngleCell(double degrees, AngleNotation notation, char positive, char negative)
{
    if (notation == AngleNotation::Colons)
        return ToQString(FormatDmsAngle(std::abs(degrees), degrees < 0 ? negative : positive));
    return ToQString(FormatAngle(
        degrees, notation == AngleNotation::Symbols ? AngleFormat::Symbols : AngleFormat::Decimal,
        0));
}

bool WriteDelimitedText(const QString& path, const QList<QStringList>& lines)
{
    QString text;
    for (const QStringList& line : lines)
        text += JoinCsvLine(line) + "\r\n";
    return SaveFile(path, text.toUtf8()) == SaveOutcome::Saved;
}

} // namespace

QStringList ConvertedCells(const BatchAngleRow& row, AngleNotation notation)
{
    return {ToQString(row.name), AngleCell(row.latitude, notation, 'N', 'S'),
            AngleCell(row.longitude, notation, 'E', 'W'), ToQString(row.heightText)};
}

FileWriteResult WriteBatchAngles(const QString& path, const std::vector<BatchAngleRow>& rows,
                                 AngleNotation notation)
{
    return Guarded<FileWriteResult>([&] {
        const QString suffix = QFileInfo(path).suffix().toLower();
        Require(suffix == "xlsx" || suffix == "csv" || suffix == "txt",
                "仅支持导出 xlsx、csv 或 txt 文件。有关输出格式请使用上方下拉框选择。");
        QList<QStringList> lines{{"点名", "纬度B", "经度L", "高程H"}};
        for (const BatchAngleRow& row : rows)
            lines << ConvertedCells(row, notation);
        if (suffix == "xlsx")
            Require(SaveTextWorkbook(path, lines), "无法写入 Excel 文件：" + path);
        else
            Require(WriteDelimitedText(path, lines), "无法写入文件：" + path);
        return FileWriteResult{true, path.toStdString(),
                               "经纬度格式转换结果已保存：\n" + path.toStdString()};
    });
}

} // namespace JqIO
