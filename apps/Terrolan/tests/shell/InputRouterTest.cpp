#include "shell/ShellTest.h"

#include <QToolTip>

using namespace Terrolan;
using namespace JqTest;
using enum ViewKind;

namespace {

const LayerId Cloud{Planar, LayerKind::Las, "a"};

class Input : public ShellTest {
protected:
    void SetUp() override
    {
        ShellTest::SetUp();
        input().installPicking(
            [this](ViewKind, QPointF) {
                ++picks;
                return PointCloudHit{500000, 4400000.5, 12, Cloud, "一号航带"};
            },
            [this](ViewKind, QPointF) {
                ++snaps;
                return std::nullopt;
            });
        context().views.hooks(Planar).showPickMarker = [this](auto point) { marker = point; };
    }

    InputRouter& input() const { return context().input; }

    int picks = 0;
    int snaps = 0;
    std::optional<JqDomain::CoordinatePoint> marker;
};

} // namespace

TEST_F(Input, OnlyAStillLeftClickInOneMapViewPicks)
{
    const struct {
        const char* name;
        ViewKind pressIn, releaseIn;
        QPointF moveTo, releaseAt;
        Qt::MouseButton button;
        int picks;
    } cases[] = {
        {"four pixels", Planar, Planar, {3, 1}, {3, 1}, Qt::LeftButton, 1},
        {"five pixels", Planar, Planar, {}, {3, 2}, Qt::LeftButton, 0},
        {"away and back", Planar, Planar, {30, 0}, {}, Qt::LeftButton, 0},
        {"two views", Planar, Projected, {}, {}, Qt::LeftButton, 0},
        {"right button", Planar, Planar, {}, {}, Qt::RightButton, 0},
        {"globe", Globe, Globe, {}, {}, Qt::LeftButton, 0},
    };
    for (const auto& each : cases) {
        picks = 0;
        mouse(each.pressIn, QEvent::MouseButtonPress, {}, each.button);
        mouse(each.pressIn, QEvent::MouseMove, each.moveTo, each.button);
        mouse(each.releaseIn, QEvent::MouseButtonRelease, each.releaseAt, each.button);
        EXPECT_EQ(picks, each.picks) << each.name;
    }
}

TEST_F(Input, APickedPointIsMarkedUntilEscapeOrItsLayerGoes)
{
    click(Planar, {10, 10});
    EXPECT_EQ(marker, (JqDomain::CoordinatePoint{500000, 4400000.5, 12}));
    EXPECT_EQ(
        QToolTip::text(),
        "图层：一号航带\n东坐标：500000.000000 m\n北坐标：4400000.500000 m\n高程：12.000000 m");
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, {});
    QCoreApplication::sendEvent(context().views.window(Projected), &escape);
    EXPECT_FALSE(marker);

    click(Planar, {10, 10});
    context().layers.removeLayerById({Planar, LayerKind::Las, "other"});
    EXPECT_TRUE(marker);
    context().layers.setLayerVisible(Cloud, false);
    EXPECT_FALSE(marker);
}

TEST_F(Input, ToolsAreAskedByRuleUntilOneConsumes)
{
    std::vector<ToolRule> asked;
    ToolRule consumer = ToolRule::MergeBoundary;
    bool drawing = false;
    for (const ToolRule rule :
         {ToolRule::ConstraintLines, ToolRule::Profile, ToolRule::MergeBoundary}) {
        const auto handle = [&, rule](const ViewEvent& event) {
            if (event.type == ViewEvent::Press)
                asked.push_back(rule);
            return rule == consumer;
        };
        input().addTool(rule, {handle, [&] { return drawing; }, [&] { return drawing; }});
    }
    click(Planar, {10, 10});
    EXPECT_THAT(asked, testing::ElementsAre(ToolRule::Profile, ToolRule::MergeBoundary));
    mouse(Planar, QEvent::MouseMove, {10, 10});
    EXPECT_EQ(picks + snaps, 0);

    consumer = ToolRule::GlobeDrawing;
    drawing = true;
    click(Planar, {10, 10});
    mouse(Planar, QEvent::MouseMove, {10, 10});
    EXPECT_EQ(picks, 0);
    EXPECT_EQ(snaps, 1);
    input().stop(); // the tools refer to this function's variables
}
