#include "exchange/LocalTextFileRepository.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "text/Utf8.h"

namespace JqIO {

JqDomain::FileWriteResult
LocalTextFileRepository::Write(const JqDomain::TextFileSaveRequest& request)
{
    return Guarded<JqDomain::FileWriteResult>([&] {
        Require(!request.path.empty(), "文本输出路径为空");
        Require(EnsureParentDirectory(ToQString(request.path)), "无法创建文本输出目录");
        const SaveOutcome outcome = SaveFile(ToQString(request.path), request.content);
        Require(outcome != SaveOutcome::NotCreated, "文本输出文件无法写入");
        Require(outcome == SaveOutcome::Saved, "文本输出文件写入不完整");
        return JqDomain::FileWriteResult{true, request.path, "文本文件已保存"};
    });
}

} // namespace JqIO
