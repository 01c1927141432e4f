#pragma once

#include "gnss/GnssValues.h"

#include <cmath>
#include <optional>

// Arithmetic on single points and their 3 × 3 matrices, so that only the large systems need a
// matrix library.
namespace JqAlgorithm::Gnss {

using JqDomain::Gnss::Covariance;
using JqDomain::Gnss::Triple;

/// Indexed [row][column].
using Matrix3 = std::array<Triple, 3>;

inline constexpr Matrix3 IdentityMatrix3{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

inline Triple operator+(const Triple& a, const Triple& b)
{
    return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}

inline Triple operator-(const Triple& a, const Triple& b)
{
    return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}

inline Triple operator*(double factor, const Triple& a)
{
    return {factor * a[0], factor * a[1], factor * a[2]};
}

inline double Dot(const Triple& a, const Triple& b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

inline double Length(const Triple& a)
{
    return std::sqrt(Dot(a, a));
}

template <std::size_t Size>
bool AllFinite(const std::array<double, Size>& values)
{
    for (const double value : values) {
        if (!std::isfinite(value))
            return false;
    }
    return true;
}

inline Matrix3 operator+(const Matrix3& a, const Matrix3& b)
{
    return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}

inline Matrix3 operator-(const Matrix3& a, const Matrix3& b)
{
    return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}

inline Matrix3 operator*(double factor, const Matrix3& a)
{
    return {factor * a[0], factor * a[1], factor * a[2]};
}

inline Triple operator*(const Matrix3& a, const Triple& v)
{
    return {Dot(a[0], v), Dot(a[1], v), Dot(a[2], v)};
}

inline Matrix3 Transposed(const Matrix3& a)
{
    return {
        {{a[0][0], a[1][0], a[2][0]}, {a[0][1], a[1][1], a[2][1]}, {a[0][2], a[1][2], a[2][2]}}};
}

inline Matrix3 operator*(const Matrix3& a, const Matrix3& b)
{
    const Matrix3 columns = Transposed(b);
    return {columns * a[0], columns * a[1], columns * a[2]};
}

inline Triple Diagonal(const Matrix3& a)
{
    return {a[0][0], a[1][1], a[2][2]};
}

inline Matrix3 SymmetricMatrix(const Covariance& c)
{
    return {{{c[0], c[1], c[2]}, {c[1], c[3], c[4]}, {c[2], c[4], c[5]}}};
}

inline Covariance UpperTriangle(const Matrix3& a)
{
    return {a[0][0], a[0][1], a[0][2], a[1][1], a[1][2], a[2][2]};
}

/// The inverse of the covariance's Cholesky factor: it turns an observation into three of unit
/// variance. Nothing when the covariance is not positive definite.
inline std::optional<Matrix3> WhiteningMatrix(const Covariance& c)
{
    const double l00 = std::sqrt(c[0]);
    const double l10 = c[1] / l00;
    const double l20 = c[2] / l00;
    const double l11 = std::sqrt(c[3] - l10 * l10);
    const double l21 = (c[4] - l20 * l10) / l11;
    const double l22 = std::sqrt(c[5] - l20 * l20 - l21 * l21);
    if (!(l00 > 0 && l11 > 0 && l22 > 0))
        return std::nullopt;
    Matrix3 w;
    w[0] = {1 / l00, 0, 0};
    w[1] = (1 / l11) * (IdentityMatrix3[1] - l10 * w[0]);
    w[2] = (1 / l22) * (IdentityMatrix3[2] - l20 * w[0] - l21 * w[1]);
    return w;
}

} // namespace JqAlgorithm::Gnss
