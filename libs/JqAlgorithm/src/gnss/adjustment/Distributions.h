#pragma once

// Critical values for the tests of an adjustment. No state: any thread may call them.
namespace JqAlgorithm::Gnss {

/// The continued-fraction factor of the regularized incomplete beta function I_x(a, b).
double BetaContinuedFraction(double a, double b, double x);

/// The regularized lower incomplete gamma function.
double RegularizedGammaP(double a, double x);

/// The value that a χ² variable stays below with the given probability.
double ChiSquareQuantile(double probability, int degreesOfFreedom);

/// The value that the size of a Student variable exceeds with probability alpha.
double StudentCriticalValue(int degreesOfFreedom, double alpha);

/// The value that one studentized residual exceeds with probability alpha / testedComponents.
double TauCriticalValue(int degreesOfFreedom, int testedComponents, double alpha);

} // namespace JqAlgorithm::Gnss
