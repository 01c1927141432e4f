#include "osgb/ReadModel.h"

#include "view/OsgbModel.h"

#include <algorithm>

namespace Terrolan {

ReadModel ReadObliqueModel(const FindModel& findModel, const JqShared::ProgressCallback& progress,
                           const JqShared::CancelCallback& canceled)
{
    auto result = Guarded<ReadModel>([&] {
        ReadModel read{.success = true, .model = findModel(canceled)};
        const auto files = read.model->rootTiles();
        for (const QFileInfo& file : files) {
            JqShared::ThrowIfCanceled(canceled);
            JqShared::ReportProgress(progress, int(100 * read.tiles.size() / files.size()),
                                     QString("正在读取模型：%1 / %2 个根节点")
                                         .arg(read.tiles.size())
                                         .arg(files.size())
                                         .toStdString());
            read.tiles.push_back(
                ReadOsgbModel(file.filePath().toStdString(), file.path().toStdString()));
        }
        return read;
    });
    result.canceled = !result.success && JqShared::IsCanceled(canceled);
    return result;
}

QString NoteOfLostTiles(const ReadModel& read)
{
    const auto lost = std::ranges::count(read.tiles, nullptr);
    return lost > 0 ? QString("有 %1 个根节点无法读取，模型不完整").arg(lost) : QString();
}

} // namespace Terrolan
