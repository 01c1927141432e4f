#include "coordinates/MemoryT47ParameterFileRepository.h"

#include "coordinates/T47FileFormat.h"
#include "files/AtomicFile.h"
#include "files/TextFile.h"
#include "text/Utf8.h"

#include <QFileInfo>

namespace JqIO {

using namespace JqDomain;

namespace {

constexpr qint64 LargestFileSize = 1024 * 1024;

/// The fault for the user, or null.
const char* ReadSet(const QString& path, T47ParameterSet& set, std::string& origin)
{
    if (path.isEmpty())
        return "T47 参数文件路径为空";
    const QFileInfo file(path);
    if (!file.isFile())
        return "T47 参数文件不存在";
    if (file.size() > LargestFileSize)
        return "T47 参数文件内容无效";
    const auto bytes = ReadFileBytes(path);
    if (!bytes)
        return "T47 参数文件无法打开";
    return ParseT47File(DecodeText(*bytes), set, origin) ? nullptr : "T47 参数文件内容无效";
}

} // namespace

T47ParameterFileResult MemoryT47ParameterFileRepository::Load(const std::string& path)
{
    const auto file = ToQString(path).trimmed();
    T47ParameterFileResult result{.path = ToUtf8StdString(file)};
    const char* fault = ReadSet(file, result.parameters, result.origin);
    result.success = fault == nullptr;
    result.message = fault ? fault : "T47 参数文件已加载 " + result.path;
    if (!result.parameters.coefficients.empty())
        result.centralMeridianText = result.parameters.centralMeridianText;
    return result;
}

FileWriteResult MemoryT47ParameterFileRepository::Save(const T47ParameterSaveRequest& request)
{
    const auto file = ToQString(request.path).trimmed();
    const auto path = ToUtf8StdString(file);
    if (file.isEmpty())
        return {.message = "T47 参数文件路径为空"};
    auto set = request.parameters;
    if (set.centralMeridianText.empty())
        set.centralMeridianText = request.centralMeridianText;
    const auto text = FormatT47File(set, ToQString(request.summary), request.origin);
    std::string origin;
    if (T47ParameterSet reread; !set.IsUsable() || !ParseT47File(text, reread, origin))
        return {.path = path, .message = "T47 参数文件内容无效"};
    if (SaveFile(file, text.toUtf8()) != SaveOutcome::Saved)
        return {.path = path, .message = "T47 参数文件无法写入：" + path};
    return {.success = true, .path = path, .message = "T47 参数文件已保存 " + path};
}

} // namespace JqIO
