#include "baselines/GnssObservationPage.h"

#include "Errors.h"
#include "forms/Layouts.h"
#include "gnss/AntennaAssignment.h"
#include "gnss/baselines/BaselineTasks.h"
#include "gnss/import/CacheAssets.h"
#include "tables/AngleDisplay.h"
#include "tables/GnssTexts.h"
#include "tables/MeasurementMethod.h"
#include "tables/TableSelection.h"
#include "window/DialogWidgets.h"
#include "window/NamedWidgets.h"
#include "window/WarningBox.h"

#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QDir>
#include <QFontDatabase>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QUrl>

namespace DuVazuVa {

using namespace JqDomain::Gnss;
using namespace RoVuzizUi;

namespace {

constexpr int IdRole = Qt::UserRole;
enum { Name = 0, Latitude = 7, Longitude = 8, Height = 9, MeasuredTo = 10, Antenna = 12 };

class ObservationItem : public QTableWidgetItem {
public:
    using QTableWidgetItem::QTableWidgetItem;

    bool operator<(const QTableWidgetItem& other) const override
    {
        const QVariant value = data(SortValueRole);
        const QVariant otherValue = other.data(SortValueRole);
        if (value.isValid() && otherValue.isValid())
            return value.toDouble() < otherValue.toDouble();
        return text().localeAwareCompare(other.text()) < 0;
    }
};

struct Cell {
    QString text = {};
    QVariant sortValue = {};
};

Cell HeightCell(bool known, double metres)
{
    return known ? Cell{FormatNumberText(metres, 4), metres} : Cell();
}

QString MeasuredToText(const ObservationFile& file)
{
    if (!file.occupations.empty())
        return DescribeMeasurementMethod(file).text;
    if (!file.measurementMethod.empty())
        return ToQString(file.measurementMethod);
    return IsHcnFile(file) ? "未记录" : "相位中心高";
}

bool NeedsAttention(const ObservationFile& file)
{
    return file.antenna.empty() || file.antenna == "Unknown" || !file.hasAntennaDelta ||
           (file.status != "已读取" && file.status != "已缓存");
}

std::vector<Cell> CellsOf(const ObservationFile& file,
                          const JqWorkflow::GnssProjectController& controller)
{
    const bool placed = file.hasPosition;
    const Triple blh = placed ? controller.ConvertGeodetic(file.position, true) : Triple();
    const double duration = file.endGps - file.startGps;
    const double antennaHeight = JqService::Gnss::ObservationAntennaHeight(file);
    return {
        {ToQString(file.name)},
        {ToQString(file.station)},
        {ToQString(file.mode)},
        {FormatUtcDateTime(ToQString(file.startUtc)), file.startGps},
        {FormatUtcDateTime(ToQString(file.endUtc)), file.endGps},
        {FormatDuration(duration), duration},
        file.interval > 0 ? Cell{QString::number(file.interval), file.interval} : Cell(),
        placed ? Cell{FormatDms(blh[0], 2), blh[0]} : Cell(),
        placed ? Cell{FormatDms(blh[1], 3), blh[1]} : Cell(),
        HeightCell(placed, blh[2]),
        {MeasuredToText(file)},
        file.hasMeasuredHeight
            ? HeightCell(true, file.measuredHeight)
            : HeightCell(file.hasAntennaDelta && !IsHcnFile(file), antennaHeight),
        HeightCell(file.hasAntennaDelta, antennaHeight),
        {ToQString(file.antenna)},
        {ToQString(file.receiver)},
        {ToQString(file.receiverSerial)},
        {QDir(ProjectFolder(controller.Project())).relativeFilePath(ToQString(file.path))},
    };
}

GnssDataTable* MakeTable()
{
    GnssDataTable* table = MakeDataTable(
        "gnssObservationTable", {"名称", "站点", "类型", "开始时间(UTC)", "结束时间(UTC)",
                                 "观测时长", "采样间隔", "纬度", "经度", "高程", "量测至", "量高",
                                 "天线高", "天线类型", "接收机类型", "接收机SN", "文件路径"});
    table->horizontalHeaderItem(Height)->setToolTip("观测文件测站近似坐标的大地高 h，单位 m");
    table->horizontalHeaderItem(Antenna)->setToolTip(
        "RINEX 按 √(H²+E²+N²) 显示；HCN 显示采用的天线高，单位 m");
    table->horizontalHeader()->setMinimumSectionSize(70);
    table->horizontalHeader()->setMaximumSectionSize(460);
    table->allowColumnResizing();
    table->enableColumnSorting({});
    table->setSelectionMode(QAbstractItemView::ExtendedSelection);
    table->setContextMenuPolicy(Qt::CustomContextMenu);
    table->setWordWrap(false);
    table->setEmptyText("尚无观测文件，请在“GNSS”页点击“导入观测数据”");
    return table;
}

/// The entries stand in the order of the returned models.
std::vector<AntennaModel> FillAntennaMenu(QMenu& menu)
{
    std::vector<AntennaModel> models;
    std::string error;
    const bool loaded =
        JqShared::Attempt(&error, [&] { models = JqService::Gnss::LoadAntennaLibrary(); });
    for (const AntennaModel& model : models) {
        QString text = ToQString(model.manufacturer + " / " + model.name);
        AddEntry(menu, {}, text.replace('&', "&&"), "antenna-manager")
            ->setData(ToQString(model.name));
    }
    if (!loaded)
        AddEntry(menu, {}, ToQString(error), "menu-warning", false);
    if (models.empty())
        AddEntry(menu, {}, "请先在天线管理器中添加型号", "menu-info", false);
    return models;
}

void ShowOriginalHeader(QWidget* parent, const ObservationFile& file)
{
    QDialog dialog(parent);
    dialog.setWindowTitle("原始文件头 — " + ToQString(file.name));
    auto* text = new QPlainTextEdit(ToQString(file.originalHeader));
    text->setReadOnly(true);
    text->setLineWrapMode(QPlainTextEdit::NoWrap);
    text->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont)); // RINEX is in columns
    dialog.setLayout(Column({Grow(text), MakeCloseBox(&dialog)}));
    dialog.resize(860, 600);
    dialog.exec();
}

} // namespace

