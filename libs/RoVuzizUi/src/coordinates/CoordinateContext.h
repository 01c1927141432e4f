#pragma once

#include "coordinates/ParameterJobs.h"
#include "coordinates/ParameterPanel.h"
#include "forms/LogPane.h"
#include "tables/TableRecords.h"
#include "text/Utf8.h"

namespace RoVuzizUi {

/// What all pages and controllers of one coordinate window share. `CoordinatePage` owns it all.
struct CoordinateContext {
    ParameterPanel& panel;
    LogPane& log;

    void report(const JqDomain::TableNotes& notes) const
    {
        if (!notes.columns.empty())
            log.appendLog(ToQString(notes.columns));
        if (!notes.doubt.empty())
            log.appendWarning(ToQString(notes.doubt));
    }
};

} // namespace RoVuzizUi
