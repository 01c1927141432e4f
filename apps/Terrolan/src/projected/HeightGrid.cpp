#include "projected/HeightGrid.h"

#include "projected/ProjectedPrograms.h"
#include "view/Feathering.h"
#include "view/MapBounds.h"
#include "view/SceneState.h"

#include <osg/KdTree>
#include <osg/MatrixTransform>

#include <algorithm>

namespace Terrolan {

namespace {

// Along a line of sight. More would cross all ground several times.
constexpr int MinSteps = 16;
constexpr int MaxSteps = 1000;

} // namespace

osg::Vec3d CenterOf(const MapExtent& extent)
{
    return {(extent.minX + extent.maxX) / 2, (extent.minY + extent.maxY) / 2, 0};
}

std::vector<float> FeatherWeights(std::span<const std::uint8_t> validity, int columns, int rows,
                                  int width)
{
    std::vector<float> weights(validity.size(), 1);
    if (width <= 0)
        return weights;

    std::ranges::transform(DistancesToHoles(validity, columns, rows, width), weights.begin(),
                           [width](int distance) { return SmoothStep(float(distance) / width); });
    return weights;
}

void HeightRange::include(const HeightRange& other)
{
    min = std::min(min, other.min);
    max = std::max(max, other.max);
}

HeightGrid::HeightGrid(const MapExtent& ground, int columnCount, int rowCount)
    : extent(ground), columns(columnCount), rows(rowCount), heights(columns * rows),
      validity(columns * rows)
{
}

double HeightGrid::eastOf(int column) const
{
    return std::lerp(extent.minX, extent.maxX, column / (columns - 1.0));
}

double HeightGrid::northOf(int row) const
{
    return std::lerp(extent.maxY, extent.minY, row / (rows - 1.0));
}

std::size_t HeightGrid::validCount() const
{
    return validity.size() - std::ranges::count(validity, 0);
}

HeightRange HeightGrid::range() const
{
    HeightRange result;
    for (std::size_t i = 0; i < heights.size(); ++i)
        if (validity[i])
            result.include({heights[i], heights[i]});
    return result;
}

std::optional<double> HeightGrid::heightAt(double east, double north) const
{
    if (!extent.Contains(east, north))
        return {};
    const double x = (east - extent.minX) / extent.Width() * (columns - 1);
    const double y = (extent.maxY - north) / extent.Height() * (rows - 1);
    const int column = std::min(int(x), columns - 2), row = std::min(int(y), rows - 2);
    const int upper = row * columns + column, lower = upper + columns;
    if (!(validity[upper] && validity[upper + 1] && validity[lower] && validity[lower + 1]))
        return {};
    return std::lerp(std::lerp(heights[upper], heights[upper + 1], x - column),
                     std::lerp(heights[lower], heights[lower + 1], x - column), y - row);
}

std::optional<osg::Vec3d> HeightGrid::firstHit(const ViewRay& ray, const HeightRange& between) const
{
    const double fall = -ray.step.z();
    if (fall <= 0)
        return {};
    const auto isBelow = [&](double depth) {
        const osg::Vec3d point = ray.at(depth);
        const auto ground = heightAt(point.x(), point.y());
        return ground && point.z() <= *ground;
    };
    double above = std::max((ray.origin.z() - between.max) / fall, 0.0);
    const double end = (ray.origin.z() - between.min) / fall;
    const double cell = std::min(extent.Width() / (columns - 1), extent.Height() / (rows - 1));
    const double stride =
        std::min((end - above) / MinSteps, cell / 2 / std::hypot(ray.step.x(), ray.step.y()));
    for (int step = 0; step < MaxSteps && above < end; ++step) {
        double below = std::min(above + stride, end);
        if (!isBelow(below)) {
            above = below;
            continue;
        }
        for (int halving = 0; halving < 20; ++halving) {
            const double middle = (above + below) / 2;
            (isBelow(middle) ? below : above) = middle;
        }
        return ray.at(below);
    }
    return {};
}

osg::ref_ptr<osg::Geometry> MeshHeightGrid(const HeightGrid& grid)
{
    const HeightRange range = grid.range();
    const osg::Vec3d origin = CenterOf(grid.extent);
    const osg::ref_ptr vertices = new osg::Vec3Array(grid.heights.size());
    const osg::ref_ptr colors = new osg::Vec4ubArray(grid.heights.size());
    const osg::ref_ptr triangles = new osg::DrawElementsUInt(GL_TRIANGLES);
    const auto addTriangle = [&](unsigned a, unsigned b, unsigned c) {
        if (grid.validity[a] && grid.validity[b] && grid.validity[c])
            triangles->asVector().insert(triangles->end(), {a, b, c});
    };
    for (int row = 0, i = 0; row < grid.rows; ++row) {
        for (int column = 0; column < grid.columns; ++column, ++i) {
            const double height = grid.validity[i] ? grid.heights[i] : range.min;
            (*vertices)[i] = osg::Vec3d(grid.eastOf(column), grid.northOf(row), height) - origin;
            if (grid.validity[i]) {
                const auto grey =
                    std::uint8_t((height - range.min) / std::max(range.max - range.min, 1.0) * 255);
                (*colors)[i].set(grey, grey, grey, 255);
            }
            if (column + 1 < grid.columns && row + 1 < grid.rows) {
                addTriangle(i, i + grid.columns, i + 1);
                addTriangle(i + 1, i + grid.columns, i + grid.columns + 1);
            }
        }
    }
    colors->setNormalize(true);

    const osg::ref_ptr mesh = new osg::Geometry;
    UseBufferObjects(*mesh);
    mesh->setVertexArray(vertices);
    mesh->setColorArray(colors, osg::Array::BIND_PER_VERTEX);
    mesh->addPrimitiveSet(triangles);
    return mesh;
}

void AddPickTree(osg::Geometry& mesh)
{
    const osg::ref_ptr tree = new osg::KdTree;
    if (osg::KdTree::BuildOptions options; tree->build(options, &mesh))
        mesh.setShape(tree);
}

std::size_t TriangleCount(const osg::Geometry& mesh)
{
    return mesh.getPrimitiveSet(0)->getNumIndices() / 3;
}

osg::ref_ptr<osg::Texture2D> MakeNorthUpTexture(std::span<const osg::Vec4ub> texels, int width,
                                                int height)
{
    const osg::ref_ptr image = new osg::Image;
    image->allocateImage(width, height, 1, GL_RGBA, GL_UNSIGNED_BYTE);
    image->setInternalTextureFormat(GL_RGBA8);
    for (int row = 0; row < height; ++row)
        std::copy_n(texels[row * width].ptr(), 4 * width, image->data(0, height - 1 - row));
    ExtendColours({reinterpret_cast<osg::Vec4ub*>(image->data()), texels.size()}, width, height);
    return MakeSmoothTexture(*image);
}

void DrapeTexture(osg::Geometry& mesh, const osg::Vec3d& origin, osg::Texture2D* texture,
                  const MapExtent& ground)
{
    const osg::ref_ptr places = new osg::Vec2Array;
    for (const osg::Vec3& vertex : static_cast<const osg::Vec3Array&>(*mesh.getVertexArray()))
        places->push_back(osg::Vec2((origin.x() + vertex.x() - ground.minX) / ground.Width(),
                                    (origin.y() + vertex.y() - ground.minY) / ground.Height()));
    mesh.setTexCoordArray(0, places, osg::Array::BIND_PER_VERTEX);

    osg::StateSet& state = *mesh.getOrCreateStateSet();
    state.setTextureAttribute(0, texture);
    state.setAttribute(DomDrapeProgram());
    state.addUniform(new osg::Uniform("domTexture", 0));
}

osg::ref_ptr<osg::Node> PlaceMesh(osg::Geometry* mesh, const osg::Vec3d& origin)
{
    const osg::ref_ptr transform = new osg::MatrixTransform(osg::Matrixd::translate(origin));
    WidenBoundForMapCoordinates(*transform);
    transform->addChild(mesh);
    transform->getOrCreateStateSet()->setAttribute(VertexColorProgram());
    return transform;
}

} // namespace Terrolan
