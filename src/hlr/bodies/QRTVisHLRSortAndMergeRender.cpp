/*
 * Gathers the vertices of a rep and reduces them to distinct points, with a mapping from each
 * gathered float to its place among the merged ones. Draw either takes a vertex buffer whole, or
 * counts the primitives and then walks the rep, where the drawing callbacks end in Add, which
 * fills _gathered and _starts. Merge then runs SortAndMerge, which sorts records of Stride floats
 * and folds equal neighbours. The results last until the next Draw.
 */
#include "hlr/bodies/QRTVisHLRSortAndMergeRender.h"

#include "hlr/bodies/QRTVisHLR3DGPCountRender.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "support/QRTSupport.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <cmath>
#include <numeric>

using namespace QRTInternal;

constexpr int Stride = 3;

// --- Sorting ---------------------------------------------------------------------------------------------------------

/// What is no number comes last.
static bool IsLess(float a, float b)
{
    // Ranking NaN behind all numbers keeps this a strict weak ordering, which std::ranges::sort
    // requires; with a plain < a NaN would count as equal to everything.
    return a < b || (std::isnan(b) && !std::isnan(a));
}

void QRTVisHLRSortAndMergeRender::QSort(float* keys, int low, int high, int* order)
{
    if (low < high)
        MultipleQSort(keys, 1, low, high, 0, order);
}

void QRTVisHLRSortAndMergeRender::MultipleQSort(float* data, int stride, int first, int last, int key, int* permutation)
{
    if (last <= first || stride < 1)
        return;
    // Both ends are places where records begin, last included: 4 points have first 0, last 9 and
    // stride 3, which gives places 0, 3, 6 and 9.
    const int count = (last - first) / stride + 1;
    std::vector<int> places(count);
    for (int i = 0; i < count; ++i)
        places[i] = first + i * stride;
    std::ranges::sort(places, [&](int a, int b) {
        for (int k = key; k < stride; ++k) {
            if (IsLess(data[a + k], data[b + k]))
                return true;
            if (IsLess(data[b + k], data[a + k]))
                return false;
        }
        return a < b;
    });
    // The records are collected apart first, because writing in place would overwrite some that
    // are still to be read. Both arrays follow the same places, so permutation[i] still names the
    // origin of data[i].
    const auto rearrange = [&](auto* values) {
        std::vector<std::remove_pointer_t<decltype(values)>> sorted;
        sorted.reserve(static_cast<std::size_t>(count) * stride);
        for (const int place : places)
            sorted.insert(sorted.end(), values + place, values + place + stride);
        std::ranges::copy(sorted, values + first);
    };
    rearrange(data);
    rearrange(permutation);
}

void QRTVisHLRSortAndMergeRender::MultipleMerge(int stride, const float* sorted, int size, const int* permutation,
                                                float** merged, int* mergedSize, int** mapping)
{
    *merged = new float[size];
    *mapping = new int[size];
    *mergedSize = 0;
    const float* last = nullptr; // of the groups of equal ones
    for (int record = 0; record + stride <= size; record += stride) {
        // Comparing with the group before is enough only because the sort has put equal records
        // side by side.
        if (!last || !std::equal(last, last + stride, sorted + record)) {
            last = sorted + record;
            std::copy_n(last, stride, *merged + *mergedSize);
            *mergedSize += stride;
        }
        // For points A, B, A with A before B the permutation is 0 1 2 6 7 8 3 4 5, merged holds A
        // B, and the mapping becomes 0 1 2 3 4 5 0 1 2.
        for (int k = 0; k < stride; ++k)
            (*mapping)[permutation[record + k]] = *mergedSize - stride + k;
    }
}

void QRTVisHLRSortAndMergeRender::SortAndMerge(const float* data, int size, int stride, float** merged, int* mergedSize,
                                               int** mapping)
{
    std::vector<float> sorted(data, data + size);
    std::vector<int> permutation(size);
    std::iota(permutation.begin(), permutation.end(), 0);
    // The last record begins at size - stride; without data that is negative and the sort returns
    // at once.
    MultipleQSort(sorted.data(), stride, 0, size - stride, 0, permutation.data());
    MultipleMerge(stride, sorted.data(), size, permutation.data(), merged, mergedSize, mapping);
}

