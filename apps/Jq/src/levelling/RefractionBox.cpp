#include "levelling/RefractionBox.h"

namespace Jq {

RefractionBox::RefractionBox(double coefficient, QWidget* parent) : QComboBox(parent)
{
    addItem("不改正");
    addItem("0.14", 0.14);
    addItem("0.20", 0.20);
    setCurrentIndex(findData(coefficient));
}

JqDomain::TriangleHeightCorrection RefractionBox::correction() const
{
    if (!isEnabled() || !currentData().isValid())
        return {};
    return {.applyCurvatureRefraction = true, .refractionCoefficient = currentData().toDouble()};
}

} // namespace Jq
