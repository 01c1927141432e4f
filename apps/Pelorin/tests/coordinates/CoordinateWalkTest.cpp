#include "PelorinFixture.h"
#include "Walk.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/DeformationSheet.h"
#include "coordinates/OwnConversion.h"
#include "coordinates/PointTables.h"
#include "coordinates/ProjectionDeformPage.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "tables/LocalTableFileRepository.h"
#include "text/AngleText.h"
#include "text/Utf8.h"

#include <QPlainTextEdit>
#include <QPushButton>

using namespace JqDomain;
using namespace JqTest;
using JqAlgorithm::ReadNumberCell;
using RoVuzizUi::ParameterPanel;

namespace {

/// Works the window in random order: imports, edits, refusals, commands. After every step, each
/// number that it shows must follow from the parameters, planes and headers beside it.
class CoordinateWalk : public PelorinFixture, public Walk {
public:
    explicit CoordinateWalk(unsigned) : Walk(&answers)
    {
        writeFiles();
        addSteps();
    }

private:
    void TestBody() override {}

    bool agreesTo(const QString& question) override
    {
        ADD_FAILURE() << "A needless question: " << question.toStdString();
        return true;
    }

    Pelorin::ProjectionDeformPage& tab() const
    {
        return *window->findChild<Pelorin::ProjectionDeformPage*>();
    }
    PointTable& route() const { return tab().table(); }
    PointTable& segments() const { return tab().segmentTable(); }

    // The steps

    void writeFiles()
    {
        const auto sample =
            JqIO::LocalTableFileRepository::Read(SamplePath("Pelorin/控制点对.csv").toStdString());
        // The plane coordinates, and a site's that are turned and shifted against them.
        const auto pairs = [&](const char* name, double fromZone, double toZone, double mixed) {
            QByteArray text, points;
            for (std::size_t i = 1; i < sample.cells.size(); ++i) {
                const auto& cells = sample.cells[i];
                const double x = std::stod(cells[4]), y = std::stod(cells[5]);
                const double dx = x - 3520000, dy = y - 520000;
                const auto point = QString("%1,%2,%3,%4")
                                       .arg(ToQString(cells[0]))
                                       .arg(x, 0, 'f', 4)
                                       .arg(y + fromZone + (i == 3 ? mixed : 0), 0, 'f', 4)
                                       .arg(ToQString(cells[6]));
                points += point.toUtf8() + "\n";
                text += QString("%1,%2,%3,%4\n")
                            .arg(point)
                            .arg(3400000 + dx * 0.8 - dy * 0.6, 0, 'f', 4)
                            .arg(510000 + toZone + dx * 0.6 + dy * 0.8, 0, 'f', 4)
                            .arg(5 + 1e-5 * dx - 2e-9 * dx * dy, 0, 'f', 4)
                            .toUtf8();
            }
            pairFiles << folder.write(QString("pairs-%1.csv").arg(name), text);
            pointFiles << folder.write(QString("points-%1.csv").arg(name), points);
        };
        pairs("plane", 0, 0, 0);
        pairs("zone", 39e6, 39e6, 0);
        pairs("from-zone", 39e6, 0, 0);
        pairs("mixed", 0, 0, 39e6);
        pairFiles << SamplePath("Pelorin/控制点对.csv")
                  << folder.write("line.csv", "A,31,117,0,1,1,0\nB,31.1,117,0,2,2,0\n"
                                              "C,31.2,117,0,3,3,0")
                  << folder.write("site.csv", "O,1000,2000,10,5000,7000,12\n"
                                              "P,1100,2050,10,5000,7100,12\nQ,500,500,0,900,900,0");
        pointFiles << SamplePath("Pelorin/待转换点.csv")
                   << folder.write("s.csv", "S,1100,2000,10\nT,1000,1900,");
        QByteArray climb;
        for (int i = 0; i < 9; ++i)
            climb += QString("P%1,%2,%3,%4\n")
                         .arg(i + 1)
                         .arg(3500000 + 900 * i)
                         .arg(550000 + 2100 * i)
                         .arg(200 * i)
                         .toUtf8();
        routeFiles << SamplePath("Pelorin/线路测点.csv") << folder.write("climb.csv", climb)
                   << folder.write("route-zone.csv", "A,3500000,39550000,5\nB,3501000,39551000,700")
                   << folder.path("route.csv");
        setFiles << folder.path("set.T47") << folder.write("broken.T47", "[T47]\nModel=4")
                 << folder.write("notes.txt", "") << folder.path("set.T47");
    }

