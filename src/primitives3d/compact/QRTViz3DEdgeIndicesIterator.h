#pragma once

#include "primitives3d/compact/PackedIndices.h"

class QRTViz3DEdge;

/// Reads and writes the indices of an edge one by one: as numbers of vertices, or as places among their floats.
class QRTViz3DEdgeIndicesIterator
{
public:
    explicit QRTViz3DEdgeIndicesIterator(QRTViz3DEdge& edge) : _edge(edge) {}
    explicit QRTViz3DEdgeIndicesIterator(QRTViz3DEdge* edge) : _edge(*edge) {}
    virtual ~QRTViz3DEdgeIndicesIterator() = default;

    unsigned GetNbIndices() const;
    unsigned GetIndex(unsigned k) const;
    void SetIndex(unsigned k, unsigned value);

    int AreVerticesIndicesAsPosInArray() const { return _form.AsPlaces(); }
    void SetVerticesIndicesAsPosInArray(int on) { _form.SetAsPlaces(on); }

private:
    QRTViz3DEdge& _edge;
    QRTInternal::IndexForm _form;
};
