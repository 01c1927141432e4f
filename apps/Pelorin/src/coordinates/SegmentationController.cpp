#include "coordinates/SegmentationController.h"

#include "Errors.h"
#include "coordinates/OnePointOneDirection.h"
#include "coordinates/PointTables.h"
#include "coordinates/ProjectionSegmentation.h"
#include "coordinates/SegmentChain.h"
#include "forms/Layouts.h"
#include "text/AngleText.h"
#include "text/FixedText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QTabWidget>

namespace Pelorin {

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace JqShared;
using namespace RoVuzizUi;

namespace {

constexpr double DefaultHeightDifference = 300;
constexpr int FewestPointsInSegment = 2;

/// On a result cell of the conversion table: the text that the chain wrote there.
constexpr int ChainResultRole = Qt::UserRole + 71;

} // namespace

SegmentationController::SegmentationController(CoordinatePage& page,
                                               ProjectionDeformPage& deformation)
    : m_page(page), m_deformation(deformation), m_log(page.context().log),
      m_autoSegmentCheck(new QCheckBox("自动分段")), m_segmentCountCombo(new QComboBox),
      m_heightDiffEdit(new QLineEdit(QString::number(DefaultHeightDifference))),
      m_consecutiveCountCombo(new QComboBox)
{
    m_segmentCountCombo->addItem("自动", 0);
    for (int count = 1; count <= 10; ++count) {
        m_consecutiveCountCombo->addItem(QString::number(count), count);
        if (count > 1)
            m_segmentCountCombo->addItem(QString::number(count), count);
    }
    m_consecutiveCountCombo->setCurrentText("3");
    m_heightDiffEdit->setValidator(new QRegularExpressionValidator(
        QRegularExpression(R"(\d{0,5}(\.\d?)?)"), m_heightDiffEdit));
    m_segmentCountCombo->setFixedWidth(80);
    m_heightDiffEdit->setFixedWidth(70);
    m_consecutiveCountCombo->setFixedWidth(60);
    auto* update = new QPushButton("更新");
    update->setToolTip("手动编辑分段行后，点击重新计算分段号和变形值");
    deformation.addSegmentControls(Row(
        {m_autoSegmentCheck, "分段数:", m_segmentCountCombo, "高差:", m_heightDiffEdit, "m",
         Spacing{6}, "连续:", m_consecutiveCountCombo, "个超限", Spacing{6}, update, Stretch()}));
    onAutoSegmentToggled(false);

    using Self = SegmentationController;
    connect(m_autoSegmentCheck, &QCheckBox::toggled, this, &Self::onAutoSegmentToggled);
    for (auto* box : {m_segmentCountCombo, m_consecutiveCountCombo})
        connect(box, &QComboBox::currentIndexChanged, this, &Self::runAutoSegmentation);
    connect(m_heightDiffEdit, &QLineEdit::textChanged, this, &Self::runAutoSegmentation);
    connect(update, &QPushButton::clicked, this, &Self::updateSegments);
    connect(&deformation, &ProjectionDeformPage::pointOrderChanged, this, &Self::clearChainResults);
}

void SegmentationController::toggleAutoSegmentation()
{
    if (m_autoSegmentCheck->isChecked() && m_deformation.segmentTable().rowCount() == 0)
        runAutoSegmentation();
    else
        m_autoSegmentCheck->toggle();
}

void SegmentationController::onAutoSegmentToggled(bool on)
{
    m_segmentCountCombo->setEnabled(on);
    m_heightDiffEdit->setEnabled(on);
    m_consecutiveCountCombo->setEnabled(on);
    runAutoSegmentation();
}

void SegmentationController::runAutoSegmentation()
{
    if (!m_autoSegmentCheck->isChecked())
        return;
    const auto found = m_deformation.collectDeformationPoints();
    const double typed = m_heightDiffEdit->text().toDouble();
    std::vector<ProjectionPlane> planes;
    std::string error;
    if (!Attempt(&error, [&] {
            planes = SegmentProjectionPlanes(
                found.points, typed > 0 ? typed : DefaultHeightDifference,
                m_consecutiveCountCombo->currentData().toInt(),
                m_segmentCountCombo->currentData().toInt(), FewestPointsInSegment);
        }))
        return m_log.appendError("自动分段失败：" + ToQString(error));
    if (planes.empty()) {
        if (!found.refusal.empty())
            m_log.appendError("自动分段失败：" + ToQString(found.refusal));
        return;
    }

    showSegmentNumbers(found, AssignPointsToPlanes(planes));
    m_deformation.segmentTable().showPlanes(planes);
    m_log.appendLog(
        QString("自动分段完成：共 %1 段，已按各段 L0/H0 重算变形值").arg(planes.size()));
}

void SegmentationController::updateSegments()
{
    auto& segmentTable = m_deformation.segmentTable();
    if (segmentTable.rowCount() == 0)
        return;
    const auto found = m_deformation.collectDeformationPoints();
    const auto segments = segmentTable.segments();
    const auto owners = AssignPointsToSegments(found.points, segments);
    if (std::string error;
        !Attempt(&error, [&] { RequireOwnPlanes(found.points, owners, segments); }))
        return m_log.appendError("分段更新失败：" + ToQString(error));
    showSegmentNumbers(found, owners);
    segmentTable.renumber();
    showDerivedColumns(found, owners);
    m_deformation.recomputeDeformationTable();
    m_log.appendLog(
        QString("分段更新完成：共 %1 段，已重新分配并重算变形值").arg(segmentTable.rowCount()));
}

void SegmentationController::showSegmentNumbers(const DeformationPoints& found,
                                                const std::vector<std::size_t>& owners)
{
    auto& table = m_deformation.table();
    table.clearTexts(DeformationTable::Segment, 1);
    for (std::size_t i = 0; i < owners.size(); ++i)
        table.setText(found.rows[i], DeformationTable::Segment, std::to_string(owners[i] + 1));
}

void SegmentationController::showDerivedColumns(const DeformationPoints& found,
                                                const std::vector<std::size_t>& owners)
{
    auto& table = m_deformation.segmentTable();
    std::vector<TextRow> ties(table.rowCount() + 1, TextRow(2));
    std::vector<int> counts(table.rowCount());
    for (std::size_t i = 0; i < owners.size(); ++i) {
        ++counts[owners[i]];
        // The next segment starts from this one's last point, looking back at the point before.
        ties[owners[i] + 1] = {found.points[i].name, found.points[i == 0 ? 0 : i - 1].name};
    }
    for (int row = 0; row < table.rowCount(); ++row)
        table.setTexts(row, SegmentTable::Count,
                       {std::to_string(counts[row]), ties[row][0], ties[row][1],
                        row == 0 ? "" : std::to_string(row)});
}

void SegmentationController::runMultiSegmentOnePointOneDirection()
{
    const auto segments = m_deformation.segmentTable().segments();
    if (segments.empty())
        return m_log.appendError("未找到分段信息，请先进行投影自动分段");
    const auto found = m_deformation.collectDeformationPoints();
    if (found.points.empty())
        return m_log.appendError("变形表无有效数据行");

    const auto chain = ChainSegments(found.points, segments);
    logTies(chain.segments);
    if (!chain.success) {
        for (const QString& sentence : ToQString(chain.message).split('\n'))
            m_log.appendError(sentence);
        return;
    }
    m_page.context().panel.setKind(ParameterPanel::Target, CoordinateKind::Plane);
    showChain(found, segments, chain.segments);
    m_page.tabs().setCurrentWidget(&m_page.conversionPage());
    m_log.appendLog(QString("多段一点一方向计算完成：共 %1 段，%2 个点")
                        .arg(segments.size())
                        .arg(found.points.size()));
}

void SegmentationController::logTies(const std::vector<ChainedSegment>& chain) const
{
    const auto shown = [](double value, int decimals = 4) { return FixedText(value, decimals); };
    for (std::size_t index = 1; index < chain.size(); ++index) {
        const auto& tie = chain[index].tie;
        m_log.appendLog(
            QString("分段 %1 一点一方向：旋转角 %2° dx %3 dy %4 dz %5")
                .arg(index + 1)
                .arg(shown(RotationDegrees(tie), 6), shown(tie.CX), shown(tie.CY), shown(tie.a)));
    }
}

void SegmentationController::showChain(const DeformationPoints& found,
                                       const std::vector<SegmentRow>& segments,
                                       const std::vector<ChainedSegment>& chain)
{
    TextRows rows;
    for (std::size_t index = 0; index < chain.size(); ++index) {
        rows.push_back({SegmentLabel(index + 1),
                        FormatDmsAngle(segments[index].centralMeridian, 'E'),
                        FormatFixedNumber(segments[index].projectionHeight, 1)});
        for (auto next = chain[index].firstIndex; const auto& point : chain[index].points) {
            auto& cells = rows.emplace_back(m_deformation.table().pointCells(found.rows[next++]));
            std::ranges::move(FormatPoint(point, CoordinateKind::Plane), std::back_inserter(cells));
        }
    }
    auto& table = m_page.conversionPage().table();
    table.setRows(rows);
    for (int row = 0; row < table.rowCount(); ++row) {
        if (IsSegmentLabel(rows[row][0]))
            table.markSegmentRow(row, false);
        for (int index = ConversionPage::Result; index < int(rows[row].size()); ++index)
            table.setCellData(row, index, ChainResultRole, ToQString(rows[row][index]));
    }
}

void SegmentationController::clearChainResults()
{
    auto& table = m_page.conversionPage().table();
    for (int row = 0; row < table.rowCount(); ++row) {
        for (int index = ConversionPage::Result; index < ConversionPage::ColumnCount; ++index) {
            const auto* cell = table.item(row, index);
            if (cell && cell->data(ChainResultRole).toString() == cell->text())
                table.setText(row, index, "");
        }
    }
    m_page.updateActionStates();
}

} // namespace Pelorin
