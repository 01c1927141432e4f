#include "drone/DjiPhotoCoordinateService.h"

#include "drone/PhotoPositionRun.h"
#include "drone/PhotoResultCsv.h"

namespace JqService {

using namespace JqDomain;

DjiPhotoCoordinateResult
DjiPhotoCoordinateService::computePhotoCoordinates(const DjiPhotoCoordinateRequest& request,
                                                   const DjiPhotoRunListener& listener,
                                                   const JqShared::CancelCallback& canceled)
{
    return Guarded<DjiPhotoCoordinateResult>([&] {
        const PhotoRunReport report(listener);
        const auto mrkCount = request.mrkFiles.size(), posCount = request.posFiles.size();
        if (posCount < mrkCount) // the matching will tell which ones are missing
            report.Error("错误：POS文件数少于MRK文件数（MRK：%1，POS：%2）", mrkCount, posCount);
        if (posCount > mrkCount)
            report.Info("警告：POS文件数多于MRK文件数（MRK：%1，POS：%2），多余POS不参与解算",
                        mrkCount, posCount);
        PhotoPositionRun run(request, report, canceled);
        listener.showHeaders(request.t47Path.empty(), run.KeepsHeights());
        return run.Compute(LoadSorties(request, report, canceled));
    });
}

FileWriteResult DjiPhotoCoordinateService::ExportCsv(const std::string& path,
                                                     std::span<const DjiPhotoResultRow> rows,
                                                     bool geodetic)
{
    return Guarded<FileWriteResult>([&] {
        Require(JqIO::WritePhotoCsv(ToQString(path), rows, geodetic),
                PhotoRunReport::Text("错误：导出CSV失败，无法创建文件 → %1", path));
        return FileWriteResult{true, path, PhotoRunReport::Text("CSV导出完成 → %1", path)};
    });
}

} // namespace JqService
