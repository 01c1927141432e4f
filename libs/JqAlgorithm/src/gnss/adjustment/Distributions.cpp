#include "gnss/adjustment/Distributions.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace JqAlgorithm::Gnss {
namespace {

constexpr double Tiny = 1e-300;
constexpr double Tolerance = 3e-14;
constexpr int MaxIterations = 20000;

// std::lgamma writes the sign to a global variable, and adjustments run on several threads.
double LogGamma(double x)
{
    int sign = 0;
    return ::lgamma_r(x, &sign);
}

double AwayFromZero(double value)
{
    if (std::abs(value) >= Tiny)
        return value;
    return value < 0 ? -Tiny : Tiny;
}

/// A continued fraction 1 / (first + a₁ / (b₁ + a₂ / (b₂ + …))) by the modified Lentz method.
class ContinuedFraction {
public:
    ContinuedFraction(double first, double startRatio)
        : m_c(startRatio), m_d(1 / AwayFromZero(first)), m_value(m_d)
    {
    }

    /// True when the term no longer changes the value.
    bool Add(double a, double b)
    {
        m_d = 1 / AwayFromZero(b + a * m_d);
        m_c = AwayFromZero(b + a / m_c);
        m_value *= m_d * m_c;
        return std::abs(m_d * m_c - 1) <= Tolerance;
    }

    double Value() const { return m_value; }

private:
    double m_c;
    double m_d;
    double m_value;
};

/// Where in [0, high] the monotone condition turns true.
template <class Condition>
double Bisect(double high, Condition isBeyond)
{
    double low = 0;
    for (int step = 0; step < 100; ++step) {
        const double middle = (low + high) / 2;
        (isBeyond(middle) ? high : low) = middle;
    }
    return (low + high) / 2;
}

/// I_t(h, ½).
double BetaTail(double h, double t)
{
    if (t <= 0 || t >= 1)
        return t <= 0 ? 0 : 1;
    const double front = std::exp(LogGamma(h + 0.5) - LogGamma(h) - LogGamma(0.5) +
                                  h * std::log(t) + 0.5 * std::log1p(-t));
    const double tail = t < (h + 1) / (h + 2.5)
                            ? front * BetaContinuedFraction(h, 0.5, t) / h
                            : 1 - 2 * front * BetaContinuedFraction(0.5, h, 1 - t);
    return std::clamp(tail, 0.0, 1.0);
}

/// The share of one squared normal variable in the sum of 1 + `others` that it exceeds with
/// probability alpha. It follows a beta distribution with the parameters ½ and others / 2.
double CriticalShare(int others, double alpha)
{
    return Bisect(1, [&](double share) { return BetaTail(others / 2.0, 1 - share) <= alpha; });
}

} // namespace

double BetaContinuedFraction(double a, double b, double x)
{
    ContinuedFraction fraction(1 - (a + b) * x / (a + 1), 1);
    for (int m = 1; m <= MaxIterations; ++m) {
        const double even = a + 2 * m;
        fraction.Add(m * (b - m) * x / ((even - 1) * even), 1);
        if (fraction.Add(-(a + m) * (a + b + m) * x / (even * (even + 1)), 1))
            return fraction.Value();
    }
    throw std::runtime_error("统计 beta 分布计算未收敛");
}

double RegularizedGammaP(double a, double x)
{
    if (x <= 0)
        return 0;
    const double front = std::exp(a * std::log(x) - x - LogGamma(a));
    if (x < a + 1) {
        double term = 1 / a;
        double sum = term;
        for (int k = 1; k <= MaxIterations; ++k) {
            term *= x / (a + k);
            sum += term;
            if (std::abs(term) <= std::abs(sum) * Tolerance)
                return std::clamp(sum * front, 0.0, 1.0);
        }
    } else {
        ContinuedFraction fraction(x + 1 - a, 1 / Tiny);
        for (int k = 1; k <= MaxIterations; ++k) {
            if (fraction.Add(-k * (k - a), x + 1 - a + 2 * k))
                return std::clamp(1 - fraction.Value() * front, 0.0, 1.0);
        }
    }
    throw std::runtime_error("统计分布计算未收敛");
}

double ChiSquareQuantile(double probability, int degreesOfFreedom)
{
    if (!(probability > 0 && probability < 1 && degreesOfFreedom > 0))
        throw std::invalid_argument("χ² 分位数参数无效");
    const auto isBeyond = [&](double value) {
        return RegularizedGammaP(degreesOfFreedom / 2.0, value / 2) >= probability;
    };
    double high = degreesOfFreedom;
    while (!isBeyond(high))
        high *= 2;
    return Bisect(high, isBeyond);
}

double StudentCriticalValue(int degreesOfFreedom, double alpha)
{
    if (!(degreesOfFreedom > 0 && alpha > 0 && alpha < 1))
        throw std::invalid_argument("t 检验参数无效");
    const double share = CriticalShare(degreesOfFreedom, alpha);
    return std::sqrt(degreesOfFreedom * share / (1 - share));
}

double TauCriticalValue(int degreesOfFreedom, int testedComponents, double alpha)
{
    if (!(degreesOfFreedom > 1 && testedComponents > 0 && alpha > 0 && alpha < 1))
        throw std::invalid_argument("Tau 检验参数无效");
    return std::sqrt(degreesOfFreedom *
                     CriticalShare(degreesOfFreedom - 1, alpha / testedComponents));
}

} // namespace JqAlgorithm::Gnss
