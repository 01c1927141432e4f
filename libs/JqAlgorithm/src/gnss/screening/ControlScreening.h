#pragma once

#include "gnss/AdjustmentProgress.h"
#include "gnss/AdjustmentRecords.h"
#include "gnss/NetworkInput.h"

namespace JqAlgorithm::Gnss {

struct ScreeningFit {
    double sigmaHorizontal = 0; // of one component of a sound control; 0 when none is switched on
    double sigmaVertical = 0;
    int iterations = 0;
    JqDomain::Gnss::SevenParameters sevenParameters;
};

/// The size of the free network's errors is known, on which a screening builds.
bool HasKnownScale(const JqDomain::Gnss::ScreeningInput& input);

/// Estimates how precise the controls of `input` are: fits the free network onto them with seven
/// parameters, takes its covariance as known, estimates one horizontal and one vertical variance
/// and lowers the weight of controls whose standardized residual exceeds 3. `entries` must hold
/// every id of the input, and receive the outcome.
///
/// Throws the user's message. When the controls' errors can't be told from the network's,
/// `refusal` (if given) receives the message instead, and all weights become 0.
ScreeningFit ScreenSevenParameters(const NetworkInput& network,
                                   const JqDomain::Gnss::AdjustmentResult& freeResult,
                                   const JqDomain::Gnss::ScreeningInput& input,
                                   std::vector<JqDomain::Gnss::ControlScreeningEntry>& entries,
                                   const AdjustmentCallbacks& callbacks,
                                   std::string* refusal = nullptr);

/// The entry of a control for which no weight could be estimated.
JqDomain::Gnss::ControlScreeningEntry UnweightedEntry(const std::string& name,
                                                      bool automaticWeight);

} // namespace JqAlgorithm::Gnss
