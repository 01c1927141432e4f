#include "SurveyJob.h"
#include "gnss/SimulatedFlight.h"

namespace {

using namespace JqDomain::Gnss;
using namespace testing;

class Flight : public SurveyJob {
protected:
    void importFlight()
    {
        import({flight.writeBase(folder.path("基站"))});
        const std::string error = Service::Import(project, {flight.writeDrone(folder.path("飞行"))},
                                                  {}, {}, {}, {}, "无人机");
        ASSERT_EQ(error, "");
        ASSERT_EQ(project.tasks.size(), 1u);
        const auto& mark = flight.base.mark.position;
        project.files[0].position = {mark.x, mark.y, mark.z};
    }

    JqTest::SimulatedFlight flight;
};

TEST_F(Flight, IsFixedThroughSlipsThatNoFlagMarks)
{
    flight.addSlips(10);
    importFlight();
    const auto result = solve();
    ASSERT_TRUE(result.success) << result.message;
    const auto errors = flight.errorsOf(result.directoryPath + "/trajectory.pos");
    EXPECT_EQ(errors.epochs, 181);
    EXPECT_GT(errors.fixed, 0.95 * errors.epochs);
    EXPECT_LT(errors.worst, 0.08);
}

} // namespace
