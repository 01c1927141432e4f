#include "coordinates/ProjectionDeformPage.h"

#include "coordinates/CoordinateCells.h"
#include "coordinates/DeformationFields.h"
#include "forms/Layouts.h"
#include "text/AngleText.h"
#include "text/FixedText.h"
#include "text/Utf8.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSplitter>

#include <map>
#include <numeric>

namespace Pelorin {

using namespace JqAlgorithm;
using namespace JqDomain;
using namespace RoVuzizUi;

namespace {

constexpr int Unsorted = -1;

/// Judges each row on the plane of the segment whose number it shows.
class RowCalculator {
public:
    RowCalculator(const DeformationSettings& page, const SegmentTable& segments)
        : m_page(page),
          m_lacksMeridian(page.sourceKind == CoordinateKind::Plane && !page.sourceMeridian)
    {
        for (int row = 0; row < segments.rowCount(); ++row) {
            auto settings = page;
            const SegmentRow segment = segments.segment(row);
            settings.centralMeridian = segment.centralMeridian;
            settings.projectionHeight = segment.projectionHeight;
            m_segments.try_emplace(segments.text(row, SegmentTable::Label), settings);
        }
    }

    DeformationCalculator::Terms deformation(const TextRow& cells, const std::string& segment,
                                             std::string& refusal) const
    {
        if (segment.empty())
            return m_page.Deformation(cells, &refusal);
        const auto found = m_segments.find(SegmentLabel(segment));
        if (found == m_segments.end())
            refusal = "分段表中没有分段 " + segment + "，请按“更新”";
        else if (m_lacksMeridian)
            refusal = MissingMeridianMessage;
        else
            return found->second.Deformation(cells, &refusal);
        return {};
    }

private:
    DeformationCalculator m_page;
    std::map<std::string, DeformationCalculator> m_segments; ///< by label
    bool m_lacksMeridian; ///< then plane rows have no place on another plane
};

QString MeridianText(double degrees)
{
    return ToQString(JqShared::FormatDmsAngle(degrees, 'E'));
}

double Mean(const std::vector<double>& values)
{
    return std::reduce(values.begin(), values.end()) / double(values.size());
}

} // namespace

struct ProjectionDeformPage::Impl {
    CoordinateContext context;
    DeformationFields* fields;
    QLabel* deformAvgLonLabel = new QLabel;
    QLabel* deformMaxHLabel = new QLabel;
    QLabel* deformMinHLabel = new QLabel;
    QLineEdit* deformRmseEdit = new QLineEdit;
    QCheckBox* deformProjCoordCheck = new QCheckBox("导出投影后坐标");
    QPushButton* showAll = new QPushButton("显示全部测点");
    QPushButton* moveUp = new QPushButton("上移");
    QPushButton* moveDown = new QPushButton("下移");
    QLabel* refusalLabel = new QLabel;
    SegmentTable* segments = new SegmentTable;
    DeformationTable* table = new DeformationTable;

    int sortColumn = DeformationTable::Name;
    bool sortDescending = false;

