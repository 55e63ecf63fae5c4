#pragma once

#include "hlr/bodies/LeafReader.h"

#include <memory>
#include <vector>

class QRT3DBoundingGP;

/// Makes one point of all vertices of a rep that lie at the same place. The points are sorted by x, then y, then z.
///
/// Places count floats, as the indices of faces do: the first coordinates of points are 0, 3, 6, …
class QRTVisHLRSortAndMergeRender : public QRTInternal::LeafReader
{
    QRTDeclareClass(QRTVisHLRSortAndMergeRender, QRTRepRender)
public:
    using LeafReader::Draw;
    explicit QRTVisHLRSortAndMergeRender(const QRTSupport& support) : LeafReader(support) {}

    void Draw(QRTRep& rep); ///< takes this rep, in its own coordinates, in place of the former one
    const float* GetVertices() const { return _merged.get(); }
    int GetVerticesArraySize() const { return _mergedSize; } ///< floats
    /// Leads from places among the vertices of a primitive to places among the merged ones. `primitive` is its number in the
    /// walk. The faces of a body with one buffer have one array for all.
    const int* GetMappingArray(int primitive) const;

    /// Records of `stride` numbers each. The arrays that come out are for delete[].
    static void SortAndMerge(const float* data, int size, int stride, float** merged, int* mergedSize, int** mapping);
    /// Sorts the records from place `first` to `last` by their numbers from `key` on. `permutation` moves along.
    static void MultipleQSort(float* data, int stride, int first, int last, int key, int* permutation);
    /// Of equal records, which stand side by side, one remains.
    static void MultipleMerge(int stride, const float* sorted, int size, const int* permutation, float** merged,
                              int* mergedSize, int** mapping);
    static void QSort(float* keys, int low, int high, int* order); ///< both ends are sorted too; `order` moves along

    void Draw3DFace(QRT3DFaceGP& face) override;
    void Draw3DPlanarFace(QRT3DPlanarFaceGP& face) override;
    void Draw3DCylinder(QRT3DCylinderGP& cylinder, int orientation) override;
    void Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe) override;
    void Draw3DBoundingGP(QRT3DBoundingGP& surface);
    void Draw3DLine(QRT3DLineGP& line) override;
    void ImmediateDraw3DPolyline(const float* points, int count, TessFlag status) override;

private:
    void Merge(const float* data, int size);
    void Add(const float* points, int size);

    std::unique_ptr<float[]> _merged;
    std::unique_ptr<int[]> _mapping;
    int _mergedSize = 0;
    int _surfacesLeft = 0, _linesLeft = 0;
    std::vector<float> _gathered;
    std::vector<int> _starts; // of each primitive, among them; empty: one buffer serves all
};
