#pragma once

namespace mostrane {

struct SolveProgress {
    static constexpr int Total = 20;

    int step = 0;
    int reached = 0; // a state code; in mode Lc that of the last stage that succeeded

    bool operator==(const SolveProgress&) const = default;
};

SolveProgress ProgressOf(int state, int mode);

} // namespace mostrane