    void addSteps()
    {
        for (const char* command :
             {"参数计算", "一点一方向", "坐标计算", "坐标反算", "投影自动分段", "多段一点一方向",
              "转到参数计算", "转到坐标转换", "新增行", "删除选中行", "清空表格"})
            step(command, [this, command] { runIfEnabled(command); });
        // Most ways through the window end at numbers, not at empty tables.
        for (const char* command : {"坐标计算", "参数计算", "坐标反算", "投影自动分段"})
            step(command, 4, [this, command] { runIfEnabled(command); });
        step("导入控制点对", 3, [this] { runWithFile("导入控制点对", any(pairFiles)); });
        step("导入计算点", 3, [this] { runWithFile("导入计算点", any(pointFiles)); });
        step("导入", 3, [this] { importExisting("导入", any(routeFiles)); });
        step("导入参数", 3, [this] { importExisting("导入参数", any(setFiles)); });
        step("应用于本项目", 2, [this] {
            if (!isEnabled("应用于本项目"))
                return;
            answerForAnEarlierFit();
            run("应用于本项目");
            applied = set();
            if (oneIn(2))
                startAgain();
        });
        step("重启", [this] { startAgain(); });
        step("参数另存为", [this] {
            if (isEnabled("参数另存为"))
                answerForAnEarlierFit();
            save("参数另存为", "set.T47");
        });
        step("保存计算点", [this] { save("保存计算点", "points.csv"); });
        step("导出", [this] { save("导出", "route.csv"); });
        step("页", [this] { page().tabs().setCurrentIndex(int(pick(4))); });
        step("模型", [this] { chooseModel(any(QStringList{"四参", "四参", "七参", "标准2000"})); });
        step("拟合", [this] {
            if (panel().method() != T47CalculationMethod::FourParameter)
                return;
            selectEntry(*window, "高程拟合:",
                        any(QStringList{"固定差", "平面拟合", "二次曲面拟合", "TGO拟合"}));
        });
        step("类型", [this] {
            const QStringList kinds{"投影坐标", "大地坐标", "投影坐标", "空间直角坐标"};
            chooseKinds(any(kinds), any(kinds));
        });
        const QStringList meridians{"117:00:00.00000E", "117:20:00.00000E", "000:00:00.00000E"};
        const QStringList heights{"0.0000", "500", ""};
        step("子午线", [=, this] { meridian().setText(any(meridians)); });
        step("投影面高",
             [=, this] { editor<QLineEdit>(panel(), "投影面高:")->setText(any(heights)); });
        step("变形子午线", [=, this] {
            if (auto* field = editor<QLineEdit>(tab(), "中央子午线:"); field->isEnabled())
                field->setText(any(meridians));
        });
        step("变形投影面高", [=, this] {
            if (auto* field = editor<QLineEdit>(tab(), "投影面高:"); field->isEnabled())
                field->setText(any(heights));
        });
        for (const char* box : {"T47反算", "高程异常", "显示全部测点", "上移", "更新"})
            step(box, [this, box] { press(tab(), box); });
        step("单点", 4, [this] { typeSinglePoint(); });
        step("角色", [this] { chooseRole(); });
        for (const PointTable* table : {&controlPoints(), &points(), &route(), &segments()})
            step("改 " + table->objectName().toStdString(), 3, [this, name = table->objectName()] {
                editCell(*window->findChild<PointTable*>(name));
            });
    }

