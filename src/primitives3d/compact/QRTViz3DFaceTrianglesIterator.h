#pragma once

#include "primitives3d/compact/PackedIndices.h"

class QRTViz3DFace;

/// Reads and writes the indices of a face one by one: those of the triangles, then of the strips, then of the fans. They
/// are numbers of vertices; SetVerticesIndicesAsPosInArray asks for places among the floats instead. An index that does
/// not fit widens the whole face. Out of range there is nothing to write, and 0 to read.
class QRTViz3DFaceTrianglesIterator
{
public:
    explicit QRTViz3DFaceTrianglesIterator(QRTViz3DFace& face);
    explicit QRTViz3DFaceTrianglesIterator(QRTViz3DFace* face) : QRTViz3DFaceTrianglesIterator(*face) {}
    virtual ~QRTViz3DFaceTrianglesIterator() = default;

    unsigned GetNbIndices() const { return _fans.end; }
    unsigned GetNbTriangles() const { return _triangles.count; }
    unsigned GetNbStrips() const { return _strips.count; }
    unsigned GetNbFans() const { return _fans.count; }
    unsigned GetNbVerticesPerStrip(unsigned i) const { return _strips.GetLength(i); }
    unsigned GetNbVerticesPerFan(unsigned i) const { return _fans.GetLength(i); }

    unsigned GetIndex(unsigned k) const;
    unsigned GetTriangleIndex(unsigned k) const { return GetIndex(_triangles.Find(k)); }
    unsigned GetStripIndex(unsigned k) const { return GetIndex(_strips.Find(k)); }
    unsigned GetFanIndex(unsigned k) const { return GetIndex(_fans.Find(k)); }

    void SetIndex(unsigned k, unsigned value);
    void SetTriangleIndex(unsigned k, unsigned value) { SetIndex(_triangles.Find(k), value); }
    void SetStripIndex(unsigned k, unsigned value) { SetIndex(_strips.Find(k), value); }
    void SetFanIndex(unsigned k, unsigned value) { SetIndex(_fans.Find(k), value); }

    int AreVerticesIndicesAsPosInArray() const { return _form.AsPlaces(); }
    void SetVerticesIndicesAsPosInArray(int on) { _form.SetAsPlaces(on); }

private:
    static constexpr unsigned Nowhere = ~0u;

    struct Part
    {
        unsigned count = 0;                // of triangles, strips or fans
        const unsigned* lengths = nullptr; // none for triangles
        unsigned begin = 0, end = 0;       // among all indices of the face

        unsigned GetLength(unsigned i) const { return i < count && lengths ? lengths[i] : 0; }
        unsigned Find(unsigned k) const { return k < end - begin ? begin + k : Nowhere; }
    };
    void ReadFace();

    QRTViz3DFace& _face;
    QRTInternal::PackedIndices _indices;
    Part _triangles, _strips, _fans;
    QRTInternal::IndexForm _form;
};
