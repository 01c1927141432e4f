#include "settings/GnssProjectionPlanePage.h"

#include "forms/Layouts.h"
#include "gnss/conversion/ProjectionPlanes.h"
#include "settings/GnssPlaneTable.h"
#include "tables/AngleDisplay.h"
#include "window/NamedWidgets.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QSpinBox>
#include <QSplitter>

namespace DuVazuVa {

using namespace JqAlgorithm::Gnss;
using namespace RoVuzizUi;
using Points = GnssPlanePointTable;

namespace {

constexpr uint OfferedPlaneCounts = 10;

} // namespace

struct GnssProjectionPlanePage::Impl {
    QComboBox* count = Named("gnssPlaneCount", new QComboBox);
    QCheckBox* externalOrigin = Named("gnssPlaneExternalOrigin", new QCheckBox("有外部起算点"));
    QDoubleSpinBox* heightDifference = Named("gnssPlaneHeightDifference", new QDoubleSpinBox);
    QSpinBox* consecutive = new QSpinBox;
    QPushButton* generate = IconButton("gnssPlaneAuto", "生成投影面", "planes");
    QPushButton* update = IconButton("gnssPlaneUpdate", "更新", "refresh");
    QPushButton* calculate = IconButton("gnssPlaneCalculate", "一点一方向计算", "planes");
    QLabel* summary = Named("gnssPlaneSummary", new QLabel);
    QPushButton* exportResults = IconButton("gnssPlaneExport", "导出成果", "report");
    GnssPlaneTable* planes = new GnssPlaneTable;
    Points* points = new Points;
    QPushButton* up = Named("gnssPlanePointUp", new QPushButton("上移"));
    QPushButton* down = Named("gnssPlanePointDown", new QPushButton("下移"));
    QCheckBox* onlyCurrent = Named("gnssPlaneOnlyCurrent", new QCheckBox("只看当前段"));

    QLayout* makeSettingsRow() const
    {
        count->setMinimumWidth(120);
        count->setToolTip(
            "自动：按分段条件确定个数，可生成一个投影面；1：单个投影面；2 及以上：按分段条件生成并调整到指定个数。选择后点击生成投影面。");
        heightDifference->setDecimals(3);
        heightDifference->setRange(0.001, 100000);
        heightDifference->setSuffix(" m");
        consecutive->setRange(1, 10000);
        consecutive->setToolTip(
            "按当前点序检查高差，连续超限点数达到设定值时触发分段。例如设为 3，表示连续 3 点超限才触发。未达到设定点数时，视为局部或个别点高差较大，不据此单独划分投影面。");
        auto* consecutiveLabel = new QLabel("连续超限点数");
        consecutiveLabel->setToolTip(consecutive->toolTip());
        // Else each key would be sent, and the refresh would write over what is half typed.
        heightDifference->setKeyboardTracking(false);
        consecutive->setKeyboardTracking(false);
        return Row({"投影面个数", count, externalOrigin, "分段高差", heightDifference,
                    consecutiveLabel, consecutive, Stretch()});
    }

