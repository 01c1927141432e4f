#include "gnss/flights/DronePhotoResults.h"

#include "app/ProgramFolders.h"
#include "drone/PhotoResultCsv.h"
#include "gnss/GpsTime.h"
#include "gnss/flights/CameraTrajectory.h"
#include "gnss/flights/DronePhotoStatus.h"
#include "tables/TableFileWriter.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QDate>
#include <QDir>

namespace JqService::Gnss {

using namespace JqDomain::Gnss;

namespace {

/// "2024-05-01 08:07:30.12345", UTC.
QString ExposureTimeText(double gps)
{
    constexpr int StepsPerSecond = 100000;
    double seconds = std::floor(gps);
    int steps = int(std::lround((gps - seconds) * StepsPerSecond));
    if (steps == StepsPerSecond) {
        ++seconds;
        steps = 0;
    }
    return ToQString(GpsSecondsToUtcText(seconds)).left(19).replace('T', ' ') +
           QString::asprintf(".%05d", steps);
}

QString NumberCell(bool known, double value, int decimals = 5)
{
    return known ? FixedText(value, decimals) : QString();
}

JqDomain::PpkSolutionClass SolutionClass(const DronePhoto& photo)
{
    if (!photo.valid || photo.status == 0)
        return {};
    return JqAlgorithm::Gnss::ClassifySolution(photo.status, photo.status);
}

/// The same line as the hub's photo tool writes for plane coordinates.
QString FormatPpkPointRow(const DronePhoto& photo)
{
    const QString name = ToQString(photo.path.empty() ? photo.key : photo.path);
    const auto [north, east, height] = photo.valid ? photo.coordinate : Triple{};
    const auto [yaw, pitch, roll] =
        photo.hasPose ? Triple{photo.yaw, photo.pitch, photo.roll} : Triple{};
    return JqIO::FormatPhotoCsvLine({SolutionClass(photo),
                                     JqShared::NetworkFormOfPath(name).toStdString(), north, east,
                                     height, yaw, pitch, roll},
                                    false);
}

} // namespace

QStringList DronePhotoTableHeaders()
{
    return {"所在目录", "照片",     "曝光时间 UTC", "纬度 B", "经度 L", "大地高 h (m)", "北坐标 X",
            "东坐标 Y", "工程高程", "Yaw",          "Pitch",  "Roll",   "解状态"};
}

QStringList DronePhotoTableRow(const DroneFlight& flight, const DronePhoto& photo)
{
    const QFileInfo file(ToQString(photo.path));
    const bool found = !photo.path.empty();
    return {found ? file.absolutePath() : ToQString(flight.photoDirectory),
            found ? file.fileName() : ToQString(photo.key),
            ExposureTimeText(photo.gps),
            NumberCell(photo.hasSourceCoordinate, photo.sourceGeodetic[0], 10),
            NumberCell(photo.hasSourceCoordinate, photo.sourceGeodetic[1], 10),
            NumberCell(photo.hasSourceCoordinate, photo.sourceGeodetic[2]),
            NumberCell(photo.valid, photo.coordinate[0]),
            NumberCell(photo.valid, photo.coordinate[1]),
            NumberCell(photo.valid, photo.coordinate[2]),
            NumberCell(photo.hasPose, photo.yaw),
            NumberCell(photo.hasPose, photo.pitch),
            NumberCell(photo.hasPose, photo.roll),
            photo.status == 1   ? "固定"
            : photo.status == 2 ? "浮点"
                                : "其他 / 无解"};
}

std::string CheckDronePhotoExport(const Project& project)
{
    const DronePhotoFlags state = DronePhotoState(project);
    if (!state.hasPhotoResults)
        return NoDronePhotosText;
    return state.photoResultsCurrent ? "" : StaleDronePhotosText;
}

std::string SuggestedDronePhotoExportPath(const Project& project)
{
    const QString name =
        "PPK_DJI" + QDate::currentDate().toString("yyyyMMdd") + "_照片坐标汇总.csv";
    return QFileInfo(ToQString(project.projectFilePath)).absoluteDir().filePath(name).toStdString();
}

std::string WriteDronePhotoPositions(const Project& project, const std::string& path)
{
    QByteArray text;
    for (const DroneFlight& flight : project.droneFlights)
        for (const DronePhoto& photo : flight.photos)
            text += FormatPpkPointRow(photo).toUtf8() + '\n';
    const JqIO::SaveOutcome outcome = JqIO::SaveCsvText(ToQString(path), text);
    if (outcome == JqIO::SaveOutcome::NotCreated)
        return "无法创建照片成果文件";
    return outcome == JqIO::SaveOutcome::Saved ? "" : "照片成果保存失败";
}

} // namespace JqService::Gnss
