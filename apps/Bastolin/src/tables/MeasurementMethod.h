#pragma once

#include "gnss/ObservationRecords.h"

#include <QString>

namespace DuVazuVa {

/// To which point of the antenna an observation's heights were measured.
struct MeasuredToSummary {
    int method = -1; // an AntennaHeightMethod; -1: not recognised, or the record points differ
    QString text = {};
    QString detail = {}; // several lines, for a tool tip
    bool unrecognised = false;
};

/// The AntennaHeightMethod that a stored text names, or -1.
int MeasurementMethodIndex(const QString& text);

/// Of the record points if the file has any, else of the file itself.
MeasuredToSummary DescribeMeasurementMethod(const JqDomain::Gnss::ObservationFile& file);

} // namespace DuVazuVa
