// A package's answer for a camera, thinned to a small budget, still covers the whole screen, is the
// same each time, and mostly survives a small pan.
#include "selftest/Scenarios.h"

#include "pointcloud/PointCloudPackageWorkflow.h"
#include "selftest/CloudChecks.h"
#include "selftest/RawPoints.h"

#include <QPainter>

#include <algorithm>
#include <numeric>

namespace Terrolan {

using namespace JqDomain;
using DeVozWorkflow::PointCloudPackageWorkflow;

namespace {

constexpr std::size_t Budget = 80'000;
constexpr double ClipExtent = 1.5;
constexpr int Columns = 48;
constexpr int Rows = 27;
/// With so many points expected, chance leaves one quadrant in 160,000 empty.
constexpr double FewestToJudge = 12;

/// An orthographic camera 500 m south of the point (500000, 3000000, 100).
struct Stage {
    double panEast = 0;
    double eyeHeight = 600;
    double halfWidth = 180;

    osg::Matrixd viewProjection() const
    {
        const double east = 500000 + panEast;
        return osg::Matrixd::lookAt(osg::Vec3d{east, 2999500, eyeHeight}, {east, 3000000, 100},
                                    {0, 0, 1}) *
               osg::Matrixd::ortho(-halfWidth, halfWidth, -halfWidth, halfWidth, 1, 2000);
    }
};

constexpr Stage Stages[] = {{}, {.panEast = 0.4}, {.eyeHeight = 250}, {.halfWidth = 252}};

struct Answers {
    SortedPoints raw;
    SortedPoints sampled;
    SortedPoints repeated;
};

/// The points in each quarter of a screen cell.
using Quadrants = std::array<std::int64_t, 4>;

struct Cell {
    Quadrants raw{};
    Quadrants sampled{};
    Quadrants depthCut{};
};

struct Coverage {
    int checked = 0;
    int empty = 0;
    int emptyAfterDepthCut = 0;
};

Answers Ask(const std::string& package, const osg::Matrixd& camera)
{
    PointCloudPackageQueryRequest request{.packagePath = package,
                                          .minX = 499800,
                                          .maxX = 500200,
                                          .minY = 2999800,
                                          .maxY = 3000200,
                                          .maxPoints = Budget,
                                          .useViewFrustum = true,
                                          .clipExtent = ClipExtent};
    std::copy_n(camera.ptr(), request.viewProjection.size(), request.viewProjection.begin());
    bool succeeded = true;
    const auto query = [&](bool finestLevelOnly) {
        request.finestLevelOnly = finestLevelOnly;
        const auto result = PointCloudPackageWorkflow::Query(request);
        succeeded &= result.success;
        return PointsInOrder(result.points);
    };
    Answers answers{.raw = query(true), .sampled = query(false), .repeated = query(false)};
    Require(succeeded && answers.raw.size() > Budget && answers.sampled.size() <= Budget,
            "覆盖测试未正确触发超预算查询");
    return answers;
}

/// Four times the cell, plus the quadrant. Points beyond the grid count in its border cells.
int QuadrantCellIndex(const osg::Vec3d& point, const osg::Matrixd& camera)
{
    const auto halfCell = [](double ndc, int cells) {
        const double place = (ndc + ClipExtent) / (2 * ClipExtent) * cells;
        return int(2 * std::clamp(place, 0.0, cells - 1e-6));
    };
    const osg::Vec3d ndc = point * camera;
    const int x = halfCell(ndc.x(), Columns);
    const int y = halfCell(ndc.y(), Rows);
    return 4 * (Columns * (y / 2) + x / 2) + x % 2 + 2 * (y % 2);
}

double Total(const Quadrants& quadrants)
{
    return double(std::reduce(quadrants.begin(), quadrants.end()));
}

/// Also thins the naive way: each cell keeps as many points as were sampled, nearest first. That
/// must leave holes, or the sample could not tell good thinning from bad.
std::vector<Cell> CountByCell(const Answers& answers, const osg::Matrixd& camera)
{
    std::vector<Cell> cells(Columns * Rows);
    for (const osg::Vec3d& point : answers.sampled) {
        const int index = QuadrantCellIndex(point, camera);
        ++cells[index / 4].sampled[index % 4];
    }
    // Under these cameras all points have the same w, so their sorted order is that of the cut.
    for (const osg::Vec3d& point : answers.raw) {
        const int index = QuadrantCellIndex(point, camera);
        Cell& cell = cells[index / 4];
        ++cell.raw[index % 4];
        if (Total(cell.depthCut) < Total(cell.sampled))
            ++cell.depthCut[index % 4];
    }
    return cells;
}

Coverage Judge(const std::vector<Cell>& cells)
{
    Coverage coverage;
    for (const Cell& cell : cells) {
        for (int quadrant = 0; quadrant < 4; ++quadrant) {
            const double expected =
                double(cell.raw[quadrant]) * Total(cell.sampled) / std::max(Total(cell.raw), 1.0);
            if (expected < FewestToJudge)
                continue;
            ++coverage.checked;
            coverage.empty += cell.sampled[quadrant] == 0;
            coverage.emptyAfterDepthCut += cell.depthCut[quadrant] == 0;
        }
    }
    return coverage;
}

QImage PictureOf(const SortedPoints& points, const osg::Matrixd& camera)
{
    QImage image(960, 540, QImage::Format_RGB32);
    image.fill(QColor(58, 57, 106));
    QPainter painter(&image);
    painter.setPen(QColor(225, 215, 170));
    for (const osg::Vec3d& point : points) {
        const osg::Vec3d ndc = point * camera;
        painter.drawPoint(QPointF((ndc.x() + 1) * 480, (1 - ndc.y()) * 270));
    }
    painter.end();
    return image;
}

double ShareKept(const SortedPoints& before, const SortedPoints& after)
{
    SortedPoints kept;
    std::set_intersection(before.begin(), before.end(), after.begin(), after.end(),
                          std::back_inserter(kept));
    return double(kept.size()) / double(std::max<std::size_t>(before.size(), 1));
}

} // namespace

void RunScreenCoverageRegression(const QString& sample)
{
    const QString path = sample + ".jlas";
    PackCloud(sample, path);
    const std::string package = path.toStdString();
    MetricsFile metrics;
    SortedPoints previous;
    for (int number = 0; number < std::ssize(Stages); ++number) {
        const Stage& stage = Stages[number];
        const osg::Matrixd camera = stage.viewProjection();
        Answers answers = Ask(package, camera);
        PictureOf(answers.sampled, camera).save(SideFilePath(QString(".%1.png").arg(number)));

        const Coverage coverage = Judge(CountByCell(answers, camera));
        const bool repeatEqual = answers.sampled == answers.repeated;
        const double panOverlap = stage.panEast != 0 ? ShareKept(previous, answers.sampled) : 1;
        metrics.write(QString("old_depth_cut_empty_quadrants=%1").arg(coverage.emptyAfterDepthCut));
        metrics.write(QString("stage=%1 raw=%2 sampled=%3 checked_quadrants=%4 empty_quadrants=%5 "
                              "repeat_equal=%6 pan_overlap=%7")
                          .arg(number)
                          .arg(answers.raw.size())
                          .arg(answers.sampled.size())
                          .arg(coverage.checked)
                          .arg(coverage.empty)
                          .arg(int(repeatEqual))
                          .arg(panOverlap));
        Require(coverage.empty == 0 && coverage.emptyAfterDepthCut > 0 && coverage.checked >= 100 &&
                    repeatEqual && panOverlap >= 0.8,
                "超预算区域覆盖或稳定性回归失败");
        previous = std::move(answers.sampled);
    }
}

} // namespace Terrolan
