#pragma once

#include "FileWriteResult.h"
#include "exchange/ExchangeRecords.h"

#include <QStringList>

namespace JqIO {

/// Name, latitude, longitude and height as they are exported. The height stays the text that was
/// read.
QStringList ConvertedCells(const JqDomain::BatchAngleRow& row, JqDomain::AngleNotation notation);

/// A workbook or comma-separated text, by the path's suffix.
JqDomain::FileWriteResult WriteBatchAngles(const QString& path,
                                           const std::vector<JqDomain::BatchAngleRow>& rows,
                                           JqDomain::AngleNotation notation);

} // namespace JqIO
