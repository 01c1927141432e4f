#pragma once

#include "DroneSite.h"

// What the surveyor does in each program's real window. Only files pass from step to step. A step
// that can't go on throws.
namespace JqTest {

/// The project's projection, as typed.
struct ProjectPlane {
    QString projectionHeight = "0";
    QString falseEasting = "500000";
};
/// Adjusts the simulated survey onto control points in the local frame. Exports the T47 file, and
/// the stations as name, B, L, h, north, east, H.
void AdjustInBastolin(const ProjectPlane& plane, const QString& t47, const QString& stationTable);

/// From a table that begins with name, B, L, h to one of name, north, east, H.
void ConvertInPelorin(const QString& t47, const QString& points, const QString& results);

struct Conversion {
    QString t47;
    QString sourceMeridian;
    QString outputFolder;
    QString sourcePlane; // what the converters ask for, if anything
};
enum class RasterKind { Photo, Surface };
void ConvertInDrusket(const QString& raster, RasterKind kind, const Conversion& conversion);
void ConvertInLumivex(const QString& cloud, const Conversion& conversion);
void ConvertInSarvelt(const QString& model, const Conversion& conversion);
/// Writes the model's vertices as output.las.
void ExportCloudInSarvelt(const QString& model, const QString& outputFolder);

struct Products {
    QString photo, surface, cloud, model;
};
/// Checks that the views show all of them where the site truly lies in the local frame.
void InspectInTerrolan(const Products& products, const DroneSite& site);

/// Makes terrain for the globe of a surface model in the local frame, and returns its middle.
Geodetic TerrainInTerrolan(const QString& surface, const QString& t47);

/// A fixture of a program's own tests, to be used within another test.
template <class Fixture>
class Step : public Fixture {
    void TestBody() override {}
};

} // namespace JqTest
