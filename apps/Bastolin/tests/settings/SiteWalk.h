#pragma once

#include "Walk.h"

#include "FindRecord.h"
#include "TestFiles.h"
#include "coordinates/GaussKrugerProjector.h"
#include "gnss/GnssProjectController.h"
#include "gnss/LocalFrame.h"
#include "gnss/ObservedNetwork.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/quality/ResultComparisons.h"
#include "tables/LocalTableFileRepository.h"

#include <QRegularExpression>
#include <complex>
#include <gtest/gtest.h>
#include <ranges>

using namespace JqAlgorithm::Gnss;
using namespace JqDomain;
using namespace JqDomain::Gnss;
using namespace JqTest;

/// A walk on a made-up site with a plane of its own and normal heights, 20 m below the ellipsoidal
/// ones and on a slope. Whatever a file of results says about a point must be true there.
class SiteWalk : public Walk {
protected:
    using Controller = JqWorkflow::GnssProjectController;
    using Cells = std::vector<std::vector<std::string>>;

    static constexpr double PlaneLimit = 0.06;

    SiteWalk(unsigned day, ModalAnswers* answers)
        : Walk(answers), turned(day % 3 == 1), planeHeight(day % 3 == 2 ? 0 : 300),
          receiverError(day % 4 == 3 ? 3 : 0), network({.noiseFactor = 0.05, .seed = day % 5 + 1})
    {
        if (receiverError == 0)
            return;
        Project& project = network.project;
        project.hasReference = false;
        for (const auto& [name, xyz] : network.truth)
            project.approximateStations.push_back(
                {name, ToGeodetic(xyz + Triple{receiverError, 0, 0}, {}), "RINEX:"});
    }

    /// A plane adjustment names what its latitudes suffer from: another plane's height, or a
    /// control point that took its place from such a result.
    static bool SaysLatitudesAreOff(const QString& text)
    {
        return text.contains("经纬度会因此偏差") || text.contains("与它的目标坐标相差");
    }

    /// It may lie on any plane.
    static bool HasOneKnownPoint(const Controller& project)
    {
        return std::ranges::count_if(project.Project().controls, &ControlPoint::FitsPlane) == 1;
    }

    /// Somebody else measured where the network lies.
    static bool HasKnownPosition(const Controller& project)
    {
        const auto isKnown = [&](bool ControlPoint::*held) {
            return std::ranges::any_of(project.Project().controls, [&](const auto& control) {
                return control.*held && IsConstraint(control) &&
                       !control.source.starts_with("从站点添加");
            });
        };
        return isKnown(&ControlPoint::horizontal) && isKnown(&ControlPoint::vertical);
    }

    // The truth

    Triple geodetic(const std::string& name) const
    {
        return ToGeodetic(network.truth.at(name), {});
    }
    static Triple onPlane(const Triple& point, double meridian, double height)
    {
        return ToTriple(JqAlgorithm::GaussKrugerForward(
            {point[0], point[1], point[2]}, MakeGaussProjectionSettings(meridian, height)));
    }
    Triple local(const std::string& name) const
    {
        const auto point = geodetic(name);
        const auto plane = onPlane(point, 114, planeHeight);
        const double height = point[2] - 20 - 3.3 * (point[0] - 30.5) - 1.9 * (point[1] - 114.3);
        if (!turned)
            return {plane[0], plane[1], height};
        const double x = plane[0] - 3370000, y = plane[1] - 500000, turn = 2e-3;
        return {50000 + x * std::cos(turn) - y * std::sin(turn),
                30000 + x * std::sin(turn) + y * std::cos(turn), height};
    }
    /// As a list of known points has it, good to a centimetre; its X and Y otherwise in each
    /// edition.
    Triple known(const std::string& name) const
    {
        const auto edition = editions.find(name);
        const int number = edition == editions.end() ? 0 : edition->second;
        auto point = local(name);
        for (std::size_t i = 0; i < 3; ++i) {
            const double error = std::sin(name.back() * (i + 1.) + (i < 2 ? number : 0)) / 100;
            point[i] = std::round((point[i] + error) * 1e4) / 1e4;
        }
        return point;
    }
    /// Where the settings' plane has the point.
    void expectOnPlane(const std::string& what, const std::string& name, const Triple& shown,
                       const GaussProjectionSettings& system,
                       std::source_location place = std::source_location::current())
    {
        const bool fitted = HasFourParameters(system);
        const auto truth =
            fitted ? local(name)
                   : onPlane(geodetic(name), system.centralMeridian, system.projectionHeight);
        expectNear(what + ' ' + name + " X Y", std::hypot(shown[0] - truth[0], shown[1] - truth[1]),
                   0, (fitted ? 2 : 1) * PlaneLimit + receiverError, place); // to two neighbours
    }

    // Files of results

    Cells read(const QString& name) const
    {
        return JqIO::LocalTableFileRepository::Read(folder.utf8Path(name)).cells;
    }

