#include "Errors.h"
#include "Steps.h"
#include "coordinates/PelorinFixture.h"

namespace JqTest {
namespace {

class PelorinStep : public Step<PelorinFixture> {
public:
    void convert(const QString& t47, const QString& points, const QString& results)
    {
        runWithFile("导入参数", t47);
        runWithFile("导入计算点", points);
        run("坐标计算");
        const std::string log = takeLog();
        Require(log.find("失败") == log.npos, "Pelorin says: " + log);
        runWithFile("保存计算点", results);
    }
};

} // namespace

void ConvertInPelorin(const QString& t47, const QString& points, const QString& results)
{
    PelorinStep().convert(t47, points, results);
}

} // namespace JqTest
