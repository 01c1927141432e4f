#pragma once

#include "StaticSolveInterface.h"
#include "foundation/SolutionRecords.h"

namespace mostrane {

/// The state codes of one frequency mode.
struct ModeStates {
    STATIC_SOLVE_STATUS floatFailed{}, floatSucceeded{};
    STATIC_SOLVE_STATUS ambiguityError{};  // no integers at all
    STATIC_SOLVE_STATUS ambiguityFailed{}; // integers that did not pass the ratio test
    STATIC_SOLVE_STATUS ambiguitySucceeded{};
    STATIC_SOLVE_STATUS fixedFailed{}, fixedSucceeded{};
};

/// All STATIC_NOT_SOLVED for an unknown mode.
constexpr ModeStates StatesOf(int mode)
{
    // The codes of each step are consecutive.
    const auto from = [](int floatFailed, int ambiguityError, int fixedFailed) -> ModeStates {
        using Code = STATIC_SOLVE_STATUS;
        return {Code(floatFailed),        Code(floatFailed + 1),    Code(ambiguityError),
                Code(ambiguityError + 1), Code(ambiguityError + 2), Code(fixedFailed),
                Code(fixedFailed + 1)};
    };
    switch (mode) {
    case ModeL1:
        return from(STATIC_L1_FLOAT_FAILED, STATIC_L1_AMBIGUITY_ERROR, STATIC_L1_FIXED_FAILED);
    case ModeL2:
        return from(STATIC_L2_FLOAT_FAILED, STATIC_L2_AMBIGUITY_ERROR, STATIC_L2_FIXED_FAILED);
    case ModeL1L2:
        return from(STATIC_L1L2_FLOAT_FAILED, STATIC_L1L2_AMBIGUITY_ERROR,
                    STATIC_L1L2_FIXED_FAILED);
    case ModeLn:
        return from(STATIC_LN_FLOAT_FAILED, STATIC_LN_AMBIGUITY_ERROR, STATIC_LN_FIXED_FAILED);
    case ModeLw:
        return from(STATIC_LW_FLOAT_FAILED, STATIC_LW_AMBIGUITY_ERROR, STATIC_LW_FIXED_FAILED);
    case ModeLc:
        return from(STATIC_LC_FLOAT_FAILED, STATIC_LC_AMBIGUITY_ERROR, STATIC_LC_FIXED_FAILED);
    default:
        return {};
    }
}

} // namespace mostrane
