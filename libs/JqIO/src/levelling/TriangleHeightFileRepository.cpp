#include "levelling/TriangleHeightFileRepository.h"

#include "Errors.h"
#include "files/AtomicFile.h"
#include "files/FilePaths.h"
#include "files/TextFile.h"
#include "levelling/Dl502Text.h"
#include "levelling/Gt3Text.h"
#include "levelling/HandbookSheet.h"
#include "levelling/HvsText.h"
#include "levelling/LevellingRecordSheet.h"
#include "levelling/SectionSheet.h"
#include "levelling/TriangleHeightSheets.h"
#include "tables/Workbook.h"
#include "text/Utf8.h"

#include <QFileInfo>

#include <algorithm>

namespace JqIO {

using namespace JqAlgorithm;
using namespace JqDomain;

namespace {

QString ReadText(const std::string& path)
{
    QString error;
    const QString text = ReadTextDetected(ToQString(path), &error);
    Require(error.isEmpty(), error);
    return WithPlainDigits(text);
}

void SaveText(const std::string& path, const std::string& text)
{
    Require(!path.empty(), "保存路径为空");
    const QFileInfo file(ToQString(path));
    Require(EnsureParentDirectory(file.filePath()), "无法创建输出目录");
    Require(!file.exists() || file.isWritable(),
            "目标输出文件已经存在，而且是只读，无法写入输出文件");
    Require(SaveFile(file.absoluteFilePath(), text) == SaveOutcome::Saved, "无法写入输出文件");
}

void SaveBook(const Workbook& book, const std::string& path)
{
    Require(EnsureParentDirectory(ToQString(path)), "无法创建 Excel 输出目录");
    Require(book.Save(ToQString(path)), "Excel 手簿保存失败");
}

} // namespace

TextFileContent TriangleHeightFileRepository::ReadTextFile(const std::string& path)
{
    auto result = Guarded<TextFileContent>([&] {
        Require(!path.empty(), "文件路径为空");
        return TextFileContent{
            .success = true, .content = ReadText(path).toStdString(), .message = "文本文件已读取"};
    });
    result.path = path;
    return result;
}

TextFileSaveResult TriangleHeightFileRepository::SaveTextFile(const TextFileSaveRequest& request)
{
    return Guarded<TextFileSaveResult>([&] {
        SaveText(request.path, request.content);
        return TextFileSaveResult{true, request.path, "文本文件已保存"};
    });
}

HvsConversionResult TriangleHeightFileRepository::ConvertGt3ToHvs(const InputOutputPaths& paths)
{
    return Guarded<HvsConversionResult>([&] {
        Require(!paths.inputPath.empty() && !paths.outputPath.empty(), "F3 设站输入或输出路径为空");
        RequireOtherFile(paths.inputPath, paths.outputPath);
        HvsConversionResult result{.outputPath = paths.outputPath};
        const auto records = ReadGt3Observations(paths.inputPath, result.warnings);
        Require(!records.empty(), "GT3 文件解析失败或无有效观测数据");
        SaveText(paths.outputPath, FormatHvsText(records));

        result.stations =
            int(std::ranges::count_if(records, &TriangleHeightObservation::isStation));
        result.observations = int(records.size()) - result.stations;
        result.warningCount = int(result.warnings.size());
        result.message = QString("F3 设站已转换为 HVS，stations=%1, observations=%2, warnings=%3")
                             .arg(result.stations)
                             .arg(result.observations)
                             .arg(result.warningCount)
                             .toStdString();
        result.success = true;
        return result;
    });
}

ServiceRunResult TriangleHeightFileRepository::WriteObservationBook(const InputOutputPaths& paths)
{
    return Guarded<ServiceRunResult>([&] {
        Require(!paths.inputPath.empty() && !paths.outputPath.empty(),
                "Excel 手簿输入或输出路径为空");
        RequireOtherFile(paths.inputPath, paths.outputPath);
        QStringList lines = SplitLines(ReadText(paths.inputPath));
        lines.removeAll(QString());
        Workbook book;
        WriteObservationSheet(book.AddSheet(), lines);
        SaveBook(book, paths.outputPath);
        return ServiceRunResult{.success = true,
                                .outputPath = paths.outputPath,
                                .stations = int(lines.size()),
                                .message = "Excel 手簿已生成"};
    });
}

Dl502ReadResult TriangleHeightFileRepository::ReadDl502File(const InputOutputPaths& paths)
{
    auto result =
        Guarded<Dl502ReadResult>([&] { return ParseDl502Text(ReadText(paths.inputPath)); });
    result.sourcePath = paths.inputPath;
    return result;
}

void TriangleHeightFileRepository::WriteLevellingBook(const std::string& path,
                                                      const LevellingBook& book)
{
    const SectionTable sections{book.sections, book.isSimulated};
    Workbook workbook;
    WriteLevellingRecordSheet(workbook.AddSheet("往测"), book.forward, book.isSimulated);
    if (book.backward.empty()) {
        WriteOneWaySections(workbook.AddSheet(SectionSheetName), sections);
    } else {
        WriteLevellingRecordSheet(workbook.AddSheet("返测"), book.backward, book.isSimulated);
        WriteRoundTripSections(workbook.AddSheet(SectionSheetName), sections);
        WriteRoundTripSections(workbook.AddSheet("高差汇总"), {book.pairs, book.isSimulated});
    }
    SaveBook(workbook, path);
}

std::vector<TriangleHeightObservation>
TriangleHeightFileRepository::ReadGt3Observations(const std::string& path,
                                                  std::vector<std::string>& logLines)
{
    return ParseGt3Text(ReadFileBytes(ToQString(path)).value_or(QByteArray()), logLines);
}

int TriangleHeightFileRepository::WriteTriangleHeightBook(
    const std::string& path, std::span<const StationBookRow> rows,
    std::span<const LevellingSection> sections)
{
    Workbook book;
    const int dataRows = WriteStationSheet(book.AddSheet("手簿计算"), rows);
    WriteTriangleHeightSections(book.AddSheet(SectionSheetName), {sections});
    SaveBook(book, path);
    return dataRows;
}

std::vector<TriangleHeightObservation>
TriangleHeightFileRepository::ReadHvsObservations(const std::string& path,
                                                  std::vector<std::string>& logLines)
{
    std::vector<std::string> skipped;
    auto observations = ParseHvsText(ReadTextDetected(ToQString(path)).toStdString(), skipped);
    if (!observations.empty()) // else it is no HVS file at all, and every line would be listed
        std::ranges::move(skipped, std::back_inserter(logLines));
    return observations;
}

} // namespace JqIO
