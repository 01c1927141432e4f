#include "CloudWorkbenchTest.h"
#include "ModalAnswers.h"
#include "Walk.h"
#include "profile/PointCloudProfilePanel.h"

#include <QDoubleSpinBox>
#include <QRegularExpression>
#include <QToolTip>

using namespace JqTest;
using namespace Terrolan;
using enum ViewKind;

namespace {

using Cut = std::vector<std::pair<double, double>>; // distance and height, sorted

/// Clouds are loaded, hidden and removed in the plane and in 3D, and profiles of any width cut
/// through them. The chart must hold the points of all that are shown, and no others, each at its
/// distance and height, and measure between them what lies between them.
class ProfileDay : public CloudWorkbenchTest, public Walk {
public:
    explicit ProfileDay(unsigned day) : Walk(&answers)
    {
        SetUp();
        for (std::size_t i = 0; i < std::size(sources); ++i)
            sources[i].shape.seed = 10 * day + i;
        for (Source& source : sources)
            loadInto(Projected, source);
        loadInto(Planar, sources[day % 3]);
        if (day % 2)
            run(Command::PointSnap);
        step("载入", 2, [this] { loadInto(oneIn(2) ? Planar : Projected, sources[pick(3)]); });
        step("显示或隐藏", 3, [this] { toggle(); });
        step("删除", [this] { remove(); });
        step("换视图", 2, [this] {
            if (!isOn())
                context().views.setCurrentView(oneIn(2) ? Planar : Projected);
        });
        step("画剖面", 8, [this] { draw(); });
        step("剖面宽度", 4, [this] { widen(); });
        step("剖面量距", 6, [this] { measure(); });
        step("停在点上", 2, [this] { hover(); });
        step("缩放或平移", 3, [this] { look(); });
        step("清除", [this] {
            if (isOn())
                press(panel(), "清除");
            cut.reset();
        });
        step("关闭", 2, [this] { leave(); });
    }
    ~ProfileDay() override { TearDown(); }

private:
    struct Source {
        QString name;
        Form form;
        TestCloud shape;
        CloudPoints points;
    };
    struct Layer {
        Source* source;
        QString id;
        bool visible = true;
    };

    void TestBody() override {}

    PointCloudProfileController& profile() const { return window->controllers().profile; }
    PointCloudProfilePanel& panel() const { return profile().panel(); }
    ProfileChartWidget& chart() const { return panel().chart(); }
    bool isOn() const { return context().views.isProfileMode(); }
    bool isSnapping() const { return context().commands.action(Command::PointSnap).isChecked(); }

    // Clouds

    void loadInto(ViewKind view, Source& source)
    {
        note(source.name + (view == Planar ? " 平面" : " 三维"));
        if (context().views.profileView() != view)
            leave(); // it hides the other views
        source.points = load(view, source.name, source.shape, source.form);
        EXPECT_FALSE(isOn());
        cut.reset();
        std::vector<Layer>& layers = shown[view];
        if (view == Planar) // it has room for one
            layers.clear();
        else
            std::erase_if(layers, [&](const Layer& layer) { return layer.source == &source; });
        const QStringList ids = layerIds(view);
        const auto id = std::ranges::find_if(
            ids, [&](const QString& each) { return each.contains("/" + source.name + "."); });
        ASSERT_NE(id, ids.end());
        layers.push_back({&source, *id});
    }

    std::pair<ViewKind, Layer*> anyLayer()
    {
        const ViewKind view = oneIn(3) ? Planar : Projected;
        if (shown[view].empty())
            return {view, nullptr};
        Layer& layer = shown[view][pick(shown[view].size())];
        note(layer.source->name + (view == Planar ? " 平面" : " 三维"));
        return {view, &layer};
    }

    void toggle()
    {
        const auto [view, layer] = anyLayer();
        if (!layer)
            return;
        const auto inProfile = context().views.profileView();
        layer->visible = !layer->visible;
        layerItem(view, layer->id).setCheckState(0, layer->visible ? Qt::Checked : Qt::Unchecked);
        if (inProfile == view && !layer->visible)
            expectLeft();
    }

