#pragma once

#include <cstddef>
#include <span>
#include <stdexcept>
#include <vector>

namespace kerv {

class matrix_error : public std::logic_error {
public:
    using std::logic_error::logic_error;
};

/// A dense matrix of doubles with value semantics, zero when new. Misuse throws matrix_error and
/// leaves the operands as they were.
class dMatrix {
public:
    dMatrix() = default;
    dMatrix(std::size_t rows, std::size_t cols);
    /// From the elements, row by row.
    dMatrix(std::size_t rows, std::size_t cols, std::initializer_list<double> elements);

    std::size_t Rows() const { return m_rows; }
    std::size_t Cols() const { return m_cols; }

    double& operator()(std::size_t row, std::size_t col) { return m_data[Offset(row, col)]; }
    double operator()(std::size_t row, std::size_t col) const { return m_data[Offset(row, col)]; }

    /// The Cols() elements of a row, unchecked: for inner loops.
    double* Row(std::size_t row) { return m_data.data() + row * m_cols; }
    const double* Row(std::size_t row) const { return m_data.data() + row * m_cols; }

    dMatrix& operator+=(const dMatrix& other);
    dMatrix& operator-=(const dMatrix& other);
    dMatrix& operator*=(double factor);

    dMatrix Transposed() const;
    dMatrix SubMatrix(std::size_t row, std::size_t col, std::size_t rows, std::size_t cols) const;
    /// Overwrites the elements from (row, col) on.
    void SetSubMatrix(std::size_t row, std::size_t col, const dMatrix& block);
    dMatrix SelectRows(std::span<const int> rows) const;

    /// Becomes the identity of the smaller of its two sizes.
    void SetIdentity();

private:
    friend dMatrix Inverse(dMatrix a);

    std::size_t Offset(std::size_t row, std::size_t col) const
    {
        if (row >= m_rows || col >= m_cols)
            ThrowOutOfRange();
        return row * m_cols + col;
    }
    [[noreturn]] static void ThrowOutOfRange();
    std::size_t PivotRow(std::size_t col) const;

    std::size_t m_rows = 0;
    std::size_t m_cols = 0;
    std::vector<double> m_data;
};

dMatrix operator+(dMatrix a, const dMatrix& b);
dMatrix operator-(dMatrix a, const dMatrix& b);
dMatrix operator*(const dMatrix& a, const dMatrix& b);
dMatrix operator*(dMatrix a, double factor);
/// By Gauss-Jordan with row pivoting. Only a column of exact zeros counts as singular.
dMatrix Inverse(dMatrix a);

} // namespace kerv
