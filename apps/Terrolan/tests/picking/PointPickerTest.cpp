#include "pointcloud/PointPicker.h"

#include "TestFiles.h"
#include "pointcloud/PointCloudPackageWorkflow.h"
#include "pointcloud/TestCloud.h"

#include <QLineF>
#include <QSizeF>
#include <gtest/gtest.h>

#include <random>

using namespace JqDomain;
using namespace JqTest;
using namespace Terrolan;

namespace {

const MapExtent Everywhere{-1e9, 1e9, -1e9, 1e9};

PointCloudSource listed(const QString& id, const CloudPoints& points)
{
    return {.id = {.source = id}, .visitShownPoints = [points](auto&, auto& visit, auto&) {
                std::ranges::for_each(points, visit);
            }};
}

osg::Matrixd camera(const osg::Vec3d& eye, const osg::Vec3d& centre)
{
    return osg::Matrixd::lookAt(eye, centre, {0, 1, 0}) *
           osg::Matrixd::perspective(45, 800.0 / 600, 1, 1e8);
}

} // namespace

TEST(PointPickerTest, OnAMapTheNearestWinsThenTheHighestThenTheFirst)
{
    const struct {
        const char* name;
        CloudPoints first, second;
        const char* winner;
    } cases[] = {
        {"at the radius", {{104, 50}}, {}, "first"},
        {"beyond it", {{104.005, 50}}, {{103, 53}}, "none"},
        {"nearer but lower", {{102, 50, 9}}, {{100, 49, 1}}, "second"},
        {"as near and higher", {{102, 50, 1}}, {{100, 48, 2}}, "second"},
        {"as near and lower", {{102, 50, 2}}, {{100, 48, 1}}, "first"},
        {"the same", {{102, 50, 1}}, {{102, 50, 1}}, "first"},
        {"not a number", {{NAN, 50}}, {}, "none"},
    };
    for (const auto& c : cases) {
        PointPicker picker({100, 50}, {104, 46});
        picker.search(listed("first", c.first), Everywhere);
        picker.search(listed("second", c.second), Everywhere);
        EXPECT_EQ(picker.hit() ? picker.hit()->layerId.source : "none", c.winner) << c.name;
    }
}

TEST(PointPickerTest, ACameraTakesTheFrontPointAndNoneBehindItself)
{
    PointPicker picker(camera({0, 0, -100}, {0, 0, 0}), {800, 600}, {400, 300});
    picker.search(listed("behind", {{0, 0, -150}}), Everywhere);
    EXPECT_FALSE(picker.hit());
    picker.search(listed("front", {{0, 0, 5}, {0, 0, -7}, {0, 0, 0}}), Everywhere);
    ASSERT_TRUE(picker.hit());
    EXPECT_EQ(picker.hit()->z, -7);
}

TEST(PointPickerTest, WhatIsInFrontHidesWhatShowsBetweenItsPointsAndNotWhatIsBesideIt)
{
    // A house, 6 m high, around a yard that is open to the south, and wires above the ground.
    constexpr double wires[] = {10, 12, 14}, step = 0.7;
    const auto isHouse = [](double x, double y) {
        return std::max(std::abs(x), std::abs(y)) < 8 && (std::abs(x) > 3 || y > 3);
    };
    std::mt19937 random(3);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution(low, high)(random);
    };
    const struct {
        const char* name;
        osg::Vec3d low, high; // where the clicks go through
        double height;        // of what is seen there
    } places[] = {
        {"roof", {3.5, -7.5, 6}, {7.5, 7.5, 6}, 6},
        {"before the eave", {3.5, -8.6, 0}, {7.5, -8.2, 0}, 0},
        {"in the yard's corner", {2, 2, 0}, {2.7, 2.7, 0}, 0},
        {"wire", {-20, wires[0], 9}, {20, wires[0], 9}, 9},
        {"between wires", {-20, 10.9, 9}, {20, 11.1, 9}, 0},
    };
    const struct {
        double density;
        osg::Vec3d eye;
    } views[] = {{3, {0, -60, 60}}, {3, {0, -12, 60}}, {25, {0, -12, 320}}, {25, {0, -15, 24}}};
    for (const auto& [density, eye] : views) {
        CloudPoints points(std::size_t(density * 60 * 60));
        for (auto& p : points) {
            p.x = between(-30, 30);
            p.y = between(-30, 30);
            p.z = isHouse(p.x, p.y) ? 6 : 0;
        }
        for (const double y : wires)
            for (double x = -40 * step; x < 30; x += step)
                points.push_back({.x = x, .y = y, .z = 9});

        const PointCloudSource cloud = listed("cloud", points);
        const osg::Matrixd matrix = camera(eye, {0, 0, 0});
        for (const auto& place : places) {
            int wrong = 0;
            for (int i = 0; i < 100; ++i) {
                // Where wires have points.
                const double x = step * std::round(between(place.low.x(), place.high.x()) / step);
                const double y = between(place.low.y(), place.high.y());
                const osg::Vec3d seen = osg::Vec3d(x, y, place.low.z()) * matrix;
                PointPicker picker(matrix, {800, 600}, {400 * (1 + seen.x()), 300 * (1 - seen.y())},
                                   32);
                picker.search(cloud, Everywhere);
                wrong += !picker.hit() || picker.hit()->z != place.height;
            }
            EXPECT_LE(wrong, 8) << place.name << " at " << density
                                << " points a square metre, from " << eye.z();
        }
    }
}