    void startAgain()
    {
        note("重启");
        restart();
        EXPECT_TRUE(!applied || panel().lastAdopted().set == *applied);
    }

    void runIfEnabled(const QString& command)
    {
        if (!isEnabled(command))
            return;
        if (command == "坐标计算" || command == "坐标反算")
            answerForAnEarlierFit();
        run(command);
    }

    void importExisting(const QString& command, const QString& path)
    {
        if (QFile::exists(path))
            runWithFile(command, path);
    }

    void answerForAnEarlierFit()
    {
        if (page().controlPointPage().isFitOutdated())
            answers.answer(QMessageBox::Yes);
    }

    void save(const QString& command, const QString& name)
    {
        if (!isEnabled(command))
            return;
        QFile::remove(folder.path(name));
        runWithFile(command, folder.path(name));
        if (name == "set.T47") {
            const auto saved =
                JqWorkflow::T47ParameterWorkflow::LoadParameterFile(folder.utf8Path("set.T47"));
            EXPECT_TRUE(saved.success && saved.parameters == panel().parameters().set);
        } else {
            const auto saved = JqIO::LocalTableFileRepository::Read(folder.utf8Path(name));
            const PointTable& shown = name == "route.csv" ? route() : points();
            const int last = name == "route.csv" ? 6 : 4; // Δ, and the first result
            for (int row = 0; row < shown.rowCount(); ++row)
                EXPECT_TRUE(shown.text(row, last).empty() ||
                            std::ranges::any_of(saved.cells,
                                                [&](const TextRow& cells) {
                                                    return cells[0] == shown.text(row, 0) &&
                                                           std::ranges::count(
                                                               cells, shown.text(row, last)) > 0;
                                                }))
                    << name.toStdString() << ' ' << row;
        }
    }

    void typeSinglePoint()
    {
        page().tabs().setCurrentWidget(&page().singlePointPage());
        const auto fields = page().singlePointPage().findChildren<QLineEdit*>();
        const auto values =
            any(std::array<std::array<const char*, 3>, 3>{{{"31.82", "117.25", "50"},
                                                           {"3521000", "521000", "50"},
                                                           {"3521000", "39521000", "5"}}});
        note(QString("%1, %2").arg(values[0], values[1]));
        int next = 0;
        for (auto* field : fields)
            if (!field->isReadOnly() && next < 3)
                field->setText(values[next++]);
        if (oneIn(2))
            runIfEnabled(oneIn(4) ? "坐标反算" : "坐标计算");
    }

    void chooseRole()
    {
        if (controlPoints().rowCount() == 0)
            return;
        const int row = int(pick(controlPoints().rowCount()));
        if (auto* box = qobject_cast<QComboBox*>(controlPoints().cellWidget(row, 0)))
            box->setCurrentIndex(int(pick(3)));
        else
            controlPoints().selectRow(row);
    }

    void editCell(PointTable& table)
    {
        if (table.rowCount() == 0)
            return;
        const int row = int(pick(table.rowCount()));
        const bool isSegment = &table == &segments();
        const int index = isSegment ? 1 + int(pick(6)) : int(pick(8));
        const auto flags = table.model()->flags(table.model()->index(row, index));
        const bool computed = &table == &route() && index >= 4 && index <= 6;
        const bool result = (&table == &points() && index >= 4) ||
                            (index == 0 && !isSegment && &table == &controlPoints());
        if (computed || result || !(flags & Qt::ItemIsEditable))
            return;
        const auto old = ReadNumberCell(table.text(row, index));
        QString text = any(QStringList{"?", "", "1", "2", "117:10:00"});
        if (old && pick(4) > 0)
            text = QString::number(*old + (std::abs(*old) < 180 && index < 3 ? 0.01 : 1.5), 'f', 6);
        type(table, row, index, text);
    }

    // The checks

