#pragma once

#include "coordinates/CoordinateEntryFacade.h"
#include "coordinates/ParameterPanel.h"
#include "forms/LogPane.h"

namespace RoVuzizUi {

/// What all pages and controllers of one coordinate window share. `CoordinatePage` owns it all.
struct CoordinateContext {
    const CoordinateEntryFacade& facade;
    ParameterPanel& panel;
    LogPane& log;
};

} // namespace RoVuzizUi
