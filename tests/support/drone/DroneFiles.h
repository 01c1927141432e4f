#pragma once

#include <QByteArray>
#include <QString>
#include <QTime>

/// The files of a made-up flight on Sunday 2024-04-28, so that seconds of the GPS week are seconds
/// of the day. The drone climbs straight up at 30.5° N, 114.25° E; its height equals the second.
namespace JqTest {

inline QByteArray JpegSegment(char marker, const QByteArray& content)
{
    const auto length = content.size() + 2;
    return QByteArray("\xFF") + marker + char(length >> 8) + char(length) + content;
}

inline QByteArray XmpSegment(const QByteArray& attributes)
{
    return JpegSegment('\xE1',
                       "<x:xmpmeta><rdf:Description " + attributes + "/></x:xmpmeta> padding");
}

/// With the time at which the photo was taken, such as "2024:04:28 09:00:00".
inline QByteArray ExifSegment(const QByteArray& time)
{
    return JpegSegment('\xE1', QByteArray("Exif\0\0II*\0", 10) + time + '\0');
}

inline QByteArray GimbalAttributes(const QByteArray& model, double yaw, double pitch)
{
    return QString::asprintf(R"(tiff:Model="%s" drone-dji:GimbalYawDegree="%+.2f" )"
                             R"(drone-dji:GimbalPitchDegree="%+.2f" )"
                             R"(drone-dji:GimbalRollDegree="+0.00")",
                             model.constData(), yaw, pitch)
        .toUtf8();
}

inline QByteArray PlaceAttributes(double latitude, double longitude,
                                  const char* longitudeName = "Longitude")
{
    return QString::asprintf(R"(drone-dji:GpsLatitude="%+.9f" drone-dji:Gps%s="%+.9f" )", latitude,
                             longitudeName, longitude)
        .toUtf8();
}

/// The head of a photo.
inline QByteArray DronePhoto(const QByteArray& model = "M3E", double yaw = 12.3, double pitch = -90,
                             int exifBytes = 20)
{
    return "\xFF\xD8" + JpegSegment('\xE1', QByteArray(exifBytes, 'x')) +
           XmpSegment(GimbalAttributes(model, yaw, pitch)) + "\xFF\xDA";
}

/// The camera hangs 0.25 m below the antenna.
inline QByteArray MrkLine(const QByteArray& serial, double second, double latitude = 30.5,
                          double longitude = 114.25)
{
    return serial + '\t' + QByteArray::number(second, 'f', 6) +
           "\t[2312]\t     0,N\t     0,E\t   250,V\t" + QByteArray::number(latitude, 'g', 11) +
           ",Lat\t" + QByteArray::number(longitude, 'g', 11) + ",Lon\t" +
           QByteArray::number(second) + ",Ellh\t0.01, 0.01, 0.02\t50,Q\r\n";
}

inline QByteArray PosHeader(const QByteArray& pointName, const QByteArray& timeTitle = "GPST")
{
    return "PPK成果\r\n基站: B1\r\n点名: " + pointName + "\r\n" + timeTitle + ",移动站,基站\r\n";
}

/// Degrees as 30:30:00.00000.
inline QByteArray SexagesimalText(double degrees)
{
    const qint64 steps = qRound64(degrees * 3600e5);
    return QString::asprintf("%02d:%02d:%08.5f", int(steps / 360000000), int(steps / 6000000 % 60),
                             double(steps % 6000000) / 1e5)
        .toUtf8();
}

inline QByteArray PosLine(double second, const QByteArray& solution = "固定",
                          double latitude = 30.5, double longitude = 114.25)
{
    return "2024-04-28 " +
           QTime(0, 0).addMSecs(qRound(second * 1000)).toString("HH:mm:ss.zzz").toUtf8() +
           ",R1,B1," + solution +
           ",18,1.2,0.011,0.012,0.023,3375541.733,523998.207,99.9,1523.456," +
           SexagesimalText(latitude) + "N," + SexagesimalText(longitude) + "E," +
           QByteArray::number(second, 'f', 4) + "\r\n";
}

} // namespace JqTest