    void check() override
    {
        checkPane();
        checkConversions();
        checkSinglePoint();
        checkResiduals();
        checkDeformations();
        takeLog();
    }

    const T47ParameterSet& set() const { return panel().parameters().set; }

    OwnConversion::Plane shownPlane() const
    {
        OwnConversion::Plane plane;
        JqShared::ParseAngleText(panel().centralMeridianText(), plane.meridian);
        plane.height = panel().projectionHeight();
        if (set().coordinateSystem)
            plane.falseEasting = set().coordinateSystem->falseEasting;
        return plane;
    }

    static std::optional<UCoordinatePoint> pointIn(const TextRow& cells, int first,
                                                   CoordinateKind kind)
    {
        const auto read =
            JqAlgorithm::ReadPoint(cells, first, {.kind = kind, .heightOptional = true});
        return read ? std::optional(read.point) : std::nullopt;
    }

    void expectPoint(const UCoordinatePoint& shown, const UCoordinatePoint& expected,
                     CoordinateKind kind)
    {
        const double metres = kind == CoordinateKind::Geodetic ? 111320 : 1;
        // An unfit fit can move a point by a million kilometres, or far above the earth, where
        // PROJ's heights are less exact.
        const double tolerance =
            0.002 + 1e-8 * std::abs(expected.z) + 1e-10 * std::abs(set().parameters7.CX);
        expectNear("X", shown.x * metres, expected.x * metres, tolerance);
        expectNear("Y", shown.y * metres, expected.y * metres, tolerance);
        expectNear("H", shown.z, expected.z, tolerance);
    }

    void checkPane()
    {
        const std::string text = panel().findChild<QPlainTextEdit*>()->toPlainText().toStdString();
        const bool showsNumbers = text.find("X=") != text.npos || text.find("dx: ") != text.npos;
        const bool mayConvertLater = text.find("请先输入中央子午线") != text.npos;
        EXPECT_TRUE(panel().parameters() ? showsNumbers : !showsNumbers || mayConvertLater) << text;
    }

    void checkConverted(const TextRow& cells, bool inverse)
    {
        const auto from = panel().kind(ParameterPanel::Source);
        const auto to = panel().kind(ParameterPanel::Target);
        const auto given = pointIn(cells, 1, from);
        const auto shown = pointIn(cells, 4, to);
        ASSERT_TRUE(given && shown && panel().parameters()) << testing::PrintToString(cells);
        expectPoint(*shown, own(set(), shownPlane(), from, to, *given, inverse), to);
    }

    void checkConversions()
    {
        std::optional<OwnConversion::Plane> segment;
        std::optional<UCoordinatePoint> before, beforeOnPlane;
        for (int row = 0; row < points().rowCount(); ++row) {
            const auto cells = points().texts(row, 0, 7);
            if (JqAlgorithm::IsSegmentLabel(cells[0])) {
                segment.reset();
                beforeOnPlane.reset();
                if (!cells[1].empty()) {
                    segment.emplace();
                    JqShared::ParseAngleText(cells[1], segment->meridian);
                    segment->height = std::stod(cells[2]);
                }
            } else if (cells[4].empty()) {
                beforeOnPlane.reset();
            } else if (!segment) {
                checkConverted(cells, points().horizontalHeaderItem(4)->text().contains("反算"));
            } else {
                // Tied segments keep the lengths of their own planes.
                const auto from = panel().kind(ParameterPanel::Source);
                const auto given = pointIn(cells, 1, from);
                const auto shown = pointIn(cells, 4, CoordinateKind::Plane);
                ASSERT_TRUE(given && shown);
                auto source = shownPlane();
                source.falseEasting = 500000; // a route has no zone numbers, whatever the set has
                const auto geodetic = own.changed(from, CoordinateKind::Geodetic, source, *given);
                const auto onPlane = own.changed(CoordinateKind::Geodetic, CoordinateKind::Plane,
                                                 *segment, geodetic);
                if (before && beforeOnPlane) {
                    expectNear(
                        "长度", std::hypot(shown->x - before->x, shown->y - before->y),
                        std::hypot(onPlane.x - beforeOnPlane->x, onPlane.y - beforeOnPlane->y),
                        0.002);
                }
                before = shown;
                beforeOnPlane = onPlane;
            }
        }
    }

