#pragma once

#include "geometry/QRT4x4Matrix.h"

#include <algorithm>
#include <cstddef>
#include <memory>
#include <vector>

/// Where the leaves of a block stand. These matrices take most of its memory, so blocks that show the same leaves in other forms
/// share them.
class QRTLeafMatrices
{
public:
    const QRT4x4Matrix& operator[](std::size_t leaf) const { return (*_matrices)[leaf]; }
    std::size_t GetCount() const { return _matrices ? _matrices->size() : 0; }

    bool Set(std::size_t leaf, const QRT4x4Matrix& matrix) ///< false: the leaf had this matrix already
    {
        if (AreEqual((*this)[leaf], matrix))
            return false;
        if (_matrices.use_count() > 1)
            _matrices = std::make_shared<Matrices>(*_matrices);
        (*_matrices)[leaf] = matrix;
        return true;
    }

    static bool AreEqual(const QRT4x4Matrix& a, const QRT4x4Matrix& b) ///< in each element
    {
        return std::equal(a.GetMatrix(), a.GetMatrix() + 16, b.GetMatrix()) && a.GetScaling() == b.GetScaling();
    }

    class Maker;

private:
    using Matrices = std::vector<QRT4x4Matrix>;

    std::shared_ptr<Matrices> _matrices;
};

/// Takes the matrices one after the other.
class QRTLeafMatrices::Maker
{
public:
    /// The matrices of a block that may begin with the same ones; null: there is none.
    explicit Maker(const QRTLeafMatrices* similar)
    {
        if (similar)
            _similar = similar->_matrices;
    }
    void Reserve(std::size_t count) { _expected = count; }
    void Add(const QRT4x4Matrix& matrix)
    {
        if (_similar && _count < _similar->size() && AreEqual((*_similar)[_count], matrix)) {
            ++_count;
            return;
        }
        TakeCopy();
        _own->push_back(matrix);
        ++_count;
    }
    QRTLeafMatrices Finish()
    {
        if (!_similar || _similar->size() != _count)
            TakeCopy();
        QRTLeafMatrices made;
        made._matrices = _similar ? std::move(_similar) : std::move(_own);
        made._matrices->shrink_to_fit();
        return made;
    }

private:
    /// Copies the matrices that were taken so far.
    void TakeCopy()
    {
        if (_own)
            return;
        _own = std::make_shared<Matrices>();
        _own->reserve(std::max(_expected, _count));
        if (_similar)
            _own->assign(_similar->begin(), _similar->begin() + static_cast<std::ptrdiff_t>(_count));
        _similar = nullptr;
    }

    std::shared_ptr<Matrices> _similar, _own;
    std::size_t _count = 0, _expected = 0;
};
