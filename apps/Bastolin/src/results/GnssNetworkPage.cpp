#include "results/GnssNetworkPage.h"

#include "forms/Layouts.h"
#include "results/NetworkItems.h"
#include "results/NetworkView.h"

namespace DuVazuVa {

using namespace RoVuzizUi;

namespace {

constexpr double SceneMargin = 35;

} // namespace

GnssNetworkPage::GnssNetworkPage(GnssContext& context)
    : GnssPage(context), m_scene(new QGraphicsScene(this)), m_view(new NetworkView(m_scene))
{
    m_scene->setItemIndexMethod(QGraphicsScene::NoIndex); // every zoom would rebuild it
    setLayout(Padded(Column({Grow(m_view)}), 0));

    connect(m_scene, &QGraphicsScene::selectionChanged, this,
            &GnssNetworkPage::onSceneSelectionChanged);
    connect(m_view, &QWidget::customContextMenuRequested, this, &GnssNetworkPage::showMenu);
    connect(&state(), &GnssStateController::projectReplaced, this, [this] {
        m_trajectories.clear();
        if (state().isOpening() && m_view->isZoomed()) // the next project may have the same layout
            m_view->fit();
    });
    connect(&context.requests, &GnssRequests::trajectoriesOpened, this,
            [this](const auto& trajectories) { m_trajectories.adopt(project(), trajectories); });
    context.ribbon.bind("gnssFitNetwork", [this] {
        this->context().pages.showPage(GnssPageId::Network);
        m_view->fit();
    });
    connect(&context.requests, &GnssRequests::showSelectionInNetwork, this, [this] {
        this->context().pages.showPage(GnssPageId::Network);
        revealSelection();
    });
}

// The scene announces that its selected items go, which is after this object's members.
GnssNetworkPage::~GnssNetworkPage()
{
    m_scene->disconnect(this);
}

void GnssNetworkPage::refresh()
{
    const std::pair shown(state().dataVersion(), state().resultMode(ResultView::Network));
    if (std::exchange(m_shown, shown) == shown)
        return;
    if (!state().isOpening())
        m_trajectories.update(controller());

    const NetworkPicture before =
        std::exchange(m_picture, MakeNetworkPicture(state(), m_trajectories.trajectories()));
    if (m_picture.hasLayoutOf(before) && m_drawnTrajectories == m_trajectories.generation())
        recolorScene();
    else
        rebuildScene();
    context().statusBar.setNetworkTitle(
        m_picture.title, m_picture.emptyText.isEmpty() ? m_picture.title : QString());
}

void GnssNetworkPage::rebuildScene()
{
    m_lines.clear();
    m_stations.clear();
    m_scene->clear();
    m_drawnTrajectories = m_trajectories.generation();
    for (const auto& trajectory : m_trajectories.trajectories())
        if (!trajectory.epochs.empty())
            m_scene->addItem(new PpkTrajectoryItem(trajectory, m_picture.frame));
    for (const auto& line : m_picture.lines)
        m_scene->addItem(m_lines.emplace_back(new BaselineItem(line)));
    for (const auto& station : m_picture.stations)
        m_scene->addItem(m_stations.emplace_back(new NetworkPointItem(station)));

    QRectF drawn(-400, -300, 800, 600);
    if (m_picture.emptyText.isEmpty()) {
        drawn = m_scene->itemsBoundingRect();
        drawn.setRight(std::max(drawn.right(), EastEndOfNames(m_stations)));
        drawn.adjust(-SceneMargin, -SceneMargin, SceneMargin, SceneMargin);
    }
    m_scene->setSceneRect(drawn);
    m_view->setFrame(m_picture.frame, m_picture.emptyText, m_picture.note);
    m_view->fit();
}

void GnssNetworkPage::recolorScene()
{
    for (std::size_t i = 0; i < m_lines.size(); ++i)
        m_lines[i]->setLook(m_picture.lines[i]);
    for (std::size_t i = 0; i < m_stations.size(); ++i)
        m_stations[i]->setBrush(m_picture.stations[i].color);
}

void GnssNetworkPage::showSelection(SelectionOrigin origin)
{
    const QSet<QString> baselines = selection().highlightedBaselines();
    const QString point = selection().highlightedPoint();
    const std::pair shown(baselines, point);
    const bool isNew = std::exchange(m_shownSelection, shown) != shown;
    if (origin == SelectionOrigin::NetworkView)
        return;
    for (std::size_t i = 0; i < m_lines.size(); ++i)
        m_lines[i]->setSelected(baselines.contains(m_picture.lines[i].id));
    for (std::size_t i = 0; i < m_stations.size(); ++i)
        m_stations[i]->setSelected(m_picture.stations[i].name == point);
    if (!isNew) // the user may have moved on since
        return;
    m_view->arrangeItems();
    revealSelection();
}

void GnssNetworkPage::revealSelection()
{
    constexpr double Speck = 1e-3; // Qt takes a rectangle without any size for none
    QPolygonF places;
    for (const BaselineItem* line : m_lines)
        if (line->isSelected())
            places << line->line().p1() << line->line().p2();
    for (const NetworkPointItem* station : m_stations)
        if (station->isSelected())
            places << station->pos();
    if (!places.isEmpty())
        m_view->reveal(places.boundingRect().adjusted(-Speck, -Speck, Speck, Speck));
}

void GnssNetworkPage::onSceneSelectionChanged()
{
    if (state().isRefreshing())
        return;
    m_view->arrangeItems();
    // The scene lists its selected items in no fixed order.
    QStringList baselines;
    for (std::size_t i = 0; i < m_lines.size(); ++i)
        if (m_lines[i]->isSelected())
            baselines << m_picture.lines[i].id;
    const auto station = std::ranges::find_if(m_stations, &QGraphicsItem::isSelected);
    const QString point = station == m_stations.end() ? QString() : (*station)->name();
    selection().selectInNetwork(baselines, baselines.value(0, point), !baselines.isEmpty());
}

void GnssNetworkPage::showMenu(const QPoint& at)
{
    QString baseline; // the topmost one there
    for (const QGraphicsItem* item : m_view->items(at))
        if (const auto* hit = dynamic_cast<const BaselineItem*>(item); hit && baseline.isEmpty())
            baseline = hit->id();
    emit context().requests.showNetworkMenu(baseline, m_view->viewport()->mapToGlobal(at));
}

} // namespace DuVazuVa
