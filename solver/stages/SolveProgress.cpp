#include "stages/SolveProgress.h"

#include "foundation/SolutionRecords.h"
#include "stages/ModeStates.h"

namespace mostrane {
namespace {

constexpr struct {
    int state;
    SolveProgress progress;
} LcSteps[] = {
    {STATIC_LW_FLOAT_FAILED, {5, STATIC_TRIPLE_DIFFERENCE_SUCCEEDED}},
    {STATIC_LW_FLOAT_SUCCEEDED, {8, STATIC_LW_FLOAT_SUCCEEDED}},
    {STATIC_LW_AMBIGUITY_ERROR, {9, STATIC_LW_FLOAT_SUCCEEDED}},
    {STATIC_LW_AMBIGUITY_FAILED, {9, STATIC_LW_FLOAT_SUCCEEDED}},
    {STATIC_LW_AMBIGUITY_SUCCEEDED, {9, STATIC_LW_AMBIGUITY_SUCCEEDED}},
    {STATIC_LW_FIXED_FAILED, {12, STATIC_LW_AMBIGUITY_SUCCEEDED}},
    {STATIC_LW_FIXED_SUCCEEDED, {12, STATIC_LW_AMBIGUITY_SUCCEEDED}},
    {STATIC_LC_FLOAT_FAILED, {16, STATIC_LW_FIXED_SUCCEEDED}},
    {STATIC_LC_FLOAT_SUCCEEDED, {16, STATIC_LC_FLOAT_SUCCEEDED}},
    {STATIC_LC_AMBIGUITY_ERROR, {17, STATIC_LC_FLOAT_SUCCEEDED}},
    {STATIC_LC_AMBIGUITY_FAILED, {17, STATIC_LC_FLOAT_SUCCEEDED}},
    {STATIC_LC_AMBIGUITY_SUCCEEDED, {17, STATIC_LC_AMBIGUITY_SUCCEEDED}},
    {STATIC_LC_FIXED_FAILED, {20, STATIC_LC_AMBIGUITY_SUCCEEDED}},
    {STATIC_LC_FIXED_SUCCEEDED, {20, STATIC_LC_FIXED_SUCCEEDED}},
};

SolveProgress PreparationProgress(int state)
{
    if (state >= STATIC_TRIPLE_DIFFERENCE_SUCCEEDED)
        return {3, STATIC_TRIPLE_DIFFERENCE_SUCCEEDED};
    if (state >= STATIC_PREPROCESSED)
        return {2, STATIC_PREPROCESSED};
    return {1, STATIC_NOT_SOLVED};
}

int SingleModeStep(int state, int mode)
{
    const ModeStates states = StatesOf(mode);
    if (state == states.fixedSucceeded)
        return SolveProgress::Total;
    if (state == states.fixedFailed)
        return 15;
    if (state == states.ambiguitySucceeded)
        return 12;
    if (state == states.ambiguityError || state == states.ambiguityFailed)
        return 10;
    if (state == states.floatFailed || state == states.floatSucceeded)
        return 5;
    return PreparationProgress(state).step;
}

} // namespace

SolveProgress ProgressOf(int state, int mode)
{
    if (state < STATIC_NO_COMMON_EPOCHS || mode == ModeNone)
        return {};
    if (mode != ModeLc)
        return {SingleModeStep(state, mode), state};
    for (const auto& step : LcSteps) {
        if (step.state == state)
            return step.progress;
    }
    return PreparationProgress(state);
}

} // namespace mostrane
