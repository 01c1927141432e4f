#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

// Text files come in UTF-8 or, from instruments and Chinese office programs, in GBK.
namespace JqIO {

/// What a spreadsheet needs before UTF-8 text, which it takes for GBK otherwise.
inline constexpr char Utf8Mark[] = "\xEF\xBB\xBF";

/// The whole file; nothing when it can't be opened or read to its end.
std::optional<QByteArray> ReadFileBytes(const QString& path);

/// Whether text without a byte-order mark is UTF-8 and not GBK.
bool IsUtf8(QByteArrayView bytes);

/// By the byte-order mark (UTF-8 or UTF-16), which is dropped; without one as UTF-8 or as
/// GB18030, which contains GBK. Line ends stay as they are.
QString DecodeText(QByteArrayView bytes);
QString DecodeGbk(QByteArrayView bytes);
/// For the files of programs that read nothing else. A character that GBK lacks becomes '?'.
QByteArray EncodeGbk(const QString& text);

/// The whole file through DecodeText. On failure the text is empty and the error says
/// "无法打开文件：" and the path; on success the error is cleared.
QString ReadTextDetected(const QString& path, QString* error = nullptr);

/// Digits, points and minus signs as instruments write them, for text that was corrected with a
/// Chinese input method on.
QString WithPlainDigits(QString text);

/// Splits at CR LF, LF or CR. Blank lines stay, so that index + 1 is the line number.
QStringList SplitLines(QStringView text);

} // namespace JqIO
