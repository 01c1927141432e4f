#include "gnss/GnssAdjustmentService.h"
#include "gnss/LocalFrame.h"
#include "gnss/SimulatedNetwork.h"
#include "gnss/conversion/ProjectionPlanes.h"

#include <QImage>
#include <QRegularExpression>
#include <gmock/gmock.h>

using namespace JqDomain::Gnss;
using namespace testing;
using enum AdjustmentMode;
using Service = JqService::GnssAdjustmentService;

namespace {

using Row = std::vector<std::string>;
using Table = std::vector<Row>; // the header first

Row Captures(const QString& text, const char* pattern)
{
    Row found;
    for (const auto& match : QRegularExpression(pattern).globalMatch(text))
        found.push_back(match.captured(1).toStdString());
    return found;
}

/// The table after a heading, or a later one.
Table TableAfter(const std::string& html, const std::string& heading, int skip = 0)
{
    auto start = html.find('>' + heading + "</h");
    for (int i = 0; i <= skip && start != html.npos; ++i)
        start = html.find("<table", start + 1);
    auto text = QString::fromStdString(html.substr(start, html.find("</table>", start) - start));
    text.remove("<span>").remove("</span>").remove("<wbr>"); // between the names in a long cell
    Table table;
    for (const std::string& row : Captures(text, "<tr>(.*?)</tr>"))
        table.push_back(Captures(QString::fromStdString(row), "<t[dh][^>]*>(.*?)</t[dh]>"));
    return table;
}

/// From the start of a mode's part on.
std::string PartOf(const std::string& html, AdjustmentMode mode)
{
    return html.substr(html.find("id=\"mode" + std::to_string(int(mode)) + "-results"));
}

Row ModesIn(const std::string& html)
{
    return Captures(QString::fromStdString(html), R"(id="mode(\d)-results)");
}

/// The cells after the name are these numbers, rounded to the decimals that they show.
void ExpectRow(const Row& row, const std::string& name, const std::vector<double>& numbers)
{
    ASSERT_GT(row.size(), numbers.size());
    EXPECT_EQ(row[0], name);
    for (std::size_t i = 0; i < numbers.size(); ++i) {
        const std::string& cell = row[i + 1];
        const double unit = std::pow(10.0, -double(cell.size() - cell.find('.') - 1));
        EXPECT_LE(unit, 0.001) << cell;
        EXPECT_NEAR(std::stod(cell), numbers[i], 0.5001 * unit) << name << " column " << i + 1;
    }
}

QImage PictureIn(const std::string& html)
{
    const Row data = Captures(QString::fromStdString(html), R"(base64,([^"]*))");
    return QImage::fromData(QByteArray::fromBase64(data.at(0).c_str()));
}

class Report : public Test {
protected:
    Report()
    {
        project.projection = JqDomain::MakeGaussProjectionSettings(114, 0);
        for (const char* name : {"P1", "P6", "P25", "P30"})
            network.AddTarget(name, network.Draw(0.004, 0));
        network.AddControl("P15", ControlPointUse::Check, {0.03, -0.02, 0.05});
    }

    AdjustmentResult Adjust(AdjustmentMode mode) const
    {
        auto result = Service::RunAdjustment(project, mode);
        EXPECT_TRUE(result.valid) << result.message;
        return result;
    }

    std::string Html(const std::vector<const AdjustmentResult*>& results = {}) const
    {
        return Service::ReportHtml(project, quality, results, nullptr);
    }

    JqTest::SimulatedNetwork network{{.rows = 5, .columns = 6}};
    Project& project = network.project;
    ObservationQuality quality;
};

