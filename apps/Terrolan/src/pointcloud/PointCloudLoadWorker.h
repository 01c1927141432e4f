#pragma once

#include "pointcloud/PointCloudLayer.h"

namespace Terrolan {

struct [[nodiscard]] PointCloudLoadResult {
    bool success = false;
    bool canceled = false;
    QString message;
    /// What the user should know of a cloud that was loaded.
    QStringList remarks;
    /// A new one has no id, name and stream: those are the window's to give.
    std::shared_ptr<PointCloudLayer> layer;
};

/// The long part of loading a cloud. It fills new objects only, so any thread may run it.
struct PointCloudLoadWorker {
    /// One .jlas, or LAS and LAZ files, which are read into memory.
    QStringList sources;
    /// Is the result if it shows these sources as they are now; may be null.
    std::shared_ptr<PointCloudLayer> shown;
    int colorMode = JqAlgorithm::TrueColor;
    /// Also gives a package view arrays for its whole extent.
    bool withWholeView = false;

    PointCloudLoadResult run(const JqShared::ProgressCallback& progress,
                             const JqShared::CancelCallback& canceled) const;
};

} // namespace Terrolan
