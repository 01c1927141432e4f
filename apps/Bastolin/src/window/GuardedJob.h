#pragma once

#include "jobs/BackgroundJob.h"

namespace DuVazuVa {

/// Starts the job so that `done` always gets a result. When `work` throws, or no thread can be
/// had, that is `blank` with the error's text as its `message`.
template <class Result, class Work, class Done>
void StartGuarded(JqShared::BackgroundJob& job, const Result& blank, Work work, Done done)
{
    const auto failure = [blank] {
        Result result = blank;
        result.message = JqShared::CurrentErrorText();
        return result;
    };
    auto guarded = [work = std::move(work),
                    failure](const JqShared::JobControl& control) mutable -> Result {
        try {
            return work(control);
        } catch (...) {
            return failure();
        }
    };
    try {
        job.start(std::move(guarded), done);
    } catch (...) {
        done(failure());
    }
}

} // namespace DuVazuVa
