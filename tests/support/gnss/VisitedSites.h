#pragma once

#include "gnss/AntennaRecords.h"
#include "gnss/LocalFrame.h"
#include "gnss/RawFileMaker.h"

#include <QDateTime>

#include <map>
#include <string>
#include <vector>

/// Sites that receivers visit session by session, with their true places, and the files that are
/// written there. These hold what an import reads, but hardly an observation.
namespace VisitedSites {

using JqAlgorithm::Gnss::operator+, JqAlgorithm::Gnss::operator-, JqAlgorithm::Gnss::operator*;
using JqDomain::Gnss::Triple;

inline constexpr int SiteCount = 6; // of the network; record points have the numbers from there on
inline const JqDomain::Gnss::AntennaModel Antenna{.id = "CHC/X13",
                                                  .name = "X13",
                                                  .manufacturer = "CHC",
                                                  .bottomToPhaseCenter = 0.125,
                                                  .slantRadius = 0.1};

inline Triple PlaceAbove(int site, double height)
{
    return JqAlgorithm::Gnss::ToGeocentric({30.5 + 0.011 * (site % 3) + 0.002 * site,
                                            114.3 + 0.013 * (site / 3), 30. + 9 * site + height},
                                           {});
}
inline Triple PlaceOf(int site)
{
    return PlaceAbove(site, 0);
}
inline Triple UpAt(int site)
{
    return PlaceAbove(site, 1) - PlaceOf(site);
}

/// In seconds of the GPS week that began on 2024-04-28.
inline int StartOfSession(int session)
{
    return 86400 * (session % 7) + 7200 * (1 + session / 7);
}

/// An antenna on a site.
struct Stay {
    int site = 0;
    int start = 0; // in the week, as the length in seconds
    int length = 0;
    double truth = 0;  // the phase centre's height
    double height = 0; // as it was entered
};

/// On a site of its own, while a rover records.
struct RecordPoint : Stay {
    std::string name;
    double pole = 0; // up to the antenna, as it was entered
};

inline QByteArray HeaderLine(const QString& content, const QByteArray& label)
{
    return content.toUtf8().leftJustified(60) + label + "\n";
}

inline QByteArray NavigationFile()
{
    return HeaderLine("     3.04           N                   M", "RINEX VERSION / TYPE") +
           HeaderLine("", "END OF HEADER");
}

/// A receiver on a site for one session, and the file that it wrote.
struct Recording {
    int site = 0;
    int session = 0;
    double height = 0; // true, of the phase centre
    double inHeader = 0;
    std::string path;

    /// As receivers write it into their headers: metres off, and otherwise each time.
    Triple approximatePlace() const { return PlaceOf(site) + Triple{1. + session, 2. + site, 3}; }

    QByteArray rinex() const
    {
        const auto epoch = [&](int hour) {
            return QDateTime(QDate(2024, 4, 28), {})
                       .addSecs(StartOfSession(session) + 3600 * hour)
                       .toString("> yyyy MM dd HH mm  0.0000000  0  1\n")
                       .toUtf8() +
                   "G05  21000000.123\n";
        };
        const auto place = approximatePlace();
        return HeaderLine("     3.04           O                   M", "RINEX VERSION / TYPE") +
               HeaderLine("S" + QString::number(site), "MARKER NAME") +
               HeaderLine(QString::asprintf("%14.4f%14.4f%14.4f", place[0], place[1], place[2]),
                          "APPROX POSITION XYZ") +
               HeaderLine(QString::asprintf("%14.4f%14.4f%14.4f", inHeader, 0., 0.),
                          "ANTENNA: DELTA H/E/N") +
               HeaderLine("", "END OF HEADER") + epoch(0) + epoch(1);
    }
};

/// An HCN file that begins a minute into the session, with the pole's length at each point.
inline QByteArray RoverFile(int session, const std::vector<RecordPoint>& points)
{
    using namespace RawFileMaker;
    const int start = StartOfSession(session) + 60;
    QByteArray bytes = HcnHeader("REC TYPE: CHC X13\nREC VERS: 1.4.3\nMeasuredTo: 1\n") +
                       Epoch(Native, start * 1000);
    for (const RecordPoint& point : points)
        bytes += PointStart(point.start, QByteArray::fromStdString(point.name)) +
                 PointHeight(point.start, 3, float(point.pole)) +
                 PointEnd(point.start + point.length, point.length);
    return bytes + Epoch(Native, (start + 3000) * 1000);
}

inline QString MetresOf(const Triple& vector)
{
    return QString::asprintf("%.4f,%.4f,%.4f", vector[0], vector[1], vector[2]);
}

inline QByteArray ControlFile(const std::map<std::string, Triple>& places)
{
    QString text = "#frame=CGCS2000\n#epoch=2024\nid,x,y,z,mode,sigma_h,sigma_v,horizontal,"
                   "vertical,source,precision_source\n";
    for (const auto& [name, place] : places)
        text += QString("%1,%2,weighted,0.005,0.01,1,1,,\n").arg(name.c_str(), MetresOf(place));
    return text.toUtf8();
}

/// From another program's file, which names its stations as they were called then.
struct ImportedBaseline {
    std::string fromName, toName;
    int from = 0, to = 0;
    Triple side{};
};

/// The baselines by their ids.
inline QByteArray BaselineFile(const std::map<std::string, ImportedBaseline>& baselines)
{
    QString text = "#frame=CGCS2000\n#epoch=2024\n"
                   "id,from,to,dx,dy,dz,cxx,cxy,cxz,cyy,cyz,czz\n";
    for (const auto& [id, baseline] : baselines)
        text += QString("%1,%2,%3,%4,4e-6,0,0,9e-6,0,4e-6\n")
                    .arg(id.c_str(), baseline.fromName.c_str(), baseline.toName.c_str(),
                         MetresOf(baseline.side));
    return text.toUtf8();
}

} // namespace VisitedSites