    void checkStationFile(const Controller& project)
    {
        using enum JqWorkflow::CoordinateExportKind;
        if (!project.HasExportableCoordinates(Stations) ||
            !project.ExportCoordinates(folder.utf8Path("stations.csv"), Stations).empty())
            return;
        const auto table = read("stations.csv");
        const bool ellipsoidal = table[0][6].find("大地高") != std::string::npos;
        for (std::size_t row = 1; row < table.size(); ++row) {
            const auto& cells = table[row];
            const auto point = geodetic(cells[0]);
            if (!cells[3].empty())
                expectNear("站点坐标 大地高 " + cells[0], std::stod(cells[3]), point[2],
                           heightLimit);
            if (!cells[6].empty())
                expectNear("站点坐标 " + table[0][6] + ' ' + cells[0], std::stod(cells[6]),
                           ellipsoidal ? point[2] : local(cells[0])[2], heightLimit);
            if (cells[7].find("二维") == std::string::npos)
                expectOnPlane("站点坐标", cells[0], {std::stod(cells[4]), std::stod(cells[5])},
                              project.Project().projection);
        }
    }

    void checkComparisonFiles(const Controller& project)
    {
        const auto& definitions = ComparisonDefinitionTable();
        for (std::size_t i = 0; i < definitions.size(); ++i) {
            if (!project.ComparisonRows(i).valid || project.ComparisonRows(i).rows.empty())
                continue;
            ASSERT_EQ(project.ExportComparison(folder.utf8Path("对比.csv"), i), "");
            const auto table = read("对比.csv");
            for (const auto& cells : std::views::drop(table, 1))
                checkComparison(project, definitions[i], cells);
            if (definitions[i].name == "七参-大地控制")
                checkBalance(table);
        }
    }

    /// Seven parameters leave the control points that they were fitted to as much on one side as on
    /// the other.
    void checkBalance(const Cells& table)
    {
        Triple sum{};
        for (const auto& cells : std::views::drop(table, 1)) {
            if (cells[14] != cells[15])
                return; // not in all directions
            if (cells[14] == "是")
                sum = sum + triple(cells, 8);
        }
        expectNear("七参-大地控制 差值之和", Length(sum), 0, 1e-6);
    }

    void checkComparison(const Controller& project, const ComparisonDefinition& sides,
                         const std::vector<std::string>& cells)
    {
        using enum ComparisonSource;
        const auto name = cells[1], what = cells[0] + ' ' + name;
        const auto left = triple(cells, 2), right = triple(cells, 5), difference = triple(cells, 8);
        for (int i = 0; i < 3; ++i)
            if (!cells[8 + i].empty())
                expectNear(what + " 差值", difference[i], left[i] - right[i], 1e-6);
        const auto* control =
            JqShared::FindRecord(project.Project().controls, &ControlPoint::id, name);
        if (sides.left == TwoDimensional) {
            if (cells[14] == "是") // which holds it in its place
                expectNear(what + " X Y", std::hypot(difference[0], difference[1]), 0, 1e-4);
            return expectNear(
                what + " 已知 X Y",
                std::hypot(right[0] - control->target[0], right[1] - control->target[1]), 0, 1e-6);
        }
        const double limit = 0.005 + 5 * worstControl(project.Project());
        expectNear(what + " 左项", Length(left - network.truth.at(name)), 0, limit);
        if (sides.right == GeodeticControl)
            expectNear(what + " 控制点", Length(right - control->coordinate), 0, 1e-6);
        const auto from = ToGeodetic(right, {}), to = ToGeodetic(left, {}),
                   components = triple(cells, 11);
        const double metres = 111000; // a degree, to half a percent
        const double east = (to[1] - from[1]) * metres * std::cos(from[0] / 57.29578);
        expectNear(what + " dE", components[0], east, 1e-4 + std::abs(east) / 100);
        expectNear(what + " dN", components[1], (to[0] - from[0]) * metres,
                   1e-4 + std::abs(components[1]) / 100);
        expectNear(what + " dU", components[2], to[2] - from[2], 1e-4);
    }
    /// What isn't there is no number.
    static Triple triple(const std::vector<std::string>& cells, std::size_t first)
    {
        Triple values;
        for (std::size_t i = 0; i < 3; ++i)
            values[i] = cells[first + i].empty() ? NAN : std::stod(cells[first + i]);
        return values;
    }
    /// How far a control point is off: seven parameters carry that to the others.
    double worstControl(const Project& project) const
    {
        double worst = 0;
        for (const ControlPoint& control : project.controls)
            worst = std::max(worst, Length(control.coordinate - network.truth.at(control.id)));
        return worst;
    }

