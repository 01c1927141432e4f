#include "gnss/NetworkTextFields.h"

#include "Errors.h"
#include "text/FiniteNumber.h"
#include "text/NumberText.h"

#include <QFile>
#include <QStringDecoder>

namespace JqIO::Gnss {

QByteArray ReadNetworkFileBytes(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        ThrowRuntimeError("无法读取文件：" + file.errorString());
    Require(file.size() <= NetworkFileSizeLimit, "首版单个文件不得超过 128 MiB");
    QByteArray bytes = file.read(file.size());
    if (file.error() != QFile::NoError)
        ThrowRuntimeError("无法读取文件：" + file.errorString());
    return bytes;
}

QString ReadUtf8TextFile(const QString& path)
{
    // Stateless, or a sequence cut off by the end of the file would go unnoticed.
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QByteArray bytes = ReadNetworkFileBytes(path);
    QString text = decoder(bytes);
    Require(!decoder.hasError(), "文件必须使用有效 UTF-8 编码");
    return text;
}

double ParseFiniteDouble(const QString& text, const QString& fieldName)
{
    const auto number = JqShared::FiniteNumber(text);
    if (!number)
        ThrowRuntimeError(fieldName + " 必须为有限数值");
    return *number;
}

bool ParseBinaryFlag(const QString& text, const QString& fieldName)
{
    if (text != u"0" && text != u"1")
        ThrowRuntimeError(fieldName + " 必须为 0 或 1");
    return text == u"1";
}

std::string NormalizeFrameName(const QString& frame)
{
    const QString compact = frame.trimmed().toUpper().remove(' ');
    return compact.isEmpty() || compact == u"CGCS2000" ? "CGCS2000" : frame.trimmed().toStdString();
}

std::string MakeUniqueBaselineId(std::map<std::string, int>& counts, const std::string& from,
                                 const std::string& to)
{
    const std::string id = from + '-' + to;
    const int occurrence = ++counts[id];
    return occurrence == 1 ? id : id + '#' + std::to_string(occurrence);
}

QString ColumnValue(const QStringList& fields, const QMap<QString, int>& columns,
                    const QString& name)
{
    return fields.value(columns.value(name, -1));
}

void AppendNameValueLine(std::string& text, const std::string& name, double value)
{
    text += name + ',' + JqShared::FormatFullNumber(value) + '\n';
}

} // namespace JqIO::Gnss
