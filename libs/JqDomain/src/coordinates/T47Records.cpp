#include "coordinates/T47Records.h"

#include "coordinates/HeightCoefficientCount.h"

#include <algorithm>
#include <ranges>

namespace JqDomain {
namespace {

T47ParameterSet Completed(T47ParameterSet set)
{
    set.modelIdentifier = T47IdentifierOf(set.model);
    set.coefficients = T47Coefficients(set);
    return set;
}

} // namespace

bool T47ParameterSet::IsUsable() const
{
    if (modelIdentifier.empty())
        return false;
    if (model == ConversionModel::FourParameter || model == ConversionModel::Cgcs2000)
        return coefficients.size() >= 4;
    if (model != ConversionModel::SevenParameter)
        return !coefficients.empty();
    if (coefficients.size() < 7)
        return false;
    if (sevenParameterSpace != SevenParameterSpace::Geocentric)
        return sevenParameterSpace == SevenParameterSpace::LegacyProjected;
    return parameters7.IsFinite() && 1 + parameters7.Km > SmallestScaleFactor &&
           std::isfinite(projectionHeight);
}

std::vector<double> T47Coefficients(const T47ParameterSet& set)
{
    if (set.model == ConversionModel::SevenParameter) {
        const auto& seven = set.parameters7;
        return {seven.CX, seven.CY, seven.CZ, seven.RX, seven.RY, seven.RZ, seven.Km};
    }
    const auto& fit = set.forward;
    std::vector list{fit.CX, fit.CY, fit.Ra, fit.Km, fit.a, fit.b, fit.c, fit.d, fit.e, fit.f};
    const bool fitsHeights = set.model == ConversionModel::FourParameter;
    list.resize(4 + (fitsHeights ? HeightCoefficientCount(fit.Type) : 0));
    return list;
}

bool ChangesHeights(const T47ParameterSet& set)
{
    return set.model == ConversionModel::SevenParameter ||
           std::ranges::any_of(T47Coefficients(set) | std::views::drop(4),
                               [](double coefficient) { return coefficient != 0; });
}

T47ParameterSet WithoutHeightFit(T47ParameterSet set)
{
    for (PlaneFitParameters* fit : {&set.forward, &set.inverse})
        *fit = {fit->CX, fit->CY, fit->Ra, fit->Km};
    return Completed(std::move(set));
}

std::string T47IdentifierOf(std::int32_t model)
{
    switch (model) {
    case ConversionModel::FourParameter:
        return T47ModelIdentifier::FourParameter;
    case ConversionModel::SevenParameter:
        return T47ModelIdentifier::SevenParameter;
    case ConversionModel::Cgcs2000:
        return T47ModelIdentifier::Cgcs2000;
    default:
        return {};
    }
}

T47ParameterSet MakeFourParameterSet(const PlaneFitParameters& forward)
{
    return Completed({.model = ConversionModel::FourParameter,
                      .forward = forward,
                      .inverse = InvertFourParameters(forward)});
}

T47ParameterSet MakeSevenParameterSet(const T47SevenParameters& forward)
{
    // The exact reverse has no Bursa form. This first-order one is for readers of the file.
    const T47SevenParameters reverse{-forward.CX, -forward.CY, -forward.CZ, -forward.RX,
                                     -forward.RY, -forward.RZ, -forward.Km};
    return Completed({.model = ConversionModel::SevenParameter,
                      .parameters7 = forward,
                      .parameters7f = reverse,
                      .sevenParameterSpace = SevenParameterSpace::Geocentric});
}

T47ParameterSet MakeCgcs2000Set()
{
    return Completed({.model = ConversionModel::Cgcs2000});
}

} // namespace JqDomain
