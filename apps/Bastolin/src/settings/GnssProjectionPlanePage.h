#pragma once

#include "settings/GnssPlanePointTable.h"
#include "window/GnssPage.h"

#include <memory>

namespace DuVazuVa {

/// "一点一方向": how the network is cut into projection planes, and what that does to its lengths.
/// Every edit goes to the project whole, and comes back with the refresh.
class GnssProjectionPlanePage : public GnssPage {
    Q_OBJECT
public:
    explicit GnssProjectionPlanePage(GnssContext& context);
    ~GnssProjectionPlanePage() override;

protected:
    void refresh() override;

private:
    using Settings = JqDomain::Gnss::ProjectionPlaneSettings;

    void connectSettings();
    void connectCommands();
    void readContent();
    void showSettings();
    void showPoints();
    void showSortIndicator();
    void enableWidgets();
    QString summaryText() const;

    /// Sent from the event loop, because the answer rebuilds the widget that is sending.
    void edit(const std::function<void(Settings&)>& change);
    void sendEdit();
    void sortPoints(int column);
    void movePoint(int step);
    void setPointOrder(const std::vector<std::string>& names);

    struct Impl;
    std::unique_ptr<Impl> m;
    PlaneContent m_content;
    std::uint64_t m_shownVersion = 0;
    std::optional<Settings> m_unsent;
    int m_sortColumn = -1;
    bool m_sortDescending = false;
};

} // namespace DuVazuVa
