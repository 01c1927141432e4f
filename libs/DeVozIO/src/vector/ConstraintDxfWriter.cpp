#include "vector/ConstraintDxfWriter.h"

#include "vector/DxfText.h"

namespace DeVozIO {
namespace {

constexpr const char* Layer = "JQ_CONSTRAINT";

void AddPolyline(DxfText& dxf, JqAlgorithm::PolylineView line)
{
    const bool closed = JqAlgorithm::IsClosedPolyline(line);
    dxf.Add({{0, "POLYLINE"}, {8, Layer}, {66, "1"}, {70, closed ? "9" : "8"}});
    for (const auto& vertex : line.first(line.size() - closed)) {
        dxf.Add({{0, "VERTEX"}, {8, Layer}});
        dxf.AddReal(10, vertex.x);
        dxf.AddReal(20, vertex.y);
        dxf.AddReal(30, vertex.z);
        dxf.Add({{70, "32"}});
    }
    dxf.Add({{0, "SEQEND"}});
}

} // namespace

bool WriteConstraintLinesDxf(const std::vector<JqAlgorithm::Polyline>& lines,
                             const std::string& path)
{
    DxfText dxf;
    dxf.Add({{0, "SECTION"}, {2, "HEADER"}, {0, "ENDSEC"}});
    dxf.Add({{0, "SECTION"}, {2, "TABLES"}, {0, "TABLE"}, {2, "LAYER"}, {70, "1"}});
    dxf.Add({{0, "LAYER"}, {2, Layer}, {70, "0"}, {62, "1"}, {6, "CONTINUOUS"}});
    dxf.Add({{0, "ENDTAB"}, {0, "ENDSEC"}, {0, "SECTION"}, {2, "ENTITIES"}});
    for (const auto& line : lines)
        if (line.size() >= 2)
            AddPolyline(dxf, line);
    dxf.Add({{0, "ENDSEC"}, {0, "EOF"}});
    return dxf.Save(path);
}

} // namespace DeVozIO
