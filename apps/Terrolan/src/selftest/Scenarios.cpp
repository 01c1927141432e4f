#include "selftest/Scenarios.h"

namespace Terrolan {

void runChosenScenario(const SelfTestRun&)
{
    ThrowRuntimeError("此版本不含点云图层自检。");
}

} // namespace Terrolan
