#include "ResultsFixture.h"
#include "results/NetworkItems.h"
#include "results/NetworkView.h"

#include <QLabel>
#include <QWheelEvent>

namespace {

using namespace DuVazuVa;
using namespace JqDomain::Gnss;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

const QString& KeyOf(const BaselineItem& line)
{
    return line.id();
}
const QString& KeyOf(const NetworkPointItem& station)
{
    return station.name();
}

} // namespace

class NetworkPage : public JqTest::ResultsFixture {
protected:
    template <class Item>
    Item* item(const QString& key)
    {
        for (QGraphicsItem* each : view.scene()->items())
            if (auto* found = dynamic_cast<Item*>(each); found && KeyOf(*found) == key)
                return found;
        throw std::runtime_error("no item " + key.toStdString());
    }

    void clickAt(const QPoint& at)
    {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, at, view.viewport()->mapToGlobal(at), Qt::LeftButton,
                              type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
            QApplication::sendEvent(view.viewport(), &event);
        }
    }

    void zoomIn(int notches)
    {
        for (int i = 0; i < notches; ++i) {
            QWheelEvent event({99, 99}, {99, 99}, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
            QApplication::sendEvent(view.viewport(), &event);
        }
    }

    NetworkView& view = static_cast<NetworkView&>(find<QGraphicsView>("gnssNetworkView"));
};

TEST_F(NetworkPage, NorthIsUpAndColoursFollowTheResultWithoutLosingTheZoom)
{
    auto network = controlledNetwork();
    network.AddBaseline("P4", "P6").delta[0] += 0.4;
    open(network.project);
    adjust(AdjustmentMode::Free);
    EXPECT_LT(item<NetworkPointItem>("P7")->y(), item<NetworkPointItem>("P1")->y() - 400);
    EXPECT_GT(item<NetworkPointItem>("P3")->x(), item<NetworkPointItem>("P1")->x() + 400);
    EXPECT_EQ(find<QLabel>("gnssNetworkTitle").toolTip(),
              "目标坐标网图 · 东向右 / 北向上 · 中央子午线 114°00′00.00000″");
    EXPECT_EQ(item<BaselineItem>("P4-P6")->pen().color(), QColor(0xc44c42));

    const double fitted = view.transform().m11();
    zoomIn(200);
    const double zoomed = view.transform().m11();
    EXPECT_THAT(zoomed, testing::AllOf(testing::Gt(80), testing::Lt(100)));
    state.finishEdit(controller.SetBaselineUse("P4-P6", false));
    EXPECT_EQ(item<BaselineItem>("P4-P6")->pen().style(), Qt::DashLine);
    EXPECT_EQ(view.transform().m11(), zoomed);
    run("gnssFitNetwork");
    EXPECT_DOUBLE_EQ(view.transform().m11(), fitted);
}

TEST_F(NetworkPage, AnotherProjectIsShownWholeThoughItHasTheSameLayout)
{
    const Project project = controlledNetwork().project;
    open(project);
    const double fitted = view.transform().m11();
    zoomIn(20);
    open(project);
    EXPECT_DOUBLE_EQ(view.transform().m11(), fitted);
}

TEST_F(NetworkPage, AClickSelectsAndASelectionIsShown)
{
    open(controlledNetwork().project);
    adjust(AdjustmentMode::Free);
    QApplication::processEvents();
    clickAt(view.mapFromScene(item<BaselineItem>("P1-P2")->line().center()) + QPoint(0, 4));
    EXPECT_THAT(selection.baselineIds(), ElementsAre("P1-P2"));
    clickAt(view.mapFromScene(item<NetworkPointItem>("P5")->pos()));
    EXPECT_EQ(selection.highlightedPoint(), "P5");

    selection.selectItem("P4-P5", true);
    EXPECT_THAT(view.scene()->selectedItems(), ElementsAre(item<BaselineItem>("P4-P5")));
}

TEST_F(NetworkPage, UnsolvedTasksAreDashedButAWholeKinematicFileIsNot)
{
    Project project = controlledNetwork().project;
    project.files.emplace_back().id = "rover";
    project.files[0].mode = "动态";
    for (const int recordIndex : {0, 1}) {
        BaselineTask& task = project.tasks.emplace_back();
        task.id = std::to_string(task.recordIndex = recordIndex);
        task.toFile = "rover";
        task.from = "P1";
        task.to = "P6";
    }
    showUnsaved(project);
    adjust(AdjustmentMode::Free);
    EXPECT_THROW(item<BaselineItem>("0"), std::runtime_error);
    EXPECT_EQ(item<BaselineItem>("1")->toolTip(), "P1 → P6：未处理");
}

TEST_F(NetworkPage, ShowsApproximatePositionsUntilTheFirstAdjustment)
{
    Project project = controlledNetwork().project;
    BaselineTask& task = project.tasks.emplace_back();
    task.id = "t";
    task.from = "P1";
    task.to = "P6";
    showUnsaved(project);
    const auto title = [&] { return find<QLabel>("gnssNetworkTitle").toolTip().toStdString(); };
    EXPECT_THAT(title(), HasSubstr("近似位置网图"));
    EXPECT_TRUE(view.note().startsWith("尚未平差"));
    EXPECT_GT(item<NetworkPointItem>("P3")->x(), item<NetworkPointItem>("P1")->x() + 400);
    EXPECT_EQ(item<BaselineItem>("t")->pen().style(), Qt::DashLine);
    const QPointF approximate = item<NetworkPointItem>("P5")->pos();

    adjust(AdjustmentMode::Free);
    EXPECT_THAT(title(), HasSubstr("目标坐标网图"));
    EXPECT_EQ(view.note(), "");
    EXPECT_NEAR(item<NetworkPointItem>("P5")->y(), approximate.y(), 1);
}