GnssObservationPage::GnssObservationPage(GnssContext& context)
    : GnssPage(context), m_filter(Named("gnssObservationFilter", new QLineEdit)),
      m_antennaManager(IconButton("gnssAntennaManagerButton", "天线管理器", "antenna-manager")),
      m_table(MakeTable()), m_status(new QLabel)
{
    setObjectName("gnssObservationPage");
    m_filter->setPlaceholderText("筛选名称、站点、接收机或路径…");
    m_filter->setClearButtonEnabled(true);
    m_status->setWordWrap(true);
    auto* importOrder = IconButton({}, "恢复导入顺序", "refresh");
    setLayout(Column({
        Row({Grow(m_filter), importOrder, m_antennaManager,
             CreateAngleDisplayButton(m_table, Latitude, Longitude)}),
        Grow(m_table),
        m_status,
    }));
    layout()->setContentsMargins(0, 4, 0, 0);

    connect(m_filter, &QLineEdit::textChanged, this, [this] {
        applyFilter();
        reportSelection();
    });
    connect(&state(), &GnssStateController::projectReplaced, m_filter, &QLineEdit::clear);
    connect(importOrder, &QPushButton::clicked, this, &GnssObservationPage::restoreImportOrder);
    connect(m_antennaManager, &QPushButton::clicked, &context.requests,
            &GnssRequests::showAntennaLibrary);
    connect(m_table, &QTableWidget::itemSelectionChanged, this,
            &GnssObservationPage::reportSelection);
    connect(m_table, &QWidget::customContextMenuRequested, this,
            &GnssObservationPage::showContextMenu);
}

QStringList GnssObservationPage::selectedObservationIds() const
{
    QStringList ids;
    for (const QModelIndex& index : m_table->selectionModel()->selectedRows(Name))
        if (!m_table->isRowHidden(index.row()))
            ids << index.data(IdRole).toString();
    return ids;
}

void GnssObservationPage::refresh()
{
    m_antennaManager->setEnabled(!state().isLocked());
    if (const auto version = state().dataVersion();
        std::exchange(m_filledVersion, version) != version) {
        if (project().files.size() > std::size_t(m_table->rowCount()))
            m_filter->clear(); // or what has just been imported might not be seen
        fillTable();
        applyFilter();
    }
}

void GnssObservationPage::fillTable()
{
    const auto& files = project().files;
    const TableFill fill(m_table, files.size());
    for (int row = 0; const ObservationFile& file : files)
        fillRow(row++, file);

    const auto hints = std::ranges::count_if(files, NeedsAttention);
    m_status->setText(
        QString("%1 个观测文件 · %2 个导航文件 · %3 条基线任务%4。单击在右侧修改属性；"
                "右键可批量设置天线类型。原始文件保持只读。")
            .arg(files.size())
            .arg(project().navigationFiles.size())
            .arg(project().tasks.size())
            .arg(hints > 0 ? QString(" · %1 项元数据提示").arg(hints) : QString()));
}

void GnssObservationPage::fillRow(int row, const ObservationFile& file)
{
    for (int column = 0; const Cell& cell : CellsOf(file, controller())) {
        auto* item = new ObservationItem(cell.text);
        item->setToolTip(cell.text);
        if (!cell.text.isEmpty())
            item->setData(SortValueRole, cell.sortValue);
        m_table->setItem(row, column++, item);
    }
    QTableWidgetItem* name = m_table->cell(row, Name);
    name->setData(IdRole, ToQString(file.id));
    if (NeedsAttention(file)) {
        name->setForeground(QColor(0xac6500));
        name->setToolTip(ToQString(file.status) + "；请查看天线类型与天线高来源");
    }
    if (JqService::Gnss::HasDamagedCache(file)) {
        name->setText(name->text() + "　" + ToQString(file.status));
        name->setForeground(QColor(0xc62828));
    }
    if (!file.occupations.empty())
        m_table->cell(row, MeasuredTo)->setToolTip(DescribeMeasurementMethod(file).detail);
}