    CoordinateKind kind() const { return context.panel.kind(ParameterPanel::Source); }
};

ProjectionDeformPage::ProjectionDeformPage(const CoordinateContext& context, QWidget* parent)
    : QWidget(parent),
      m(std::make_unique<Impl>(context, new DeformationFields(context, false, this)))
{
    m->fields->centralMeridian()->setFixedWidth(140);
    m->fields->projectionHeight()->setFixedWidth(90);
    m->deformRmseEdit->setToolTip("全部变形值的均方根误差（cm/km）");
    m->deformRmseEdit->setFixedWidth(80);
    m->deformRmseEdit->setReadOnly(true);
    m->deformRmseEdit->setAlignment(Qt::AlignCenter);
    m->deformProjCoordCheck->setChecked(true);
    m->moveUp->setObjectName("coordDeformationPointUp");
    m->moveDown->setObjectName("coordDeformationPointDown");
    m->refusalLabel->setStyleSheet("color:#e53935;");
    m->refusalLabel->hide();
    buildLayout();
    connectWidgets();
    m->table->refreshHeaders(m->kind());
    showSortState(DeformationTable::Name, false);
    updateDeformationStatistics();
}

ProjectionDeformPage::~ProjectionDeformPage() = default;

void ProjectionDeformPage::buildLayout()
{
    auto* tables = new QSplitter(Qt::Vertical);
    tables->setObjectName("coordProjectionSplitter");
    tables->addWidget(m->segments);
    tables->addWidget(m->table);
    tables->setStretchFactor(1, 1);
    tables->setSizes({135, 450});
    auto* all = Column({
        Row({"中央子午线:", m->fields->centralMeridian(), m->deformAvgLonLabel, Spacing{12},
             "投影面高:", m->fields->projectionHeight(), m->deformMaxHLabel, m->deformMinHLabel,
             Stretch(), "中误差:", m->deformRmseEdit}),
        Row({m->showAll, m->moveUp, m->moveDown, Stretch(), m->fields->reversePoint(),
             m->fields->reverseHeight(), m->deformProjCoordCheck}),
        m->refusalLabel,
        Grow(tables),
    });
    setLayout(Padded(all, 6, 6));
}

void ProjectionDeformPage::connectWidgets()
{
    using Page = ProjectionDeformPage;
    connect(m->fields, &DeformationFields::changed, this, &Page::recomputeDeformationTable);
    connect(m->table, &PointTable::cellChanged, this, &Page::onDeformationCellChanged);
    connect(m->table, &PointTable::rowsChanged, this, &Page::updateDeformationStatistics);
    connect(m->table->horizontalHeader(), &QHeaderView::sectionClicked, this,
            &Page::onHeaderClicked);
    connect(m->segments, &PointTable::currentCellChanged, this, &Page::showCurrentSegmentPoints);
    connect(m->segments, &PointTable::rowsChanged, this, &Page::onSegmentsChanged);
    connect(m->segments, &PointTable::cellChanged, this, &Page::onSegmentsChanged);
    connect(m->showAll, &QPushButton::clicked, this,
            [this] { m->segments->setCurrentCell(-1, -1); });
    connect(m->moveUp, &QPushButton::clicked, this, [this] { moveDeformationPoint(-1); });
    connect(m->moveDown, &QPushButton::clicked, this, [this] { moveDeformationPoint(+1); });
    connect(&m->context.panel, &ParameterPanel::stateChanged, this,
            [this] { m->table->refreshHeaders(m->kind()); });
}

DeformationTable& ProjectionDeformPage::table() const
{
    return *m->table;
}

SegmentTable& ProjectionDeformPage::segmentTable() const
{
    return *m->segments;
}

void ProjectionDeformPage::addSegmentControls(QLayout* controls)
{
    static_cast<QVBoxLayout*>(layout())->insertLayout(1, controls);
}

std::string ProjectionDeformPage::centralMeridianText() const
{
    return ToUtf8StdString(m->fields->centralMeridian()->text().trimmed());
}

std::string ProjectionDeformPage::projectionHeightText() const
{
    return ToUtf8StdString(m->fields->projectionHeight()->text().trimmed());
}

void ProjectionDeformPage::nameTakenOver()
{
    m->fields->nameTakenOver();
}

bool ProjectionDeformPage::exportsProjectedCoordinates() const
{
    return m->deformProjCoordCheck->isChecked() && m->segments->rowCount() == 0;
}

DeformationCalculator ProjectionDeformPage::calculator() const
{
    return DeformationCalculator(m->fields->settings());
}

DeformationPoints ProjectionDeformPage::collectDeformationPoints() const
{
    const auto positions = calculator();
    DeformationPoints found;
    for (int row = 0; row < m->table->rowCount(); ++row) {
        const auto cells = m->table->pointCells(row);
        if (cells[0].empty() || IsSegmentLabel(cells[0]))
            continue;
        if (const auto point = positions.GeodeticPoint(cells, &found.refusal)) {
            found.points.push_back({cells[0], point->x, point->y, point->z});
            found.rows.push_back(row);
        }
    }
    return found;
}

void ProjectionDeformPage::showSheet(const DeformationSheet& sheet, const QString& file)
{
    m->table->removeAllRows(); // or the new fields would be tried on the old rows
    auto& panel = m->context.panel;
    panel.setKind(ParameterPanel::Source, sheet.kind);
    m->fields->showData(panel.jobs().dataOf(file, sheet.points, 1));
    if (sheet.centralMeridian)
        m->fields->setCentralMeridian(MeridianText(*sheet.centralMeridian));
    if (sheet.projectionHeight)
        m->fields->setProjectionHeight(FixedText(*sheet.projectionHeight, 4));
    if (sheet.sourceMeridian.value_or(0) != 0) {
        panel.setCentralMeridianText(ToUtf8StdString(MeridianText(*sheet.sourceMeridian)));
        panel.setProjectionHeight(sheet.sourceHeight.value_or(0));
    }
    m->fields->nameTakenOver();
    m->segments->setRows(sheet.segments);
    m->table->setRows(sheet.points);
    recomputeDeformationTable();
    // Older files don't say on which plane their points lie, only what came out.
    const bool lacksPlane = sheet.kind == CoordinateKind::Plane &&
                            sheet.sourceMeridian.value_or(0) == 0 &&
                            m->fields->settings().reversal == SiteReversal::Nothing;
    for (int row = 0; const TextRow& cells : sheet.points) {
        if (lacksPlane && cells.size() == DeformationTable::ColumnCount)
            m->table->showStoredResults(
                row, {cells.begin() + DeformationTable::EllipsoidTerm, cells.end()});
        ++row;
    }
    if (sheet.keepsOrder)
        showSortState(Unsorted, false);
    else
        sortDeformationTable(DeformationTable::Name, false);
    updateDeformationStatistics();
}

void ProjectionDeformPage::computeDeformationRows(int first, int end)
{
    const RowCalculator calculate(m->fields->settings(), *m->segments);
    std::string refusal;
    for (int row = first; row < end; ++row) {
        const auto cells = m->table->pointCells(row);
        if (IsSegmentLabel(cells[DeformationTable::Name]))
            continue;
        m->table->showDeformation(
            row,
            calculate.deformation(cells, m->table->text(row, DeformationTable::Segment), refusal));
    }
    const bool all = end - first == m->table->rowCount();
    if (refusal.empty() && !all)
        return;
    // A label, since the log would get a line for every key pressed in the meridian field.
    m->refusalLabel->setText("有测点无法计算变形：" + ToQString(refusal));
    m->refusalLabel->setVisible(!refusal.empty());
}

void ProjectionDeformPage::recomputeDeformationTable()
{
    computeDeformationRows(0, m->table->rowCount());
    updateDeformationStatistics();
    showCurrentSegmentPoints();
}

void ProjectionDeformPage::onSegmentsChanged()
{
    const bool segmented = m->segments->rowCount() > 0;
    for (QLineEdit* field : {m->fields->centralMeridian(), m->fields->projectionHeight()}) {
        field->setEnabled(!segmented);
        field->setToolTip(
            segmented ? "各段使用分段表中的中央子午线和投影面高；清空分段表后，才使用这里的值"
                      : "");
    }
    if (!segmented)
        m->table->clearTexts(DeformationTable::Segment, 1);
    recomputeDeformationTable();
}

void ProjectionDeformPage::onDeformationCellChanged(int row, int column)
{
    if (column == DeformationTable::Name)
        return;
    computeDeformationRows(row, row + 1);
    updateDeformationStatistics();
}

void ProjectionDeformPage::updateDeformationStatistics()
{
    const auto positions = calculator();
    std::vector<double> squares, heights, longitudes;
    bool allComputed = true;
    for (int row = 0; row < m->table->rowCount(); ++row) {
        const auto cells = m->table->pointCells(row);
        if (IsSegmentLabel(cells[DeformationTable::Name]))
            continue;
        const auto position = positions.GeodeticPoint(cells);
        if (position && !cells[DeformationTable::Name].empty())
            longitudes.push_back(position->y);
        const auto total = ReadNumberCell(m->table->text(row, DeformationTable::Total));
        allComputed = allComputed && total;
        if (!total)
            continue;
        squares.push_back(*total * *total);
        // The third value of a geocentric point is no height.
        if (const auto height = ReadNumberCell(cells[DeformationTable::Height]))
            heights.push_back(position ? position->z : *height);
    }
    if (allComputed)
        m->refusalLabel->hide();

    const double rms = squares.empty() ? 0 : std::sqrt(Mean(squares));
    m->deformRmseEdit->setText(squares.empty() ? "" : FixedText(rms, 2));
    m->deformRmseEdit->setStyleSheet(
        rms > DeformationLimitCmPerKm ? "background-color: #ffc8c8; color: #8e1b1b;" : "");
    m->deformMaxHLabel->setText("最大高程:" +
                                (heights.empty() ? "--" : FixedText(std::ranges::max(heights), 1)));
    m->deformMinHLabel->setText("最低高程:" +
                                (heights.empty() ? "--" : FixedText(std::ranges::min(heights), 1)));
    m->deformAvgLonLabel->setText("平均经度:" +
                                  (longitudes.empty() ? "--" : MeridianText(Mean(longitudes))));
}

void ProjectionDeformPage::showCurrentSegmentPoints()
{
    const int current = m->segments->currentRow();
    m->table->showSegment(current < 0 ? SegmentRow() : m->segments->segment(current));
}

void ProjectionDeformPage::onHeaderClicked(int column)
{
    if (column > DeformationTable::Height)
        showSortState(m->sortColumn, m->sortDescending); // the header has moved its arrow already
    else if (sortDeformationTable(column, column == m->sortColumn && !m->sortDescending))
        onDeformationPointOrderChanged();
}

bool ProjectionDeformPage::sortDeformationTable(int column, bool descending)
{
    showSortState(column, descending);
    return m->table->applyDeformationRowOrder(SortedPointOrder(
        m->table->rows(DeformationTable::EllipsoidTerm), column, descending, m->kind()));
}

void ProjectionDeformPage::showSortState(int column, bool descending)
{
    m->sortColumn = column;
    m->sortDescending = descending;
    auto* header = m->table->horizontalHeader();
    header->setSortIndicator(column, descending ? Qt::DescendingOrder : Qt::AscendingOrder);
    header->setSortIndicatorShown(column != Unsorted);
}

void ProjectionDeformPage::moveDeformationPoint(int delta)
{
    const int from = m->table->currentRow();
    const int to = from + delta;
    if (from < 0 || to < 0 || to >= m->table->rowCount())
        return;
    std::vector<int> order(m->table->rowCount());
    std::iota(order.begin(), order.end(), 0);
    std::swap(order[from], order[to]);
    showSortState(Unsorted, false);
    m->table->applyDeformationRowOrder(order);
    onDeformationPointOrderChanged();
}

void ProjectionDeformPage::onDeformationPointOrderChanged()
{
    m->segments->removeAllRows();
    emit pointOrderChanged();
    m->context.log.appendLog("点序已修改，请重新生成分段并计算一点一方向成果");
}

} // namespace Pelorin
