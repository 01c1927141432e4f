#include "raster/BackgroundConversion.h"

#include "files/AtomicFile.h"
#include "raster/RasterPackageWorkflow.h"
#include "text/Utf8.h"

#include <QDateTime>
#include <QJsonDocument>
#include <QJsonObject>

#include <cpl_error.h>

namespace Drusket {

using namespace JqDomain;

namespace {

enum ExitCode { Converted = 0, OptionMissing = 2, NotConverted = 3, ResultNotWritten = 4 };

/// A blank path asks for no file. A reader never sees half of one.
bool WriteJsonFile(const QString& path, const QJsonObject& content)
{
    return path.trimmed().isEmpty() ||
           JqIO::SaveFile(path, QJsonDocument(content).toJson()) == JqIO::SaveOutcome::Saved;
}

bool WriteConversionResultFile(const QString& path, const RasterPackageConversionResult& result)
{
    return WriteJsonFile(path, {{"success", result.success},
                                {"canceled", result.canceled},
                                {"summary", ToQString(result.message)},
                                {"source", ToQString(result.source)},
                                {"target", ToQString(result.target)},
                                {"fileSizeBytes", qint64(result.fileSizeBytes)},
                                {"levelCount", result.packageInfo.levelCount},
                                {"tileCount", qint64(result.packageInfo.tileCount)}});
}

bool WriteConversionProgressFile(const QString& path,
                                 const RasterPackageConversionProgress& progress)
{
    return WriteJsonFile(
        path, {{"stage", progress.stage},
               {"percentage", progress.percentage},
               {"completedTileCount", qint64(progress.completedTileCount)},
               {"totalTileCount", qint64(progress.totalTileCount)},
               {"activeLevel", progress.activeLevel},
               {"message", ToQString(progress.message)},
               {"updatedAtUtc", QDateTime::currentDateTimeUtc().toString(Qt::ISODateWithMs)}});
}

/// About a hundred writes, however many tiles there are. A failed one does not stop the work.
RasterPackageProgressCallback ProgressFileWriter(const QString& path)
{
    return [path, last = std::pair(-1, -1)](const RasterPackageConversionProgress& report) mutable {
        const std::pair now(report.stage, report.percentage);
        if (std::exchange(last, now) != now)
            WriteConversionProgressFile(path, report);
    };
}

} // namespace

QString ReadOptionValue(const QStringList& arguments, const QString& key)
{
    for (qsizetype i = 0; i < arguments.size(); ++i) {
        if (arguments[i].startsWith(key + '='))
            return arguments[i].mid(key.size() + 1);
        if (arguments[i] == key)
            return arguments.value(i + 1);
    }
    return {};
}

int RunBackgroundJqfConversion(const QStringList& arguments)
{
    const QString input = ReadOptionValue(arguments, "--input");
    const QString output = ReadOptionValue(arguments, "--output");
    const QString resultFile = ReadOptionValue(arguments, "--result-file");
    if (input.trimmed().isEmpty() || output.trimmed().isEmpty()) {
        RasterPackageConversionResult refusal;
        refusal.message = "后台转换缺少 --input 或 --output 参数";
        WriteConversionResultFile(resultFile, refusal);
        return OptionMissing;
    }

    RasterPackageConversionRequest request{input.toStdString(), output.toStdString(),
                                           arguments.contains("--overwrite")};
    bool isNumber = false;
    if (const int quality = ReadOptionValue(arguments, "--quality").toInt(&isNumber); isNumber)
        request.quality = quality;

    CPLSetErrorHandler(CPLQuietErrorHandler);
    const auto result = DeVozWorkflow::RasterPackageWorkflow().Build(
        request, ProgressFileWriter(ReadOptionValue(arguments, "--progress-file")));
    if (!WriteConversionResultFile(resultFile, result))
        return ResultNotWritten;
    return result.success ? Converted : NotConverted;
}

} // namespace Drusket