    void remove()
    {
        const auto [view, layer] = anyLayer();
        if (!layer)
            return;
        const auto inProfile = context().views.profileView();
        chooseInMenus(layerItem(view, layer->id), {"删除"});
        shown[view].erase(shown[view].begin() + (layer - shown[view].data()));
        if (inProfile == view)
            expectLeft();
    }

    void expectLeft()
    {
        EXPECT_FALSE(isOn()) << "a profile of what is no longer shown";
        cut.reset();
    }

    std::vector<const Source*> visibleIn(ViewKind view)
    {
        std::vector<const Source*> visible;
        for (const Layer& layer : shown[view])
            if (layer.visible)
                visible.push_back(layer.source);
        return visible;
    }

    // Profiles

    void draw()
    {
        const ViewKind present = context().views.profileView().value_or(
            context().views.currentView() == Planar ? Planar : Projected);
        const ViewKind other = present == Planar ? Projected : Planar;
        const ViewKind view = visibleIn(present).empty() ? other : present;
        ASSERT_EQ(context().commands.action(Command::PointCloudProfile).isEnabled(),
                  !visibleIn(view).empty());
        if (visibleIn(view).empty())
            return;
        run(Command::PointCloudProfile);
        ASSERT_EQ(context().views.profileView(), view);
        finishLayout(context().window);
        cut.reset();
        const auto clicked = [&] {
            const auto sourcesShown = visibleIn(view);
            const CloudPoints& points = sourcesShown[pick(sourcesShown.size())]->points;
            const auto& point = points[pick(points.size())];
            click(view, toPixels(view)(point));
            return point;
        };
        const auto from = clicked();
        ASSERT_TRUE(profile().profileStartPoint());
        auto to = clicked();
        while (profile().profileBandPolylines().empty()) // too short
            to = clicked();
        const Polyline line = profile().profileBandPolylines()[0];
        start = line[0];
        end = line[1];
        // It may run to the nearest point.
        const double reach = view == Projected || isSnapping() ? 2 : 0.5;
        expectNear("start", std::hypot(start.x() - from.x, start.y() - from.y), 0, reach);
        expectNear("end", std::hypot(end.x() - to.x, end.y() - to.y), 0, reach);
        profiled = visibleIn(view);
        cutAgain();
        waitForChart();
    }

    void widen()
    {
        if (!cut)
            draw();
        if (!cut)
            return;
        const double before = panel().widthBox().value();
        const double width = any(std::array{0.2, 0.75, 2., 6.5, 30.});
        panel().widthBox().setValue(width);
        QTest::keyClick(&panel().widthBox(), Qt::Key_Return);
        if (width == before) // nothing is extracted again
            return;
        profiled = visibleIn(*context().views.profileView());
        cutAgain();
    }

    void cutAgain()
    {
        const double width = panel().widthBox().value();
        const double length = std::hypot(end.x() - start.x(), end.y() - start.y());
        const double ux = (end.x() - start.x()) / length, uy = (end.y() - start.y()) / length;
        cut.emplace();
        for (const Source* source : profiled) {
            for (const auto& point : source->points) {
                const double dx = point.x - start.x(), dy = point.y - start.y();
                const double along = dx * ux + dy * uy, across = dy * ux - dx * uy;
                if (along >= 0 && along <= length && std::abs(across) <= width / 2)
                    cut->emplace_back(along, point.z);
            }
        }
        std::ranges::sort(*cut);
    }

    void waitForChart() const
    {
        ASSERT_TRUE(waitUntil([this] { return !profile().isExtracting(); }));
    }

    void leave()
    {
        if (isOn())
            press(panel(), "关闭");
        EXPECT_FALSE(isOn());
        cut.reset();
    }

    // The chart

    void mouseOnChart(QEvent::Type type, QPointF at, Qt::MouseButton button = Qt::NoButton)
    {
        QMouseEvent event(type, at, chart().mapToGlobal(at),
                          type == QEvent::MouseMove ? Qt::NoButton : button, button, {});
        QCoreApplication::sendEvent(&chart(), &event);
    }
    /// One that can be seen, and so be clicked; -1 when there is none.
    int anyShownPoint()
    {
        const int count = chart().points().count();
        for (int tries = 0; count > 0 && tries < 50; ++tries) {
            const int i = int(pick(std::size_t(count)));
            if (chart().plotRect().adjusted(1, 1, -1, -1).contains(chart().pixelOf(i)))
                return i;
        }
        return -1;
    }
    static std::vector<double> numbersIn(const QString& text)
    {
        std::vector<double> numbers;
        static const QRegularExpression number("-?\\d+\\.\\d+");
        for (auto found = number.globalMatch(text); found.hasNext();)
            numbers.push_back(found.next().captured().toDouble());
        return numbers;
    }

