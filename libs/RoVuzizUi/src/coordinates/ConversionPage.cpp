#include "coordinates/ConversionPage.h"

#include "app/LastDirectory.h"
#include "coordinates/CoordinateTransformWorkflow.h"
#include "coordinates/DeformationSheet.h"
#include "coordinates/ParameterSummary.h"
#include "coordinates/PointTables.h"
#include "forms/Choosers.h"
#include "forms/Layouts.h"
#include "forms/WaitCursor.h"
#include "gnss/imports/NetworkImport.h"
#include "tables/TableFileWriter.h"
#include "text/AngleText.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QComboBox>
#include <QHeaderView>
#include <QRadioButton>

namespace RoVuzizUi {

using namespace JqDomain;
using namespace JqAlgorithm;

namespace {

/// With a wrong meridian every row of a large table fails for the same reason.
constexpr std::size_t MostFaultsLogged = 100;

} // namespace

ConversionPage::ConversionPage(const CoordinateContext& context, QWidget* parent)
    : QWidget(parent), m_context(context), m_table(new PointTable(ColumnCount)),
      m_replaceSource(new QRadioButton("替换源数据位置")),
      m_customOrder(new QRadioButton("自定义导出")), m_exportAngleFormatCombo(new QComboBox)
{
    m_table->setObjectName("calcPointTable");
    m_table->setPlaceholderText("请点击“导入计算点”。\n每行一个点：点号、源坐标（3 列）。");
    for (int index = Source; const int width : {150, 150, 110, 150, 150, 110})
        m_table->setColumnWidth(index++, width);
    m_table->horizontalHeader()->setSectionResizeMode(Name, QHeaderView::ResizeToContents);
    m_table->horizontalHeader()->setSectionsMovable(true);
    m_replaceSource->setChecked(true);
    m_replaceSource->setToolTip("只保存点号和转换结果");
    m_customOrder->setToolTip("保存全部各列；拖动表头可调整列的顺序");
    m_exportAngleFormatCombo->addItems({"度.度", "度:分:秒", "度°分′秒″"});

    m_options = Row({m_replaceSource, new QRadioButton("末尾增加位置"), m_customOrder, Spacing{12},
                     "导出经纬度格式", m_exportAngleFormatCombo, Stretch()});
    setLayout(Padded(RoVuzizUi::Column({Grow(m_table), m_options}), 6, 6));

    // Else a result could be read, or saved, as that of an input that has changed since.
    connect(m_table, &PointTable::cellChanged, this, [this](int row, int column) {
        if (column >= Source && column < Result)
            m_table->setTexts(row, Result, TextRow(3));
    });
    connect(&context.panel, &ParameterPanel::conversionChanged, this,
            [this] { m_table->clearTexts(Result, 3); });
    connect(m_table, &PointTable::rowsAdded, this,
            [this](int first) { m_showsInverse = m_showsInverse && first > 0; });
    connect(m_table, &PointTable::rowsChanged, this, &ConversionPage::refreshHeaders);
}

void ConversionPage::addBeforeOptions(QLayout* buttons)
{
    m_options->insertLayout(0, buttons);
}

AngleStyle ConversionPage::angleStyle() const
{
    return AngleStyle(m_exportAngleFormatCombo->currentIndex());
}

bool ConversionPage::hasInput() const
{
    return m_table->anyRow([this](int row) { return m_table->hasText(row, Source, 2); });
}

bool ConversionPage::hasCompleteRow() const
{
    return m_table->anyRow([this](int row) {
        return m_table->hasText(row, Result, 2) && m_table->hasText(row, Source, 2);
    });
}

void ConversionPage::refreshHeaders()
{
    const auto& panel = m_context.panel;
    m_showsInverse = m_showsInverse && hasCompleteRow();
    QStringList results = panel.resultCaptions(m_showsInverse);
    const bool hasOwnPlanes = m_table->anyRow([this](int row) {
        return IsSegmentLabel(m_table->text(row, Name)) && m_table->hasText(row, Source, 2);
    });
    if (hasOwnPlanes && panel.kind(ParameterPanel::Source) == CoordinateKind::Geodetic)
        results.back() = JqIO::Gnss::EllipsoidalHeightColumn; // segments don't use the parameters
    m_table->setHorizontalHeaderLabels(
        QStringList{"点号"} + CoordinateCaptions(panel.kind(ParameterPanel::Source)) + results);
    m_table->setLengthColumns(LengthColumns(panel.kind(ParameterPanel::Source), Source));
}

bool ConversionPage::importCalculationPoints()
{
    auto& [panel, log] = m_context;
    const QString path =
        ChooseOpenFile(this, {"选择计算点文件", "计算点文件 (*.xlsx *.csv *.txt);;所有文件 (*.*)",
                              "T47CalcPointFile"});
    if (path.isEmpty())
        return false;
    const WaitCursor busy;
    const bool seven = panel.method() == T47CalculationMethod::SevenParameter;
    const auto file = JqWorkflow::CoordinateTransformWorkflow::ReadTable(
        ToUtf8StdString(path),
        seven ? std::nullopt : std::optional(panel.kind(ParameterPanel::Source)));
    if (!file.success) {
        log.appendError(QString("计算点文件无法读取：%1").arg(ToQString(file.message)));
        return false;
    }
    JqShared::FollowInput(path, "T47CalcPointSave");
    const auto points = SelectCalculationPoints(
        file.cells, panel.notationOf(ParameterPanel::Source, file.cells, 1));
    if (points.rows.empty()) {
        log.appendError(
            QString(
                "计算点文件按“%1”读取没有有效行，表格保持不变：请核对源坐标类型；每行要有点号和坐标，高程要么都有，要么都没有")
                .arg(panel.kindNames()));
        return false;
    }
    if (seven)
        log.appendLog(panel.detectKind(ParameterPanel::Source, file.cells, 1));
    m_table->setRows(points.rows);
    m_file = path;
    panel.jobs().showData(jobData(), ParameterJobs::Conversion);
    log.appendLog(QString("计算点已导入：%1").arg(path));
    m_context.report(file.notes);
    if (points.skipped > 0)
        log.appendError(QString("已跳过 %1 行无法读取的数据").arg(points.skipped));
    return true;
}

std::optional<ConversionPage::Outcome> ConversionPage::convertRows(const PointNotation& source,
                                                                   AngleStyle style, bool inverse)
{
    auto& [panel, log] = m_context;
    const auto& [set, refusal] = panel.parameters();
    if (!refusal.empty()) {
        log.appendError(ToQString(refusal));
        return {};
    }
    const WaitCursor busy;
    auto result = JqWorkflow::CoordinateTransformWorkflow::ConvertTable(
        {set, source, panel.kind(ParameterPanel::Target), style, inverse}, m_table->rows(Result));
    if (!result.success) {
        log.appendError(ToQString(result.message));
        return {};
    }
    Outcome outcome;
    auto fault = result.faults.begin();
    for (std::size_t row = 0; row < result.rows.size(); ++row) {
        const auto& cells = result.rows[row];
        const RowFault* failed =
            fault != result.faults.end() && fault->row == row ? &*fault++ : nullptr;
        if (IsSegmentLabel(cells[Name])) {
            m_table->setTexts(int(row), Source, TextRow(3)); // the results leave its plane
            continue;
        }
        if (failed)
            outcome.faults.push_back(*failed);
        else
            ++outcome.converted;
        m_table->setTexts(int(row), Result, {cells.begin() + 1, cells.end()});
    }
    m_showsInverse = inverse;
    refreshHeaders();
    if (outcome.converted > 0)
        noteResult(result.rows);
    return outcome;
}

void ConversionPage::convertBatch(bool inverse)
{
    auto& [panel, log] = m_context;
    const auto outcome = convertRows(panel.notation(ParameterPanel::Source), angleStyle(), inverse);
    if (!outcome)
        return;
    const auto& [converted, faults] = *outcome;
    if (const QString doubt = panel.doubtAboutKind(jobData(), false);
        converted == 0 && !doubt.isEmpty())
        return log.appendError(doubt);
    for (std::size_t i = 0; i < std::min(faults.size(), MostFaultsLogged); ++i)
        log.appendError(QString("第 %1 行转换失败：%2")
                            .arg(faults[i].row + 1)
                            .arg(ToQString(ExplainT47Failure(faults[i].message))));
    if (faults.size() > MostFaultsLogged)
        log.appendError(QString("另有 %1 行转换失败").arg(faults.size() - MostFaultsLogged));
    if (inverse)
        log.appendLog(
            QString("批量坐标反算已执行，处理 %1 行（%2）").arg(converted).arg(panel.kindNames()) +
            panel.jobs().madeWith());
    else
        log.appendLog(QString("批量坐标计算已执行，处理 %1 行").arg(converted) +
                      panel.jobs().madeWith());
}

void ConversionPage::noteResult(const TextRows& results)
{
    auto& [panel, log] = m_context;
    const JobData present = jobData();
    panel.jobs().noteResult(present, ParameterJobs::Conversion,
                            panel.jobs().dataOf(m_file, results, 1, ParameterPanel::Target));
    if (const QString doubt = panel.doubtAboutKind(present, true); !doubt.isEmpty())
        log.appendWarning(doubt);
}

JobData ConversionPage::jobData() const
{
    return m_context.panel.jobs().dataOf(m_file, m_table->rows(Result), Source);
}

QList<int> ConversionPage::savedColumns() const
{
    if (m_replaceSource->isChecked())
        return {Name, Result, Result + 1, Result + 2};
    QList<int> columns;
    for (int place = 0; place < ColumnCount; ++place)
        columns << (m_customOrder->isChecked() ? m_table->horizontalHeader()->logicalIndex(place)
                                               : place);
    return columns;
}

TextRows ConversionPage::savedRows() const
{
    const auto columns = savedColumns();
    TextRows rows(1);
    for (const int index : columns)
        rows[0].push_back(ToUtf8StdString(m_table->horizontalHeaderItem(index)->text()));
    for (int row = 0; row < m_table->rowCount(); ++row) {
        TextRow cells;
        for (const int index : columns)
            cells.push_back(m_table->text(row, index));
        if (!std::ranges::all_of(cells, &std::string::empty))
            rows.push_back(std::move(cells));
    }
    return rows;
}

void ConversionPage::saveCalculationPoints()
{
    auto& log = m_context.log;
    if (m_table->rowCount() == 0)
        return log.appendLog("暂无计算点可保存");
    const std::string path = ToUtf8StdString(ChooseSaveFile(
        this, {"保存计算点", "Excel 文件 (*.xlsx);;CSV 文件 (*.csv);;文本文件 (*.txt)",
               "T47CalcPointSave", "CalculatedPoints.csv"}));
    if (path.empty())
        return;
    const WaitCursor busy;
    if (JqWorkflow::CoordinateTransformWorkflow::SaveTable(path, savedRows()).success) {
        m_table->noteSaved();
        log.appendLog(QString("计算点已保存：%1").arg(ToQString(path)));
    } else if (JqIO::IsWorkbookPath(path)) {
        log.appendError("计算点保存失败：无法写入 Excel 文件");
    } else {
        log.appendError("计算点保存失败");
    }
}

} // namespace RoVuzizUi
