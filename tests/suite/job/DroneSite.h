#pragma once

#include <QString>

#include <ostream>
#include <vector>

// The truth of the job. Projections come from PROJ and the local frame from a formula here, so
// nothing of it has passed through the suite's own conversions.
namespace JqTest {

struct Geodetic {
    double latitude, longitude, height;
};

struct Place {
    double north, east, height;
};
std::ostream& operator<<(std::ostream& stream, const Place& place);

/// In the plane only.
double Distance(const Place& a, const Place& b);
double DistanceInSpace(const Place& a, const Place& b);

/// In the client's frame: the plane of meridian 114° shifted, turned by 1.2° and scaled by
/// 350 ppm, with heights above a tilted plane.
Place InLocalFrame(const Geodetic& point);

/// A sloping square of ground with one raised mark, as a drone's software delivers it: on the
/// CGCS2000 plane of a meridian, with ellipsoidal heights. Spots are given as metres east and
/// north of its south-west corner.
class DroneSite {
public:
    struct Spot {
        double x, y;
    };
    static constexpr double Side = 40;
    static constexpr Spot Mark{30, 10};
    /// The ground is blue at the southern edge, and only the photo's mark is greener than this.
    static constexpr int GroundGreen = 40;

    explicit DroneSite(int meridian);

    QString meridianText() const;
    Geodetic geodetic(Spot spot) const;
    Place inLocalFrame(Spot spot) const { return InLocalFrame(geodetic(spot)); }

    void writePhoto(const QString& path) const;
    void writeSurface(const QString& path) const;
    void writeCloud(const QString& path) const;
    void writeModel(const QString& folder) const;

private:
    int m_meridian;
    Place m_corner;
};

} // namespace JqTest
