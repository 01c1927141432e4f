#pragma once

namespace DuVazuVa {

struct GnssContext;

/// Opens the antenna manager. Where a corrected antenna changes heights of the open project, the
/// user is asked whether they should follow: by themselves they keep the numbers they were made
/// with.
void EditAntennaLibrary(GnssContext& context);

/// Asks the same for a project that was closed while an antenna was corrected.
void CompareWithAntennaLibrary(GnssContext& context);

} // namespace DuVazuVa