void GnssObservationPage::restoreImportOrder()
{
    m_table->horizontalHeader()->setSortIndicator(-1, Qt::AscendingOrder);
    m_filledVersion = 0;
    markStale();
}

void GnssObservationPage::applyFilter()
{
    const QString filter = m_filter->text();
    for (int row = 0; row < m_table->rowCount(); ++row) {
        bool shown = filter.isEmpty();
        for (int column = 0; !shown && column < m_table->columnCount(); ++column)
            shown = m_table->cellText(row, column).contains(filter, Qt::CaseInsensitive);
        m_table->setRowHidden(row, !shown);
    }
}

bool GnssObservationPage::showsSelection() const
{
    return std::ranges::is_permutation(selectedObservationIds(), selection().observationIds());
}

void GnssObservationPage::showSelection(SelectionOrigin)
{
    if (showsSelection())
        return;
    const QStringList& ids = selection().observationIds();
    const QSet<QString> wanted(ids.begin(), ids.end());
    SelectTableRows(m_table, Name, [&](const QTableWidgetItem& item) {
        return wanted.contains(item.data(IdRole).toString());
    });
}

// Each report rebuilds the editor, so only a real change is passed on.
void GnssObservationPage::reportSelection()
{
    if (state().isRefreshing() || showsSelection())
        return;
    const QStringList ids = selectedObservationIds();
    selection().selectObservations(ids, ids.value(0));
}

void GnssObservationPage::showContextMenu(const QPoint& position)
{
    const int clickedRow = m_table->indexAt(position).row();
    if (clickedRow < 0)
        return;
    if (!m_table->selectionModel()->isRowSelected(clickedRow))
        m_table->setCurrentCell(clickedRow, Name,
                                QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    const auto clickedId =
        ToUtf8StdString(m_table->cell(clickedRow, Name)->data(IdRole).toString());
    const ObservationFile* found = JqAlgorithm::Gnss::FindObservationFile(project(), clickedId);
    if (!found)
        return;
    const ObservationFile clicked = *found;
    const auto ids = ToUtf8List(selectedObservationIds());
    const bool editable = !state().isLocked();

    QMenu menu(this);
    menu.setObjectName("gnssObservationContextMenu");
    QMenu* antennas = Named("gnssObservationAntennaMenu",
                            menu.addMenu(GnssIcon("antenna-manager"),
                                         QString("设置天线类型（%1 个观测）").arg(ids.size())));
    antennas->setStyleSheet("QMenu{menu-scrollable:1}"); // a library has hundreds of models
    antennas->setEnabled(editable);
    const auto models = FillAntennaMenu(*antennas);
    QMenu* modes = menu.addMenu("修改选中观测类型");
    modes->setEnabled(editable);
    modes->addAction("静态")->setObjectName("gnssObservationModeStatic");
    modes->addAction("动态")->setObjectName("gnssObservationModeDynamic");
    const QAction* header = AddEntry(menu, {}, "查看原始文件头", "file-header");
    const QAction* folder = AddEntry(menu, {}, "打开项目目录", "open");
    menu.addSeparator();
    const QAction* remove = AddEntry(menu, {}, "从工程移除选中观测", "menu-delete", editable);

    QAction* chosen = menu.exec(m_table->viewport()->mapToGlobal(position));
    if (chosen == header)
        ShowOriginalHeader(this, clicked);
    else if (chosen == folder)
        QDesktopServices::openUrl(QUrl::fromLocalFile(ProjectFolder(project())));
    else if (state().isLocked())
        return;
    else if (chosen == remove)
        removeObservations(ids);
    else if (modes->actions().contains(chosen))
        edit("观测类型", [&](auto& controller) {
            return controller.SetObservationMode(ids, ToUtf8StdString(chosen->text()));
        });
    else if (const auto model = antennas->actions().indexOf(chosen); model >= 0)
        edit("天线类型", [&](auto& controller) {
            return controller.SetObservationAntennaModel(ids, models.at(model));
        });
}

// A project that was saved under another name may hold the only copy of its raw files.
void GnssObservationPage::removeObservations(const std::vector<std::string>& ids)
{
    if (AskToProceed(this, "删除观测",
                     QString("从工程移除 %1 个观测文件，以及由它们解算的基线？"
                             "工程文件夹中的观测缓存和原始文件副本也会删除，不能撤销。")
                         .arg(ids.size()),
                     "移除"))
        edit("删除观测", [&](auto& controller) { return controller.DeleteObservations(ids); });
}

void GnssObservationPage::edit(const QString& title, const Edit& work)
{
    if (!AcceptedOrWarn(this, title, context().jobs.await(work)))
        return;
    state().refresh();
    reportSelection(); // rows may have gone, or left the filter
}

} // namespace DuVazuVa