    void checkSinglePoint()
    {
        TextRow cells(7);
        int input = 1, output = 4;
        for (const auto* field :
             groupBox(page().singlePointPage(), "单点坐标转换").findChildren<QLineEdit*>())
            cells[field->isReadOnly() ? output++ : input++] = field->text().toStdString();
        // An earlier result stays when a conversion is refused.
        if (!cells[4].empty())
            checkConverted(cells, showsText(page().singlePointPage(), "（反算）"));
    }

    void checkResiduals()
    {
        const auto from = panel().kind(ParameterPanel::Source);
        const auto to = panel().kind(ParameterPanel::Target);
        for (int row = 0; row < controlPoints().rowCount(); ++row) {
            const auto cells = controlPoints().texts(row, 0, 11);
            if (cells[8].empty())
                continue;
            const auto source = pointIn(cells, 2, from), target = pointIn(cells, 5, to);
            ASSERT_TRUE(source && target && panel().parameters());
            const auto working = OwnConversion::workingKind(set());
            const auto computed = own(set(), shownPlane(), from, working, *source, false);
            const auto known = own.changed(to, working, shownPlane(), *target);
            expectPoint(*pointIn(cells, 8, CoordinateKind::Plane),
                        {computed.x - known.x, computed.y - known.y, computed.z - known.z},
                        CoordinateKind::Plane);
        }
    }

    OwnConversion::Plane judgingPlane(const std::string& segment) const
    {
        OwnConversion::Plane plane;
        std::string text = tab().centralMeridianText();
        plane.height = ReadNumberCell(tab().projectionHeightText()).value_or(0);
        for (int row = segments().rowCount(); !segment.empty() && row-- > 0;) {
            if (segments().text(row, 0) == "分段号:" + segment) {
                text = segments().text(row, 2);
                plane.height = ReadNumberCell(segments().text(row, 3)).value_or(0);
            }
        }
        JqShared::ParseAngleText(text, plane.meridian);
        if (plane.meridian == 0)
            plane.meridian = shownPlane().meridian;
        return plane;
    }

    void checkDeformations()
    {
        const auto kind = panel().kind(ParameterPanel::Source);
        const bool point = button(tab(), "T47反算")->isChecked();
        const bool reverses = point || button(tab(), "高程异常")->isChecked();
        for (int row = 0; row < route().rowCount(); ++row) {
            const auto cells = route().texts(row, 0, 8);
            auto given = pointIn(cells, 1, kind);
            if (cells[6].empty() || cells[3].empty() || !given)
                continue;
            SCOPED_TRACE(testing::PrintToString(cells));
            const auto plane = judgingPlane(cells[7]);
            auto source = shownPlane();
            source.falseEasting = 500000;
            if (source.meridian == 0)
                source.meridian = plane.meridian;
            if (kind == CoordinateKind::Plane && reverses) {
                const auto site = panel().planeParameters();
                ASSERT_TRUE(site);
                const auto back = own(site.set, shownPlane(), kind, kind, *given, true);
                given = point ? back : UCoordinatePoint{given->x, given->y, back.z};
            }
            const auto expected = own.deformation(kind, source, plane, *given);
            for (int i = 0; i < 3; ++i)
                expectNear("Δ", std::stod(cells[4 + i]), expected[i], 0.0051);
        }
    }

    QStringList pairFiles, pointFiles, routeFiles, setFiles;
    OwnConversion own;
    std::optional<T47ParameterSet> applied;
};

TEST(CoordinateWalk, EveryNumberFollowsFromWhatIsShownWithIt)
{
    TakeWalks<CoordinateWalk>({.walks = 8, .steps = 50});
}

} // namespace
