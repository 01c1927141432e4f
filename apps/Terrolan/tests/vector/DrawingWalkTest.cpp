#include "VectorTest.h"
#include "Walk.h"

using namespace Terrolan;
using namespace JqTest;

namespace {

/// Lines and polygons are drawn, edited, hidden, deleted and saved in any order. Each has a lane of
/// the map to itself, so that a click can mean only one thing. The program's lines, layers and DXF
/// files must hold what was drawn, and only unsaved work is asked about.
class DrawingDay : public VectorTest, public Walk {
public:
    explicit DrawingDay(unsigned) : Walk(&answers)
    {
        SetUp();
        lookAtVillage();
        step("画线", 5, [this] { begin(false); });
        step("画多边形", 3, [this] { begin(true); });
        step("点一下", 20, [this] { addPoint(); });
        step("完成", 2, [this] { finish(Command::FinishLine); });
        step("闭合", 2, [this] { finish(Command::ClosePolygon); });
        step("退格", 3, [this] { takeBack(); });
        step("Esc", 3, [this] { giveUp(); });
        step("拖动节点", 6, [this] { drag(); });
        step("插入节点", 4, [this] { insert(); });
        step("删除节点", 3, [this] { removeVertex(); });
        step("显示或隐藏", 4, [this] { toggle(); });
        step("删除线", 2, [this] { remove(); });
        step("保存 DXF", 3, [this] { save(); });
        step("清除绘制", [this] { clear(); });
        step("看一眼三维", [this] {
            context().views.setCurrentView(ViewKind::Projected);
            runQueuedCalls();
            context().views.setCurrentView(ViewKind::Planar);
            finishLayout(context().window);
        });
    }
    ~DrawingDay() override
    {
        window.reset(); // unlike a user's closing, it asks nothing
        TearDown();
    }

private:
    struct Line {
        int lane = 0;
        std::vector<QPointF> points; // metres east and south of the village's corner
        bool visible = true;
        int id = 0;
    };

    void TestBody() override {}

    Line* anyLine()
    {
        if (lines.empty() || drawing)
            return nullptr;
        Line& line = lines[pick(lines.size())];
        note("矢量 " + QString::number(line.id));
        return &line;
    }
    /// Selected, so that clicks are meant for it.
    Line* anyShownLine()
    {
        Line* line = anyLine();
        if (!line || !line->visible)
            return nullptr;
        context().layers.tree(ViewKind::Planar).setCurrentItem(nullptr);
        context().layers.tree(ViewKind::Planar).setCurrentItem(&item(*line));
        return line;
    }
    QTreeWidgetItem& item(const Line& line) const
    {
        return layerItem({ViewKind::Planar, LayerKind::Line, QString::number(line.id)});
    }

    // Drawing

    void begin(bool polygon)
    {
        finish(Command::FinishLine);
        for (int lane = 0; lane < 7; ++lane) {
            if (std::ranges::count(lines, lane, &Line::lane))
                continue;
            drawing = Line{.lane = lane};
            run(polygon ? Command::DrawPolygon : Command::DrawLine);
            for (auto points = pick(7); points > 0; --points)
                addPoint();
            if (oneIn(2)) // the others are interrupted
                finish(polygon ? Command::ClosePolygon : Command::FinishLine);
            return;
        }
    }

    void addPoint()
    {
        if (!drawing || drawing->points.size() > 8)
            return;
        const auto count = int(drawing->points.size());
        const QPointF at(8 + 9 * count, 10 + 10 * drawing->lane + (count % 2) * 4);
        note(QString("(%1, %2)").arg(at.x()).arg(at.y()));
        drawing->points.push_back(at);
        mouse(ViewKind::Planar, QEvent::MouseMove, pixel(at.x(), at.y()));
        clickAt(at.x(), at.y());
    }

    void finish(Command command)
    {
        if (!drawing)
            return;
        const bool closes = command == Command::ClosePolygon;
        run(command);
        if (drawing->points.size() < (closes ? 3 : 2)) {
            if (!closes || drawing->points.size() < 2)
                drawing.reset();
            return;
        }
        if (closes)
            drawing->points.push_back(drawing->points.front());
        drawing->id = ++lastId;
        lines.push_back(*drawing);
        drawing.reset();
    }

    void press(Qt::Key key) const
    {
        for (QAction* action : context().window.actions())
            if (action->shortcut() == QKeySequence(key) && action->isEnabled())
                return action->trigger();
        ADD_FAILURE() << "no such key";
    }

    void takeBack()
    {
        if (!drawing)
            return;
        press(Qt::Key_Backspace);
        if (!drawing->points.empty())
            drawing->points.pop_back();
    }

    void giveUp()
    {
        if (!drawing)
            return;
        if (goesOn(drawing->points.size() > 1 && !isSaved(*drawing),
                   [&] { press(Qt::Key_Escape); }))
            drawing.reset();
    }

    // Editing

