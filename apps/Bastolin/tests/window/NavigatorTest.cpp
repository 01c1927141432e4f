#include "GnssWindowFixture.h"

#include <QTreeWidget>

using namespace DuVazuVa;
using namespace JqDomain::Gnss;
using namespace JqTest;
using testing::ElementsAre;

namespace {

class Navigator : public GnssWindowFixture {
protected:
    void SetUp() override
    {
        SimulatedNetwork network;
        network.AddControl("P1", ControlPointUse::Fixed);
        network.AddBaseline("P1", "P2");
        open(network.project);
    }

    QTreeWidgetItem& category(const QString& title)
    {
        return *tree.findItems(title, Qt::MatchStartsWith | Qt::MatchRecursive).at(0);
    }

    QTreeWidgetItem& expanded(const QString& title)
    {
        category(title).setExpanded(true);
        return category(title);
    }

    void choose(QTreeWidgetItem* item) { click(tree, tree.indexFromItem(item)); }

    /// "category/entry"
    QString marked()
    {
        const QTreeWidgetItem* item = tree.selectedItems().value(0);
        return item ? item->parent()->text(0) + "/" + item->text(0) : QString();
    }

    QTreeWidget& tree = find<QTreeWidget>("gnssNavigator");
};

TEST_F(Navigator, CountsAtOnceAndListsWhenExpanded)
{
    EXPECT_EQ(category("基线").text(0), "基线  17");
    EXPECT_EQ(category("控制点").text(0), "控制点  1");
    EXPECT_EQ(category("重复基线").text(0), "重复基线  1");
    EXPECT_EQ(category("基线").childCount(), 0);
    ASSERT_EQ(expanded("基线").childCount(), 17);
    EXPECT_EQ(category("基线").child(0)->text(0), "P1-P2  P1 → P2");
    EXPECT_EQ(expanded("点位成果").childCount(), 0);

    adjust(AdjustmentMode::Free);
    EXPECT_EQ(category("点位成果").childCount(), 9);
    state.setPointMode(PointMode::Constrained);
    EXPECT_EQ(category("点位成果").childCount(), 0);
}

TEST_F(Navigator, LoopLeadsToItsBaselinesAndStaysOpenAcrossARefresh)
{
    QTreeWidgetItem* loop = expanded("异步环").child(0);
    choose(loop);
    ASSERT_TRUE(selection.check());
    const QStringList members = selection.check()->baselineIds;
    EXPECT_EQ(selection.highlightedBaselines(), QSet(members.begin(), members.end()));
    EXPECT_EQ(selection.highlightedPoint(), "");

    loop->setExpanded(true);
    ASSERT_EQ(loop->childCount(), members.size());
    choose(loop->child(1));
    adjust(AdjustmentMode::Free);
    EXPECT_THAT(selection.baselineIds(), ElementsAre(members[1]));
    ASSERT_EQ(category("异步环").child(0), loop);
    EXPECT_EQ(tree.currentItem(), loop->child(1));
}

TEST_F(Navigator, MarksWhatIsSelectedElsewhereUnderThePageChosenLast)
{
    selection.selectItem("P1", false);
    EXPECT_EQ(marked(), "站点/P1");
    selection.selectItem("P1-P2", true);
    EXPECT_EQ(marked(), "基线  17/P1-P2  P1 → P2");
    selection.setSourcePage(GnssPageId::Controls);
    selection.selectItem("P1", false);
    EXPECT_EQ(marked(), "控制点  1/P1");

    selection.clear();
    EXPECT_EQ(marked(), "");
    choose(category("控制点").child(0));
    EXPECT_EQ(selection.key(), "P1");
}

TEST_F(Navigator, CheckThatVanishesStopsBeingCurrent)
{
    adjust(AdjustmentMode::Free);
    choose(expanded("精度评定").child(0));
    ASSERT_TRUE(selection.checkItem());
    const GnssCheckKey check = *selection.check();

    int rebuilds = 0;
    QObject::connect(&selection, &GnssSelectionController::changed, &tree,
                     [&](SelectionOrigin, bool rebuild) { rebuilds += rebuild; });
    state.setResultMode(ResultView::Precision, AdjustmentMode::Rigid);
    selection.selectQualityCheck(check);
    EXPECT_FALSE(selection.check());
    EXPECT_EQ(rebuilds, 1);
    EXPECT_EQ(marked(), "");
    selection.disconnect(&tree);
}

TEST_F(Navigator, SeveralBaselinesStaySelectedOnlyForTheirOwnView)
{
    selection.selectBaselineRows({"P1-P2", "P2-P3"});
    selection.selectItem("P2-P3", true, SelectionOrigin::BaselineTable);
    {
        const auto refreshing = state.refreshingScope();
        selection.selectBaselineRows({});
    }
    EXPECT_THAT(selection.baselineIds(), ElementsAre("P1-P2", "P2-P3"));
    EXPECT_THAT(selection.selectedTaskIds(), ElementsAre()); // imported ones are no tasks

    selection.selectItem("P5", false);
    selection.selectBaselineRows({});
    EXPECT_EQ(selection.key(), "P5");
    EXPECT_TRUE(selection.highlightedBaselines().isEmpty());
}

} // namespace
