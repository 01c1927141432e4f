#pragma once

#include <QStringView>

#include <cmath>
#include <optional>

namespace JqShared {

/// The finite number that is the whole text, blanks aside, with a decimal point whatever the
/// locale. `FieldAs` does this for UTF-8.
inline std::optional<double> FiniteNumber(QStringView text)
{
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

} // namespace JqShared
