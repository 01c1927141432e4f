#pragma once

#include "coordinates/CoordinateRecords.h"
#include "tables/TableRecords.h"

#include <optional>
#include <string>

namespace JqIO {

/// Reads the first worksheet of an .xlsx file, up to 256 columns, or any other file as text
/// (TextTable.h). Cells come trimmed and without enclosing quotes. Blank rows are left out; a
/// header is a row like any other. Never throws.
class LocalTableFileRepository {
public:
    static JqDomain::TableReadResult Read(const std::string& path);
    /// A table of points from anywhere: its columns come as `ArrangePointTable` leaves them, with
    /// its notes for the user. Where points have two places, one of this kind comes first.
    static JqDomain::TableReadResult
    ReadPoints(const std::string& path,
               std::optional<JqDomain::CoordinateKind> kind = std::nullopt);
};

} // namespace JqIO
