#pragma once

#include "osgb/OsgbRecords.h"

#include <QLockFile>
#include <QStringList>

// The folder into which a model is converted. Failures are thrown with the user's text.
namespace DeVozService {

/// Where the copy of one of the model's files goes.
QString OutputPathOf(const QString& input, const JqDomain::OsgbTransformRequest& request);
QString OutputMetadataPath(const JqDomain::OsgbTransformRequest& request);

/// The model's files that are copied as they are. JSON files are indexes that hold the old
/// coordinates, and so do further copies of the metadata: they stay behind.
QStringList FindAuxiliaryFiles(const JqDomain::OsgbTransformRequest& request);

/// What the conversion would take away from its output folder: an earlier result with all its
/// tiles, and files of the same names as the model's own. Throws when the output would get into
/// the input, or when the model there is no result of a conversion, for nobody could make it again.
QStringList FindReplacedFiles(const JqDomain::OsgbTransformRequest& request);

/// One run at a time writes into a folder. What an earlier one left when it was killed goes.
class OutputFolderLock {
public:
    explicit OutputFolderLock(const QString& folder);

private:
    QLockFile m_lock;
};

/// For QTemporaryDir: a place in the output folder for a model that isn't whole yet.
QString PendingFolderTemplate(const QString& folder);

/// Moves the finished model of `from` to where `to` wants it and removes the replaced files. After
/// a failure all is as before.
void SwapInModel(const JqDomain::OsgbTransformRequest& from,
                 const JqDomain::OsgbTransformRequest& to, const QStringList& replaced);

} // namespace DeVozService
