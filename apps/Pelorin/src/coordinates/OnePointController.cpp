#include "coordinates/OnePointController.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/PointTables.h"
#include "coordinates/T47ParameterWorkflow.h"
#include "text/AngleText.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QComboBox>
#include <QWheelEvent>

namespace Pelorin {

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace RoVuzizUi;

namespace {

constexpr int RoleColumn = ControlPointPage::Enabled;

/// Its entries are in the order of `TieRole`. The wheel scrolls the table, never the role.
class RoleBox : public QComboBox {
public:
    RoleBox()
    {
        addItems({"", "起算点", "定向点"});
        setFocusPolicy(Qt::StrongFocus);
    }

protected:
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }
};

/// A site's origin, such as (0, 0), would pass for a latitude and longitude. As degrees, though,
/// the direction point would lie further away than a projection zone is wide.
bool IsSiteGrid(const TextRow& base, const TextRow& direction, int first)
{
    constexpr double ZoneWidthDegrees = 12;
    const PointNotation metres{.kind = CoordinateKind::Plane, .heightOptional = true};
    const auto from = ReadPoint(base, first, metres);
    const auto to = ReadPoint(direction, first, metres);
    return from && to &&
           DetectCoordinatePairKind(base[first], base[first + 1]) == CoordinatePairKind::Geodetic &&
           std::hypot(to.point.x - from.point.x, to.point.y - from.point.y) > ZoneWidthDegrees;
}

/// A missing height is none of 0 m, and gives no difference.
bool HasBothHeights(const TextRow& point)
{
    return ReadNumberCell(point[ControlPointPage::Source + 2]) &&
           ReadNumberCell(point[ControlPointPage::Target + 2]);
}

} // namespace

OnePointController::OnePointController(CoordinatePage& page)
    : m_page(page), m_panel(page.context().panel), m_log(page.context().log),
      m_table(page.controlPointPage().table())
{
    connect(&m_panel, &ParameterPanel::parametersChanged, this,
            &OnePointController::withholdParameters);
    connect(&m_table, &PointTable::rowsAdded, this, &OnePointController::addRoleBoxes);
    connect(&m_table, &PointTable::rowsChanged, this,
            &OnePointController::computeOnePointOneDirection);
    connect(&m_table, &PointTable::cellChanged, this, [this](int, int column) {
        if (column >= ControlPointPage::Source && column < ControlPointPage::Residuals)
            computeOnePointOneDirection();
    });
}

void OnePointController::setPointRoleMode(bool on)
{
    m_on = on;
    m_hasTie = false;
    m_page.setCalculationMode(on ? static_cast<CalculationMode*>(this) : nullptr);
    m_page.controlPointPage().setCheckBoxesShown(!on);
    for (int row = 0; row < m_table.rowCount(); ++row)
        m_table.removeCellWidget(row, RoleColumn);
    addRoleBoxes(0);
    computeOnePointOneDirection();
}

void OnePointController::addRoleBoxes(int firstRow)
{
    for (int row = firstRow; m_on && row < m_table.rowCount(); ++row) {
        auto* box = new RoleBox;
        m_table.setCellWidget(row, RoleColumn, box);
        connect(box, &QComboBox::currentIndexChanged, this, [this, box] { onRoleChosen(box); });
    }
}

QComboBox* OnePointController::roleBox(int row) const
{
    return static_cast<QComboBox*>(m_table.cellWidget(row, RoleColumn));
}

void OnePointController::onRoleChosen(const QComboBox* chosen)
{
    for (int row = 0; row < m_table.rowCount(); ++row) {
        auto* box = roleBox(row);
        if (box != chosen && box->currentIndex() == chosen->currentIndex()) {
            const QSignalBlocker quiet(box);
            box->setCurrentIndex(int(TieRole::None));
        }
    }
    computeOnePointOneDirection();
}

std::optional<TextRow> OnePointController::cellsWithRole(TieRole role) const
{
    for (int row = 0; row < m_table.rowCount(); ++row) {
        if (roleBox(row)->currentIndex() == int(role))
            return m_table.texts(row, 0, ControlPointPage::Residuals);
    }
    return {};
}

void OnePointController::computeOnePointOneDirection()
{
    if (!m_on)
        return withholdParameters();
    if (std::exchange(m_hasTie, false))
        m_panel.resetParameters(); // or leaving the mode could bring back the tie of other points
    withholdParameters();
    const auto base = cellsWithRole(TieRole::Base);
    const auto direction = cellsWithRole(TieRole::Direction);
    if (!base || !direction)
        return;
    auto source = readSide(ParameterPanel::Source, *base, *direction);
    auto target = readSide(ParameterPanel::Target, *base, *direction);
    if (!source || !target)
        return;
    if (!JqShared::IsValidCentralMeridianText(m_panel.centralMeridianText()) &&
        (m_panel.kind(ParameterPanel::Source) != CoordinateKind::Plane ||
         m_panel.kind(ParameterPanel::Target) != CoordinateKind::Plane))
        return m_log.appendError("一点一方向缺少有效中央子午线，无法完成坐标换算");
    const auto zone = CommonZoneNumber(*source);
    if (!zone || !CommonZoneNumber(*target))
        return m_log.appendError("起算点和定向点东坐标的带号不一致，请统一后再计算");
    if (!moveToPlane(ParameterPanel::Source, *zone, *source) ||
        !moveToPlane(ParameterPanel::Target, *zone, *target))
        return m_log.appendError("一点一方向坐标换算失败，请检查坐标类型和输入值");
    auto tie = SolveOnePointOneDirection(*source, *target);
    if (!tie)
        return;
    if (!HasBothHeights(*base))
        tie->a = 0;
    auto set = parametersOf(*zone, *tie);
    set.meridianSide = FindMeridianSide(m_panel.kind(ParameterPanel::Source), source->base,
                                        m_panel.kind(ParameterPanel::Target), target->base);
    install(set);
    m_log.appendLog(QString("起算点至定向点：目标边长减源边长 %1 m")
                        .arg(FixedText(LineLength(*target) - LineLength(*source), 4)));
}