TEST_F(Report, EveryPointAndBaselineHasTheNumbersOfItsResult)
{
    project.projection.hasHeightAnomaly = true;
    project.projection.heightAnomaly = -14;
    project.controls[0].target[2] += 14;
    project.controls[0].targetVertical = true;
    const AdjustmentResult results[] = {Adjust(Free), Adjust(Weighted), Adjust(TwoDimensional)};
    const std::string html = Html({&results[2], &results[1], &results[0]});
    ASSERT_THAT(ModesIn(html), ElementsAre("0", "1", "3"));
    const char* targets[] = {"目标坐标成果（无约束）", "目标坐标成果（三维约束）",
                             "目标坐标成果（二维约束）"};
    for (int index = 0; const AdjustmentResult& result : results) {
        const std::string part = PartOf(html, result.mode);
        const Table plane = TableAfter(part, targets[index++]);
        const Table xyz = TableAfter(part, "空间直角坐标成果（地心 XYZ）");
        const Table sigmas = TableAfter(part, "点位验后精度");
        ASSERT_EQ(plane.size(), 31u);
        for (std::size_t row = 1; const AdjustedPoint& p : result.points) {
            ExpectRow(plane[row], p.name,
                      {p.geodetic[2], p.plane[0], p.plane[1], p.geodetic[2] + 14});
            ExpectRow(
                xyz.at(row), p.name,
                {p.xyz[0], p.xyz[1], p.xyz[2], 1e3 * p.sigmaHorizontal, 1e3 * p.sigmaVertical});
            ExpectRow(sigmas.at(row++), p.name,
                      {1e3 * p.sigmaNorth, 1e3 * p.sigmaEast, 1e3 * p.sigmaUp,
                       1e3 * p.sigmaHorizontal, 1e3 * p.sigmaTotal});
        }
        const Table vectors = TableAfter(part, "平差后基线向量与边长");
        const Table precision = TableAfter(part, "基线验后精度");
        const Table residuals = TableAfter(part, "基线残差（计算值减观测值）");
        const Table checks = TableAfter(part, "基线分量限差检核");
        const Table corrections = TableAfter(part, "无约束平差基线改正数检核");
        ASSERT_EQ(vectors.size(), project.importedBaselines.size() + 1);
        for (std::size_t row = 1; const BaselineResidual& b : result.baselines) {
            const Triple& v = results[0].baselines[row - 1].residual;
            ExpectRow(vectors[row], b.id,
                      {b.adjustedDelta[0], b.adjustedDelta[1], b.adjustedDelta[2],
                       1e3 * b.sigmaDelta[0], 1e3 * b.sigmaDelta[1], 1e3 * b.sigmaDelta[2],
                       b.adjustedLength, 1e3 * b.sigmaLength});
            EXPECT_NEAR(std::stod(vectors[row].back().substr(2)), b.adjustedLength / b.sigmaLength,
                        0.501);
            ExpectRow(precision.at(row), b.id,
                      {1e3 * b.sigmaHorizontal, 1e3 * b.sigmaVertical, 1e3 * b.sigmaTotal,
                       1e3 * b.sigmaLength});
            ExpectRow(residuals.at(row), b.id,
                      {1e3 * b.residual[0], 1e3 * b.residual[1], 1e3 * b.residual[2],
                       1e3 * b.sigmaResidual[0], 1e3 * b.sigmaResidual[1],
                       1e3 * b.sigmaResidual[2]});
            ExpectRow(checks.at(row), b.id,
                      {1e3 * b.checkValues[0], 1e3 * b.checkValues[1], 1e3 * b.checkValues[2],
                       1e3 * b.checkLimit});
            ExpectRow(corrections.at(row++), b.id,
                      {1e3 * std::abs(v[0]), 1e3 * std::abs(v[1]), 1e3 * std::abs(v[2])});
        }
    }
    const Table shifts = TableAfter(html, "约束后减自由网坐标差");
    const Triple &held = results[1].points[4].xyz, &free = results[0].points[4].xyz;
    ExpectRow(shifts.at(5), results[1].points[4].name,
              {held[0] - free[0], held[1] - free[1], held[2] - free[2]});
    EXPECT_THAT(PartOf(html, TwoDimensional), Not(HasSubstr("控制与检查点坐标差")));
}

