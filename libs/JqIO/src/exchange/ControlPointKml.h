#pragma once

#include "exchange/ExchangeRecords.h"

#include <QString>

namespace JqIO {

/// `message` gets the summary, or why there is no point.
[[nodiscard]] bool ReadKmlControlPoints(const QString& path,
                                        std::vector<JqDomain::KmlControlPoint>& points,
                                        QString& message);

/// Each point as a label with a red square and cross of about two metres on the ground.
[[nodiscard]] bool WriteControlPointKml(const std::vector<JqDomain::KmlControlPoint>& points,
                                        const QString& path, QString& message);

} // namespace JqIO