    QWidget* makeTables() const
    {
        auto* angles = CreateAngleDisplayButton(points, Points::Latitude, Points::Longitude);
        auto* splitter = Named("gnssPlaneSplitter", new QSplitter(Qt::Vertical));
        splitter->addWidget(planes);
        splitter->addWidget(
            Panel(Padded(Column({Row({"点位与投影变形", Stretch(), up, down, onlyCurrent, angles}),
                                 Grow(points)}),
                         0)));
        splitter->setStretchFactor(1, 1);
        splitter->setSizes({210, 450});
        return splitter;
    }
};

GnssProjectionPlanePage::GnssProjectionPlanePage(GnssContext& context)
    : GnssPage(context), m(std::make_unique<Impl>())
{
    setObjectName("gnssProjectionPlanePage");
    setLayout(Column({
        m->makeSettingsRow(),
        Row({m->generate, m->update, m->calculate, Grow(m->summary), m->exportResults}),
        Grow(m->makeTables()),
    }));
    layout()->setContentsMargins(0, 4, 0, 0);
    layout()->setSpacing(6);
    connectSettings();
    connectCommands();
}

GnssProjectionPlanePage::~GnssProjectionPlanePage() = default;

void GnssProjectionPlanePage::connectSettings()
{
    connect(m->count, &QComboBox::currentIndexChanged, this, [this] {
        edit([count = m->count->currentData().toUInt()](Settings& settings) {
            if (std::exchange(settings.multiple, count != 1) != (count != 1))
                settings.planes.clear();
            settings.requestedPlanes = count;
        });
    });
    connect(m->externalOrigin, &QCheckBox::toggled, this, [this](bool external) {
        edit([=](Settings& settings) { settings.externalOrigin = external; });
    });
    connect(m->heightDifference, &QDoubleSpinBox::valueChanged, this, [this](double metres) {
        edit([=](Settings& settings) { settings.heightDifference = metres; });
    });
    connect(m->consecutive, &QSpinBox::valueChanged, this, [this](int count) {
        edit([=](Settings& settings) { settings.consecutivePoints = count; });
    });
    connect(m->planes, &QTableWidget::cellChanged, this, [this](int plane, int field) {
        edit([&](Settings& settings) { m->planes->readCell(plane, field, settings.planes); });
    });
}

void GnssProjectionPlanePage::connectCommands()
{
    const auto calculateOn = [this](QPushButton* button, bool segment, bool onePointOneDirection) {
        connect(button, &QPushButton::clicked, this, [=, this] {
            sendEdit();
            emit context().requests.calculatePlanes(segment, onePointOneDirection);
        });
    };
    calculateOn(m->generate, true, false);
    calculateOn(m->update, false, false);
    calculateOn(m->calculate, false, true);
    connect(m->exportResults, &QPushButton::clicked, &context().requests,
            &GnssRequests::exportOnePointOneDirection);

    connect(m->planes, &QTableWidget::currentCellChanged, this, [this](int plane, int, int before) {
        if (plane != before)
            showPoints();
    });
    connect(m->onlyCurrent, &QCheckBox::toggled, this, &GnssProjectionPlanePage::showPoints);
    connect(m->points->horizontalHeader(), &QHeaderView::sectionClicked, this,
            &GnssProjectionPlanePage::sortPoints);
    connect(m->up, &QPushButton::clicked, this, [this] { movePoint(-1); });
    connect(m->down, &QPushButton::clicked, this, [this] { movePoint(1); });
}

void GnssProjectionPlanePage::refresh()
{
    if (const auto version = state().dataVersion();
        std::exchange(m_shownVersion, version) != version) {
        readContent();
        showSettings();
        m->planes->fill(m_content, controller().LatestResult());
        showPoints();
        m->summary->setText(summaryText());
    }
    enableWidgets();
}

void GnssProjectionPlanePage::readContent()
{
    m_content = {};
    m_content.settings = project().projectionPlanes;
    if (const auto* result = controller().CurrentPlaneResult()) {
        m_content.points = result->rows;
        m_content.maxDeformation = result->maxDeformation;
        m_content.hasDeformation = result->valid;
        m_content.hasCoordinates = result->onePointOneDirection;
        m_content.hasTargetHeights = HaveTargetHeights(project(), result->settings);
    } else if (const auto* adjusted = controller().LatestResult()) {
        m_content.points = BuildPlanePoints(project(), *adjusted);
    }
}

void GnssProjectionPlanePage::showSettings()
{
    const Settings& settings = m_content.settings;
    m->externalOrigin->setChecked(settings.externalOrigin);
    m->heightDifference->setValue(settings.heightDifference);
    m->consecutive->setValue(int(settings.consecutivePoints));

    const uint shown = settings.multiple ? settings.requestedPlanes : 1;
    m->count->clear();
    m->count->addItem("自动", 0u);
    for (uint count = 1; count <= OfferedPlaneCounts; ++count)
        m->count->addItem(QString::number(count), count);
    if (shown > OfferedPlaneCounts)
        m->count->addItem(QString::number(shown), shown);
    m->count->setCurrentIndex(m->count->findData(shown));
}

void GnssProjectionPlanePage::showPoints()
{
    m->points->setEmptyText(m_content.points.empty() ? "请先计算有效三维成果" : "当前段没有点");
    m->points->fill(m_content, std::max(m->planes->currentRow(), 0), m->onlyCurrent->isChecked());
    showSortIndicator(); // filling hides it
}

void GnssProjectionPlanePage::showSortIndicator()
{
    QHeaderView* header = m->points->horizontalHeader();
    header->setSortIndicatorShown(m_sortColumn >= 0 || m_content.settings.pointOrder.empty());
    header->setSortIndicator(m_sortColumn >= 0 ? m_sortColumn : Points::Name,
                             m_sortDescending ? Qt::DescendingOrder : Qt::AscendingOrder);
}

void GnssProjectionPlanePage::enableWidgets()
{
    const bool editable = state().hasProject() && !state().isLocked();
    const bool computable = editable && controller().LatestResult();
    for (QWidget* widget :
         std::initializer_list<QWidget*>{m->count, m->externalOrigin, m->planes, m->up, m->down})
        widget->setEnabled(editable);
    m->heightDifference->setEnabled(editable && m_content.settings.multiple);
    m->consecutive->setEnabled(editable && m_content.settings.multiple);
    m->generate->setEnabled(computable);
    m->update->setEnabled(computable && !m_content.settings.planes.empty());
    m->calculate->setEnabled(m->update->isEnabled());
    m->exportResults->setEnabled(editable && m_content.hasCoordinates);
}

QString GnssProjectionPlanePage::summaryText() const
{
    const auto* adjusted = controller().LatestResult();
    const auto& planes = m_content.settings.planes;
    if (!adjusted)
        return "请先计算有效三维成果";
    if (!controller().CurrentPlaneResult())
        return planes.empty() ? "请生成投影面（按当前点序）" : "参数已修改，请更新";
    return QString("%1 段 · %2 点%3")
        .arg(planes.size())
        .arg(adjusted->points.size())
        .arg(m_content.hasCoordinates ? " · 已计算" : "");
}

void GnssProjectionPlanePage::edit(const std::function<void(Settings&)>& change)
{
    if (state().isRefreshing())
        return;
    if (!m_unsent) {
        m_unsent = m_content.settings;
        QTimer::singleShot(0, this, &GnssProjectionPlanePage::sendEdit);
    }
    change(*m_unsent);
}

void GnssProjectionPlanePage::sendEdit()
{
    const auto settings = std::exchange(m_unsent, {});
    if (!settings)
        return;
    m_shownVersion = 0; // what the project doesn't take must leave the widgets too
    if (state().isBusy() || *settings == project().projectionPlanes)
        markStale();
    else
        state().finishEdit(controller().UpdatePlaneSettings(*settings));
}

void GnssProjectionPlanePage::sortPoints(int column)
{
    if (!state().isLocked() && column >= Points::Name && column <= Points::Height) {
        m_sortDescending = column == m_sortColumn && !m_sortDescending;
        m_sortColumn = column;
        setPointOrder(SortedPlanePointNames(m_content.points, PlanePointKey(column - Points::Name),
                                            m_sortDescending));
    }
    showSortIndicator(); // the header moves it at any click
}

void GnssProjectionPlanePage::movePoint(int step)
{
    auto names = PlanePointNames(m_content.points);
    const auto from =
        std::ranges::find(names, ToUtf8StdString(m->points->currentName())) - names.begin();
    const auto to = from + step;
    if (from == std::ssize(names) || to < 0 || to >= std::ssize(names))
        return;
    std::swap(names[from], names[to]);
    m_sortColumn = -1;
    m_sortDescending = false;
    setPointOrder(names);
}

void GnssProjectionPlanePage::setPointOrder(const std::vector<std::string>& names)
{
    if (names.empty() || names == m_content.settings.pointOrder)
        return;
    m->onlyCurrent->setChecked(false);
    edit([&](Settings& settings) {
        settings.pointOrder = names;
        settings.planes.clear(); // they are ranges of the order
    });
    sendEdit();
}

} // namespace DuVazuVa
