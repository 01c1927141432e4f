#pragma once

// Each folder adds its pages and controllers to the window in one function, a line for each.
namespace DuVazuVa {

struct GnssContext;

void JoinBaselines(GnssContext& context);
void JoinEditors(GnssContext& context);
void JoinResults(GnssContext& context);
void JoinSettings(GnssContext& context);

} // namespace DuVazuVa
