/*
 * Keeps a counted matrix for the axes and a translation beside it, and joins the two only on
 * demand. Set reuses the held matrix while the axes agree, so its own translation may be out of
 * date. Get then swaps in a complete matrix atomically, and later calls and copies find that one.
 */
#include "picking/SharedMatrix.h"

#include "geometry/QRT4x4Matrix.h"
#include "system/QRTRef.h"

#include <atomic>
#include <cstring>
#include <utility>

namespace QRTInternal {

namespace {

constexpr int Translation = 12; // the first of its elements

QRT4x4Matrix* Share(QRT4x4Matrix* matrix)
{
    if (matrix)
        matrix->AddRef();
    return matrix;
}

const QRT4x4Matrix& GetAxes(const QRT4x4Matrix* matrix)
{
    static const QRT4x4Matrix identity;
    return matrix ? *matrix : identity;
}

bool HaveSameAxes(const QRT4x4Matrix& a, const QRT4x4Matrix& b)
{
    return std::memcmp(a.GetMatrix(), b.GetMatrix(), Translation * sizeof(float)) == 0 &&
           a.GetMatrix()[15] == b.GetMatrix()[15] && a.GetDeterminant() == b.GetDeterminant() &&
           a.GetScaling() == b.GetScaling();
}

} // namespace

/// Holds the one whose axes it took: another thread may be about to share that.
class SharedMatrix::Whole : public QRT4x4Matrix
{
public:
    Whole(QRT4x4Matrix* axes, const QRTMathVectorf& origin) : QRT4x4Matrix(GetAxes(axes)), former(axes)
    {
        SetTranslation(origin);
    }

    QRTRef<QRT4x4Matrix> former;
};

SharedMatrix::SharedMatrix(const SharedMatrix& other)
    : _axes(Share(std::atomic_ref(other._axes))), _origin(other._origin)
{}

SharedMatrix& SharedMatrix::operator=(const SharedMatrix& other)
{
    // The copy takes its count first, so assigning to itself works; its destructor releases the
    // former axes.
    SharedMatrix copy(other);
    std::swap(_axes, copy._axes);
    _origin = copy._origin;
    return *this;
}

SharedMatrix::~SharedMatrix()
{
    if (_axes)
        _axes->Release();
}

const QRT4x4Matrix& SharedMatrix::Get() const
{
    const std::atomic_ref shared(_axes);
    QRT4x4Matrix* axes = shared;
    // With a held translation of (0, 0, 0) and an origin of (5, 0, 0) this fails once; afterwards
    // the whole matrix matches and is returned directly.
    if (std::memcmp(GetAxes(axes).GetMatrix() + Translation, &_origin, sizeof _origin) == 0)
        return GetAxes(axes);
    auto* const whole = new Whole(axes, _origin);
    // If another thread was faster, the exchange loads its matrix into axes.
    if (!shared.compare_exchange_strong(axes, whole)) {
        whole->Release();
        return *axes; // another thread's
    }
    if (whole->former)
        whole->former->Release(); // what this hit held is the whole one's now
    return *whole;
}

void SharedMatrix::Set(const QRT4x4Matrix& matrix)
{
    if (!HaveSameAxes(GetAxes(_axes), matrix)) {
        if (_axes)
            _axes->Release();
        _axes = new QRT4x4Matrix(matrix);
    }
    // Only the origin changes here, since other hits may share the matrix.
    matrix.GetTranslation(_origin);
}

} // namespace QRTInternal