TEST(PointPickerTest, ADotOfTheGroundIsSeenBetweenLeavesAndNotThroughARoof)
{
    std::mt19937 random(5);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution(low, high)(random);
    };
    for (const bool isRoof : {false, true}) {
        CloudPoints ground, all;
        for (int i = 0; i < 6000; ++i) {
            const osg::Vec2d at(between(-15, 15), between(-15, 15));
            const bool isUnder = std::max(std::abs(at.x()), std::abs(at.y())) < 6;
            const bool isGround = !isUnder || (!isRoof && between(0, 1) < 0.3);
            all.push_back({at.x(), at.y(), isGround ? 0 : isRoof ? 6 : between(3, 8)});
            if (isGround)
                ground.push_back(all.back());
        }
        const PointCloudSource cloud = listed("cloud", all);
        const osg::Matrixd matrix = camera({0, -20, 24}, {0, 0, 0});
        const auto pixelOf = [&](const PointCloudPackagePoint& p) {
            const osg::Vec3d seen = osg::Vec3d(p.x, p.y, p.z) * matrix;
            return QPointF(400 * (1 + seen.x()), 300 * (1 - seen.y()));
        };
        int clicks = 0, onGround = 0;
        for (const auto& dot : ground) {
            // Where the line of sight is 4 m high, it is well below the roof or among the leaves.
            const double share = 4 / 24.0, x = dot.x * (1 - share),
                         y = std::lerp(dot.y, -20, share);
            const auto isOver = [&](const auto& p) {
                return p.z > 0 && QLineF(pixelOf(p), pixelOf(dot)).length() < 4;
            };
            if (std::max(std::abs(x), std::abs(y)) > 4 || std::ranges::any_of(all, isOver))
                continue;
            PointPicker picker(matrix, {800, 600}, pixelOf(dot), 32);
            picker.search(cloud, Everywhere);
            ++clicks;
            onGround += picker.hit() && picker.hit()->z == 0;
        }
        ASSERT_GT(clicks, 50);
        if (isRoof)
            EXPECT_EQ(onGround, 0);
        else
            EXPECT_GT(onGround, 0.75 * clicks);
    }
}

TEST(PointPickerTest, StoreAndPackageAgreeWithASearchOfAllPoints)
{
    const TempFolder folder;
    const std::string las = folder.utf8Path("a.las");
    const CloudPoints points = WriteCloud(las, {.count = 30'000, .width = 300, .height = 300});
    const auto store = std::make_shared<DeVozIO::DirectLasLodStore>(std::vector{las});
    ASSERT_TRUE(store->Build({}, {}, nullptr));
    ASSERT_TRUE(DeVozWorkflow::PointCloudPackageWorkflow::EnsurePackage(
                    {{las}, folder.utf8Path("a.jlas"), {}, 10'000, 10'000, 10'000})
                    .success);
    const PointCloudSource sources[] = {{.store = store}, {.packagePath = folder.path("a.jlas")}};

    // From above, tilted, and flat from within the cloud.
    const osg::Vec3d centre(500'150, 3'380'150, 50);
    std::mt19937 random(7);
    int hits = 0, misses = 0;
    for (const osg::Vec3d& offset : {osg::Vec3d(0, 0, 400), {100, -250, 150}, {-60, -20, 15}}) {
        const osg::Matrixd matrix = camera(centre + offset, centre);
        for (int i = 0; i < 40; ++i) {
            const QPointF mouse(random() % 8000 / 10.0, random() % 6000 / 10.0);
            const PointCloudPackagePoint* nearest = nullptr;
            double least = 8;
            for (const auto& p : points) {
                const osg::Vec4d clip = osg::Vec4d(p.x, p.y, p.z, 1) * matrix;
                const double pixels = std::hypot(400 * (1 + clip.x() / clip.w()) - mouse.x(),
                                                 300 * (1 - clip.y() / clip.w()) - mouse.y());
                if (clip.w() > 0 && pixels < least)
                    nearest = &p, least = pixels;
            }
            ++(nearest ? hits : misses);
            for (const auto& source : sources) {
                PointPicker picker(matrix, {800, 600}, mouse);
                picker.search(source, store->Bounds().Range());
                const auto& hit = picker.hit();
                ASSERT_EQ(hit.has_value(), nearest != nullptr);
                if (!hit)
                    continue;
                EXPECT_EQ(std::tie(hit->x, hit->y, hit->z),
                          std::tie(nearest->x, nearest->y, nearest->z));
                EXPECT_NEAR(std::sqrt(hit->screenDistance), least, 1e-4);
            }
        }
    }
    EXPECT_GT(hits, 30);
    EXPECT_GT(misses, 10);
}
