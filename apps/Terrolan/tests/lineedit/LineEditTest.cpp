#include "MenuAnswers.h"
#include "TestFiles.h"
#include "lineedit/LineEditSession.h"

#include <gmock/gmock.h>

using namespace Terrolan;
using JqDomain::CoordinatePoint;
using testing::ElementsAre;

namespace {

const LineSet Lines = {
    {{0, 0}, {10, 0}, {10, 10}},                     // open
    {{20, 0}, {30, 0}, {30, 10}, {20, 10}, {20, 0}}, // closed
    {},
};

} // namespace

TEST(LineHitTest, FindsTheLaterOfEqualsAndBetweenJoinedEnds)
{
    EXPECT_EQ(FindNearestLineVertex(Lines, {15, 0}, 5), (LineVertex{1, 4}));
    EXPECT_FALSE(FindNearestLineVertex(Lines, {15, 0}, 4.9));

    EXPECT_FALSE(FindNearestLineSegment(Lines, {4, 6, 99}, 2));
    const auto span = FindNearestLineSegment(Lines, {4, 6, 99}, 2, LineEnds::Joined).value();
    EXPECT_EQ(span.line, 0);
    EXPECT_EQ(span.segment, 2);
    EXPECT_EQ(span.foot, (CoordinatePoint{5, 5, 99}));
    EXPECT_EQ(FindNearestLineSegment(Lines, {19, -1}, 2, LineEnds::Joined).value().segment, 3)
        << "a closed line has no segment from its repeated vertex";
    EXPECT_EQ(FindNearestLineSegment({{{1, 1}, {1, 1}}}, {1, 2}, 1).value().foot,
              (CoordinatePoint{1, 1}));
}

TEST(LineHitTest, TheEditedLineKeepsItsSharedEdge)
{
    const LineSet neighbours = {{{0, 0}, {30, 10}, {0, 20}}, {{30, 10}, {0, 0}, {40, 0}}};
    for (const int edited : {0, 1}) {
        const auto hit = LineEditHitTest(neighbours, {29, 9}, 5, edited);
        EXPECT_EQ(hit.vertex, (LineVertex{edited, 1 - edited}));
        EXPECT_EQ(hit.segment.value().line, edited);
    }
    EXPECT_EQ(LineEditHitTest(neighbours, {39, 1}, 5, 0).vertex, (LineVertex{1, 2}));
}

TEST(LineHitTest, ADraggedVertexSnapsToAllButItselfAndItsNeighbours)
{
    const struct {
        CoordinatePoint near;
        LineVertex dragged;
        bool snaps;
    } cases[] = {
        {{20, 0}, {1, 0}, false}, {{20, 0}, {1, 4}, false}, {{30, 0}, {1, 0}, false},
        {{20, 10}, {1, 0}, true}, {{10, 10}, {0, 0}, true}, {{0, 0}, {1, 0}, true},
        {{0, 0}, {}, true},
    };
    for (const auto& [near, dragged, snaps] : cases)
        EXPECT_EQ(SnapToLineVertex(Lines, {near.x + 0.3, near.y, 7}, 1, {dragged}),
                  snaps ? std::optional(CoordinatePoint{near.x, near.y, 7}) : std::nullopt)
            << near.x << ' ' << near.y;
}

TEST(LineEditSession, TheFirstPressSelectsTheSecondDragsAndEmptyGroundClears)
{
    int selected = -1;
    LineVertex dragged;
    const LineEditSession session{{
        .isLineSelected = [&](int line) { return line == selected; },
        .beginVertexDrag =
            [&](int line, int vertex) {
                dragged = {line, vertex};
            },
        .selectLine = [&](int line) { selected = line; },
        .clearSelection = [&] { selected = -1; },
    }};
    EXPECT_TRUE(session.handlePress(Lines, {30, 10}, 1));
    EXPECT_EQ(selected, 1);
    EXPECT_EQ(dragged, LineVertex());
    EXPECT_TRUE(session.handlePress(Lines, {30, 10}, 1));
    EXPECT_EQ(dragged, (LineVertex{1, 2}));
    EXPECT_TRUE(session.handlePress(Lines, {5, 0}, 1));
    EXPECT_EQ(selected, 0);
    EXPECT_FALSE(session.handlePress(Lines, {50, 50}, 1));
    EXPECT_EQ(selected, -1);
}

TEST(LineEditSession, TheMenuEditsOnlyTheEditedLineDownToItsMinimum)
{
    LineSet lines = Lines;
    auto& line = lines[0];
    int selectedVertex = -1;
    const auto rightClick = [&](CoordinatePoint point) {
        LineEditSession session;
        session.vertices = {int(line.size()), 3, &selectedVertex,
                            [&](int vertex) { line.erase(line.begin() + vertex); }};
        session.contextMenu = {0,
                               [&](int segment, CoordinatePoint foot) {
                                   session.applyVertexInsertion(segment, [&](int at) {
                                       line.insert(line.begin() + at, foot);
                                   });
                               },
                               [&](int vertex) { session.applyVertexDeletion(vertex); }};
        return session.handleContextMenuAction(lines, point, 1, {100, 100});
    };
    const JqTest::MenuAnswers menus({"插入节点", "删除节点", "删除节点"});
    EXPECT_FALSE(rightClick({30, 10}));
    EXPECT_TRUE(rightClick({5, 0.5}));
    EXPECT_THAT(menus.offered(), ElementsAre(ElementsAre("插入节点")));
    EXPECT_EQ(selectedVertex, 1);
    rightClick({10, 0});
    rightClick({0, 0});
    EXPECT_THAT(line,
                ElementsAre(CoordinatePoint{0, 0}, CoordinatePoint{5, 0}, CoordinatePoint{10, 10}));
    EXPECT_EQ(selectedVertex, -1);
}
