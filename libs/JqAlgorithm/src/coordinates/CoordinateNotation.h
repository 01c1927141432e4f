#pragma once

#include <string>

namespace JqAlgorithm {

/// Rewrites a number or an angle that was written in a way of its own, so that every reader takes
/// it: "3,456.7 米", "４５.６", "31-15-40.1", "N31度15分40.1秒". Other texts stay as they are.
void MakePlain(std::string& cell);

} // namespace JqAlgorithm
