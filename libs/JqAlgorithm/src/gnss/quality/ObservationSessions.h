#pragma once

#include "gnss/ObservedNetwork.h"
#include "jobs/Progress.h"

#include <set>

namespace JqAlgorithm::Gnss {

/// Baselines that hang together and were observed in one unbroken stretch of time.
struct ObservationSession {
    int index = 0;
    std::string commonStart;
    std::string commonEnd;
    std::vector<int> baselines; // positions in the network's list
};

struct ObservationSessions {
    std::vector<ObservationSession> sessions; // in the order of time
    std::vector<int> sessionOfBaseline;       // -1 without an observation period
    int withInterval = 0;
    int withoutInterval = 0;
};

ObservationSessions DetectObservationSessions(const ObservedNetwork& network,
                                              const JqShared::CancelCallback& cancel = {});

/// The receivers between which a baseline was observed. One that comes back to its point later is
/// another. All of them are -1 without an observation period.
struct ReceiverPair {
    int from = -1;
    int to = -1;
    int representative = -1; // of all receivers that observed with these, directly or in turn
};

/// What vectors are worth together. Simultaneous observations of n receivers determine n - 1 of
/// them, however many are solved: the others are their sums and differences, which close whatever
/// the errors are.
struct IndependentVectors {
    int count = 0;
    /// For each baseline. With its covariance multiplied by this, all the vectors of simultaneous
    /// receivers together weigh as much as their independent ones.
    std::vector<double> covarianceFactors;
    std::vector<ReceiverPair> receivers; // for each baseline
    int receiverCount = 0;
};

/// A baseline without an observation period counts as one of its own.
IndependentVectors CountIndependentVectors(const ObservedNetwork& network,
                                           const JqShared::CancelCallback& cancel = {});

/// Sessions 0 and 2 read "S1,S3".
std::string FormatSessionList(const std::set<int>& sessions);

} // namespace JqAlgorithm::Gnss