    void measure()
    {
        if (!cut)
            draw();
        const int first = anyShownPoint(), second = anyShownPoint();
        if (first < 0 || second < 0)
            return;
        press(panel(), "剖面量距");
        for (const int i : {first, second})
            mouseOnChart(QEvent::MouseButtonPress, chart().pixelOf(i), Qt::LeftButton);
        const auto shownValues = numbersIn(chart().measurement());
        press(panel(), "剖面量距");
        ASSERT_EQ(shownValues.size(), 3u) << chart().measurement().toStdString();
        const auto &from = chart().points().at(first), &to = chart().points().at(second);
        const double along = std::abs(to.distance - from.distance), up = to.z - from.z;
        expectNear("Δ水平", shownValues[0], along, 0.00051);
        expectNear("Δ高程", shownValues[1], up, 0.00051);
        expectNear("斜距", shownValues[2], std::sqrt(along * along + up * up), 0.00051);
    }

    void hover()
    {
        if (!cut)
            draw();
        const int i = anyShownPoint();
        if (i < 0)
            return;
        mouseOnChart(QEvent::MouseMove, chart().pixelOf(i));
        const auto shownValues = numbersIn(QToolTip::text());
        ASSERT_EQ(shownValues.size(), 2u) << QToolTip::text().toStdString();
        expectNear("水平距离", shownValues[0], chart().points().at(i).distance, 0.00051);
        expectNear("高程", shownValues[1], chart().points().at(i).z, 0.00051);
    }

    void look()
    {
        if (!cut)
            draw();
        const int i = anyShownPoint();
        if (i < 0)
            return;
        const QPointF at = chart().pixelOf(i);
        QWheelEvent wheel(at, at, {}, {0, oneIn(3) ? -240 : 240}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&chart(), &wheel);
        mouseOnChart(QEvent::MouseButtonPress, at, Qt::LeftButton);
        mouseOnChart(QEvent::MouseMove, at + QPointF(20, 10), Qt::LeftButton);
        mouseOnChart(QEvent::MouseButtonRelease, at + QPointF(20, 10), Qt::LeftButton);
    }

    void check() override
    {
        waitForChart();
        Cut charted;
        for (int i = 0; i < chart().points().count(); ++i)
            charted.emplace_back(chart().points().at(i).distance, chart().points().at(i).z);
        std::ranges::sort(charted);
        const Cut truth = cut.value_or(Cut());
        expectNear("points in the chart", double(charted.size()), double(truth.size()), 0);
        for (std::size_t i = 0; i < std::min(charted.size(), truth.size()); ++i) {
            ASSERT_NEAR(charted[i].first, truth[i].first, 1e-6);
            ASSERT_NEAR(charted[i].second, truth[i].second, 1e-9);
        }
        if (cut) {
            EXPECT_EQ(chart().title(), QString("点云二维剖面：%1 点，总宽度 %2 米")
                                           .arg(truth.size())
                                           .arg(panel().widthBox().value(), 0, 'f', 2));
        }
    }

    ModalAnswers answers;
    Source sources[3] = {{"甲", InMemory, {.count = 3000}},
                         {"乙", Packed, {.count = 20'000, .east = 500'030}},
                         {"丙", InMemory, {.count = 8000, .north = 3'380'040, .shuffled = true}}};
    std::map<ViewKind, std::vector<Layer>> shown;
    std::vector<const Source*> profiled;
    osg::Vec3d start, end;
    std::optional<Cut> cut; // while there is a profile
};

TEST(ProfileWalk, TheChartHoldsWhatTheBandHolds)
{
    TakeWalks<ProfileDay>({.walks = 3, .steps = 25});
}

} // namespace
