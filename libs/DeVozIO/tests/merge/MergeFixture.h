#pragma once

#include "TestFiles.h"
#include "merge/MadeUpFlight.h"
#include "merge/PointCloudMergeProcessor.h"

#include <gmock/gmock.h>

class MergeFixture : public testing::Test {
protected:
    using Processor = DeVozIO::PointCloudMergeProcessor;

    /// Of all files in the folder.
    JqDomain::PointCloudMergeDiscoveryResult Discover() const
    {
        JqDomain::PointCloudMergeDiscoveryRequest found;
        for (const QString& name : folder.files())
            (name.endsWith(".out") ? found.sbetPaths : found.pointCloudPaths)
                .push_back(folder.utf8Path(name));
        return Processor::DiscoverSources(found);
    }

    JqTest::TempFolder folder;
};
