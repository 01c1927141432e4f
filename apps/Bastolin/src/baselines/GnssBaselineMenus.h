#pragma once

#include "window/GnssContext.h"

namespace DuVazuVa {

/// The context menus of the baseline table and the network picture. Neither opens while the state
/// is locked.
class GnssBaselineMenus : public QObject {
public:
    explicit GnssBaselineMenus(GnssContext& context);

private:
    void showTableMenu(const QString& clickedId, const QPoint& position);
    void showNetworkMenu(const QString& baselineId, const QPoint& position);
    void deleteBaselines(const QStringList& ids);

    GnssContext& m_context;
    GnssStateController& m_state;
};

} // namespace DuVazuVa
