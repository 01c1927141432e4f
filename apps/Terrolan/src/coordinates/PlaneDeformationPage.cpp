#include "coordinates/PlaneDeformationPage.h"

#include "coordinates/PlanePointDeformation.h"
#include "coordinates/ToolTableFiles.h"
#include "forms/CentralMeridianEdit.h"
#include "forms/CommandButton.h"
#include "forms/Layouts.h"
#include "text/NumberText.h"
#include "theme/SuiteTheme.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QLineEdit>

namespace Terrolan {

using namespace RoVuzizUi;
using JqAlgorithm::PlanePointDeformation;

namespace {

enum Column { X = 1, Z = 3, EllipsoidTerm = 4, HeightTerm = 5, Total = 6, ColumnCount = 7 };

constexpr QColor OverLimitColor{255, 200, 200};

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

std::string Shown(std::optional<double> term)
{
    return term ? JqShared::FormatFixedNumber(*term, 2) : "";
}

} // namespace

PlaneDeformationPage::PlaneDeformationPage(const CoordinateContext& context)
    : m_context(context), m_table(MakeTable()), m_centralMeridian(MakeCentralMeridianEdit()),
      m_projectionHeight(MakeProjectionHeightEdit()), m_reversePoint(new QCheckBox("T47反算")),
      m_reverseHeight(new QCheckBox("高程异常"))
{
    using Page = PlaneDeformationPage;
    m_centralMeridian->setMinimumWidth(140);
    m_projectionHeight->setMinimumWidth(50);
    m_reversePoint->setToolTip("勾选后使用T47参数反算XYZ全部坐标");
    m_reverseHeight->setToolTip("勾选后使用T47参数反算Z（用于施工坐标高程转椭球高）");
    auto* controls = Row({
        CommandButton("新增一行", m_table, &PointTable::addRow),
        CommandButton("删除选中行", m_table, &PointTable::removeSelectedRows),
        CommandButton("导入文件", this, &Page::importDeformation),
        CommandButton("导出结果", this, &Page::exportDeformation),
        Spacing{12},
        "中央子午线:",
        m_centralMeridian,
        Spacing{8},
        "投影面高:",
        m_projectionHeight,
        m_reversePoint,
        m_reverseHeight,
        Stretch(),
    });
    setLayout(Padded(RoVuzizUi::Column({controls, Grow(m_table)}), 6, 6));

    connect(m_table, &PointTable::cellChanged, this, [this](int row, int index) {
        if (index >= X && index <= Z)
            recomputeDeformationRows(row, row + 1);
    });
    connect(m_table, &PointTable::rowsAdded, this,
            [this](int first) { recomputeDeformationRows(first, m_table->rowCount()); });
    for (auto* edit : {m_centralMeridian, m_projectionHeight})
        connect(edit, &QLineEdit::textChanged, this, &Page::recomputeAllDeformationRows);
    for (auto* box : {m_reversePoint, m_reverseHeight}) {
        connect(box, &QCheckBox::toggled, this, [this](bool on) {
            if (on && !m_context.panel.parametersReady())
                m_context.log.appendError("尚未计算或读取 T47 参数，坐标未经反算。");
            recomputeAllDeformationRows();
        });
    }
}

void PlaneDeformationPage::importDeformation()
{
    ImportPoints(
        m_context,
        {"导入坐标文件", "表格文件 (*.csv *.txt *.xlsx);;所有文件 (*)", "DeformationImport"}, 3,
        *m_table);
}

void PlaneDeformationPage::exportDeformation()
{
    ExportPoints(
        m_context, {"导出投影变形结果", "CSV 文件 (*.csv);;所有文件 (*)", "DeformationExport"},
        {"点号", "X", "Y", "Z", "椭球投影变形(cm/km)", "高程投影变形(cm/km)", "投影变形(cm/km)"},
        *m_table);
}

bool PlaneDeformationPage::reverses() const
{
    return m_reversePoint->isChecked() || m_reverseHeight->isChecked();
}

void PlaneDeformationPage::recomputeAllDeformationRows()
{
    static bool hintShown = false; // once in a run of the program, not in each dialog
    if (reverses() && m_context.panel.parametersReady() && !std::exchange(hintShown, true))
        m_context.log.appendLog("提示：已启用T47反算，请确认左面板已加载的参数正确。");
    recomputeDeformationRows(0, m_table->rowCount());
}

void PlaneDeformationPage::recomputeDeformationRows(int first, int end)
{
    using enum PlanePointDeformation::Reverse;
    const ParameterPanel& panel = m_context.panel;
    const PlanePointDeformation deformation({
        .sourceMeridianText = panel.centralMeridianText(),
        .centralMeridianText = m_centralMeridian->text().toStdString(),
        .projectionHeight = m_projectionHeight->text().toDouble(),
        .reverse = m_reversePoint->isChecked() ? Point
                   : reverses()                ? Height
                                               : Nothing,
        .parameters =
            panel.parametersReady() ? std::optional(panel.currentParameters()) : std::nullopt,
    });
    for (int row = first; row < end; ++row) {
        const auto terms = deformation.Compute(m_table->texts(row, X, 3));
        m_table->setTexts(row, EllipsoidTerm,
                          {Shown(terms.ellipsoid), Shown(terms.height), Shown(terms.Total())});
        if (m_table->item(row, Total))
            m_table->setCellData(row, Total, Qt::BackgroundRole,
                                 terms.IsOverLimit() ? QVariant(QBrush(OverLimitColor))
                                                     : QVariant());
    }
}

} // namespace Terrolan
