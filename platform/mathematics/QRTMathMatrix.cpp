/*
 * Does the longer work on matrices: dividing, the norm by rows, and the eigenvectors of a
 * symmetric matrix, which Eigen computes.
 */
#include "mathematics/QRTMathMatrix.h"

#include <Eigen/Eigenvalues>

QRTMath3x3Matrix& QRTMath3x3Matrix::operator/=(double divisor)
{
    for (auto& row : _rows)
        for (double& value : row)
            value /= divisor;
    return *this;
}

double QRTMath3x3Matrix::InfiniteNorm() const
{
    double largest = 0;
    for (const auto& row : _rows)
        largest = std::max(largest, std::abs(row[0]) + std::abs(row[1]) + std::abs(row[2]));
    return largest;
}

int QRTMath3x3Matrix::EigenVectors(double values[3], QRTMathDirection vectors[3]) const
{
    // Looks at the rows in place, without a copy; the row-major order has to match how they are
    // stored.
    const Eigen::Map<const Eigen::Matrix<double, 3, 3, Eigen::RowMajor>> matrix(_rows[0]);
    if (!matrix.allFinite())
        return 0;
    // The solver reads only the lower triangle, so a matrix that isn't symmetric gets the answer
    // for its mirrored lower half.
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> solver(matrix);
    if (solver.info() != Eigen::Success)
        return 0;

    for (int i = 0; i < 3; ++i) {
        const Eigen::Vector3d vector = solver.eigenvectors().col(i);
        int largest;
        vector.cwiseAbs().maxCoeff(&largest);
        values[i] = solver.eigenvalues()[i];
        vectors[i] = QRTMathDirection(vector.x(), vector.y(), vector.z());
        // The sign of an eigenvector is arbitrary. This settles it: (0.6, -0.8, 0) becomes (-0.6,
        // 0.8, 0).
        if (vector[largest] < 0)
            vectors[i] = -vectors[i];
    }
    return 3;
}

QRTMath2x2Matrix& QRTMath2x2Matrix::operator/=(double divisor)
{
    for (auto& row : _rows)
        for (double& value : row)
            value /= divisor;
    return *this;
}
