#pragma once

#include "exchange/ExchangeRecords.h"

// The exports of a control-point table. Each asks for its two files and has no dialog of its own.
namespace Jq {

class HubWindow;

void ExportControlPointKml(HubWindow& hub);
void ExportStakeoutPairs(HubWindow& hub);
void ExportHuacePairs(HubWindow& hub, JqDomain::HuacePointPairFormat format);

} // namespace Jq
