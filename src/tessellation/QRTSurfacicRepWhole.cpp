/*
 * Answers questions about the body as a whole from its faces, and holds the vertex buffer and
 * outline builder that they share. The dominant face and the presence of transparency are worked
 * out at the first call and kept, with a negative value for not yet known. A change of buffer ends
 * in GeometryChanged. New texture coordinates take the shared geometry apart, go through levels
 * and faces, and have it put together again before LookChanged.
 */
#include "basics/GroupsByKey.h"
#include "looks/TakeColor.h"
#include "outlines/QRTOutlineBuilder.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRTBodyIdentificators.h"
#include "tessellation/QRTSurfacicRep.h"

#include <algorithm>
#include <cmath>
#include <utility>

// What a body is as a whole: one look, one outline, one vertex buffer.

const QRTGraphicAttributeSet* QRTSurfacicRep::DominantAttribute() const
{
    // The last face must have a look, as it is the one returned for a body of one colour. It also
    // ensures that there is at least one colour to choose from below.
    if (_faces.empty() || !_faces.back().look)
        return nullptr;
    if (const int known = _dominantFace; known >= 0)
        return _faces[known].look.get();
    struct Colour
    {
        std::uint64_t key;
        int first;
        float size = 0;
    };
    QRTInternal::GroupsByKey<Colour> colours;
    // Faces are added up by colour, with the radius of their bounding sphere for size. Red faces
    // of 2 and 2 beat a blue one of 3, and the first red face then stands for the body.
    for (int i = 0; i < GeomNumberOfFaces(); ++i)
        if (const FaceOfBody& face = _faces[i]; face.look)
            colours.Get(QRTInternal::GetColorKey(*face.look), i).size += face.face ? face.face->GetSphereRadius() : 0;
    const std::vector<Colour>& all = colours.GetAll();
    const int dominant =
        all.size() == 1 ? GeomNumberOfFaces() - 1 : std::ranges::max_element(all, {}, &Colour::size)->first;
    _dominantFace = dominant;
    return _faces[dominant].look.get();
}

float QRTSurfacicRep::GetSizeOfOtherLooks(const QRTGraphicAttributeSet& look) const
{
    float size = 0;
    // Adds diameters as the root of their squares: two faces of other looks with radii 1.5 and 2
    // count 3 and 4, so 5 together.
    for (const FaceOfBody& face : _faces)
        if (face.face && face.look && !(*face.look == look))
            size = std::hypot(size, 2 * face.face->GetSphereRadius());
    return size;
}

bool QRTSurfacicRep::HasTransparentFace() const
{
    if (_hasGlass < 0)
        _hasGlass =
            std::ranges::any_of(_faces, [](const FaceOfBody& face) { return face.look && face.look->IsTransparent(); });
    return _hasGlass > 0;
}

QRTOutlineBuilder* QRTSurfacicRep::GetOutlineBuilder()
{
    // Made at the first call, so callers get a builder even after DrawPath has dropped the former
    // one.
    if (!_outlineBuilder)
        _outlineBuilder = std::make_unique<QRTOutlineBuilder>(_isEdited);
    return _outlineBuilder.get();
}

// Geometry -------------------------------------------------------------------------------------------------------------

QRTVizVertexBuffer* QRTSurfacicRep::GetVertexBuffer() const
{
    return _vertexBuffer;
}

void QRTSurfacicRep::SetVertexBuffer(QRTVizVertexBuffer* buffer)
{
    if (buffer == _vertexBuffer)
        return;
    // The new buffer is held before the former is released, and setting the same buffer again has
    // returned already, so the counts stay balanced.
    if (buffer)
        buffer->AddRef();
    if (QRTVizVertexBuffer* const former = std::exchange(_vertexBuffer, buffer))
        former->Release();
    GeometryChanged();
}

float* QRTSurfacicRep::GetVertices() const
{
    return _vertexBuffer ? _vertexBuffer->GetVertices() : nullptr;
}

float* QRTSurfacicRep::GetNormals() const
{
    return _vertexBuffer ? _vertexBuffer->GetNormals() : nullptr;
}

int QRTSurfacicRep::GetNumberOfVertices() const
{
    // Counts floats, not points: 8 vertices give 24.
    return _vertexBuffer ? static_cast<int>(3 * _vertexBuffer->GetNumberOfVertices()) : 0;
}

int QRTSurfacicRep::GetNumberOfNormals() const
{
    return _vertexBuffer && _vertexBuffer->HasNormals() ? static_cast<int>(3 * _vertexBuffer->GetNumberOfNormals()) : 0;
}

int QRTSurfacicRep::IsUVMeshToCompute()
{
    // True as soon as one face has no UV. Each array asked for is handed back through ClearUV
    // before the answer.
    return std::ranges::any_of(_faces, [](const FaceOfBody& body) {
        if (!body.face)
            return false;
        int allocated = 0, count = 0;
        float* uv = nullptr;
        body.face->GetUV(&allocated, &uv, &count);
        const bool isMissing = !uv;
        body.face->ClearUV(&allocated, &uv, &count);
        return isMissing;
    });
}

void QRTSurfacicRep::UpdateTextureCoordinates(QRTMappingOperator* mapping)
{
    if (!mapping)
        return;
    const bool wasShared = _vertexBuffer;
    if (wasShared)
        ExplodeGeometry(); // a vertex may look different from two faces
    for (const Level& level : _levels)
        level.face->ComputeTextureCoordinates(*mapping);
    // Hosts' tables of cells are asked, not changed.
    auto* const cells = const_cast<QRTBodyIdentificators*>(GetBodyIdentificators());
    for (int i = 0; i < GeomNumberOfFaces(); ++i) {
        QRT3DFaceGP* const face = _faces[i].face;
        if (!face)
            continue;
        face->ComputeTextureCoordinates(mapping, cells ? cells->GetIdent(QRTIdentType{}, i) : nullptr);
        if (QRTVizVertexBuffer* const buffer = face->GetVertexBuffer())
            buffer->SetTCsHaveBeenUpdated(1);
    }
    // Geometry is put together again only if it was shared before and ExplodeGeometry did give up
    // the buffer.
    if (wasShared && !_vertexBuffer)
        StripGeometry();
    LookChanged();
}
