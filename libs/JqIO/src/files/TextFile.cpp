#include "files/TextFile.h"

#include <QFile>
#include <QStringDecoder>
#include <QStringEncoder>

namespace JqIO {

std::optional<QByteArray> ReadFileBytes(const QString& path)
{
    QFile file(path);
    if (path.isEmpty() || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        return std::nullopt;
    return bytes;
}

/// Names like 桩1 and 水1 in GBK are valid UTF-8, too: a Hebrew letter, or a phonetic sign.
bool IsUtf8(QByteArrayView bytes)
{
    char allBits = 0;
    for (const char c : bytes)
        allBits |= c;
    if ((allBits & 0x80) == 0) // plain ASCII, like most large files
        return true;
    const auto lead = [&](qsizetype i) {
        return i >= 0 && i < bytes.size() ? static_cast<unsigned char>(bytes[i]) : 0;
    };
    const auto isOfOtherScript = [&](qsizetype i) { return lead(i) >= 0xD5 && lead(i) <= 0xDF; };
    for (qsizetype i = 0; i < bytes.size(); ++i) {
        const bool isAlone =
            isOfOtherScript(i) && !isOfOtherScript(i - 2) && !isOfOtherScript(i + 2);
        if (isAlone || (lead(i) >= 0xC7 && lead(i) <= 0xCB))
            return false;
    }
    return bytes.isValidUtf8();
}

QString DecodeText(QByteArrayView bytes)
{
    if (bytes.endsWith('\x1A')) // ended files under DOS
        bytes.chop(1);
    if (bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF"))
        return QStringDecoder(QStringDecoder::Utf16).decode(bytes);
    if (bytes.startsWith(Utf8Mark))
        return QString::fromUtf8(bytes.sliced(3));
    return IsUtf8(bytes) ? QString::fromUtf8(bytes) : DecodeGbk(bytes);
}

QString DecodeGbk(QByteArrayView bytes)
{
    if (bytes.isEmpty())
        return {};
    return QStringDecoder("GB18030", QStringConverter::Flag::Stateless).decode(bytes);
}

QByteArray EncodeGbk(const QString& text)
{
    if (text.isEmpty())
        return {};
    QByteArray bytes = QStringEncoder("GBK", QStringConverter::Flag::Stateless).encode(text);
    // The converter's stand-in is Ctrl-Z, at which old programs stop reading.
    return bytes.replace('\x1A', '?');
}

QString ReadTextDetected(const QString& path, QString* error)
{
    const auto bytes = ReadFileBytes(path);
    if (error)
        *error = bytes ? QString() : QString("无法打开文件：%1").arg(path);
    return bytes ? DecodeText(*bytes) : QString();
}

QString WithPlainDigits(QString text)
{
    for (QChar& c : text)
        if ((c >= u'０' && c <= u'９') || c == u'．' || c == u'－')
            c = QChar(c.unicode() - (u'０' - u'0'));
    return text;
}

QStringList SplitLines(QStringView text)
{
    QStringList lines;
    qsizetype start = 0;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != '\n' && text[i] != '\r')
            continue;
        lines << text.sliced(start, i - start).toString();
        if (text.sliced(i).startsWith(u"\r\n"))
            ++i;
        start = i + 1;
    }
    if (start < text.size())
        lines << text.sliced(start).toString();
    return lines;
}

} // namespace JqIO
