#pragma once

#include <atomic>
#include <functional>

namespace Globe {

/// What a layer has to say about its answer, which decides whether it is asked again.
enum class Outcome {
    Answered, ///< with data or without; an online layer that gave none is soon asked again
    Missing,  ///< there is no such tile
    Failed,   ///< network or file trouble: ask again after a while
};

/// Goes with one question to a layer.
struct TileRequest {
    /// May be null. Once it is true, nobody waits for the answer.
    const std::atomic<bool>* cancelFlag = nullptr;
    /// For the layer to set.
    Outcome outcome = Outcome::Answered;

    bool isCanceled() const { return cancelFlag && *cancelFlag; }
    std::function<bool()> canceled() const
    {
        return [this] { return isCanceled(); };
    }
};

} // namespace Globe
