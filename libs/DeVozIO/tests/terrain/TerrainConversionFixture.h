#pragma once

#include "GdalDataset.h"
#include "TestFiles.h"
#include "raster/TestRaster.h"
#include "terrain/LocalTerrainPackageConverter.h"

#include <gmock/gmock.h>

class TerrainConversionFixture : public testing::Test {
protected:
    TerrainConversionFixture()
    {
        request.sourceTifPath = folder.utf8Path("测区.tif");
        request.targetPath = folder.utf8Path("测区.jdem");
        request.overwriteExisting = true;
    }

    JqDomain::TifToJqtConversionResult Convert(JqDomain::TerrainProgressCallback progress = {},
                                               JqShared::CancelCallback canceled = {}) const
    {
        return DeVozIO::LocalTerrainPackageConverter::ConvertTifToJqt(request, progress, canceled);
    }

    /// Cancels at the first report of this stage.
    JqDomain::TifToJqtConversionResult CancelIn(JqDomain::TerrainConversionStage wanted) const
    {
        std::atomic<bool> stop = false;
        return Convert(
            [&](int, auto stage, const auto&, int, int) { stop = stop || stage == wanted; },
            [&] { return stop.load(); });
    }

    void PutOldTarget() const { folder.write("测区.jdem", "old"); }

    void ExpectOldTargetAndNoLitter() const
    {
        EXPECT_TRUE(folder.read("测区.jdem") == "old");
        EXPECT_THAT(folder.files().filter("tmp"), testing::IsEmpty());
    }

    JqTest::TempFolder folder;
    JqDomain::TifToJqtConversionRequest request;
    JqTest::TestRaster raster{.width = 700,
                              .height = 600,
                              .bands = 1,
                              .type = GDT_Float32,
                              .geoTransform = {560000, 2, 0, 3400000, 0, -2},
                              .noData = -9999,
                              .value = JqTest::Landscape};
};
