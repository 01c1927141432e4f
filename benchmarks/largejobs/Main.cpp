// How long the windows of Bastolin and of the hub stand still during large jobs, and how long it
// takes to cancel these, or to close the window in their midst.
#include "LargeJob.h"
#include "app/SuiteApplication.h"

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    const RoVuzizUi::SuiteApplication application(argc, argv);
    JqBenchmark::AddBaselineJobs();
    JqBenchmark::AddNetworkJobs();
    JqBenchmark::AddPhotoJobs();
    JqBenchmark::AddRoadJobs();
    benchmark::RunSpecifiedBenchmarks();
}
