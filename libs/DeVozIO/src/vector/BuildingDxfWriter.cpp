#include "vector/BuildingDxfWriter.h"

#include "vector/DxfText.h"
#include "vector/PolylineGeometry.h"

namespace DeVozIO {
namespace {

struct Layer {
    const char* name;
    const char* colour;
    char codeStart = 0; // the first digit of the feature codes that belong here
};

/// The application whose extended data holds the surveyors' feature codes.
constexpr const char* FeatureCodes = "SOUTH";

constexpr Layer Layers[] = {{"0", "7"},        {"JMD", "7"},     {"JMD-WALL", "2"},
                            {"GMD", "7", '2'}, {"DL", "2", '3'}, {"GX", "3", '4'},
                            {"SX", "4", '5'},  {"JJ", "1", '6'}, {"DM", "5", '7'},
                            {"ZB", "3", '8'},  {"ZJ", "7", '9'}};

const char* LayerOf(const std::string& code)
{
    for (const Layer& layer : Layers)
        if (code.starts_with(layer.codeStart))
            return layer.name;
    return "JMD";
}

void AddHeaderAndTables(DxfText& dxf)
{
    dxf.Add({{0, "SECTION"}, {2, "HEADER"}, {9, "$ACADVER"}, {1, "AC1009"}});
    dxf.Add({{9, "$INSBASE"}, {10, "0.0"}, {20, "0.0"}, {30, "0.0"}});
    dxf.Add({{9, "$EXTMIN"}, {10, "0.0"}, {20, "0.0"}, {9, "$EXTMAX"}, {10, "0.0"}, {20, "0.0"}});
    dxf.Add({{0, "ENDSEC"}, {0, "SECTION"}, {2, "TABLES"}});
    dxf.Add({{0, "TABLE"}, {2, "LAYER"}, {70, std::to_string(std::size(Layers))}});
    for (const Layer& layer : Layers)
        dxf.Add({{0, "LAYER"}, {2, layer.name}, {70, "0"}, {62, layer.colour}, {6, "CONTINUOUS"}});
    dxf.Add({{0, "ENDTAB"}, {0, "TABLE"}, {2, "LTYPE"}, {70, "1"}});
    dxf.Add({{0, "LTYPE"}, {2, "CONTINUOUS"}, {70, "0"}, {3, "Solid line"}});
    dxf.Add({{72, "65"}, {73, "0"}, {40, "0.0"}, {0, "ENDTAB"}});
    dxf.Add({{0, "TABLE"}, {2, "APPID"}, {70, "1"}, {0, "APPID"}, {2, FeatureCodes}, {70, "0"}});
    dxf.Add({{0, "ENDTAB"}, {0, "ENDSEC"}});
}

bool AddBuilding(DxfText& dxf, const JqDomain::BuildingFootprint& building)
{
    if (building.outline.size() < 3)
        return false;
    const char* layer = LayerOf(building.code);
    const auto addPoint = [&](double x, double y) {
        dxf.AddReal(10, x);
        dxf.AddReal(20, y);
        dxf.AddReal(30, building.baseHeight);
    };
    dxf.Add({{0, "POLYLINE"}, {8, layer}, {66, "1"}});
    addPoint(0, 0);
    dxf.AddReal(39, building.topHeight - building.baseHeight);
    dxf.Add({{70, "1"}, {1001, FeatureCodes}, {1000, building.code}});
    for (const auto& vertex : building.outline) {
        dxf.Add({{0, "VERTEX"}, {8, layer}});
        addPoint(vertex.x, vertex.y);
    }
    dxf.Add({{0, "SEQEND"}, {8, layer}});
    return true;
}

bool AddWall(DxfText& dxf, const JqDomain::WallSegment& wall)
{
    const double length = JqAlgorithm::PlaneDistance(wall.start, wall.end);
    if (!std::isfinite(length) || length <= 0)
        return false;
    dxf.Add({{0, "LINE"}, {8, "JMD-WALL"}});
    for (int end = 0; const auto& point : {wall.start, wall.end}) {
        dxf.AddReal(10 + end, point.x);
        dxf.AddReal(20 + end, point.y);
        dxf.AddReal(30 + end++, 0);
    }
    return true;
}

} // namespace

bool WriteBuildingDxf(const std::vector<JqDomain::BuildingFootprint>& buildings,
                      const std::vector<JqDomain::WallSegment>& walls, const std::string& path)
{
    DxfText dxf;
    AddHeaderAndTables(dxf);
    dxf.Add({{0, "SECTION"}, {2, "ENTITIES"}});
    int entities = 0;
    for (const auto& building : buildings)
        entities += AddBuilding(dxf, building);
    for (const auto& wall : walls)
        entities += AddWall(dxf, wall);
    dxf.Add({{0, "ENDSEC"}, {0, "EOF"}});
    return entities > 0 && dxf.Save(path);
}

} // namespace DeVozIO
