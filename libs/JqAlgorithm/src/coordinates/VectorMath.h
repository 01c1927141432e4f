#pragma once

#include "AngleUnits.h"

#include <array>
#include <cmath>
#include <cstddef>
#include <limits>
#include <numbers>

// Elementary functions for loops over whole columns. They are Taylor polynomials without calls or
// branches, so the compiler can compute several points with each instruction. Within the stated
// ranges they are good to a few units of the last place; outside they are meaningless.
// Files that use them are listed in the library's CMakeLists.txt, which switches vectorising on.

/// A function with such a loop exists once for each processor generation; the loader chooses.
#if defined(__x86_64__)
#define JQ_COLUMN_LOOP __attribute__((target_clones("avx512f", "fma", "default")))
#else
#define JQ_COLUMN_LOOP
#endif

/// What such a loop calls must become part of it.
#define JQ_INLINE [[gnu::always_inline]] inline

namespace JqAlgorithm::VectorMath {

inline constexpr double Pi = std::numbers::pi;
inline constexpr double NotANumber = std::numeric_limits<double>::quiet_NaN();

/// Σ cₖ·xᵏ, as two interleaved Horner schemes that the processor runs side by side.
template <std::size_t Terms>
JQ_INLINE double Polynomial(const std::array<double, Terms>& c, double x)
{
    static_assert(Terms % 2 == 0);
    const double square = x * x;
    double even = c[Terms - 2];
    double odd = c[Terms - 1];
#pragma GCC unroll 16
    for (std::size_t k = Terms - 2; k > 0; k -= 2) {
        even = even * square + c[k - 2];
        odd = odd * square + c[k - 1];
    }
    return even + odd * x;
}

/// 1/first!, 1/(first + 2)!, … for `first` 0 or 1.
template <std::size_t Terms>
constexpr std::array<double, Terms> InverseFactorials(int first)
{
    std::array<double, Terms> c{1};
    for (std::size_t k = 1; k < Terms; ++k)
        c[k] = c[k - 1] / static_cast<double>((2 * k + first - 1) * (2 * k + first));
    return c;
}

/// 1, 1/3, 1/5, …
template <std::size_t Terms>
constexpr std::array<double, Terms> InverseOddNumbers()
{
    std::array<double, Terms> c{};
    for (std::size_t k = 0; k < Terms; ++k)
        c[k] = 1 / static_cast<double>(2 * k + 1);
    return c;
}

struct SinCos {
    double sin;
    double cos;
};

/// Terms that an argument needs for full precision.
inline constexpr std::size_t UpToQuarterTurn = 12; ///< |x| ≤ π/2
inline constexpr std::size_t UpToZoneWidth = 6;    ///< |x| ≤ 0.11
inline constexpr std::size_t UpToFlattening = 4;   ///< |x| ≤ 0.01

template <std::size_t Terms>
JQ_INLINE SinCos Circular(double x)
{
    constexpr auto odd = InverseFactorials<Terms>(1);
    constexpr auto even = InverseFactorials<Terms>(0);
    return {x * Polynomial(odd, -x * x), Polynomial(even, -x * x)};
}

/// sinh and cosh.
template <std::size_t Terms>
JQ_INLINE SinCos Hyperbolic(double x)
{
    constexpr auto odd = InverseFactorials<Terms>(1);
    constexpr auto even = InverseFactorials<Terms>(0);
    return {x * Polynomial(odd, x * x), Polynomial(even, x * x)};
}

/// The error is below |x|^(2·Terms + 1).
template <std::size_t Terms>
JQ_INLINE double SmallAtan(double x)
{
    constexpr auto c = InverseOddNumbers<Terms>();
    return x * Polynomial(c, -x * x);
}

/// The error is below |x|^(2·Terms + 1).
template <std::size_t Terms>
JQ_INLINE double SmallAtanh(double x)
{
    constexpr auto c = InverseOddNumbers<Terms>();
    return x * Polynomial(c, x * x);
}

/// Sine and cosine of twice the angle.
JQ_INLINE SinCos Doubled(SinCos angle)
{
    return {2 * angle.sin * angle.cos, (angle.cos - angle.sin) * (angle.cos + angle.sin)};
}

/// The same direction within ±180°.
JQ_INLINE double WrapDegrees(double degrees)
{
    return degrees - 360 * std::nearbyint(degrees * (1.0 / 360));
}

/// For any angle in degrees.
JQ_INLINE SinCos CircularOfDegrees(double degrees)
{
    return Doubled(Circular<UpToQuarterTurn>(WrapDegrees(degrees) * (RadiansPerDegree / 2)));
}

/// For any arguments; 0 for the origin.
JQ_INLINE double Atan2(double y, double x)
{
    const bool steep = std::abs(y) > std::abs(x);
    const double small = std::abs(steep ? x : y);
    const double large = std::abs(steep ? y : x);
    // Measured from the diagonal where that is nearer, the tangent stays below tan 22.5°.
    const bool diagonal = small > (std::numbers::sqrt2 - 1) * large;
    const double rise = diagonal ? small - large : small;
    const double run = diagonal ? small + large : large;
    const double octant = SmallAtan<20>(rise / (run == 0 ? 1 : run)) + (diagonal ? Pi / 4 : 0);
    const double quadrant = steep ? Pi / 2 - octant : octant;
    return std::copysign(x < 0 ? Pi - quadrant : quadrant, y);
}

} // namespace JqAlgorithm::VectorMath
