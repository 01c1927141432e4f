#pragma once

namespace DuVazuVa {

struct GnssContext;

/// Gives the window's report view Qt WebEngine as its browser. Call it before the window is first
/// shown: later, Qt may have to make the native window anew. The browser's processes start only
/// when the report is first looked at.
void InstallReportBrowser(GnssContext& context);

} // namespace DuVazuVa
