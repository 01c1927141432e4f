#pragma once

#include "layers/LayerId.h"
#include "pointcloud/DirectLasPointCloudData.h"
#include "pointcloud/JqcBlockStream.h"
#include "pointcloud/PointCloudData.h"

#include <set>

namespace Terrolan {

/// A loaded cloud of the planar or the projected view: a package with its stream, or LAS and LAZ
/// files in memory. The members of the other kind are null. It always has points.
struct PointCloudLayer {
    LayerId id;
    QString name;
    /// For `PointCloudLayerColor`. Projected layers are counted as they come.
    std::uint16_t colorIndex = 0;
    bool visible = true;
    std::set<std::string> fileKeys; // of the files when they were loaded
    std::string system;             // that the package or the first file declares; may be empty

    std::shared_ptr<PointCloudData> packageData;
    std::shared_ptr<JqcBlockStream> blockStream;

    std::shared_ptr<DirectLasPointCloudData> directData;
    std::shared_ptr<DeVozIO::DirectLasLodStore> directStore;

    PointDisplayArrays& data() const
    {
        return packageData ? static_cast<PointDisplayArrays&>(*packageData) : *directData;
    }
    const JqDomain::PointCloudBounds& bounds() const { return data().bounds(); }
    osg::Vec3d origin() const { return data().displayOrigin(); }
    /// The package, or the first LAS file.
    QString sourcePath() const
    {
        return packageData ? packageData->sourcePath()
                           : QString::fromStdString(directStore->Sources().front());
    }
    /// The streamed or the resident blocks.
    osg::Group* rootNode() const
    {
        return blockStream ? blockStream->rootNode() : directData->residentRoot();
    }
};

} // namespace Terrolan
