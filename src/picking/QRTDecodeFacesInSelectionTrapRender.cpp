/*
 * Picks a face by its corners: of the vertices that lie in the window and are neither cut away nor
 * removed, the one nearest to the eye becomes its hit. A face that covers the window without a
 * vertex in it gives none. The IsDrawable overloads leave the decision to the base class, after a
 * test of the bounds where these are given.
 */
#include "picking/QRTDecodeFacesInSelectionTrapRender.h"

#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <algorithm>

using namespace QRTInternal;

std::unique_ptr<QRTPickingRender> QRTDecodeFacesInSelectionTrapRender::MakeChild() const
{
    return std::unique_ptr<QRTPickingRender>(new QRTDecodeFacesInSelectionTrapRender(*this));
}

// The number of the face goes into its hit.

int QRTDecodeFacesInSelectionTrapRender::IsDrawable(const QRTGraphicAttributeSet& attributes, int element)
{
    return QRTPickingRender::IsDrawable(attributes, element);
}

int QRTDecodeFacesInSelectionTrapRender::IsDrawable(const QRTGraphicAttributeSet& attributes, int element,
                                                    int usesDepth)
{
    return QRTPickingRender::IsDrawable(attributes, element, usesDepth);
}

int QRTDecodeFacesInSelectionTrapRender::IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center,
                                                    float radius, int element)
{
    return !IsOutside3DViewport(center, radius) && QRTPickingRender::IsDrawable(attributes, element);
}

void QRTDecodeFacesInSelectionTrapRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    const float* const vertices = _currentVertexBuffer ? _currentVertexBuffer->GetVertices() : nullptr;
    if (!vertices || !face || !_viewport3D)
        return;
    // Counts floats, not vertices, as the places of the corners do.
    const unsigned end = FloatsOfVertex * _currentVertexBuffer->GetNumberOfVertices();
    const float* nearest = nullptr;
    float distance = 0;
    ForEachTriangle(*face, [&](unsigned i, unsigned j, unsigned k, int) {
        for (const unsigned place : {i, j, k}) {
            const float* const vertex = vertices + place;
            if (place >= end || !IsInWindow(vertex) || IsCutAway(vertex) || IsRemoved(QRTMathPointf(vertex)))
                continue;
            // Squares keep the order of distances, so no root is needed. Of equally near vertices
            // the first one stays.
            const float toVertex = _near.SquaredDistanceTo(QRTMathPointf(vertex));
            if (!nearest || toVertex < distance) {
                nearest = vertex;
                distance = toVertex;
            }
        }
        return false;
    });
    if (!nearest)
        return;
    SetWhole(QRTMathPointf(nearest));
    _path.SetDimension(DimensionOfSurface);
    AddPickPath();
}
