#pragma once

#include "gnss/ObservedNetwork.h"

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

ObservationSessions DetectObservationSessions(const ObservedNetwork& network);

/// Sessions 0 and 2 read "S1,S3".
std::string FormatSessionList(const std::set<int>& sessions);

} // namespace JqAlgorithm::Gnss
