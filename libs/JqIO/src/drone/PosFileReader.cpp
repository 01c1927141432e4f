#include "drone/PosFileReader.h"

#include "Errors.h"
#include "drone/PosFields.h"
#include "files/TextFile.h"
#include "gnss/GpsTime.h"
#include "text/FiniteNumber.h"

#include <QFile>
#include <QRegularExpression>
#include <QVarLengthArray>

#include <algorithm>

namespace JqIO {
namespace {

using namespace JqDomain;
using Lines = QList<QStringView>;

constexpr int FieldCount = 16;
enum Field { Time = 0, Rover = 1, Solution = 3, Latitude = 13, Longitude = 14, Height = 15 };
using Fields = QVarLengthArray<QStringView, FieldCount>;

QString ReadPosText(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        ThrowRuntimeError(QString("POS文件无法读取：%1").arg(file.errorString()));
    const QByteArray bytes = file.readAll();
    Require(file.error() == QFile::NoError, QString("POS文件读取失败：%1").arg(file.errorString()));
    if (bytes.isValidUtf8())
        return DecodeText(bytes);
    const QString text = DecodeGbk(bytes);
    Require(!text.isEmpty() && !text.contains(QChar::ReplacementCharacter),
            "POS文件编码无效，要求UTF-8或GBK");
    return text;
}

bool IsComment(QStringView line)
{
    return line.startsWith('*') || line.startsWith('%');
}

std::string PointName(const Lines& lines)
{
    static const QRegularExpression afterColon("[:：](.*)");
    const QString name = afterColon.match(lines.value(2).toString()).captured(1).trimmed();
    Require(!name.isEmpty(), "第3行：POS点名为空或格式无效");
    return name.toStdString();
}

/// The title of the time column in capitals; empty when this is not the line of titles.
QString TimeTitle(QStringView line)
{
    static const QRegularExpression title(R"(^[*%]?\s*((?:时间|TIME|UTC|GPS)[^,]*),)");
    return title.match(line.toString().toUpper()).captured(1);
}

DjiPosTimeSystem TimeSystemOf(const QString& title, qsizetype lineNumber)
{
    static const QRegularExpression token(R"(\b(UTC|GPST|GPS)\b)");
    Require(title.count(token) == 1,
            QString("第%1行：POS时间制无法识别，请使用明确的UTC或GPS/GPST表头").arg(lineNumber));
    return token.match(title).captured() == "UTC" ? DjiPosTimeSystem::Utc : DjiPosTimeSystem::Gps;
}

/// Returns the index of the line after the column titles.
qsizetype ParsePosHeader(const Lines& lines, DjiPosReadResult& result)
{
    result.pointName = PointName(lines);
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QStringView line = lines[i].trimmed();
        if (!line.isEmpty() && line.front().isDigit())
            break;
        if (const QString title = TimeTitle(line); !title.isEmpty()) {
            result.timeSystem = TimeSystemOf(title, i + 1);
            return i + 1;
        }
    }
    ThrowRuntimeError("POS时间制无法识别，未找到UTC或GPS/GPST列标题");
}

Fields SplitFields(QStringView line)
{
    Fields fields;
    for (const QStringView field : line.tokenize(u','))
        fields.append(field.trimmed());
    if (fields.size() == FieldCount - 1) { // some exports put a blank between time and rover
        const QStringView rest = fields[Time].sliced(PosTimeLength(fields[Time]));
        if (rest.startsWith(' ') || rest.startsWith('\t')) {
            fields[Time].chop(rest.size());
            fields.insert(Rover, rest.trimmed());
        }
    }
    if (fields.size() != FieldCount)
        ThrowRuntimeError(QString("POS字段数量为%1，要求16列；仅支持时间与移动站之间省略逗号")
                              .arg(fields.size()));
    return fields;
}

int QualityOf(QStringView solution)
{
    static constexpr std::pair<QStringView, int> kinds[] = {{u"固定", DjiPosQuality::Fixed},
                                                            {u"浮动", DjiPosQuality::Float},
                                                            {u"伪距", DjiPosQuality::Pseudorange},
                                                            {u"单点", DjiPosQuality::Single},
                                                            {u"无效", DjiPosQuality::Single}};
    for (const auto& [word, quality] : kinds)
        if (solution.contains(word))
            return quality;
    ThrowRuntimeError(QString("POS解算类型无法识别：%1").arg(solution));
}

DjiPosEpoch ParseEpoch(QStringView line)
{
    const Fields fields = SplitFields(line);
    const auto time = PosTimeToSeconds(fields[Time]);
    Require(time, "POS时间格式或日期无效");
    Require(!fields[Rover].isEmpty(), "POS移动站名为空");
    const int quality = QualityOf(fields[Solution]);
    const auto latitude = ParseHemisphereDms(fields[Latitude], true);
    Require(latitude, "POS纬度格式或范围无效");
    const auto longitude = ParseHemisphereDms(fields[Longitude], false);
    Require(longitude, "POS经度格式或范围无效");
    const auto height = JqShared::FiniteNumber(fields[Height]);
    Require(height, "POS大地高缺失或数值无效");
    return {*time, *latitude, *longitude, *height, quality};
}

std::vector<DjiPosEpoch> ParsePosRecords(const Lines& lines, qsizetype first,
                                         DjiPosTimeSystem timeSystem,
                                         const JqShared::CancelCallback& canceled)
{
    std::vector<DjiPosEpoch> epochs;
    epochs.reserve(lines.size() - first);
    for (qsizetype i = first; i < lines.size(); ++i) {
        JqShared::ThrowIfCanceled(canceled);
        const QStringView line = lines[i].trimmed();
        if (line.isEmpty() || IsComment(line))
            continue;
        try {
            epochs.push_back(ParseEpoch(line));
        } catch (const std::runtime_error& fault) {
            ThrowRuntimeError(QString("第%1行：%2").arg(i + 1).arg(fault.what()));
        }
        if (timeSystem == DjiPosTimeSystem::Utc)
            epochs.back().time += Gnss::GpsMinusUtcSeconds;
    }
    Require(!epochs.empty(), "POS文件中没有有效数据行");
    return epochs;
}

} // namespace

DjiPosReadResult ParsePosFile(const QString& path, const JqShared::CancelCallback& canceled)
{
    DjiPosReadResult result{.path = path.toStdString()};
    try {
        const QString text = ReadPosText(path);
        const Lines lines = QStringView(text).split(u'\n');
        const qsizetype firstRecord = ParsePosHeader(lines, result);
        result.epochs = ParsePosRecords(lines, firstRecord, result.timeSystem, canceled);
        std::ranges::stable_sort(result.epochs, {}, &DjiPosEpoch::time);
    } catch (...) {
        result.message = JqShared::CurrentErrorText();
    }
    return result;
}

} // namespace JqIO
