#pragma once

#include "Errors.h"

namespace DeVozIO {

/// Like Guarded, for work that fills its result bit by bit: what it has gathered stays there after
/// a failure or a cancel. `success` is set here, when `work` returns.
template <JqShared::Outcome Result>
void GuardInPlace(Result& result, const auto& work)
{
    try {
        work();
        result.success = true;
    } catch (const JqShared::Canceled& stop) {
        result.canceled = true;
        result.message = stop.what();
    } catch (...) {
        result.message = JqShared::CurrentErrorText();
    }
}

} // namespace DeVozIO
