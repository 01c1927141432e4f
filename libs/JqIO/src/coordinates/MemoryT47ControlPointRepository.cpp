#include "coordinates/MemoryT47ControlPointRepository.h"

#include "Errors.h"
#include "coordinates/CoordinateCells.h"
#include "tables/LocalTableFileRepository.h"
#include "text/AngleText.h"

namespace JqIO {

using JqDomain::T47ControlPoint;

namespace {

/// The kinds are not known here; the angle readers take plain numbers too.
bool ReadPosition(const std::string& cell, double& value)
{
    return JqShared::ParseDmsAngle(cell, value) || JqShared::ParseAngleText(cell, value);
}

std::optional<T47ControlPoint> ReadRow(const std::vector<std::string>& cells)
{
    if (cells.size() < 7 || JqAlgorithm::IsNamelessCell(cells[0]))
        return {};
    T47ControlPoint point{.name = cells[0], .latitudeText = cells[1], .longitudeText = cells[2]};
    if (!ReadPosition(cells[1], point.B) || !ReadPosition(cells[2], point.L) ||
        !JqShared::TryParseWholeNumber(cells[3], point.H) || !ReadPosition(cells[4], point.x) ||
        !ReadPosition(cells[5], point.y) || !JqShared::TryParseWholeNumber(cells[6], point.h))
        return {};
    point.enabled = JqAlgorithm::IsPairEnabled(cells);
    return point;
}

} // namespace

std::vector<T47ControlPoint> MemoryT47ControlPointRepository::Load(const std::string& path)
{
    if (path.empty())
        return {};
    const auto table =
        LocalTableFileRepository::ReadPoints(path, JqDomain::CoordinateKind::Geodetic);
    Require(table.success, table.message);
    std::vector<T47ControlPoint> points;
    for (const auto& cells : table.cells) {
        if (auto point = ReadRow(cells))
            points.push_back(std::move(*point));
    }
    return points;
}

} // namespace JqIO
