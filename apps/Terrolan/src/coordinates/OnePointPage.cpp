#include "coordinates/OnePointPage.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/OnePointOneDirection.h"
#include "coordinates/PointTables.h"
#include "coordinates/ToolTableFiles.h"
#include "forms/CommandButton.h"
#include "forms/Layouts.h"
#include "forms/WaitCursor.h"
#include "text/FixedText.h"
#include "text/NumberText.h"
#include "text/Utf8.h"

#include <QHeaderView>
#include <QLabel>
#include <QMessageBox>

namespace Terrolan {

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace RoVuzizUi;

namespace {

enum PointColumn { Source = 1, Target = 4, Remark = 7 };

const TextRow PointCaptions{"点号", "源X", "源Y", "源Z", "目标X", "目标Y", "目标Z"};
constexpr char ExportKey[] = "OnePointExport";
constexpr char ImportFilter[] = "表格文件 (*.csv *.txt);;所有文件 (*)";

PointTable* MakeTable(const char* name, const QStringList& furtherCaptions = {})
{
    QStringList captions;
    std::ranges::transform(PointCaptions, std::back_inserter(captions), ToQString);
    captions += furtherCaptions;
    auto* table = new PointTable(int(captions.size()));
    table->setObjectName(name);
    table->setHorizontalHeaderLabels(captions);
    for (int index = Source; index < Remark; ++index)
        table->horizontalHeader()->setSectionResizeMode(index, QHeaderView::Stretch);
    return table;
}

std::optional<BaseAndDirection> ReadLine(const PointTable& base, PointColumn side)
{
    const PointNotation plane{.kind = CoordinateKind::Plane};
    const auto from = ReadPoint(base.texts(0, side, 3), 0, plane);
    const auto to = ReadPoint(base.texts(1, side, 3), 0, plane);
    return from && to ? std::optional(BaseAndDirection{from.point, to.point}) : std::nullopt;
}

} // namespace

OnePointPage::OnePointPage(const CoordinateContext& context)
    : m_context(context), m_base(MakeTable("onePointBaseTable", {"备注"})),
      m_points(MakeTable("onePointTable")), m_rotation(new QLabel), m_dx(new QLabel),
      m_dy(new QLabel)
{
    using Page = OnePointPage;
    m_base->setRowCount(2);
    m_base->setText(0, Remark, "固定");
    m_base->setText(1, Remark, "方向");
    m_base->setComputedColumns({Remark});
    m_base->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
    m_base->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    m_points->setPlaceholderText("请点击“导入”。\n每行一个点：点号、源X、源Y、源Z。");

    auto* all = Column({
        Row({CommandButton("导入", this, &Page::importOnePointBase),
             CommandButton("计算参数", this, &Page::computeOnePointParameters), Stretch()}),
        m_base,
        Row({m_rotation, Spacing{20}, m_dx, Spacing{20}, m_dy, Stretch()}),
        Row({CommandButton("导入", this, &Page::importOnePointPoints),
             CommandButton("执行转换", this, &Page::applyOnePointTransform),
             CommandButton("导出", this, &Page::exportOnePointResult),
             CommandButton("清空", m_points, &PointTable::removeAllRows), Stretch()}),
        Grow(m_points),
    });
    setLayout(Padded(all, 6, 6));

    connect(m_base, &PointTable::cellChanged, this, &Page::clearParameters);
    connect(m_points, &PointTable::cellChanged, this, [this](int row, int index) {
        if (index >= Source && index < Target)
            m_points->setTexts(row, Target, TextRow(3));
    });
}

void OnePointPage::importOnePointBase()
{
    auto rows = ReadChosenTable(m_context,
                                {"导入起算点+方向点文件", ImportFilter, "OnePointBaseImport"}, {});
    if (!rows)
        return;
    rows->resize(2);
    const auto isIncomplete = [](const TextRow& cells) { return cells.size() < Remark; };
    if (std::ranges::all_of(*rows, isIncomplete))
        return m_context.log.appendError("文件没有起算点和方向点，表格保持不变");
    for (int row = 0; TextRow & cells : *rows) {
        if (isIncomplete(cells))
            cells.clear();
        cells.resize(Remark);
        m_base->setTexts(row++, 0, cells);
    }
    clearParameters();
}

void OnePointPage::computeOnePointParameters()
{
    clearParameters();
    const auto source = ReadLine(*m_base, Source);
    const auto target = ReadLine(*m_base, Target);
    if (!source || !target) {
        QMessageBox::warning(this, "数据不完整", "请确保起算点和方向点的所有坐标都已填写。");
        return;
    }
    const auto zone = CommonZoneNumber(*source);
    if (!zone || !CommonZoneNumber(*target)) {
        QMessageBox::warning(this, "输入错误", "起算点和方向点的带号不一致，请统一后再计算。");
        return;
    }
    auto tie = SolveOnePointOneDirection(*source, *target);
    if (!tie) {
        QMessageBox::warning(this, "输入错误", "起算点与方向点不能重合。");
        return;
    }
    tie->a = 0;
    m_tie.emplace(MakeOnePointOneDirectionParameterSet("", 0, *zone, *tie), CoordinateKind::Plane,
                  CoordinateKind::Plane, false);
    m_rotation->setText(QString("旋转角: %1°").arg(FixedText(RotationDegrees(*tie), 6)));
    m_dx->setText(QString("dx: %1").arg(FixedText(tie->CX, 4)));
    m_dy->setText(QString("dy: %1").arg(FixedText(tie->CY, 4)));
    m_context.log.appendLog(QString("起算点至方向点：目标边长减源边长 %1 m")
                                .arg(FixedText(LineLength(*target) - LineLength(*source), 4)));
}

void OnePointPage::clearParameters()
{
    m_tie.reset();
    for (QLabel* label : {m_rotation, m_dx, m_dy})
        label->clear();
    m_points->clearTexts(Target, 3);
}

void OnePointPage::importOnePointPoints()
{
    ImportPoints(m_context, {"导入待转换点", ImportFilter, "OnePointTransformImport"}, ExportKey, 4,
                 *m_points);
}

void OnePointPage::applyOnePointTransform()
{
    if (!m_tie) {
        QMessageBox::warning(this, "数据不完整", "请先填写起算点和方向点，并点击“计算参数”。");
        return;
    }
    if (const char* refusal = convertPoints())
        QMessageBox::warning(this, "部分测点未转换", refusal);
}

const char* OnePointPage::convertPoints()
{
    const WaitCursor busy;
    const char* refusal = nullptr;
    for (int row = 0; row < m_points->rowCount(); ++row) {
        const auto number = [&](int index) { return ReadNumberCell(m_points->text(row, index)); };
        const auto north = number(Source), east = number(Source + 1);
        TextRow shown(3);
        if (UCoordinatePoint point; north && east) {
            point = {*north, *east, number(Source + 2).value_or(0)};
            if (const char* fault = m_tie->Transform(point, point))
                refusal = fault;
            else
                shown = FormatPoint(point, CoordinateKind::Plane);
        }
        m_points->setTexts(row, Target, shown);
    }
    return refusal;
}

void OnePointPage::exportOnePointResult()
{
    if (ExportPoints(m_context, {"导出转换结果", "CSV 文件 (*.csv);;所有文件 (*)", ExportKey},
                     PointCaptions, *m_points))
        m_base->noteSaved(); // no file takes the two points, and they have served
}

} // namespace Terrolan
