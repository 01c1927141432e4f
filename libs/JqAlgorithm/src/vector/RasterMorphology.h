#pragma once

#include "vector/LabelRuns.h"

// Windows are squares of 2 · radius + 1 cells, clipped at the grid's edges. The filters work in
// place, on all cores, in a time that doesn't depend on the radius. All may throw `Canceled`.
namespace JqAlgorithm {

void MinFilter(HeightGrid& grid, int radius, const JqShared::CancelCallback& canceled = {});
void MaxFilter(HeightGrid& grid, int radius, const JqShared::CancelCallback& canceled = {});
void BinaryErode(MaskGrid& mask, int radius, const JqShared::CancelCallback& canceled = {});

/// Removes what is narrower than the window and keeps the shape of the rest.
void BinaryOpen(MaskGrid& mask, int radius, const JqShared::CancelCallback& canceled = {});

enum class Neighbours { Four, Eight };

/// The labels are 1 … count, in the order of their first cells.
LabelRuns LabelComponents(const MaskGrid& mask, Neighbours neighbours,
                          const JqShared::CancelCallback& canceled = {});

/// Thins to lines of one cell, here and there two (after Zhang and Suen, 1984). The outer rows and
/// columns stay.
void ThinZhangSuen(MaskGrid& mask, const JqShared::CancelCallback& canceled = {});

} // namespace JqAlgorithm
