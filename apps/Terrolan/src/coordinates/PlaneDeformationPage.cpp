#include "coordinates/PlaneDeformationPage.h"

#include "coordinates/ToolTableFiles.h"
#include "forms/CommandButton.h"
#include "forms/Layouts.h"
#include "theme/SuiteTheme.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QLineEdit>

namespace Terrolan {

using namespace RoVuzizUi;
using JqAlgorithm::DeformationCalculator;

namespace {

enum { Name = 0, X = 1, Z = 3, EllipsoidTerm = 4, HeightTerm = 5, Total = 6, ColumnCount = 7 };

constexpr char DeformationExportKey[] = "DeformationExport";

class DeformationDelegate : public PointTableDelegate {
public:
    using PointTableDelegate::PointTableDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        PointTableDelegate::initStyleOption(option, index);
        if (IsDarkPalette(option->palette) && option->backgroundBrush.color() == OverLimitColor)
            option->backgroundBrush = QColor("#4d2626");
    }
};

PointTable* MakeTable()
{
    auto* table = new PointTable(ColumnCount);
    table->setObjectName("deformationTable");
    table->setItemDelegate(new DeformationDelegate(table));
    table->setHorizontalHeaderLabels(
        {"点号", "X", "Y", "Z", "椭球 Δ₁(cm/km)", "高程 Δ₂(cm/km)", "变形 Δ(cm/km)"});
    table->setComputedColumns({EllipsoidTerm, HeightTerm, Total});
    table->setPlaceholderText(
        "请点击“导入文件”或“新增一行”。\n每行一个点：点号、X、Y（不含带号）、Z。");
    for (int index = X; index <= Z; ++index)
        table->horizontalHeader()->setSectionResizeMode(index, QHeaderView::Stretch);
    for (int index = EllipsoidTerm; index <= Total; ++index)
        table->setColumnWidth(index, 130);
    return table;
}

} // namespace

PlaneDeformationPage::PlaneDeformationPage(const CoordinateContext& context)
    : m_context(context), m_table(MakeTable()), m_fields(new DeformationFields(context, true, this))
{
    using Page = PlaneDeformationPage;
    m_fields->centralMeridian()->setMinimumWidth(140);
    m_fields->projectionHeight()->setMinimumWidth(50);
    auto* controls = Row({
        CommandButton("新增一行", m_table, &PointTable::addRow),
        CommandButton("删除选中行", m_table, &PointTable::removeSelectedRows),
        CommandButton("导入文件", this, &Page::importDeformation),
        CommandButton("导出结果", this, &Page::exportDeformation),
        Spacing{12},
        "中央子午线:",
        m_fields->centralMeridian(),
        Spacing{8},
        "投影面高:",
        m_fields->projectionHeight(),
        m_fields->reversePoint(),
        m_fields->reverseHeight(),
        Stretch(),
    });
    setLayout(Padded(Column({controls, Grow(m_table)}), 6, 6));

    connect(m_table, &PointTable::cellChanged, this, [this](int row, int index) {
        if (index >= X && index <= Z)
            recomputeDeformationRows(row, row + 1);
    });
    connect(m_table, &PointTable::rowsAdded, this, [this](int first) {
        recomputeDeformationRows(first, m_table->rowCount());
        if (first > 0)
            return;
        m_fields->showData(
            m_context.panel.jobs().dataOf("投影变形表", m_table->rows(EllipsoidTerm), X));
        m_fields->nameTakenOver();
    });
    connect(m_fields, &DeformationFields::changed, this, &Page::recomputeAllDeformationRows);
    for (const auto* box : {m_fields->reversePoint(), m_fields->reverseHeight()})
        connect(box, &QCheckBox::toggled, this, &Page::explainReversal);
}

void PlaneDeformationPage::importDeformation()
{
    ImportPoints(
        m_context,
        {"导入坐标文件", "表格文件 (*.csv *.txt *.xlsx);;所有文件 (*)", "DeformationImport"},
        DeformationExportKey, 3, *m_table);
}

void PlaneDeformationPage::exportDeformation()
{
    ExportPoints(
        m_context, {"导出投影变形结果", "CSV 文件 (*.csv);;所有文件 (*)", DeformationExportKey},
        {"点号", "X", "Y", "Z", "椭球投影变形(cm/km)", "高程投影变形(cm/km)", "投影变形(cm/km)"},
        *m_table);
}

void PlaneDeformationPage::explainReversal(bool on)
{
    static bool hintShown = false; // once in a run of the program, not in each dialog
    const auto parameters = m_context.panel.planeParameters();
    if (on && !parameters)
        m_context.log.appendError(QString::fromStdString(parameters.refusal));
    else if (on && !std::exchange(hintShown, true))
        m_context.log.appendLog("提示：已启用T47反算，请确认左面板已加载的参数正确。");
}

void PlaneDeformationPage::recomputeAllDeformationRows()
{
    recomputeDeformationRows(0, m_table->rowCount());
}

void PlaneDeformationPage::recomputeDeformationRows(int first, int end)
{
    const DeformationCalculator calculator(m_fields->settings());
    for (int row = first; row < end; ++row)
        ShowDeformation(*m_table, row, EllipsoidTerm,
                        calculator.Deformation(m_table->texts(row, Name, EllipsoidTerm)));
}

} // namespace Terrolan
