#include "results/GnssComparisonPage.h"

#include "forms/Layouts.h"
#include "gnss/quality/ResultComparisons.h"
#include "results/GnssCalculationController.h"
#include "results/GnssExportController.h"
#include "tables/CoordinateTexts.h"
#include "tables/TableSelection.h"
#include "window/DialogWidgets.h"
#include "window/GnssIcons.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;
using JqAlgorithm::Gnss::ComparisonDefinitionTable;

namespace {

constexpr int DifferenceColumn = 1;
constexpr int LocalColumn = 4;
constexpr int ControlColumn = 7;
constexpr int LeftColumn = 8;
constexpr int RightColumn = 11;

QString ExtremeText(std::uint64_t count, double maximum, const std::string& point)
{
    return count == 0 ? "—" : ToQString(point) + "（" + FormatNumberText(maximum, 4) + "）";
}

QString StatisticsText(const ResultComparison& of)
{
    return QString("平均绝对差值 (m)：平面 %1；高程 %2\n最大绝对差值 (m)：平面 %3；高程 %4")
        .arg(NumberOrDash(of.horizontalCount > 0, of.horizontalMean, 4),
             NumberOrDash(of.verticalCount > 0, of.verticalMean, 4),
             ExtremeText(of.horizontalCount, of.horizontalMax, of.horizontalMaxPoint),
             ExtremeText(of.verticalCount, of.verticalMax, of.verticalMaxPoint));
}

TableRow MakeComparisonRow(const ComparisonRow& point)
{
    const auto part = [](bool takesPart) { return QString(takesPart ? "参与" : "未参与"); };
    const auto local = [&](int axis) {
        return NumberOrDash(point.localValid, point.local[axis], 4);
    };
    const QString control = point.rightIsControl ? "水平" + part(point.controlHorizontal) +
                                                       " / 高程" + part(point.controlVertical)
                                                 : QString();
    return {{ToQString(point.name), FormatNumberText(point.difference[0], 4),
             FormatNumberText(point.difference[1], 4),
             NumberOrDash(point.heightComparable, point.difference[2], 4), local(0), local(1),
             local(2), control, FormatNumberText(point.left[0]), FormatNumberText(point.left[1]),
             NumberOrDash(point.heightComparable, point.left[2]), FormatNumberText(point.right[0]),
             FormatNumberText(point.right[1]), NumberOrDash(point.hasRightHeight, point.right[2])}};
}

} // namespace

GnssComparisonPage::GnssComparisonPage(GnssContext& context,
                                       GnssCalculationController& calculations,
                                       GnssExportController& exports)
    : GnssPage(context), m_choice(new QComboBox),
      m_calculate(new QPushButton(GnssIcon("compare"), "计算所需成果")),
      m_bothSides(new QCheckBox("显示双方坐标")),
      m_export(new QPushButton(GnssIcon("report"), "导出对比")), m_note(MakeTextLabel()),
      m_table(MakeDataTable("gnssComparisonTable",
                            {"点号", "dX (m)", "dY (m)", "dZ (m)", "dE (m)", "dN (m)", "dU (m)",
                             "控制参与", "左项 X (m)", "左项 Y (m)", "左项 Z (m)", "右项 X (m)",
                             "右项 Y (m)", "右项 Z (m)"})),
      m_content(m_table)
{
    m_choice->setObjectName("gnssComparisonMode");
    m_calculate->setObjectName("gnssCalculateComparison");
    m_bothSides->setObjectName("gnssComparisonCoordinates");
    m_export->setObjectName("gnssExportComparison");
    m_note->setObjectName("gnssComparisonNote");
    for (const auto& definition : ComparisonDefinitionTable())
        m_choice->addItem(ToQString(definition.name));
    m_note->setTextInteractionFlags(Qt::TextSelectableByMouse);
    m_note->setIndent(6);
    auto* bar = Row({"对比类型", m_choice, m_calculate, m_bothSides, Stretch(), m_export});
    bar->setContentsMargins(6, 4, 6, 0);
    setLayout(Padded(Column({bar, m_note, Grow(m_table)}), 0, 6));
    showCoordinateColumns();

    connect(m_choice, &QComboBox::currentIndexChanged, &state(),
            &GnssStateController::setComparisonIndex);
    connect(m_bothSides, &QCheckBox::toggled, this, &GnssComparisonPage::showCoordinateColumns);
    connect(m_calculate, &QPushButton::clicked, &calculations,
            &GnssCalculationController::calculateComparisonInputs);
    connect(m_export, &QPushButton::clicked, &exports, &GnssExportController::exportComparison);
    FollowMarkedPoint(m_table, 0, selection(), GnssPageId::Comparison);
}

void GnssComparisonPage::refresh()
{
    const int index = state().comparisonIndex();
    const std::pair shown(state().dataVersion(), index);
    if (std::exchange(m_shown, shown) != shown)
        showComparison(index);
    const bool usable = state().hasProject() && !state().isLocked();
    m_choice->setEnabled(!state().isBusy());
    m_calculate->setEnabled(usable && !controller().MissingComparisonSources(index).empty());
    m_export->setEnabled(usable && m_table->rowCount() > 0);
}

void GnssComparisonPage::showComparison(int index)
{
    const ResultComparison comparison = controller().ComparisonRows(index);
    const ComparisonSource right = ComparisonDefinitionTable().at(index).right;
    m_choice->setCurrentIndex(index);
    m_note->setText(StatisticsText(comparison));
    showColumns(comparison.twoDimensional,
                comparison.twoDimensional || right == ComparisonSource::GeodeticControl);
    std::vector<TableRow> rows;
    if (comparison.valid)
        std::ranges::transform(comparison.rows, std::back_inserter(rows), MakeComparisonRow);
    SortByName(rows, 0);
    m_content.show(std::move(rows));
    m_table->setEmptyText(ToQString(comparison.message));
}

void GnssComparisonPage::showColumns(bool planar, bool againstControls)
{
    const auto& system = project().projection;
    const QStringList axes =
        planar ? QStringList{NorthHeader(system), EastHeader(system), "正常高 H (m)"}
               : QStringList{"X (m)", "Y (m)", "Z (m)"};
    for (int axis = 0; axis < 3; ++axis) {
        SetHeaderText(m_table, DifferenceColumn + axis,
                      QString("d") + (planar ? "XYH" : "XYZ")[axis] + " (m)");
        SetHeaderText(m_table, LeftColumn + axis, "左项 " + axes[axis]);
        SetHeaderText(m_table, RightColumn + axis, "右项 " + axes[axis]);
        m_table->setColumnHidden(LocalColumn + axis, planar);
    }
    m_table->setColumnHidden(ControlColumn, !againstControls);
    m_table->scheduleColumnFit();
}

void GnssComparisonPage::showCoordinateColumns()
{
    for (int column = LeftColumn; column < m_table->columnCount(); ++column)
        m_table->setColumnHidden(column, !m_bothSides->isChecked());
    m_table->scheduleColumnFit();
}

void GnssComparisonPage::showSelection(SelectionOrigin)
{
    SelectTableRowsByText(m_table, 0, selection().highlightedPoint());
}

} // namespace DuVazuVa
