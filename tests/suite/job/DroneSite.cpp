#include "DroneSite.h"

#include "Errors.h"
#include "osgb/MadeUpModel.h"
#include "pointcloud/TestCloud.h"
#include "raster/TestRaster.h"

#include <iomanip>
#include <numbers>

namespace JqTest {
namespace {

constexpr int Cgcs2000 = 4490;
constexpr Geodetic SiteCorner{30.509, 114.321, 39.75};
constexpr double PixelSize = 0.05;
constexpr double MarkHalfWidth = 0.2;
constexpr int VertexSpacing = 2; // of the model, and of the cloud's points

int EpsgOfPlane(int meridian)
{
    return 4534 + (meridian - 75) / 3;
}

/// These systems all have north or latitude first.
std::pair<double, double> Reproject(int fromEpsg, int toEpsg, double first, double second)
{
    JqGdal::InitializeGdalOnce();
    OGRSpatialReference from, to;
    from.importFromEPSG(fromEpsg);
    to.importFromEPSG(toEpsg);
    const std::unique_ptr<OGRCoordinateTransformation> step(
        OGRCreateCoordinateTransformation(&from, &to));
    Require(step && step->Transform(1, &first, &second), "PROJ can't convert the point");
    return {first, second};
}

Place OnPlane(const Geodetic& point, int meridian)
{
    const auto [north, east] =
        Reproject(Cgcs2000, EpsgOfPlane(meridian), point.latitude, point.longitude);
    return {north, east, point.height};
}

bool IsOnMark(DroneSite::Spot spot)
{
    return std::max(std::abs(spot.x - DroneSite::Mark.x), std::abs(spot.y - DroneSite::Mark.y)) <
           MarkHalfWidth;
}

/// Above the corner. The mark is the highest spot.
double GroundHeight(double x, double y)
{
    return IsOnMark({x, y}) ? 5 : 0.1 * x - 0.05 * y;
}

/// As the model's texture has it.
std::array<int, 3> GroundColor(DroneSite::Spot spot)
{
    const bool isRed = std::fmod(spot.y, 20) > 10;
    return {isRed ? 200 : 20, DroneSite::GroundGreen, isRed ? 20 : 200};
}

TestRaster RasterAt(const Place& corner, int meridian,
                    std::function<double(DroneSite::Spot, int)> value)
{
    const int pixels = std::lround(DroneSite::Side / PixelSize);
    return {
        .width = pixels,
        .height = pixels,
        .geoTransform = {corner.east, PixelSize, 0, corner.north + DroneSite::Side, 0, -PixelSize},
        .epsg = EpsgOfPlane(meridian),
        .value = [value](int column, int row, int band) {
            return value({(column + 0.5) * PixelSize, DroneSite::Side - (row + 0.5) * PixelSize},
                         band);
        }};
}

} // namespace

std::ostream& operator<<(std::ostream& stream, const Place& place)
{
    return stream << std::fixed << std::setprecision(4) << "north " << place.north << ", east "
                  << place.east << ", height " << place.height;
}

double Distance(const Place& a, const Place& b)
{
    return std::hypot(a.north - b.north, a.east - b.east);
}

double DistanceInSpace(const Place& a, const Place& b)
{
    return std::hypot(Distance(a, b), a.height - b.height);
}

Place InLocalFrame(const Geodetic& point)
{
    constexpr double TurnRad = 1.2 * std::numbers::pi / 180, Scale = 1.00035;
    const Place plane = OnPlane(point, 114);
    const double x = plane.north - 3'375'000, y = plane.east - 528'000;
    return {85'000 + Scale * (x * std::cos(TurnRad) - y * std::sin(TurnRad)),
            42'000 + Scale * (x * std::sin(TurnRad) + y * std::cos(TurnRad)),
            point.height + 14.25 + 2e-4 * x - 3e-4 * y};
}

DroneSite::DroneSite(int meridian) : m_meridian(meridian), m_corner(OnPlane(SiteCorner, meridian))
{
    // Whole millimetres, which the cloud's file holds exactly.
    for (double* value : {&m_corner.north, &m_corner.east})
        *value = std::round(*value * 1000) / 1000;
}

QString DroneSite::meridianText() const
{
    return QString("%1:00:00.00000E").arg(m_meridian);
}

Geodetic DroneSite::geodetic(Spot spot) const
{
    const auto [latitude, longitude] = Reproject(EpsgOfPlane(m_meridian), Cgcs2000,
                                                 m_corner.north + spot.y, m_corner.east + spot.x);
    return {latitude, longitude, m_corner.height + GroundHeight(spot.x, spot.y)};
}

void DroneSite::writePhoto(const QString& path) const
{
    RasterAt(m_corner, m_meridian, [](Spot spot, int band) {
        return IsOnMark(spot) ? 255 : GroundColor(spot)[band];
    }).Write(path.toStdString());
}

void DroneSite::writeSurface(const QString& path) const
{
    TestRaster surface = RasterAt(m_corner, m_meridian, [this](Spot spot, int) {
        return m_corner.height + GroundHeight(spot.x, spot.y);
    });
    surface.bands = 1;
    surface.type = GDT_Float32;
    surface.Write(path.toStdString());
}

void DroneSite::writeCloud(const QString& path) const
{
    CloudPoints points;
    for (double y = 0; y <= Side; y += VertexSpacing) {
        for (double x = 0; x <= Side; x += VertexSpacing) {
            const auto [red, green, blue] = GroundColor({x, y});
            points.push_back({.x = m_corner.east + x,
                              .y = m_corner.north + y,
                              .z = m_corner.height + GroundHeight(x, y),
                              .red = std::uint16_t(red * 257),
                              .green = std::uint16_t(green * 257),
                              .blue = std::uint16_t(blue * 257)});
        }
    }
    WriteCloud(path.toStdString(), points, {.epsg = EpsgOfPlane(m_meridian)});
}

void DroneSite::writeModel(const QString& folder) const
{
    // The origin lies well outside, so that a model which is only shifted with it comes out wrong.
    constexpr double Away = 500;
    MadeUpModel{.origin = {m_corner.east - Away, m_corner.north - Away, m_corner.height},
                .epsg = EpsgOfPlane(m_meridian),
                .southWest = {Away, Away},
                .blockSize = Side / 2,
                .fineCellsPerSide = int(Side / 2 / VertexSpacing),
                .mixedWinding = false,
                .height = [](double x, double y) { return GroundHeight(x - Away, y - Away); }}
        .WriteTo(folder.toStdString());
}

} // namespace JqTest
