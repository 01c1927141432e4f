#pragma once

class QLineEdit;

namespace RoVuzizUi {

/// A field that takes an eastern meridian as "117:00:00.00000E" and starts at zero, which
/// stands for "not set".
QLineEdit* MakeCentralMeridianEdit();

} // namespace RoVuzizUi
