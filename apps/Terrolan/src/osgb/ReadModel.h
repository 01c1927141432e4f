#pragma once

#include "jobs/Progress.h"
#include "osgb/IndexedModel.h"

#include <QString>
#include <osg/Node>

#include <functional>
#include <optional>

namespace Terrolan {

/// An oblique model whose root tiles have been read, but are in no view yet.
struct [[nodiscard]] ReadModel {
    bool success = false;
    bool canceled = false;
    std::string message;
    std::optional<IndexedModel> model; ///< always there after a success
    /// One for each of the model's root tiles; null where it can't be read.
    std::vector<osg::ref_ptr<osg::Node>> tiles;
};

/// May throw.
using FindModel = std::function<IndexedModel(const JqShared::CancelCallback& canceled)>;

/// The long part of a load, for any thread.
ReadModel ReadObliqueModel(const FindModel& findModel, const JqShared::ProgressCallback& progress,
                           const JqShared::CancelCallback& canceled);

/// Says how many of its root tiles can't be read; empty for a whole model.
QString NoteOfLostTiles(const ReadModel& read);

} // namespace Terrolan
