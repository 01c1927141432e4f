#include "Walk.h"

#include "SurveyorsTable.h"
#include "coordinates/CoordinateTransformService.h"
#include "coordinates/DeformationSheet.h"
#include "coordinates/PointTables.h"
#include "exchange/PointTableParsers.h"
#include "gnss/GnssAdjustmentService.h"
#include "gnss/imports/NetworkImport.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace JqTest;
using namespace JqDomain;

namespace {

/// What a reader makes of a file.
struct Reading {
    struct Point {
        std::string name;
        std::vector<double> values;
    };
    std::vector<Point> points = {};
    std::size_t skipped = 0; // and said so

    void add(const TextRow& row, CoordinateKind kind, bool isPair = false)
    {
        Point& point = points.emplace_back(Point{row.at(0), {}});
        for (const std::size_t first : {1, 4}) {
            if (first > 1 && !isPair)
                break;
            const PointNotation notation{first > 1 ? CoordinateKind::Plane : kind, false, true};
            const auto read = JqAlgorithm::ReadPoint(row, first, notation).point;
            point.values.insert(point.values.end(), {read.x, read.y, read.z});
        }
    }
};

TextRows Cells(const std::string& path, CoordinateKind kind)
{
    return JqService::CoordinateTransformService::ReadTable(path, kind).cells;
}

Reading ReadForConversion(const std::string& path, CoordinateKind kind)
{
    const auto selected = JqAlgorithm::SelectCalculationPoints(Cells(path, kind), {.kind = kind});
    Reading reading{.skipped = selected.skipped};
    for (const TextRow& row : selected.rows)
        reading.add(row, kind);
    return reading;
}

Reading ReadForDeformation(const std::string& path, CoordinateKind kind)
{
    const auto sheet = JqAlgorithm::ReadDeformationSheet(Cells(path, kind), kind);
    Reading reading{.skipped = sheet.ignored};
    for (const TextRow& row : sheet.points)
        reading.add(row, sheet.kind);
    return reading;
}

Reading ReadPairs(const std::string& path, CoordinateKind kind)
{
    const auto selected = JqAlgorithm::SelectControlPointPairs(Cells(path, kind), {.kind = kind},
                                                               {.kind = CoordinateKind::Plane});
    Reading reading{.skipped = selected.skipped};
    for (const TextRow& row : selected.rows)
        reading.add(row, kind, true);
    return reading;
}

Reading ReadCommonPoints(const std::string& path, CoordinateKind kind)
{
    const auto table = JqService::GnssAdjustmentService::ReadPointPairTable(path);
    const QString counts = QString::fromStdString(table.message); // 有效 5 行，目标列为空 1 行，…
    Reading reading;
    for (const int part : {1, 2, 3})
        reading.skipped += counts.section("，", part, part).section(' ', 1, 1).toUInt();
    for (const TextRow& row : table.cells)
        reading.add(row, kind, true);
    return reading;
}

Reading ReadForMap(const std::string& path, CoordinateKind kind)
{
    const auto table = JqIO::ParseKmlControlPoints(Cells(path, kind));
    Reading reading{.skipped = std::size_t(table.ignoredRows)};
    for (const auto& point : table.points)
        reading.points.push_back({point.name, {point.latitude, point.longitude, point.height}});
    return reading;
}

Reading ReadControls(const std::string& path, CoordinateKind)
{
    const auto read = JqIO::Gnss::ImportControlPointTable(path);
    Reading reading{.skipped = read.success ? 0u : 1000u};
    for (const auto& control : read.project.controls) {
        const auto& place = control.geodeticInput;
        reading.points.push_back({control.id, {place.begin(), place.end()}});
        if (control.hasTarget)
            reading.points.back().values.insert(reading.points.back().values.end(),
                                                control.target.begin(), control.target.end());
    }
    return reading;
}

/// Whoever reads a table of points finds each one under its name and where it is, or says that
/// some can't be read.
class TablesOfPoints : public Walk {
public:
    explicit TablesOfPoints(unsigned)
    {
        using enum SurveyorsTable::Kind;
        add("坐标转换", {Plane, Geodetic}, ReadForConversion);
        add("投影变形", {Plane, Geodetic}, ReadForDeformation);
        add("控制点对", {Pairs}, ReadPairs);
        add("共同点", {Pairs}, ReadCommonPoints);
        add("转KML", {Geodetic}, ReadForMap);
        add("导入控制点", {Geodetic, GeodeticPairs}, ReadControls);
    }

private:
    using Read = Reading (*)(const std::string& path, CoordinateKind kind);

    void check() override {}

    void add(const char* reader, std::vector<SurveyorsTable::Kind> kinds, Read read)
    {
        step(reader, int(kinds.size()), [=, this] {
            SurveyorsTable table(kinds[pick(kinds.size())], unsigned(pick(1u << 31)));
            const auto kind = table.isGeodetic() ? CoordinateKind::Geodetic : CoordinateKind::Plane;
            compare(table, read(table.writeTo(folder), kind));
        });
    }

    void compare(const SurveyorsTable& table, const Reading& reading)
    {
        SCOPED_TRACE(table.text().toStdString());
        for (const auto& [name, values] : reading.points) {
            const auto point = std::ranges::find(table.points(), QString::fromStdString(name),
                                                 &SurveyorsTable::Point::name);
            if (point == table.points().end()) {
                ADD_FAILURE() << "no point is called " << name;
                return;
            }
            for (std::size_t i = 0; i < values.size(); ++i) {
                const bool isAngle = table.isGeodetic() && i < 2;
                expectNear(name, values[i], i < 3 ? point->place[i] : point->target[i - 3],
                           isAngle ? 2e-8 : 0.0051);
            }
        }
        EXPECT_GE(reading.points.size() + (table.isUsual() ? 0 : reading.skipped),
                  table.points().size());
    }

    TempFolder folder;
};

TEST(TablesOfPoints, AreReadRightOrRefused)
{
    TakeWalks<TablesOfPoints>({.walks = 20, .steps = 12});
}

} // namespace
