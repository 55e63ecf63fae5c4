/*
 * Keeps a surface in two parts: a counted vertex buffer, which several faces may share, and a
 * compact face of its own with the indices and, where one normal serves all triangles, that
 * normal. The bits of _allocMode tell which arrays belong to this face, and Get, ComputeBox and
 * the computing of textures depend on them. The constructor checks its input and leaves the face
 * empty where the indices do not fit. A new buffer, a new compact face or newly computed textures
 * end in ResetStorage, so that the graphics card takes the data anew.
 */
#include "primitives3d/QRT3DFaceGP.h"

#include "basics/QRTVizMetaClass.h"
#include "card/QRTDriver.h"
#include "card/QRTVisGPUStorageManager.h"
#include "foundation/QRTRender.h"
#include "geometry/CreateBoundingSphere.h"
#include "looks/ShadowChanges.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTViz3DFace.h"
#include "primitives3d/compact/QRTViz3DFaceVertexBuffer.h"

#include <algorithm>
#include <vector>

// How a face is written and read stands in QRT3DFaceGPStream.cpp.

namespace {

constexpr std::uint32_t FaceSpace = 0; // of the storage on the card

constinit QRTDriverSwitch keepsFaces(110);

/// One normal serves a whole face and stays with its indices.
bool IsSingleNormal(int nbNormalCoords)
{
    return nbNormalCoords == 3;
}

// A negative count must be caught first, as any_of would get a range that ends before it begins.
bool IsAnyNegative(const int* lengths, int count)
{
    return count < 0 || std::any_of(lengths, lengths + count, [](int length) { return length < 0; });
}

// A negative index becomes a huge one: -3 turns into 4294967293.
const unsigned* AsUnsigned(const int* values)
{
    return reinterpret_cast<const unsigned*>(values);
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRT3DFaceGP::QRT3DFaceGP() = default;

QRT3DFaceGP::QRT3DFaceGP(const float* vertices, int nbVertexCoords, const float* normals, int nbNormalCoords,
                         const int* triangles, int nbTriangles, const int* strips, int nbStrips,
                         const int* stripLengths, const int* fans, int nbFans, const int* fanLengths,
                         const float* textureCoordinates, int textureDimension, char allocMode, const float* tangents,
                         float scale)
    : _allocMode(allocMode)
{
    // A count means nothing without its array, so it becomes 0 where the array is null. Strips and
    // fans need their lengths as well.
    nbVertexCoords = vertices ? nbVertexCoords : 0;
    nbNormalCoords = normals ? nbNormalCoords : 0;
    nbTriangles = triangles ? nbTriangles : 0;
    nbStrips = strips && stripLengths ? nbStrips : 0;
    nbFans = fans && fanLengths ? nbFans : 0;
    const bool isPossible = nbVertexCoords >= 0 && nbNormalCoords >= 0 && nbTriangles >= 0 &&
                            !IsAnyNegative(stripLengths, nbStrips) && !IsAnyNegative(fanLengths, nbFans);
    if (!isPossible)
        nbTriangles = nbStrips = nbFans = 0;
    const bool isSingleNormal = IsSingleNormal(nbNormalCoords);
    // With 9 vertex floats and 3 normal floats the buffer gets 3 vertices and no normals, and the
    // single normal goes to the compact face below. Impossible input still makes a buffer where a
    // count is not 0, but one with counts of 0, which Empty then releases.
    if (nbVertexCoords != 0 || (nbNormalCoords != 0 && !isSingleNormal))
        _buffer = new QRTViz3DFaceVertexBuffer(
            isPossible ? nbVertexCoords / 3 : 0, isPossible && !isSingleNormal ? nbNormalCoords / 3 : 0,
            const_cast<float*>(vertices), isSingleNormal ? nullptr : const_cast<float*>(normals),
            const_cast<float*>(textureCoordinates), textureDimension, nullptr, const_cast<float*>(tangents),
            static_cast<unsigned char>(allocMode));
    _face = new QRTViz3DFace(AsUnsigned(triangles), nbTriangles, AsUnsigned(strips), nbStrips, AsUnsigned(stripLengths),
                             AsUnsigned(fans), nbFans, AsUnsigned(fanLengths), isSingleNormal ? normals : nullptr);
    // A vertex count other than 0 means that the buffer was made above, so it may be dereferenced
    // here.
    if (!isPossible || (nbVertexCoords != 0 && !_face->FitsInto(*_buffer))) // else the vertices may come later
        Empty();
    ComputeBox(scale);
}

// The storage number is not copied: two faces with one number would free and reset each other's
// data on the card.
QRT3DFaceGP::QRT3DFaceGP(const QRT3DFaceGP& other)
    : QRT3DBoundingGP(other),
      _buffer(other._buffer),
      _face(other._face ? new QRTViz3DFace(*other._face) : nullptr),
      _allocMode(other._allocMode),
      _orientation(other._orientation),
      _isRead(other._isRead)
{
    if (_buffer)
        _buffer->AddRef();
}

QRT3DFaceGP& QRT3DFaceGP::operator=(const QRT3DFaceGP& other)
{
    if (this == &other)
        return *this;
    QRT3DBoundingGP::operator=(other);
    QRTVizVertexBuffer* const former = _buffer;
    _buffer = other._buffer;
    // The new buffer gets its reference before the former one loses its own, as both may be the
    // same.
    if (_buffer)
        _buffer->AddRef();
    if (former)
        former->Release();
    if (_face)
        _face->Destroy();
    _face = other._face ? new QRTViz3DFace(*other._face) : nullptr;
    _allocMode = other._allocMode;
    _orientation = other._orientation;
    _isRead = other._isRead;
    ResetStorage();
    return *this;
}

QRT3DFaceGP::~QRT3DFaceGP()
{
    // DropAll serves here instead of Empty, which would reset the storage on the card, while the
    // destructor frees it for good.
    DropAll();
    if (StorageIDisValid()) // from a driver, whether it merges faces or not
        QRTVisGPUStorageManager::sFreeStorageInAllManagers(GetStorageID(), FaceSpace);
}

void QRT3DFaceGP::DropAll()
{
    if (_buffer)
        _buffer->Release();
    _buffer = nullptr;
    if (_face)
        _face->Destroy();
    _face = nullptr;
}

void QRT3DFaceGP::Empty()
{
    if (_buffer)
        _buffer->Release();
    _buffer = nullptr;
    // The compact face itself stays, without its indices, while DropAll destroys it.
    if (_face)
        _face->Empty();
    ResetStorage();
}

void QRT3DFaceGP::EmptyVBO()
{
    if (_face)
        _face->Empty();
    // ResetStorage must not be called here: it would ask for the data anew, though the card now
    // has the only copy of the indices.
    _storage.SetAlone();
}

const QRTVizMetaClass& QRT3DFaceGP::MetaClass() const
{
    return QRTVizMetaFace;
}

const char* QRT3DFaceGP::VizIsA() const
{
    return "QRT3DFaceGP";
}

// --- Geometry --------------------------------------------------------------------------------------------------------

void QRT3DFaceGP::Get(int* allocated, float** vertices, int* nbVertexCoords, float** normals, int* nbNormalCoords,
                      int** triangles, int* nbTriangles, int** strips, int* nbStrips, int** stripLengths, int** fans,
                      int* nbFans, int** fanLengths)
{
    // Where the buffer or the compact face is missing, the outputs keep what the base class gives
    // them.
    QRT3DBoundingGP::Get(allocated, vertices, nbVertexCoords, normals, nbNormalCoords, triangles, nbTriangles, strips,
                         nbStrips, stripLengths, fans, nbFans, fanLengths);
    if (!_buffer || !_face)
        return;
    unsigned *faceTriangles, *faceStrips, *faceStripLengths, *faceFans, *faceFanLengths;
    unsigned triangleCount, stripCount, fanCount;
    float* normal;
    // The normal is null unless one serves the whole face; then it is told with a count of 3.
    // Otherwise the normals come from the buffer. A face that only shares its buffer tells the
    // vertices with a count of 0, so callers must not take that count for the buffer's size;
    // GetVertices tells the full one.
    _face->Get(faceTriangles, triangleCount, faceStrips, stripCount, faceStripLengths, faceFans, fanCount,
               faceFanLengths, normal);
    *triangles = reinterpret_cast<int*>(faceTriangles);
    *nbTriangles = static_cast<int>(triangleCount);
    *strips = reinterpret_cast<int*>(faceStrips);
    *nbStrips = static_cast<int>(stripCount);
    *stripLengths = reinterpret_cast<int*>(faceStripLengths);
    *fans = reinterpret_cast<int*>(faceFans);
    *nbFans = static_cast<int>(fanCount);
    *fanLengths = reinterpret_cast<int*>(faceFanLengths);

    *vertices = _buffer->GetVertices();
    *nbVertexCoords = HasVertices() ? static_cast<int>(3 * _buffer->GetNumberOfVertices()) : 0;
    *normals = normal ? normal : _buffer->GetNormals();
    *nbNormalCoords = normal ? 3 : HasNormals() || _isRead ? static_cast<int>(3 * _buffer->GetNumberOfNormals()) : 0;
}

void QRT3DFaceGP::GetVertices(int* allocated, float** vertices, int* count)
{
    *allocated = 0;
    *vertices = _buffer ? _buffer->GetVertices() : nullptr;
    *count = _buffer ? static_cast<int>(3 * _buffer->GetNumberOfVertices()) : 0;
}

void QRT3DFaceGP::GetUV(int* allocated, float** uv, int* count)
{
    *allocated = 0;
    *uv = _buffer ? _buffer->GetUV() : nullptr;
    *count = _buffer ? static_cast<int>(2 * _buffer->GetNumberOfUV()) : 0;
}

unsigned QRT3DFaceGP::GetNVert() const
{
    return _face ? _face->GetNVert() : 0;
}

/// A face that shares its vertices with others is measured by those that it names.
void QRT3DFaceGP::ComputeBox(float scale)
{
    if (_buffer)
        _buffer->ResetStorage();
    const QRTInternal::SurfaceLists lists(*this);
    if (!lists.vertices)
        return;
    const float* points = lists.vertices;
    int count = lists.vertexFloats;
    std::vector<float> named;
    if (!HasVertices()) {
        // An index is a place among the floats, so 6 adds the floats 6, 7 and 8. The answer false
        // keeps the search going, so that it visits all indices.
        lists.FindIndex([&](int index) {
            named.insert(named.end(), lists.vertices + index, lists.vertices + index + 3);
            return false;
        });
        // With no vertex named, the box and the sphere stay as they were.
        if (named.empty())
            return;
        points = named.data();
        count = static_cast<int>(named.size());
    }
    float center[3] = {}, radius = 0;
    CreateBoundingSphere(center, &radius, points, count, scale);
    SetSphereCenter(center);
    SetSphereRadius(radius);
    SetBox(points, count);
}

void QRT3DFaceGP::SetVertexBuffer(QRTVizVertexBuffer* buffer)
{
    if (buffer)
        buffer->AddRef();
    if (buffer == _buffer)
        return;
    if (_buffer)
        _buffer->Release();
    // The indices are not tested against the new buffer, and the box is not computed anew; both
    // are left to the caller.
    _buffer = buffer;
    ResetStorage();
}

QRTVizPrimitive* QRT3DFaceGP::GetVizPrimitive(int& created)
{
    created = 0;
    return _face;
}

void QRT3DFaceGP::SetVizPrimitive(QRTVizPrimitive* primitive, int copy)
{
    // The cast tests nothing, so the primitive must be a QRTViz3DFace. With copy 0 the face takes
    // it over and destroys it later.
    auto* const given = static_cast<QRTViz3DFace*>(primitive);
    QRTViz3DFace* const face = copy && given ? new QRTViz3DFace(*given) : given;
    if (face == _face)
        return;
    if (_face)
        _face->Destroy();
    _face = face;
    ResetStorage();
}

// --- Textures --------------------------------------------------------------------------------------------------------

void QRT3DFaceGP::GetTextureCoordinates(float** coordinates, int* dimension) const
{
    GetTextureCoordinates(coordinates);
    *dimension = _buffer ? static_cast<int>(_buffer->GetNumberOfTextureCoordinates()) : 0;
}

void QRT3DFaceGP::GetTextureCoordinates(float** coordinates) const
{
    *coordinates = _buffer ? _buffer->GetTextures() : nullptr;
}

void QRT3DFaceGP::SetTextureCoordinates(float* coordinates, int dimension, char mode)
{
    if (_buffer)
        _buffer->SetTextures(coordinates, dimension, mode);
}

void QRT3DFaceGP::SetUV(float* uv)
{
    if (_buffer)
        _buffer->SetUV(uv, _allocMode);
}

void QRT3DFaceGP::UpdateTextures(const QRTMappingOperator& mapping, const QRTBaseUnknown* object)
{
    // Callers must make sure that there is a buffer. A single normal is passed along because the
    // buffer does not have it. The tangents come second, since they follow from the texture
    // coordinates.
    _buffer->ComputeTextures(mapping, object, _face ? _face->GetNormal() : nullptr);
    _buffer->ComputeTangentBinormal(_face);
    ResetStorage();
}

void QRT3DFaceGP::ComputeTextureCoordinates(const QRTMappingOperator& mapping)
{
    // Computing writes into the buffer, so a face that owns neither textures nor vertices leaves
    // it alone: it may belong to other faces.
    if (_buffer && (HasTextures() || HasVertices()))
        UpdateTextures(mapping, nullptr);
}

void QRT3DFaceGP::ComputeTextureCoordinates(const QRTMappingOperator* mapping, const QRTBaseUnknown* object)
{
    const bool copiesTextures = _allocMode & QRTViz3DFaceVertexBuffer::CopyTextures;
    if (mapping && _buffer && (copiesTextures || HasVertices()))
        UpdateTextures(*mapping, object);
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

void QRT3DFaceGP::TellStorageIsUsed(QRTRender& render) const
{
    // Only with the switch on does the storage manager hear that this face was drawn in the
    // present frame.
    if (StorageIDisValid() && keepsFaces.IsOn())
        render.UpdateFrameCounterOnGPUStorage(GetStorageID(), FaceSpace);
}

void QRT3DFaceGP::ResetStorage()
{
    ++QRTInternal::vertexChanges;
    if (_face)
        _face->SetTurnOfSolid({});
    // The count of vertex changes above rises in any case, but a face that has no storage on the
    // card does not count as a change of the shadows.
    if (StorageIDisValid()) {
        QRTVisGPUStorageManager::sResetStorageInAllManagers(GetStorageID(), FaceSpace);
        ++QRTInternal::shadowChanges;
    }
}

void QRT3DFaceGP::Draw(QRTRender& render)
{
    TellStorageIsUsed(render);
    render.Draw3DFace(*this);
}

int QRT3DFaceGP::DetailCulling(QRTRender* render)
{
    if (!render)
        return 1;
    // The compact face has only indices, so the render needs the buffer first. Unlike an edge, a
    // face passes on a null buffer too.
    render->SetCurrentVertexBuffer(_buffer);
    return _face ? _face->DetailCulling(render) : 1;
}
