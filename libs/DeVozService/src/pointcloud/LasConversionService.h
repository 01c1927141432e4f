#pragma once

#include "jobs/Progress.h"
#include "pointcloud/LasConversionRecords.h"

#include <QStringList>

namespace DeVozService {

/// Carries a LAS or LAZ file through a T47 set into a LAS file. Only coordinates, extent and offset
/// change, and the declared coordinate system where it no longer holds. One point that fails fails
/// the file, and an earlier output stays whole. The result's message sums up and names
/// the reason.
class LasConversionService {
public:
    /// Throws for a file that can't be read.
    static std::string DeclaredSystem(const std::string& path);

    static JqDomain::LasConversionResult Convert(const JqDomain::LasConversionRequest& request,
                                                 const JqDomain::LasConversionListener& listener,
                                                 const JqShared::CancelCallback& canceled);
};

/// "a.b.laz" gives "a.b_T.las" in the folder.
QString ConvertedLasPath(const QString& input, const QString& outputFolder);

/// An output that would replace an input or another output, whatever the letter case; or empty.
QString FindClashingOutput(const QStringList& inputs, const QString& outputFolder);

/// The outputs that are there already.
QStringList FindReplacedOutputs(const QStringList& inputs, const QString& outputFolder);

} // namespace DeVozService
