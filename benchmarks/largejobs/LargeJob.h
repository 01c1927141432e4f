#pragma once

#include "DialogDriver.h"
#include "LongestStop.h"
#include "ModalAnswers.h"
#include "TestFiles.h"

namespace JqBenchmark {

/// Registers a job that runs once. It reports the longest stop of its window, and of each step.
template <class Work>
void AddJob(const std::string& name, Work work)
{
    benchmark::RegisterBenchmark(name.c_str(), work)->Iterations(1)->Unit(benchmark::kMillisecond);
}

/// Runs one step of a job, and reports its longest stop under the step's name.
template <class Work>
void Watch(benchmark::State& state, const std::string& step, Work&& work)
{
    LongestStop stop;
    work();
    stop.report(state, step);
}

void AddBaselineJobs();
void AddNetworkJobs();
void AddPhotoJobs();
void AddRoadJobs();

} // namespace JqBenchmark
