#include "SelfTestProgram.h"
#include "pointcloud/TestCloud.h"
#include "raster/TestRaster.h"

#include <QDir>

using namespace JqTest;
using testing::ContainsRegex;

namespace {

const QString Path = "JQ_RASTER_PATH_TEST";
const QString Refinement = "JQ_RASTER_REFINEMENT_TEST";

class RasterScenarios : public SelfTestProgram {
protected:
    QString writeOrthophoto(int side) const
    {
        const QString path = folder.path("测区 正射影像.tif");
        TestRaster{.width = side, .height = side, .value = Landscape}.Write(path.toStdString());
        return path;
    }
};

} // namespace

TEST_F(RasterScenarios, AnOrthophotoWithAChineseNameShowsAFirstPicture)
{
    EXPECT_EQ(selfTest({Path}, {writeOrthophoto(300)}), "PASS\n");
    EXPECT_FALSE(QFile::exists(folder.path("report.details.txt")));
}

TEST_F(RasterScenarios, ALargeOrthophotoIsRefinedToItsOwnPixels)
{
    ASSERT_EQ(selfTest({Path, Refinement}, {writeOrthophoto(4096)}), "PASS\n")
        << sideFile(".details.txt");
    EXPECT_THAT(sideFile(".details.txt"),
                ContainsRegex("^overview=[0-9x]+\n(replacement=[0-9x]+\n)+"
                              "replacements_during_motion=[1-9][0-9]*\n(replacement=[0-9x]+\n)*"
                              "final=[0-9x]+ meters_per_pixel=0\\.5\n"
                              "matched_rgb_samples=[1-9][0-9]{2,} exact=1\n$"));
}

TEST_F(RasterScenarios, BadFilesFailWithTheStepThatTheyStop)
{
    EXPECT_EQ(selfTest({Path}, {folder.write("文字.tif", "no raster")}), "中文 TIFF 二维加载失败");

    const QString raster = writeOrthophoto(300);
    QDir(folder.path()).mkdir("report.details.txt");
    EXPECT_EQ(selfTest({Path, Refinement}, {raster}), "无法写入细节验证记录");

    QFile::resize(raster, 100'000); // the header stays, most rows go
    EXPECT_EQ(selfTest({Path}, {raster}), "中文 TIFF 首屏纹理未就绪");
}

TEST_F(RasterScenarios, NewSuffixesLoadOldOnesAreRefusedAndNothingIsLeftBehind)
{
    const TempFolder temporary;
    const QStringList switches = {"JQ_FORMAT_EXTENSION_TEST", "TMPDIR=" + temporary.path()};
    WriteCloud(folder.utf8Path("测区.las"), {.count = 1000});
    EXPECT_EQ(selfTest(switches, {folder.path("测区.las")}), "PASS\n");
    EXPECT_THAT(selfTest(switches, {folder.write("文字.las", "no cloud")}),
                testing::HasSubstr("文字.las"));
    EXPECT_EQ(temporary.files(), QStringList());
}
