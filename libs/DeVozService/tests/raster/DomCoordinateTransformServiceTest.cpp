#include "raster/DomCoordinateTransformService.h"

#include "TestFiles.h"

#include <gmock/gmock.h>

using namespace JqTest;

TEST(DomCoordinateTransformService, ReadsTheT47FileUnlessTheRequestHasItsParameters)
{
    const TempFolder folder;
    const struct {
        QString file;
        bool loaded, applied;
        const char* message;
    } cases[] = {
        {SamplePath("Drusket/site.t47"), false, true, "DOM 坐标转换完成"},
        {folder.path("missing.t47"), true, true, "DOM 坐标转换完成"},
        {"", false, false, "DOM 文件复制完成（未应用 T47 坐标转换）"},
        {folder.write("bad.t47", "[T47]\nModel=x\n"), false, false, "T47 参数文件内容无效"},
    };
    for (const auto& c : cases) {
        const auto result = DeVozService::DomCoordinateTransformService::Transform(
            {.inputPath = SamplePath("Drusket/dem.tif").toStdString(),
             .outputPath = folder.utf8Path("out.tif"),
             .t47FilePath = c.file.toStdString(),
             .parameters = JqDomain::MakeFourParameterSet({}),
             .parametersLoaded = c.loaded,
             .source = {117},
             .overwrite = true},
            {}, {});
        EXPECT_THAT(result.message, testing::StartsWith(c.message));
        EXPECT_EQ(result.t47Applied, c.applied);
        EXPECT_EQ(result.outputPath, folder.utf8Path("out.tif"));
    }
}
