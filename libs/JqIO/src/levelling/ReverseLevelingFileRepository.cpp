#include "levelling/ReverseLevelingFileRepository.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "levelling/Dl502Text.h"
#include "levelling/HandbookSheet.h"
#include "levelling/SectionSheet.h"
#include "tables/Workbook.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <algorithm>

namespace JqIO {

using namespace JqDomain;

std::vector<LevelingSegment>
ReverseLevelingFileRepository::ReadSegments(const std::string& workbookPath)
{
    const auto book = Workbook::Load(ToQString(workbookPath));
    Require(book, QString("无法打开 Excel 文件：%1").arg(ToQString(workbookPath)));
    const auto sheet = std::ranges::find_if(book->Sheets(), [](const Worksheet& candidate) {
        return candidate.Name().contains(SectionSheetName);
    });
    Require(sheet != book->Sheets().end(), "未在 Excel 中找到【高差统计】工作表");
    Require(sheet->UsedRange().lastRow >= 2, "【高差统计】工作表中无数据行");
    return ReadSectionSheet(*sheet);
}

std::string
ReverseLevelingFileRepository::WriteSimulatedReadings(const std::string& path,
                                                      std::span<const Dl502Station> stations)
{
    const QString file = QFileInfo(ToQString(path)).absoluteFilePath();
    Require(EnsureParentDirectory(file), "无法创建输出目录");
    Require(SaveFile(file, FormatSimulatedDl502Text(stations)) == SaveOutcome::Saved,
            QString("无法写入文件：%1").arg(file));
    return file.toStdString();
}

} // namespace JqIO