// --- Gathering -------------------------------------------------------------------------------------------------------

void QRTVisHLRSortAndMergeRender::Merge(const float* data, int size)
{
    float* merged = nullptr;
    int* mapping = nullptr;
    SortAndMerge(data, size, Stride, &merged, &_mergedSize, &mapping);
    _merged.reset(merged);
    _mapping.reset(mapping);
}

void QRTVisHLRSortAndMergeRender::Draw(QRTRep& rep)
{
    _merged.reset();
    _mapping.reset();
    _mergedSize = 0;
    _gathered.clear();
    _starts.clear();
    if (!rep.IsA3DRep())
        return;
    const bool isBody = rep.IsAKindOf(QRTSurfacicRep::MetaObject());
    if (isBody) {
        const auto& body = static_cast<const QRTSurfacicRep&>(rep);
        if (body.GetVertexBuffer()) {
            if (body.GetVertices())
                Merge(body.GetVertices(), body.GetNumberOfVertices());
            return;
        }
    }
    if (rep.IsAKindOf(QRTVizVertexBufferRep::MetaObject())) {
        if (const auto* const buffer = static_cast<const QRTVizVertexBufferRep&>(rep).GetVertexBuffer())
            Merge(buffer->GetVertices(),
                  buffer->GetVertices() ? Stride * static_cast<int>(buffer->GetNumberOfVertices()) : 0);
        return;
    }
    QRTVisHLR3DGPCountRender counter(*GetSupport());
    counter.Count(rep);
    // Both limits must stand before the walk, as the callbacks drop whatever comes once they are
    // at 0. Lines of a body aren't gathered.
    _surfacesLeft = counter.GetNumberOfSurfaceGPs();
    _linesLeft = isBody ? 0 : counter.GetNumberOfLineGPs();
    rep.Draw(*this, 1);
    if (!_gathered.empty())
        Merge(_gathered.data(), static_cast<int>(_gathered.size()));
    _gathered = {};
}

const int* QRTVisHLRSortAndMergeRender::GetMappingArray(int primitive) const
{
    if (!_mapping || _starts.empty() || primitive < 1)
        return _mapping.get();
    // With faces of 4 and 3 vertices _starts is 0, 12, so primitive 1 begins at float 12. Numbers
    // past the end lead to the last primitive.
    return _mapping.get() + _starts[std::min<std::size_t>(primitive, _starts.size() - 1)];
}

void QRTVisHLRSortAndMergeRender::Add(const float* points, int size)
{
    // The start is noted even for a primitive without points, or the numbers of all later ones
    // would shift.
    _starts.push_back(static_cast<int>(_gathered.size()));
    if (points && size > 0)
        _gathered.insert(_gathered.end(), points, points + size);
}

void QRTVisHLRSortAndMergeRender::Draw3DBoundingGP(QRT3DBoundingGP& surface)
{
    if (_surfacesLeft <= 0)
        return;
    --_surfacesLeft;
    const SurfaceLists lists(surface);
    Add(lists.vertices, lists.vertexFloats);
}

void QRTVisHLRSortAndMergeRender::Draw3DFace(QRT3DFaceGP& face)
{
    Draw3DBoundingGP(face);
}

void QRTVisHLRSortAndMergeRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    Draw3DBoundingGP(face);
}

void QRTVisHLRSortAndMergeRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    Draw3DBoundingGP(cylinder);
}

void QRTVisHLRSortAndMergeRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    Draw3DBoundingGP(pipe);
}

void QRTVisHLRSortAndMergeRender::Draw3DLine(QRT3DLineGP& line)
{
    ImmediateDraw3DPolyline(line.GetPoints(), line.GetNbPoints(), QRTTessOrdinary);
}

void QRTVisHLRSortAndMergeRender::ImmediateDraw3DPolyline(const float* points, int count, TessFlag)
{
    if (_linesLeft <= 0)
        return;
    --_linesLeft;
    // A single point makes no line: it adds no floats but still takes a number.
    Add(points, count > 1 ? Stride * count : 0);
}
