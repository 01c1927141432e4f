#pragma once

#include "hub/HubWindow.h"
#include "ribbon/RibbonBuilder.h"

namespace Jq {

/// All pages in their order, and the theme. The last step of the window's construction.
void buildRibbon(HubWindow& hub);

// One table of commands for each area, in <area>/<Area>Ribbon.cpp. An action's icon is the file
// of its name in resources/ribbon.
void addLevellingPage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);
void addRoadPage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);
void addDronePage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);
void addExchangePage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);
void addProgramsPage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);

} // namespace Jq
