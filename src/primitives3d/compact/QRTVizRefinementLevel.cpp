/*
 * Keeps the primitives of one level in a list for each kind, next to a vertex buffer of which it
 * holds a counted reference. Faces and edges go through the same AddPrimitive and GetPrimitive as
 * the other kinds, which check the kind and the index. The lists hold plain pointers, so copies
 * share the primitives, and neither the destructor nor an assignment ends them.
 */
#include "primitives3d/compact/QRTVizRefinementLevel.h"

#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"

#include <utility>

QRTVizRefinementLevel::QRTVizRefinementLevel(const QRTVizRefinementLevel& other) : _vertexBuffer(other._vertexBuffer)
{
    if (_vertexBuffer)
        _vertexBuffer->AddRef();
    for (const QRTVizGeomType type : {QRTVizFaces, QRTVizEdges})
        _primitives[type] = other._primitives[type];
}

QRTVizRefinementLevel& QRTVizRefinementLevel::operator=(const QRTVizRefinementLevel& other)
{
    // The copy takes its own reference before anything changes here, and its destructor releases
    // the former buffer.
    QRTVizRefinementLevel copy(other);
    std::swap(_vertexBuffer, copy._vertexBuffer);
    std::swap(_primitives, copy._primitives);
    return *this;
}

QRTVizRefinementLevel::~QRTVizRefinementLevel()
{
    if (_vertexBuffer)
        _vertexBuffer->Release();
}

void QRTVizRefinementLevel::SetVertexBuffer(QRTVizVertexBuffer* buffer)
{
    if (buffer)
        buffer->AddRef();
    if (_vertexBuffer && _vertexBuffer != buffer)
        _vertexBuffer->Release();
    _vertexBuffer = buffer;
}

void QRTVizRefinementLevel::AddFace(QRTViz3DFace* face)
{
    AddPrimitive(QRTVizFaces, face);
}

void QRTVizRefinementLevel::AddEdge(QRTViz3DEdge* edge)
{
    AddPrimitive(QRTVizEdges, edge);
}

void QRTVizRefinementLevel::AddPrimitive(QRTVizGeomType type, QRTVizPrimitive* primitive)
{
    // QRTVizNoGeomType, 12, is also the length of the array, so the kinds 0 to 11 have a list.
    if (primitive && 0 <= type && type < QRTVizNoGeomType)
        _primitives[type].push_back(primitive);
}

unsigned QRTVizRefinementLevel::GetNbPrimitives(QRTVizGeomType type) const
{
    return 0 <= type && type < QRTVizNoGeomType ? static_cast<unsigned>(_primitives[type].size()) : 0;
}

QRTVizPrimitive* QRTVizRefinementLevel::GetPrimitive(QRTVizGeomType type, unsigned i) const
{
    return i < GetNbPrimitives(type) ? _primitives[type][i] : nullptr;
}

QRTViz3DFace* QRTVizRefinementLevel::GetFace(unsigned i) const
{
    // The cast is unchecked: whatever AddPrimitive was given under QRTVizFaces must be a
    // QRTViz3DFace.
    return static_cast<QRTViz3DFace*>(GetPrimitive(QRTVizFaces, i));
}

QRTViz3DEdge* QRTVizRefinementLevel::GetEdge(unsigned i) const
{
    return static_cast<QRTViz3DEdge*>(GetPrimitive(QRTVizEdges, i));
}

void QRTVizRefinementLevel::Clear(int destroy)
{
    if (_vertexBuffer)
        std::exchange(_vertexBuffer, nullptr)->Release();
    for (const QRTVizGeomType type : {QRTVizFaces, QRTVizEdges}) {
        // The list is emptied before the first Destroy, so it never holds a primitive that has
        // ended.
        const Primitives primitives = std::move(_primitives[type]);
        _primitives[type].clear();
        if (destroy)
            for (QRTVizPrimitive* primitive : primitives)
                primitive->Destroy();
    }
}
