#pragma once

#include "mathematics/QRTMathVector.h"

class QRT4x4Matrix;

namespace QRTInternal {

/// The matrix of a hit. Parts of an assembly differ by their place more often than by their axes, so that hits share these,
/// and each keeps its translation alone until somebody asks for the whole.
class SharedMatrix
{
public:
    SharedMatrix() = default; ///< the identity
    SharedMatrix(const SharedMatrix& other);
    SharedMatrix& operator=(const SharedMatrix& other);
    ~SharedMatrix();

    const QRT4x4Matrix& Get() const; ///< several threads may ask at once
    void Set(const QRT4x4Matrix& matrix);

private:
    class Whole;

    mutable QRT4x4Matrix* _axes = nullptr; // counted; its translation may be that of another hit. Null: the identity
    QRTMathVectorf _origin{0, 0, 0};
};

} // namespace QRTInternal
