#pragma once

#include "exchange/ExchangeRecords.h"

#include <QString>

namespace JqIO {

/// `message` gets the summary, or why there is no point; `doubt` what may have been meant
/// otherwise.
[[nodiscard]] std::vector<JqDomain::KmlControlPoint>
ReadKmlControlPoints(const QString& path, QString& message, QString& doubt);

/// Each point as a label with a red square and cross of about two metres on the ground.
[[nodiscard]] bool WriteControlPointKml(const std::vector<JqDomain::KmlControlPoint>& points,
                                        const QString& path, QString& message);

} // namespace JqIO
