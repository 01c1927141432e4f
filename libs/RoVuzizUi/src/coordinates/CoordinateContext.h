#pragma once

#include "coordinates/ParameterJobs.h"
#include "coordinates/ParameterPanel.h"
#include "forms/LogPane.h"

namespace RoVuzizUi {

/// What all pages and controllers of one coordinate window share. `CoordinatePage` owns it all.
struct CoordinateContext {
    ParameterPanel& panel;
    LogPane& log;
};

} // namespace RoVuzizUi
