#include "foundation/dMatrix.h"

#include <algorithm>
#include <cmath>

namespace kerv {
namespace {

void AddScaled(double* target, const double* source, double factor, std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i)
        target[i] += factor * source[i];
}

void Divide(double* target, double divisor, std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i)
        target[i] /= divisor;
}

std::size_t ElementCount(std::size_t rows, std::size_t cols)
{
    std::size_t count = 0;
    if (__builtin_mul_overflow(rows, cols, &count))
        throw std::bad_array_new_length();
    return count;
}

} // namespace

dMatrix::dMatrix(std::size_t rows, std::size_t cols)
    : m_rows(rows), m_cols(cols), m_data(ElementCount(rows, cols))
{
}

dMatrix::dMatrix(std::size_t rows, std::size_t cols, std::initializer_list<double> elements)
    : m_rows(rows), m_cols(cols), m_data(elements)
{
    if (m_data.size() != ElementCount(rows, cols))
        ThrowOutOfRange();
}

void dMatrix::ThrowOutOfRange()
{
    throw matrix_error("dMatrix::operator(): Index out of range!");
}

dMatrix& dMatrix::operator+=(const dMatrix& other)
{
    if (m_rows != other.m_rows || m_cols != other.m_cols)
        throw matrix_error("dMatrix::operator+= : Inconsistent matrix sizes in addition!");
    AddScaled(m_data.data(), other.m_data.data(), 1, m_data.size());
    return *this;
}

dMatrix& dMatrix::operator-=(const dMatrix& other)
{
    if (m_rows != other.m_rows || m_cols != other.m_cols)
        throw matrix_error("dMatrix::operator-= : Inconsistent matrix sizes in subtraction!");
    AddScaled(m_data.data(), other.m_data.data(), -1, m_data.size());
    return *this;
}

dMatrix& dMatrix::operator*=(double factor)
{
    for (double& element : m_data)
        element *= factor;
    return *this;
}

dMatrix dMatrix::Transposed() const
{
    dMatrix result(m_cols, m_rows);
    for (std::size_t i = 0; i < m_rows; ++i) {
        for (std::size_t j = 0; j < m_cols; ++j)
            result.Row(j)[i] = Row(i)[j];
    }
    return result;
}

dMatrix dMatrix::SubMatrix(std::size_t row, std::size_t col, std::size_t rows,
                           std::size_t cols) const
{
    dMatrix result(rows, cols);
    for (std::size_t i = 0; i < rows; ++i) {
        for (std::size_t j = 0; j < cols; ++j)
            result.Row(i)[j] = (*this)(row + i, col + j);
    }
    return result;
}

void dMatrix::SetSubMatrix(std::size_t row, std::size_t col, const dMatrix& block)
{
    if (row + block.m_rows > m_rows || col + block.m_cols > m_cols)
        ThrowOutOfRange();
    for (std::size_t i = 0; i < block.m_rows; ++i)
        std::copy_n(block.Row(i), block.m_cols, Row(row + i) + col);
}

dMatrix dMatrix::SelectRows(std::span<const int> rows) const
{
    dMatrix result(rows.size(), m_cols);
    for (std::size_t i = 0; i < rows.size(); ++i)
        result.SetSubMatrix(i, 0, SubMatrix(rows[i], 0, 1, m_cols));
    return result;
}

void dMatrix::SetIdentity()
{
    m_rows = m_cols = std::min(m_rows, m_cols);
    m_data.assign(m_rows * m_cols, 0);
    for (std::size_t i = 0; i < m_rows; ++i)
        Row(i)[i] = 1;
}

std::size_t dMatrix::PivotRow(std::size_t col) const
{
    std::size_t best = col;
    for (std::size_t row = col + 1; row < m_rows; ++row) {
        if (std::abs(Row(row)[col]) > std::abs(Row(best)[col]))
            best = row;
    }
    if (Row(best)[col] == 0)
        throw matrix_error("dMatrix::operator!: Inversion of a singular matrix");
    return best;
}

dMatrix operator+(dMatrix a, const dMatrix& b)
{
    a += b;
    return a;
}

dMatrix operator-(dMatrix a, const dMatrix& b)
{
    a -= b;
    return a;
}

dMatrix operator*(const dMatrix& a, const dMatrix& b)
{
    if (a.Cols() != b.Rows())
        throw matrix_error("dMatrix::operator*= : Inconsistent matrix sizes in multiplication!");
    dMatrix product(a.Rows(), b.Cols());
    for (std::size_t i = 0; i < a.Rows(); ++i) {
        for (std::size_t k = 0; k < a.Cols(); ++k) {
            // Design and transformation matrices are mostly zeros.
            if (const double factor = a.Row(i)[k]; factor != 0)
                AddScaled(product.Row(i), b.Row(k), factor, b.Cols());
        }
    }
    return product;
}

dMatrix operator*(dMatrix a, double factor)
{
    a *= factor;
    return a;
}

dMatrix Inverse(dMatrix a)
{
    if (a.m_rows != a.m_cols)
        throw matrix_error("dMatrix::operator!: Inversion of a non-square matrix");
    const std::size_t n = a.m_rows;
    dMatrix inverse(n, n);
    inverse.SetIdentity();
    for (std::size_t i = 0; i < n; ++i) {
        if (const std::size_t p = a.PivotRow(i); p != i) {
            std::swap_ranges(a.Row(i), a.Row(i) + n, a.Row(p));
            std::swap_ranges(inverse.Row(i), inverse.Row(i) + n, inverse.Row(p));
        }
        // The columns before i are already those of the identity.
        const double pivot = a.Row(i)[i];
        Divide(a.Row(i) + i, pivot, n - i);
        Divide(inverse.Row(i), pivot, n);
        for (std::size_t j = 0; j < n; ++j) {
            const double factor = a.Row(j)[i];
            if (j == i || factor == 0)
                continue;
            AddScaled(a.Row(j) + i, a.Row(i) + i, -factor, n - i);
            AddScaled(inverse.Row(j), inverse.Row(i), -factor, n);
        }
    }
    return inverse;
}

} // namespace kerv
