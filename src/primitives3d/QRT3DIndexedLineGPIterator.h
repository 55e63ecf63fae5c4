#pragma once

#include "primitives3d/QRT3DIndexedLineGP.h"

/// Reads the indices of an indexed line one by one: as numbers of vertices, or as places among their floats.
class QRT3DIndexedLineGPIterator
{
public:
    explicit QRT3DIndexedLineGPIterator(QRT3DIndexedLineGP& line) : _line(&line) { InitDataFromLine(); }
    virtual ~QRT3DIndexedLineGPIterator() = default;

    void InitDataFromLine() ///< after a change of the line
    {
        void* indices;
        unsigned char width;
        _line->GetIndices(indices, _count, _areNumbers, width);
        _indices = static_cast<const unsigned*>(indices);
    }
    unsigned GetNbIndices() const { return _count; }
    unsigned GetIndex(unsigned k) const ///< 0 outside of the list
    {
        if (k >= _count || !_indices)
            return 0;
        if (_areNumbers && _asPlaces)
            return 3 * _indices[k];
        return _areNumbers || _asPlaces ? _indices[k] : _indices[k] / 3;
    }
    int AreVerticesIndicesAsPosInArray() const { return _asPlaces; }
    void SetVerticesIndicesAsPosInArray(int on) { _asPlaces = on; }

private:
    QRT3DIndexedLineGP* _line;
    const unsigned* _indices = nullptr;
    unsigned _count = 0;
    unsigned char _areNumbers = 0;
    bool _asPlaces = false;
};