    /// Each plane is turned about its base point towards its direction point, and no more.
    void checkTiedPlanes(const Controller& project)
    {
        using Place = std::complex<double>; // north and east
        const auto results = QString("一点一方向%1/").arg(++exports);
        ASSERT_EQ(project.ExportOnePointOneDirection(folder.utf8Path(results)), "");
        EXPECT_EQ(Controller().OpenProject(folder.utf8Path(results + "原始工程.vezevo")), "");
        const auto planes = read(results + "投影面参数.csv");
        const auto points = read(results + "一点一方向成果.csv");
        std::map<std::string, Place> known;
        for (const ControlPoint& control : project.Project().controls)
            known[control.id] = {control.target[0], control.target[1]};
        for (const auto& plane : std::views::drop(planes, 1)) {
            const auto projected = [&](const std::string& name) {
                const auto place =
                    onPlane(geodetic(name), std::stod(plane[3]), std::stod(plane[4]));
                return Place(place[0], place[1]);
            };
            const auto &base = plane[5], &direction = plane[6];
            const bool tied = !base.empty();
            Place turn = 1;
            if (tied)
                turn = (known.at(direction) - known.at(base)) /
                       (projected(direction) - projected(base));
            std::map<std::string, Place> placed;
            for (const auto& cells : std::views::drop(points, 1)) {
                if (cells[0] != plane[0])
                    continue;
                const auto& name = cells[1];
                const Place shown(std::stod(cells[2]), std::stod(cells[3]));
                const Place truth = tied ? known.at(base) + turn / std::abs(turn) *
                                                                (projected(name) - projected(base))
                                         : projected(name);
                expectNear("一点一方向 X Y " + name, std::abs(shown - truth), 0,
                           name == base ? 1e-6 : PlaneLimit + (tied ? 0 : receiverError));
                placed[name] = shown;
                const bool ellipsoidal = points[0][4].find("大地高") != std::string::npos;
                expectNear("一点一方向 " + points[0][4] + name, std::stod(cells[4]),
                           ellipsoidal ? geodetic(name)[2] : local(name)[2], heightLimit);
            }
            known = std::move(placed);
        }
    }

    /// The report's tables of coordinates must be on the plane that stands above them.
    void checkReport(const Controller& project)
    {
        if (project.ReportedResults().empty())
            return;
        const auto report = QString::fromStdString(project.ReportHtml());
        for (const QString& result : report.split("<h3>").mid(1)) {
            const bool isOff = HasOneKnownPoint(project) || SaysLatitudesAreOff(result);
            for (const QString& section : result.split("<h4>").mid(1)) {
                if (section.startsWith("大地坐标") && !isOff)
                    checkReportedPositions(section);
                else if (section.startsWith("目标坐标") &&
                         !section.startsWith("目标坐标成果（二维"))
                    checkReportedPlane(section);
            }
        }
    }

    static std::vector<QStringList> rowsOf(const QString& section)
    {
        static const QRegularExpression Cell("<td[^>]*>(.*?)</td>");
        std::vector<QStringList> rows;
        for (const QString& row : section.split("<tr>").mid(2)) { // after the header
            auto& cells = rows.emplace_back();
            for (const auto& cell : Cell.globalMatch(row))
                cells << cell.captured(1);
        }
        return rows;
    }
    static double degreesIn(const QString& text) // 30°30′15.5″
    {
        const auto parts = text.split(QRegularExpression("[°′″]"));
        return parts.value(0).toDouble() + parts.value(1).toDouble() / 60 +
               parts.value(2).toDouble() / 3600;
    }

    void checkReportedPositions(const QString& section)
    {
        for (const QStringList& cells : rowsOf(section)) {
            const auto truth = geodetic(cells[0].toStdString());
            const std::string what = "报告 " + cells[0].toStdString();
            if (cells[1] != "—") {
                expectNear(what + " 纬度", (degreesIn(cells[1]) - truth[0]) * 111320, 0,
                           0.2 + receiverError);
                expectNear(what + " 经度", (degreesIn(cells[2]) - truth[1]) * 111320, 0,
                           0.2 + receiverError);
            }
            if (cells[3] != "—")
                expectNear(what + " 大地高", cells[3].toDouble(), truth[2], heightLimit);
        }
    }

    void checkReportedPlane(const QString& section)
    {
        const bool fitted = section.contains("四参数转换");
        const double meridian = degreesIn(section.section("中央子午线：", 1).section("；", 0, 0));
        const double height = section.section("投影面高：", 1).section(" ", 0, 0).toDouble();
        const bool normal = section.contains("正常高 H (m)");
        for (const QStringList& cells : rowsOf(section)) {
            const auto name = cells[0].toStdString();
            const auto at = geodetic(name),
                       truth = fitted ? local(name) : onPlane(at, meridian, height);
            if (cells[2] != "—")
                expectNear(
                    "报告 X Y " + name,
                    std::hypot(cells[2].toDouble() - truth[0], cells[3].toDouble() - truth[1]), 0,
                    (fitted ? 2 : 1) * PlaneLimit + receiverError);
            if (cells[4] != "—")
                expectNear("报告 高程 " + name, cells[4].toDouble(),
                           normal ? local(name)[2] : at[2], heightLimit);
        }
    }

    bool turned;
    double planeHeight;
    /// On some days the receivers' own positions are all that is known at first.
    double receiverError;
    /// One anomaly for the whole site is off by some 0.25 m at its edge.
    double heightLimit = 0.3 + receiverError;
    int exports = 0;
    std::map<std::string, int> editions;
    SimulatedNetwork network;
    TempFolder folder;
};