TEST_F(NetworkPage, NamesThePlaneThatTheApproximatePositionsAreOn)
{
    Project project = controlledNetwork().project;
    project.projection = JqDomain::MakeGaussProjectionSettings(0, 0); // too far away
    showUnsaved(project);
    EXPECT_THAT(find<QLabel>("gnssNetworkTitle").toolTip().toStdString(),
                HasSubstr("中央子午线 114°"));
}

TEST_F(NetworkPage, NamesNeverCoverEachOtherAndFailedBaselinesLieOnTop)
{
    JqTest::SimulatedNetwork network({.rows = 22, .columns = 23});
    network.project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
    network.AddBaseline("P1", "P2").delta[0] += 0.4;
    open(network.project);
    adjust(AdjustmentMode::Free);
    const auto labels = [&] {
        std::vector<QRect> places;
        for (QGraphicsItem* each : view.scene()->items())
            if (auto* station = dynamic_cast<NetworkPointItem*>(each);
                station && station->isLabelled())
                places.emplace_back(view.mapFromScene(station->pos()) +
                                        QPoint(int(station->labelOffset()), 0),
                                    station->labelSize().toSize() - QSize(2, 2));
        return places;
    };
    const auto overlaps = [](const std::vector<QRect>& places) {
        int count = 0;
        for (std::size_t i = 0; i < places.size(); ++i)
            for (std::size_t j = 0; j < i; ++j)
                count += places[i].intersects(places[j]);
        return count;
    };
    const auto fitted = labels();
    EXPECT_GT(fitted.size(), 10u);
    EXPECT_LT(fitted.size(), 506u);
    EXPECT_EQ(overlaps(fitted), 0);
    EXPECT_LT(item<NetworkPointItem>("P9")->rect().width(), 12);
    EXPECT_GT(item<BaselineItem>("P1-P2#2")->zValue(), item<BaselineItem>("P2-P3")->zValue());
    zoomIn(20);
    EXPECT_EQ(labels().size(), 506u);
}

TEST_F(NetworkPage, ComesToWhatIsChosenElsewhereButNotAgain)
{
    open(controlledNetwork().project);
    adjust(AdjustmentMode::Free);
    zoomIn(20); // at the upper left corner
    const auto isShown = [&](const QString& name) {
        return view.viewport()->rect().contains(
            view.mapFromScene(item<NetworkPointItem>(name)->pos()));
    };
    ASSERT_FALSE(isShown("P3"));
    selection.selectItem("P3", false);
    EXPECT_TRUE(isShown("P3"));
    view.centerOn(item<NetworkPointItem>("P7"));
    state.refresh();
    EXPECT_FALSE(isShown("P3"));

    selection.selectQualityCheck(GnssCheckKey::of(state.qualityChecks().items.front()));
    emit context.requests.showSelectionInNetwork();
    for (const QGraphicsItem* each : view.scene()->selectedItems())
        if (const auto* line = dynamic_cast<const BaselineItem*>(each)) {
            EXPECT_TRUE(view.viewport()->rect().contains(view.mapFromScene(line->line().p1())));
            EXPECT_TRUE(view.viewport()->rect().contains(view.mapFromScene(line->line().p2())));
        }
}

TEST_F(NetworkPage, SaysWhyItIsEmptyAndGivesASinglePlaceAGrid)
{
    Project project = JqTest::SimulatedNetwork().project;
    project.hasReference = false;
    showUnsaved(project);
    EXPECT_THAT(view.emptyText().toStdString(), HasSubstr("暂无可用目标坐标"));

    emit context.requests.trajectoriesOpened({{.taskId = "t",
                                               .roverFileId = {},
                                               .roverFileName = {},
                                               .epochs = {{0, 1, 3.4e6, 38.5e6, 0}},
                                               .error = {}}});
    state.setResultMode(ResultView::Network, AdjustmentMode::Rigid);
    EXPECT_TRUE(view.emptyText().isEmpty());
    EXPECT_THAT(find<QLabel>("gnssNetworkTitle").toolTip().toStdString(),
                HasSubstr("9 个站点缺少目标坐标 · PPK 轨迹 1 历元"));
    EXPECT_FALSE(view.grab().isNull()); // the grid's loops end
}

TEST(Trajectory, ThinningKeepsGapsAndChangesOfStatus)
{
    PpkTrajectory way;
    for (int i = 0; i < 5000; ++i)
        way.epochs.push_back({i + (i >= 3000 ? 2.5 : 0), i == 1000 ? 2 : 1, 0, i * 0.1, 0});
    const PpkTrajectoryItem item(way, {0, 0, 1});
    EXPECT_LE(item.levels().back().lines[0].size(), 512);
    for (const auto& level : item.levels()) {
        double fixedLength = 0;
        for (const QLineF& line : level.lines[0])
            fixedLength += line.length();
        EXPECT_NEAR(fixedLength, 499.9 - 0.2, 1e-6);
        EXPECT_THAT(level.lines[1], ElementsAre(QLineF(99.9, 0, 100, 0)));
    }
    way.epochs.resize(512);
    EXPECT_EQ(PpkTrajectoryItem(way, {0, 0, 1}).levels().size(), 1u);
}

} // namespace
