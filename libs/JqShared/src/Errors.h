#pragma once

#include <exception>
#include <new>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>

namespace JqShared {

/// Thrown by work that was asked to stop. `Guarded` turns it into a cancelled result.
class Canceled : public std::runtime_error {
public:
    explicit Canceled(const std::string& message = "操作已取消") : std::runtime_error(message) {}
};

/// A `QString`, named without Qt so that computations can include this header.
template <class Text>
concept QtText = requires(const Text& text)
{
    text.toUtf8().toStdString();
};

/// Stops with the sentence that the user will read.
[[noreturn]] inline void ThrowRuntimeError(std::string_view message)
{
    throw std::runtime_error(std::string(message));
}

template <QtText Text>
[[noreturn]] void ThrowRuntimeError(const Text& message)
{
    throw std::runtime_error(message.toUtf8().toStdString());
}

/// Stops with `message` (UTF-8 or `QString`) unless the condition holds.
template <class Condition, class Text>
void Require(const Condition& holds, const Text& message)
{
    if (!holds)
        ThrowRuntimeError(message);
}

/// The user's text for the exception that is being handled. Only inside a `catch`.
inline std::string CurrentErrorText()
{
    try {
        throw;
    } catch (const std::bad_alloc&) {
        return "内存不足";
    } catch (const std::exception& error) {
        return error.what();
    } catch (...) {
        return "未知错误";
    }
}

/// The edge of a file function: false, and the text in `error` when given, if `work` throws.
template <class Work>
[[nodiscard]] bool Attempt(std::string* error, Work&& work)
{
    try {
        work();
        return true;
    } catch (...) {
        if (error)
            *error = CurrentErrorText();
        return false;
    }
}

/// A record with `success` and `message`, and perhaps `canceled`.
template <class Result>
concept Outcome = requires(Result result)
{
    result.success = false;
    result.message = "";
};

template <Outcome Result>
[[nodiscard]] Result Failed(const std::string& message)
{
    Result result{};
    result.success = false;
    result.message = message.c_str();
    return result;
}

/// The edge of a service: returns what `work` returns, or a failed result with the text of what
/// it threw. `work` sets `success` itself, last.
template <Outcome Result, class Work>
[[nodiscard]] Result Guarded(Work&& work)
{
    try {
        return work();
    } catch (const Canceled& stop) {
        auto result = Failed<Result>(stop.what());
        if constexpr (requires { result.canceled = true; })
            result.canceled = true;
        return result;
    } catch (...) {
        return Failed<Result>(CurrentErrorText());
    }
}

} // namespace JqShared

// Every layer speaks these words, so they need no prefix.
using JqShared::Guarded;
using JqShared::Require;
using JqShared::ThrowRuntimeError;
