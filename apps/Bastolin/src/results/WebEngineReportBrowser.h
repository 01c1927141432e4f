#pragma once

namespace DuVazuVa {

struct GnssContext;

/// Keeps the browser from delaying the program's start. Call it before the application is made.
void PrepareReportBrowser();

/// Gives the window's report view Qt WebEngine as its browser. It starts behind the window once
/// there are baselines, or with the first report.
void InstallReportBrowser(GnssContext& context);

} // namespace DuVazuVa
