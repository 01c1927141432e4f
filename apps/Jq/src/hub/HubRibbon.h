#pragma once

#include "hub/HubWindow.h"
#include "ribbon/RibbonBuilder.h"

namespace Jq {

/// All pages in their order, and the theme. The last step of the window's construction.
void BuildRibbon(HubWindow& hub);

// One table of commands for each area, in <area>/<Area>Ribbon.cpp. An action's icon is the file
// of its name in resources/ribbon.
void AddLevellingPage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);
void AddRoadPage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);
void AddDronePage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);
void AddExchangePage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);
void AddProgramsPage(HubWindow& hub, RoVuzizUi::RibbonBuilder& ribbon);

} // namespace Jq
