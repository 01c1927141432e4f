#pragma once

#include "Errors.h"

namespace JqShared {

/// An unfit request. Its text reaches the user as it is, without a prefix.
class Refusal : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

struct GuardTexts {
    const char* failurePrefix = "";
    const char* canceled = nullptr; // in place of the text that the cancel was thrown with
};

/// Like Guarded, for work that fills its result bit by bit: what it has gathered stays there after
/// a failure or a cancel. `success` is set here, when `work` returns.
template <Outcome Result>
void GuardInPlace(Result& result, const GuardTexts& texts, const auto& work)
{
    try {
        work();
        result.success = true;
    } catch (const Refusal& refusal) {
        result.message = refusal.what();
    } catch (const Canceled& stop) {
        if constexpr (requires { result.canceled; })
            result.canceled = true;
        result.message = texts.canceled ? texts.canceled : stop.what();
    } catch (...) {
        result.message = texts.failurePrefix + CurrentErrorText();
    }
}

template <Outcome Result>
void GuardInPlace(Result& result, const auto& work)
{
    GuardInPlace(result, {}, work);
}

} // namespace JqShared

using JqShared::GuardInPlace;