    void drag()
    {
        Line* line = anyShownLine();
        if (!line)
            return;
        const auto vertex = pick(line->points.size());
        const QPointF from = line->points[vertex];
        const QPointF to(from.x(), 10 + 10 * line->lane + double(pick(6)));
        if (std::abs(from.y() - to.y()) < 1)
            return;
        note(QString("(%1, %2) → %3").arg(from.x()).arg(from.y()).arg(to.y()));
        mouse(ViewKind::Planar, QEvent::MouseButtonPress, pixel(from.x(), from.y()),
              Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseMove, pixel(to.x(), to.y()), Qt::LeftButton);
        mouse(ViewKind::Planar, QEvent::MouseButtonRelease, pixel(to.x(), to.y()), Qt::LeftButton);
        std::ranges::replace(line->points, from, to); // both ends of a ring
    }

    void insert()
    {
        Line* line = anyShownLine();
        if (!line)
            return;
        const auto after = pick(line->points.size() - 1);
        const QPointF from = line->points[after], to = line->points[after + 1];
        if (to.x() - from.x() < 8)
            return; // too near to others, or a ring's last side
        const QPointF middle = (from + to) / 2;
        if (line->points.front() == line->points.back()) { // a ring, whose last side may be near
            const QPointF first = line->points.front(), last = line->points.end()[-2];
            const double part = (middle.x() - first.x()) / (last.x() - first.x());
            if (std::abs(first.y() + part * (last.y() - first.y()) - middle.y()) < 2)
                return;
        }
        const MenuAnswers menu({"插入节点"});
        clickAt(middle.x(), middle.y(), Qt::RightButton);
        line->points.insert(line->points.begin() + long(after) + 1, middle);
    }

    void removeVertex()
    {
        Line* line = anyShownLine();
        if (!line || line->points.size() < 5)
            return;
        const auto vertex = 1 + pick(line->points.size() - 2);
        const QPointF at = line->points[vertex];
        const MenuAnswers menu({"删除节点"});
        clickAt(at.x(), at.y(), Qt::RightButton);
        line->points.erase(line->points.begin() + long(vertex));
    }

    void toggle()
    {
        if (Line* line = anyLine()) {
            line->visible = !line->visible;
            item(*line).setCheckState(0, line->visible ? Qt::Checked : Qt::Unchecked);
        }
    }

    void remove()
    {
        const Line* line = anyLine();
        if (line && goesOn(!isSaved(*line), [&] { chooseInMenus(item(*line), {"删除"}); }))
            lines.erase(lines.begin() + (line - lines.data()));
    }

    // Saving

    /// Also a line that was deleted and drawn again where it had been.
    bool isSaved(const Line& line) const
    {
        return std::ranges::count(inFile, line.points, &Line::points) > 0;
    }

    void save()
    {
        if (lines.empty())
            return;
        QFile::remove(home.path("lines.dxf"));
        answers.choose(home.path("lines.dxf"));
        chooseInMenus(item(lines[0]), {"保存DXF"});
        std::vector<Line> expected = lines;
        if (drawing && drawing->points.size() > 1)
            expected.push_back(*drawing);
        expectLines("DXF", ReadLines(home.path("lines.dxf")), expected);
        inFile = expected;
    }

    void clear()
    {
        const bool loses =
            !std::ranges::all_of(lines, [this](const Line& line) { return isSaved(line); }) ||
            (drawing && drawing->points.size() > 1 && !isSaved(*drawing));
        if (goesOn(loses, [this] { run(Command::ClearDrawing); })) {
            lines.clear();
            drawing.reset();
        }
    }

    // The checks

    void expectLines(const std::string& what, const LineSet& shown, const std::vector<Line>& truth)
    {
        ASSERT_EQ(shown.size(), truth.size()) << what;
        for (std::size_t i = 0; i < truth.size(); ++i) {
            ASSERT_EQ(shown[i].size(), truth[i].points.size()) << what << ' ' << truth[i].id;
            for (std::size_t k = 0; k < shown[i].size(); ++k) {
                const std::string point = what + ' ' + std::to_string(truth[i].id) + " 第 " +
                                          std::to_string(k + 1) + " 点";
                expectNear(point + " X", shown[i][k].x - 500000, truth[i].points[k].x(), 0.2);
                expectNear(point + " Y", 4400000 - shown[i][k].y, truth[i].points[k].y(), 0.2);
                expectNear(point + " 高程", shown[i][k].z, 0, 0.01);
            }
        }
    }

    void check() override
    {
        const auto& controller = window->controllers().drawing;
        LineSet held;
        for (const auto& line : controller.lines())
            held.push_back(line.points);
        expectLines("线", held, lines);
        const auto* unfinished = controller.unfinishedLine();
        ASSERT_EQ(bool(unfinished), drawing.has_value());
        if (unfinished)
            expectLines("正在画的线", {unfinished->points}, {*drawing});
        std::size_t shown = drawing && drawing->points.size() > 1;
        for (const Line& line : lines) {
            EXPECT_EQ(item(line).checkState(0) == Qt::Checked, line.visible) << line.id;
            shown += line.visible;
        }
        EXPECT_EQ(overlay().polylines.size(), shown);
    }

    ModalAnswers answers;
    std::vector<Line> lines, inFile;
    std::optional<Line> drawing;
    int lastId = 0;
};

TEST(DrawingWalk, WhatWasDrawnIsShownAndSaved)
{
    TakeWalks<DrawingDay>({.walks = 4, .steps = 30});
}

} // namespace
