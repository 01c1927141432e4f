#pragma once

#include "results/NetworkPicture.h"
#include "results/TrajectoryCache.h"
#include "window/GnssPage.h"

class QGraphicsScene;

namespace DuVazuVa {

class BaselineItem;
class NetworkPointItem;
class NetworkView;

/// "网图": stations, baselines and trajectories on the target plane. An edit that moves nothing
/// only changes colours, and leaves the user's zoom alone.
class GnssNetworkPage : public GnssPage {
public:
    explicit GnssNetworkPage(GnssContext& context);
    ~GnssNetworkPage() override;

protected:
    void refresh() override;
    void showSelection(SelectionOrigin origin) override;

private:
    void rebuildScene();
    void recolorScene();
    void revealSelection();
    void onSceneSelectionChanged();
    void showMenu(const QPoint& at);

    QGraphicsScene* m_scene;
    NetworkView* m_view;
    TrajectoryCache m_trajectories;
    NetworkPicture m_picture;
    std::vector<BaselineItem*> m_lines; // those of the picture, in its order
    std::vector<NetworkPointItem*> m_stations;
    std::pair<std::uint64_t, JqDomain::Gnss::AdjustmentMode> m_shown{};
    std::uint64_t m_drawnTrajectories = 0;
    std::pair<QSet<QString>, QString> m_shownSelection; // baselines and point
};

} // namespace DuVazuVa
