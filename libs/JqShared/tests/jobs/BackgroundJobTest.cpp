#include "jobs/BackgroundJob.h"
#include "jobs/ParallelFor.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

using namespace JqShared;

namespace {

struct Result {
    bool success = false;
    bool canceled = false;
    std::string message;
};

Result RunUntilCanceled(const JobControl& control)
{
    for (;;) {
        ThrowIfCanceled(control.canceled);
        std::this_thread::yield();
    }
}

} // namespace

TEST(BackgroundJob, ReportsThenCompletesOnTheOwnersThread)
{
    BackgroundJob job;
    std::vector<int> seen;
    QObject::connect(&job, &BackgroundJob::progressChanged, [&](int p) { seen.push_back(p); });
    const auto owner = std::this_thread::get_id();
    job.start(
        [](const JobControl& control) {
            for (int percent : {10, 10, 50})
                control.progress(percent, "");
            return std::this_thread::get_id();
        },
        [&](std::thread::id worker) {
            EXPECT_NE(worker, owner);
            EXPECT_EQ(std::this_thread::get_id(), owner);
            EXPECT_FALSE(job.isRunning());
            seen.push_back(100);
        });
    job.waitForFinished();
    EXPECT_EQ(seen, (std::vector{10, 50, 100}));
}

TEST(BackgroundJob, OnlyTheLatestStartCompletes)
{
    int completed = 0;
    BackgroundJob job;
    job.start([](const JobControl&) { return 1; }, [&](int value) { completed += value; });
    job.start(RunUntilCanceled, [&](const Result&) { completed += 10; });
    job.start([](const JobControl&) { return 100; }, [&](int value) { completed += value; });
    job.waitForFinished();
    EXPECT_EQ(completed, 100);
}

TEST(BackgroundJob, CancelStillCompletesButDestructionDoesNot)
{
    int canceled = 0;
    {
        BackgroundJob job;
        const auto count = [&](const Result& result) { canceled += result.canceled; };
        job.start(RunUntilCanceled, count);
        job.cancel();
        job.waitForFinished();
        job.start(RunUntilCanceled, count);
    }
    QCoreApplication::processEvents();
    EXPECT_EQ(canceled, 1);
}

TEST(BackgroundJob, AnExceptionBecomesAFailure)
{
    BackgroundJob job;
    std::string messages;
    QObject::connect(&job, &BackgroundJob::failed,
                     [&](const QString& text) { messages += text.toStdString(); });
    job.start([](const JobControl&) -> Result { ThrowRuntimeError("磁盘已满；"); },
              [&](const Result& result) { messages += result.message; });
    job.waitForFinished();
    job.start([](const JobControl&) { throw std::bad_alloc(); }, [] { FAIL(); });
    job.waitForFinished();
    EXPECT_EQ(messages, "磁盘已满；内存不足");
}

TEST(ParallelFor, VisitsEveryIndexOnceAndPassesOnAFailure)
{
    std::vector<std::atomic<int>> visits(1000);
    ParallelFor(visits.size(), 4, [&](std::size_t index, unsigned) { ++visits[index]; });
    EXPECT_EQ(std::count(visits.begin(), visits.end(), 1), 1000);

    const auto failing = [](std::size_t index, unsigned) { Require(index != 500, "坏点"); };
    EXPECT_THROW(ParallelFor(1000, 4, failing), std::runtime_error);
}