/// Also shows in the panel of which kind the side turns out to be.
std::optional<BaseAndDirection> OnePointController::readSide(ParameterPanel::Side side,
                                                             const TextRow& base,
                                                             const TextRow& direction)
{
    const int first =
        side == ParameterPanel::Source ? ControlPointPage::Source : ControlPointPage::Target;
    const bool siteGrid =
        m_panel.kind(side) == CoordinateKind::Plane && IsSiteGrid(base, direction, first);
    if (side == ParameterPanel::Source)
        m_sourceIsSiteGrid = siteGrid;
    if (const auto kind = KindOfPair(base[first], base[first + 1], m_panel.kind(side));
        kind && !siteGrid)
        m_panel.setKind(side, *kind);
    const PointNotation notation{.kind = m_panel.kind(side), .heightOptional = true};
    const auto from = ReadPoint(base, first, notation);
    const auto to = ReadPoint(direction, first, notation);
    if (!from || !to)
        return {};
    return BaseAndDirection{from.point, to.point};
}

T47ParameterSet OnePointController::parametersOf(int zone, const PlaneFitParameters& tie) const
{
    return MakeOnePointOneDirectionParameterSet(m_panel.centralMeridianText(),
                                                m_panel.projectionHeight(), zone, tie);
}

bool OnePointController::moveToPlane(ParameterPanel::Side side, int zone,
                                     BaseAndDirection& line) const
{
    if (m_panel.kind(side) == CoordinateKind::Plane)
        return true;
    const auto projection = parametersOf(zone);
    for (auto* point : {&line.base, &line.direction}) {
        const auto moved = JqWorkflow::T47ParameterWorkflow::Transform(
            {projection, m_panel.kind(side), CoordinateKind::Plane, *point});
        if (!moved.success)
            return false;
        *point = {moved.x, moved.y, moved.z};
    }
    return true;
}

void OnePointController::install(const T47ParameterSet& set)
{
    const ControlPointPage& page = m_page.controlPointPage();
    const JobData points = page.jobData();
    m_panel.jobs().noteResult(points, ParameterJobs::Fit);
    m_panel.adoptFit(set, page.file(), points, page.targetData());
    m_panel.withholdParameters({});
    m_hasTie = true;

    const PlaneFitParameters& tie = set.forward;
    const QString angle = FixedText(RotationDegrees(tie), 6);
    const auto shifts = FormatPoint({tie.CX, tie.CY, tie.a}, CoordinateKind::Plane);
    const QString dx = ToQString(shifts[0]);
    const QString dy = ToQString(shifts[1]);
    m_panel.showResultText(
        QString("--- 一点一方向 ---\n旋转角: %1°\ndx: %2\ndy: %3\ndz: %4\n比例因子: 1.000000")
            .arg(angle, dx, dy, ToQString(shifts[2])));
    m_log.appendLog(QString("一点一方向已自动重算：旋转角 %1°，dx %2，dy %3").arg(angle, dx, dy) +
                    m_panel.jobs().madeWith());
}

void OnePointController::withholdParameters()
{
    m_panel.withholdParameters(
        m_on
            ? "一点一方向参数未就绪，请先在参数计算表选择起算点和定向点；使用其他参数时，请关闭“一点一方向”"
            : "");
}

void OnePointController::convertOnePointOneDirection()
{
    auto& conversion = m_page.conversionPage();
    const auto rows = conversion.table().rows(ConversionPage::Result);
    if (const auto detected = KindOfFirstPoint(rows, m_panel.kind(ParameterPanel::Source));
        detected && !m_sourceIsSiteGrid)
        m_panel.setKind(ParameterPanel::Source, detected->kind);
    const auto outcome = conversion.convertRows(
        {.kind = m_panel.kind(ParameterPanel::Source), .heightOptional = true},
        AngleStyle::ColonsWithAxis, m_panel.leadsBack(false));
    if (!outcome)
        return;
    const auto& [converted, faults] = *outcome;
    const std::size_t skipped = std::ranges::count(faults, true, &RowFault::unreadable);
    m_log.appendLog(QString("一点一方向转换完成：成功 %1 行，失败 %2 行，跳过 %3 行")
                        .arg(converted)
                        .arg(faults.size() - skipped)
                        .arg(skipped) +
                    m_panel.jobs().madeWith());
}

} // namespace Pelorin
