#pragma once

#include "coordinates/T47Records.h"

// How a T47 set is presented to the user.
namespace JqAlgorithm {

/// The model's name and the seven values; geocentric ones in metres, arc-seconds and ppm.
std::string DescribeSevenParameterModel(const JqDomain::T47ParameterSet& set);

/// One line "name=value" a coefficient, or the sentence that there are no parameters yet.
std::string FormatParameterSummary(const JqDomain::T47ParameterSet& set);

/// The set's entry in the list of models: the number of its `T47CalculationMethod`.
int ModelIndexOf(const JqDomain::T47ParameterSet& set);

/// Its entry in the list of height fits: the `HeightFittingType` that its coefficients show.
int HeightFittingIndexOf(const JqDomain::T47ParameterSet& set);

/// The sentence for a calculation with too few points; empty when there are enough.
std::string ControlPointShortageMessage(JqDomain::T47CalculationMethod method,
                                        std::int32_t heightFittingType, std::size_t count);

/// A failure text of the T47 service, followed by its likely cause where it is only a code word.
std::string ExplainT47Failure(const std::string& message);

} // namespace JqAlgorithm
