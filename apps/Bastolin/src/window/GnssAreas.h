#pragma once

// Each folder adds its pages and controllers to the window in one function, a line for each.
namespace DuVazuVa {

struct GnssContext;

void joinBaselines(GnssContext& context);
void joinEditors(GnssContext& context);
void joinResults(GnssContext& context);
void joinSettings(GnssContext& context);

} // namespace DuVazuVa
