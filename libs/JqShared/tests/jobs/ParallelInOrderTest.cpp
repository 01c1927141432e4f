#include "jobs/ParallelInOrder.h"

#include "ErrorOf.h"
#include "Errors.h"

#include <gtest/gtest.h>

#include <thread>

TEST(ParallelInOrder, TakesResultsInOrderUpToTheFirstFailure)
{
    std::size_t buffers[3] = {};
    std::vector<std::size_t> taken;
    const auto prepare = [&](std::size_t index, unsigned slot) {
        std::this_thread::sleep_for(std::chrono::milliseconds(3 - slot)); // later ones end first
        Require(index < 6, std::to_string(index));
        buffers[slot] = index * index;
    };
    const auto take = [&](std::size_t, unsigned slot) { taken.push_back(buffers[slot]); };
    EXPECT_EQ(ErrorOf([&] { JqShared::ParallelInOrder(20, 3, prepare, take); }), "6");
    EXPECT_EQ(taken, (std::vector<std::size_t>{0, 1, 4, 9, 16, 25}));
}