TEST_F(Report, ShowsOnlyResultsThatBelongTogether)
{
    AdjustmentResult oldFree = Adjust(Free);
    oldFree.revision = 6;
    oldFree.vtpv = 12345.678;
    const AdjustmentResult weighted = Adjust(Weighted);
    AdjustmentResult rigid = Adjust(Rigid);
    EXPECT_THAT(Html({&oldFree}), HasSubstr("12345.678"));
    EXPECT_THAT(Html({&oldFree, &weighted}), Not(HasSubstr("12345.678")));
    EXPECT_THAT(ModesIn(Html({&oldFree, &weighted, nullptr, &rigid})), ElementsAre("0", "2"));

    rigid.freeResult.reset();
    EXPECT_THAT(Html({&oldFree, &rigid}),
                AllOf(HasSubstr("缺少同批自由网成果"), Not(HasSubstr("<img"))));
    rigid.canceled = true;
    EXPECT_THAT(Html({&rigid}), HasSubstr("尚无有效平差成果"));
}

TEST_F(Report, DirectoryLeadsToEveryHeadingAndAnchorsAreUnique)
{
    const AdjustmentResult rigid = Adjust(Rigid), planar = Adjust(TwoDimensional);
    const auto planes = JqAlgorithm::Gnss::CalculateProjectionPlanes(project, rigid, true, true);
    const QString html =
        QString::fromStdString(Service::ReportHtml(project, quality, {&rigid, &planar}, &planes));
    const Row links = Captures(html, R"(<a href="#(report-section-\d+)\")");
    EXPECT_EQ(links, Captures(html, R"(id="([^"]*)\"></a><h[2-6]>)"));
    const Row titles = Captures(html, "<h[2-6]>(.*?)</h");
    EXPECT_EQ(titles, Captures(html, R"(<a href="#[^"]*">(.*?)</a>)"));
    EXPECT_EQ(titles.back(), "一点一方向与多投影面成果") << planes.message;
    EXPECT_THAT(Captures(html, "<h2>(.*?)</h2>"),
                ElementsAre("工程概况、数据统计与网图", "坐标系统与已知控制点", "原始观测与检核",
                            "平差成果"));
    const Row ids = Captures(html, R"( id="([^"]*))");
    EXPECT_EQ(std::set(ids.begin(), ids.end()).size(), ids.size());
    EXPECT_EQ(html.count("<table"), html.count("<div class=\"report-table\"><table"));
    EXPECT_EQ(html.count("<div"), html.count("</div>"));
}

TEST_F(Report, MarkupInAnyNameIsText)
{
    const std::string evil = "<i a=\"&\">";
    project.name = project.sourceEllipsoid.name = project.projection.ellipsoid.name = evil;
    for (Baseline& line : project.importedBaselines)
        for (std::string* text : {&line.id, &line.from, &line.to, &line.solutionStatus})
            *text += evil;
    for (ControlPoint& control : project.controls)
        control.id += evil;
    project.referencePoint += evil;
    const AdjustmentResult result = Adjust(Weighted);
    quality = *result.rawQuality;
    quality.checks.summary = quality.checks.standardName = evil;
    const std::string html = Html({&result});
    EXPECT_EQ(html.find("<i a"), html.npos);
    EXPECT_NE(html.find("<p>工程：&lt;i a=&quot;&amp;&quot;&gt;</p>"), html.npos);
}

// The zone number in front of an easting means another meridian in each of the two.
TEST_F(Report, NamesTheZoneWidthThatTheEastingsAreNumberedBy)
{
    project.projection.centralMeridian = 117;
    project.projection.includeZone = true;
    EXPECT_THAT(Html(), HasSubstr("；高斯三度带；带号：加入"));
    project.projection.zoneWidth = 6;
    EXPECT_THAT(Html(), HasSubstr("；高斯六度带；带号：加入"));
}

TEST_F(Report, ListsTheControlsThatConstrainTheNetwork)
{
    project.controls.resize(3);
    project.controls[0].vertical = false;
    project.controls[0].hasGeodeticInput = true;
    project.controls[0].geodeticInput = {30.5, 114.25, 12};
    project.controls[0].targetVertical = project.projection.hasHeightAnomaly = true;
    project.controls[1].use = ControlPointUse::Check;
    EXPECT_EQ(TableAfter(Html(), "三维约束平差控制点")[0][1], "地心 X (m)");

    for (Baseline& line : project.importedBaselines)
        line.enabled = line.from != "P25" && line.to != "P25";
    EXPECT_THAT(TableAfter(Html(), "三维约束平差控制点"),
                ElementsAre(_, Row{"P1", "30°30′00.00000″", "114°15′00.00000″", "12.000", "平面"}));
    EXPECT_THAT(TableAfter(Html(), "二维约束平差控制点"),
                ElementsAre(_, ElementsAre("P1", _, _, _, "平面与高程"),
                            ElementsAre("P6", _, _, _, "平面")));
}

TEST_F(Report, RawBaselinesAreWordedForTheReader)
{
    project.importedBaselines.assign(3, {});
    Baseline &solved = project.importedBaselines[0], &odd = project.importedBaselines[2];
    solved.id = "B1";
    solved.observationMode = "static OR fast static";
    solved.observationStart = "2024-05-01T08:00:00.5";
    solved.observationEnd = "2024-05-01T09:30:00.5";
    solved.frequencyMode = "L1L2";
    solved.solutionStatus = "fixed";
    solved.hasRatio = true;
    solved.ratio = 12.5;
    solved.delta = {-0.0001, 1, 2};
    project.importedBaselines[1].enabled = false;
    odd.observationMode = "Kinematic";
    odd.observationStart = "昨天";
    odd.solutionStatus = "FLOAT";
    EXPECT_THAT(
        TableAfter(Html(), "原始基线成果"),
        ElementsAre(_,
                    Row{"B1", "", "", "是", "静态", "2024-05-01 08:00:00", "2024-05-01 09:30:00",
                        "90.000", "L1L2固定解", "12.500", ""},
                    Row{"", "", "", "否", "", "", "", "", "", "", ""},
                    Row{"", "", "", "是", "Kinematic", "昨天", "", "0.000", "浮点解", "", ""}));
    EXPECT_EQ(TableAfter(Html(), "输入基线向量")[1],
              (Row{"B1", "0.000", "1.000", "2.000", "—", "—"}));
}

TEST_F(Report, CheckTablesDropColumnsThatNoRowUses)
{
    const auto add = [this](QualityCheckKind kind, QualityStatus status, double totalLimit) {
        QualityCheckItem& item = quality.checks.items.emplace_back();
        item.kind = kind;
        item.name = "环";
        item.totalMm = 5;
        item.evaluations.emplace_back().status = status;
        item.evaluations[0].totalLimitMm = totalLimit;
        item.evaluations[0].maxEdges = kind == QualityCheckKind::AsynchronousLoop ? 8 : 0;
        item.count = 10;
    };
    add(QualityCheckKind::SynchronousLoop, QualityStatus::NotApplicable, -1);
    add(QualityCheckKind::UndeterminedLoop, QualityStatus::NotApplicable, -1);
    add(QualityCheckKind::AsynchronousLoop, QualityStatus::ExceededProvisional, 4);
    const std::string html = Html();
    EXPECT_THAT(html, HasSubstr("<td colspan=\"7\">未形成该类检核，不计作通过。"));
    EXPECT_THAT(TableAfter(html, "同步环检核"), ElementsAre(SizeIs(6), SizeIs(6)));
    EXPECT_THAT(TableAfter(html, "异步环检核"),
                ElementsAre(ElementsAre(_, "边数（≤8）", _, _, _, _, "全长限差 (mm)", "结论"),
                            ElementsAre("环", "10", _, _, _, "5.000", "—", "—"),
                            ElementsAre("环", "10", _, _, _, "5.000", "4.000", "超限")));
    EXPECT_THAT(html, AllOf(HasSubstr("时段不明环 1 个"), HasSubstr("<td>D级网</td>")));
}

TEST_F(Report, BlunderIsNamedAndWeakestElementsAreGraded)
{
    project.qualityStandard = "GBT18314_2024";
    project.qualityGrade = "D";
    project.importedBaselines[30].delta[0] += 0.3;
    project.importedBaselines[30].delta[2] += 0.2;
    AdjustmentResult result = Adjust(Free);
    result.weakestBaseline = "P7-P1";
    const std::string html = Html({&result});
    EXPECT_THAT(TableAfter(html, "基线分量限差检核")[31],
                ElementsAre(project.importedBaselines[30].id, _, _, _, _, "X、Z", "超限"));
    EXPECT_EQ(TableAfter(html, "统计检验与基线检核")[1][1], "4.600%");
    EXPECT_EQ(TableAfter(html, "统计检验与基线检核")[2][4], "超限");
    const Row weakest = TableAfter(html, "最弱边和最弱点统计")[1];
    EXPECT_EQ(weakest[0], "P7→P1");
    EXPECT_THAT(weakest.at(8), MatchesRegex("水平≤[0-9.]+ mm；垂直≤[0-9.]+ mm"));
    EXPECT_EQ(TableAfter(html, "最弱边和最弱点统计", 1)[1][0], result.weakestPoint);
}

TEST_F(Report, NetworkWithoutRedundancyOrPositionClaimsNoFigures)
{
    project.importedBaselines.resize(1);
    project.controls.clear();
    project.hasReference = false;
    project.referencePoint.clear();
    const AdjustmentResult result = Adjust(Free);
    const std::string html = Html({&result});
    EXPECT_THAT(TableAfter(html, "平差结果汇总", 1)[1],
                ElementsAre("2", "1", "0", "3", _, "0", _, "—"));
    EXPECT_THAT(TableAfter(html, "统计检验与基线检核")[1],
                ElementsAre(_, _, "—", result.chiSquare.note, "不可计算"));
    EXPECT_EQ(TableAfter(html, "大地坐标成果（B / L / h）")[1], (Row{"P1", "—", "—", "—"}));
    EXPECT_EQ(TableAfter(html, "目标坐标成果（无约束）")[1], (Row{"P1", "—", "—", "—", "—"}));
    EXPECT_THAT(TableAfter(html, "点位验后精度"),
                ElementsAre(Contains("σY (mm)"), ElementsAre(StartsWith("缺少地心基准")),
                            Row{"P1", "—", "—", "—", "—", "—"}, _));
    EXPECT_THAT(html, HasSubstr("相对空间直角坐标成果（XYZ）"));
}

TEST_F(Report, PlanarPartStatesTheConversionThatIsInEffect)
{
    const AdjustmentResult result = Adjust(TwoDimensional);
    auto& plane = project.projection;
    plane.sevenForward.RX = -1e-13;
    plane.sevenForward.Km = 2.5e-6;
    const auto seven = HasSubstr("旋转 0.000000000000 / 0.000000000000 / 0.000000000000 rad；"
                                 "尺度差 2.500 ppm");
    const auto four = HasSubstr("平面四参数：");
    EXPECT_THAT(Html({&result}), AllOf(seven, four, HasSubstr("正常高 H 留空")));
    plane.heightFittingConfigured = true;
    plane.forward.Type = 2;
    EXPECT_THAT(Html({&result}), HasSubstr("采用二次曲面高程拟合"));
    plane.hasHeightAnomaly = true;
    plane.heightAnomaly = -14.2;
    EXPECT_THAT(Html({&result}), AllOf(HasSubstr("h-H = -14.200 m"), Not(HasSubstr("二次曲面"))));
}

TEST_F(Report, LocalCoordinatesAreNotSaidToLieInAStandardZone)
{
    const auto standard = HasSubstr("统一选择标准三度带");
    const AdjustmentResult plain = Adjust(Free);
    EXPECT_THAT(Html({&plain}), standard);
    project.projection.forward.CX = -3e6;
    const AdjustmentResult local = Adjust(Free);
    EXPECT_THAT(Html({&local}), AllOf(Not(standard), HasSubstr("设置中的四参数转换")));
}

TEST_F(Report, PlanarResultThatHoldsNoHeightShowsNone)
{
    const AdjustmentResult result = Adjust(TwoDimensional);
    const std::string html = Html({&result});
    const Row free = TableAfter(html, "目标坐标成果（无约束）")[1];
    EXPECT_THAT(free, ElementsAre("P1", Ne("—"), _, _, free[1]));
    const std::string part = PartOf(html, TwoDimensional);
    EXPECT_THAT(TableAfter(part, "目标坐标成果（二维约束）")[1],
                ElementsAre("P1", "—", Ne("—"), Ne("—"), "—"));
    EXPECT_EQ(TableAfter(part, "大地坐标成果（B / L / h）")[1].back(), "—");
    EXPECT_THAT(part, HasSubstr("成果的高程不可使用"));
}

TEST_F(Report, CoordinatesOfAnotherPlaneHaveTheirWarning)
{
    for (ControlPoint& control : project.controls) {
        control.geodeticInput = JqAlgorithm::Gnss::ToGeodetic(control.coordinate, {});
        control.hasGeodeticInput = true;
    }
    const auto warning = HasSubstr("经纬度会因此偏差");
    const AdjustmentResult right = Adjust(TwoDimensional);
    EXPECT_THAT(Html({&right}), Not(warning));
    project.projection.projectionHeight = 500;
    const AdjustmentResult off = Adjust(TwoDimensional);
    EXPECT_THAT(PartOf(Html({&off}), TwoDimensional), warning);
    const AdjustmentResult free = Adjust(Free);
    EXPECT_THAT(Html({&free}), HasSubstr("成果的 X、Y 还不在已知点的坐标系里"));
}

TEST_F(Report, WeightsTellAutomaticFromManual)
{
    AdjustmentResult result = Adjust(Weighted);
    result.autoWeighted = true;
    result.controlWeights.assign(2, {});
    ControlScreeningEntry& automatic = result.controlWeights[1];
    result.controlWeights[0].name = "P1";
    automatic.name = "P6";
    automatic.automaticWeight = automatic.flagged = automatic.upperBoundVertical = true;
    automatic.residualEast = 0.012;
    automatic.weightHorizontal = 0.25;
    project.controls[1].vertical = false;
    const std::string html = PartOf(Html({&result}), Weighted);
    EXPECT_THAT(TableAfter(html, "控制点自动定权与七参数筛查"),
                ElementsAre(_, Row{"P6", "12.000", "0.000", "—", "0.250", "—", "降权待核查"}));
    EXPECT_THAT(TableAfter(html, "控制点定权结果"),
                ElementsAre(_, ElementsAre("P1", "手工设置", _, _, "—", "—", _),
                            ElementsAre("P6", "保守自动定权", _, _, "0.000", "0.000", _)));
    EXPECT_THAT(TableAfter(html, "控制与检查点坐标差（成果减输入）"),
                Contains(ElementsAre("P15", "仅检查", StartsWith("-0.0"), StartsWith("0.0"), _)));
}

TEST_F(Report, PictureHasNorthUpAndMarksHeldPointsAndFaultyBaselines)
{
    project.importedBaselines.resize(3); // P1-P2, P7-P1 and P1-P8
    project.importedBaselines[2].enabled = false;
    AdjustmentResult result;
    result.valid = true;
    result.points = {{.name = "P1", .local = {0, 0, 0}, .horizontalHeld = true},
                     {.name = "P2", .local = {1000, 0, 0}},
                     {.name = "P7", .local = {0, 400, 0}},
                     {.name = "P8", .local = {1000, 400, 0}}};
    result.baselines = {{.id = "P1-P2", .checkExceeded = true}};
    const QImage picture = PictureIn(Html({&result}));
    ASSERT_EQ(picture.size(), QSize(920, 460));
    const auto colour = [&](int x, int y) { return picture.pixelColor(x, y).name().toStdString(); };
    // 0.74 pixels a metre: the points lie at x = 90 and 830, y = 378 and 82.
    EXPECT_EQ(colour(86, 381), "#ae7735"); // a corner, which a circle wouldn't fill
    EXPECT_EQ(colour(830, 82), "#24646c");
    EXPECT_EQ(colour(460, 378), "#c14736");
    EXPECT_GT(picture.pixelColor(90, 230).green(), picture.pixelColor(90, 230).red() + 20);
    EXPECT_EQ(colour(460, 230), "#f7f9fa"); // the disabled baseline
}

} // namespace
