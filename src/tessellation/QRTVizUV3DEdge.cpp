/*
 * Keeps an edge as lists of indices into a vertex buffer, one for each of its two faces or one for
 * both, and gives out the tangents at its points. The two lists share one index type and one
 * packed state, so ConvertIndicesTo, Unpack and ChangeIndices have to keep them in step. The
 * derived edges differ in where tangents come from: an exact geometry, or stored floats, shorts or
 * polar codes. Stored tangents are counted by the size of the edge, so the indices must be set
 * before SetTangents.
 */
#include "tessellation/QRTVizUV3DEdge.h"

#include "foundation/QRTRender.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "streams/QRTVizNormalCodes.h"
#include "tessellation/FloatArrays.h"
#include "tessellation/QRTUVLine.h"
#include "tessellation/QRTVizUV3DFace.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

namespace {

constexpr float ShortUnit = 32767;

/// The array for the tangents: a new one, or the caller's.
float* PrepareTangents(float*& tangents, unsigned count, unsigned& isNew, int makeNew)
{
    isNew = makeNew != 0;
    if (makeNew)
        tangents = new float[Dimension * count];
    return tangents;
}

} // namespace

// --- The two lists ---------------------------------------------------------------------------------------------------

QRTVizUV3DEdge::QRTVizUV3DEdge(const QRTVizUV3DEdge& other)
    : QRTViz3DEdge(other), _first(other._first), _second(other._second), _id(other._id)
{}

QRTVizUV3DEdge& QRTVizUV3DEdge::operator=(const QRTVizUV3DEdge& other)
{
    if (this != &other) {
        QRTViz3DEdge::operator=(other);
        // The copy takes no second list, so GetIndicesInFace answers for both faces with the first
        // list until ChangeIndicesInFace2 is called.
        _inSecond.Release();
        _first = other._first;
        _second = other._second;
        _id = other._id;
    }
    return *this;
}

QRTVizUV3DEdge::~QRTVizUV3DEdge()
{
    _inSecond.Release();
}

void QRTVizUV3DEdge::Empty()
{
    QRTViz3DEdge::Empty();
    _inSecond.Release();
    _first = _second = nullptr;
}

QRTVizPrimitive* QRTVizUV3DEdge::Duplicate() const
{
    return new QRTVizUV3DEdge(*this);
}

void QRTVizUV3DEdge::ReplaceSecond(const PackedIndices& indices, unsigned indexType)
{
    // The new store is filled before the old one is released, because the indices may be a view of
    // _inSecond itself, as when ConvertIndicesTo calls this. They must number GetSize().
    Store store;
    store.fromArrayPool = GetStore().fromArrayPool;
    indices.CopyTo(store.Make(GetSize(), indexType, true), indexType);
    _inSecond.Release();
    _inSecond = store;
}

unsigned QRTVizUV3DEdge::Allocate(unsigned count, void*& indices, void*& inSecondFace, unsigned indexType,
                                  unsigned char packed)
{
    const unsigned bytes = QRTViz3DEdge::Allocate(count, indices, indexType, packed);
    _inSecond.Release();
    _inSecond.fromArrayPool = 1;
    inSecondFace = _inSecond.Make(count, indexType, true);
    return bytes;
}

HRESULT QRTVizUV3DEdge::ChangeIndices(const void* indices, unsigned count, unsigned indexType)
{
    // Without a second list, the second face reads the first one. Its numbers are saved here
    // before they change, or it would follow the new ones unasked. With another count the old
    // numbers no longer pair with the points, so nothing is saved, and a list that exists is
    // released below.
    if (_second && _inSecond.count == 0 && count == GetSize())
        ReplaceSecond(GetStore().GetIndices(), GetIndexType());
    const HRESULT result = QRTViz3DEdge::ChangeIndices(indices, count, indexType);
    if (_inSecond.count != GetSize())
        _inSecond.Release();
    // The base class may have stored the new indices in another type, so both lists go to the
    // wider of the two. The base conversion is called directly, since the one of this class
    // returns at once if the first list already has that width, and would leave the second behind.
    if (_inSecond.count > 0 && _inSecond.indexType != GetIndexType()) {
        const unsigned width = std::max<unsigned>(_inSecond.indexType, GetIndexType());
        QRTViz3DEdge::ConvertIndicesTo(width, 0);
        ReplaceSecond(_inSecond.GetIndices(), width);
    }
    return result;
}

HRESULT QRTVizUV3DEdge::ChangeIndicesInFace2(const void* indices, unsigned indexType)
{
    if (!indices)
        return E_FAIL;
    const PackedIndices given(const_cast<void*>(indices), indexType, GetSize());
    // The largest new index may need a wider type than the edge has; then the whole edge is
    // widened first. The given list must be packed or unpacked just as the first one is, because
    // IsPacked() speaks for both.
    const unsigned needed = NarrowestIndexType(given.GetLargest());
    if (needed > GetIndexType())
        ConvertIndicesTo(needed, 0);
    ReplaceSecond(given, GetIndexType());
    return S_OK;
}

HRESULT QRTVizUV3DEdge::ConvertIndicesTo(unsigned indexType, int check)
{
    if (indexType == GetIndexType())
        return S_OK;
    // GetMaxIndex covers both lists, so a type too narrow for either is refused before anything
    // changes. With check 0 the caller vouches for the width.
    if (check && NarrowestIndexType(GetMaxIndex()) > indexType)
        return E_FAIL;
    if (_inSecond.count > 0)
        ReplaceSecond(_inSecond.GetIndices(), indexType);
    return QRTViz3DEdge::ConvertIndicesTo(indexType, 0);
}

void QRTVizUV3DEdge::Unpack()
{
    if (!IsPacked())
        return;
    // Must come before MakePlaces, so that the second list is wide enough for its unpacked
    // numbers. The test above keeps a second call from unpacking twice.
    QRTViz3DEdge::Unpack(); // widens both where it must
    if (_inSecond.count > 0)
        _inSecond.GetIndices().MakePlaces();
}

unsigned QRTVizUV3DEdge::GetMaxIndex() const
{
    return std::max(QRTViz3DEdge::GetMaxIndex(), _inSecond.GetIndices().GetLargest());
}

bool QRTVizUV3DEdge::FitsInto(const QRTVizVertexBuffer& buffer) const
{
    return QRTViz3DEdge::FitsInto(buffer) &&
           _inSecond.GetIndices().AreWithin(buffer.GetVertices() ? buffer.GetNumberOfVertices() : 0, !IsPacked());
}

// --- Its faces -------------------------------------------------------------------------------------------------------

HRESULT QRTVizUV3DEdge::SetAdjacentFaces(QRTVizUV3DFace* first, QRTVizUV3DFace* second)
{
    _first = first;
    _second = second;
    return S_OK;
}

HRESULT QRTVizUV3DEdge::GetAdjacentFaces(QRTViz3DFace*& first, QRTViz3DFace*& second)
{
    first = _first;
    second = _second;
    return S_OK;
}

void QRTVizUV3DEdge::GetIndicesInFace(const QRTVizUV3DFace* face, const void*& indices, unsigned& count,
                                      unsigned& indexType)
{
    // A null face matches neither side, even where the edge lacks a face. If both sides are the
    // same face, the first list is the answer.
    const bool isFirst = face && face == _first, isSecond = face && face == _second;
    const PackedIndices list = (isFirst || _inSecond.count == 0 ? GetStore() : _inSecond).GetIndices();
    indices = isFirst || isSecond ? list.GetData() : nullptr;
    count = isFirst || isSecond ? GetSize() : 0;
    indexType = isFirst || isSecond ? list.GetType() : 0;
}

const void* QRTVizUV3DEdge::GetIndicesInFace2() const
{
    return _inSecond.count > 0 ? _inSecond.GetIndices().GetData() : nullptr;
}

unsigned QRTVizUV3DEdge::GetRefinementLevel() const
{
    const QRTVizUV3DFace* const face = _first ? _first : _second;
    return face ? face->GetRefinementLevel() : 0;
}

void QRTVizUV3DEdge::Draw(QRTRender& render)
{
    render.DrawQRTVizUV3DEdge(this);
}

void QRTVizUV3DEdge::Draw(QRTRender& render, QRT3DViewpoint* viewpoint, QRT3DViewport* viewport)
{
    render.DrawQRTVizUV3DEdge(this, viewpoint, viewport);
}

// --- Edges with tangents ---------------------------------------------------------------------------------------------

void QRTVizUV3DCanonicalEdge::SetGeometry(QRTUVGeometry* geometry)
{
    if (geometry)
        _geometry = QRTRef(geometry);
}

QRTUVGeometry* QRTVizUV3DCanonicalEdge::GetGeometry() const
{
    // The temporary copy counts one reference, and Detach hands it to the caller, who has to
    // release it.
    return QRTRef(_geometry).Detach();
}

HRESULT QRTVizUV3DCanonicalEdge::ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew,
                                                 QRTVizVertexBuffer* buffer, int makeNew)
{
    const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
    isNew = 0;
    count = 0;
    if (!_geometry || !vertices || !(makeNew || tangents))
        return E_FAIL;
    count = GetSize();
    const PackedIndices indices = GetStore().GetIndices();
    // The array is made before the geometry computes, so a caller with makeNew has to look at
    // isNew even if the result is a failure.
    return _geometry->ComputeTangents(indices.GetType(), static_cast<unsigned char>(IsPacked()), indices.GetData(),
                                      vertices, count, PrepareTangents(tangents, count, isNew, makeNew));
}

QRTUVGeometry* QRTVizUV3DLinearEdge::GetGeometry() const
{
    return new QRTUVLine;
}

void QRTVizUV3DStdEdge::SetTangents(const float* tangents)
{
    _tangents.assign(tangents, tangents + Dimension * GetSize());
}

HRESULT QRTVizUV3DStdEdge::ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew, QRTVizVertexBuffer*, int)
{
    // Once the size of the edge has changed, the old tangents no longer match it, and the call
    // fails until SetTangents is called again. The array stays the edge's, even when makeNew asks
    // for a new one.
    const bool isWhole = _tangents.size() == Dimension * GetSize();
    tangents = isWhole ? _tangents.data() : nullptr;
    count = isWhole ? GetSize() : 0;
    isNew = 0;
    return isWhole ? S_OK : E_FAIL;
}

void QRTVizUV3DStdEdgeWithShortTangents::SetTangents(const float* tangents)
{
    _tangents.resize(Dimension * GetSize());
    // 0.5 gives 16383.5, is rounded to 16384 and reads back as about 0.500015. Without the clamp,
    // a value just above 1, such as 1.0001, would give 32770, too much for 16 bits.
    std::transform(tangents, tangents + _tangents.size(), _tangents.begin(), [](float value) {
        return static_cast<std::int16_t>(std::lround(std::clamp(value, -1.f, 1.f) * ShortUnit));
    });
}

HRESULT QRTVizUV3DStdEdgeWithShortTangents::ComputeTangents(float*& tangents, unsigned& count, unsigned& isNew,
                                                            QRTVizVertexBuffer*, int makeNew)
{
    isNew = 0;
    count = 0;
    if (_tangents.size() != Dimension * GetSize() || !(makeNew || tangents))
        return E_FAIL;
    count = GetSize();
    std::transform(_tangents.begin(), _tangents.end(), PrepareTangents(tangents, count, isNew, makeNew),
                   [](std::int16_t value) { return static_cast<float>(value) / ShortUnit; });
    return S_OK;
}

void QRTPolarTangents::Set(const float* tangents, unsigned count)
{
    _angles.resize(std::size_t{2} * count);
    _flags.resize(count);
    EncodePolarVector35(count, tangents, _flags.data(), _angles.data());
}

HRESULT QRTPolarTangents::Decode(float* tangents, int normalise) const
{
    // The count is that of the last Set, not the present size of the edge; the caller's array must
    // have room for that many tangents.
    DecodePolarVectors35(static_cast<unsigned>(_flags.size()), _flags.data(), _angles.data(), tangents, normalise);
    return _flags.empty() ? E_FAIL : S_OK;
}

HRESULT QRTPolarTangents::Decode(double* tangents) const
{
    DecodePolarVectors35(static_cast<unsigned>(_flags.size()), _flags.data(), _angles.data(), tangents);
    return _flags.empty() ? E_FAIL : S_OK;
}

// --- Names and copies ------------------------------------------------------------------------------------------------

// clang-format off
const char* QRTVizUV3DEdge::VizIsA() const { return "QRTVizUV3DEdge"; }
// QRTVizUV3DLinearEdge has no name of its own and answers with that of QRTVizUV3DEdge.
const char* QRTVizUV3DCanonicalEdge::VizIsA() const { return "QRTVizUV3DCanonicalEdge"; }
const char* QRTVizUV3DStdEdge::VizIsA() const { return "QRTVizUV3DStdEdge"; }
const char* QRTVizUV3DStdEdgeWithShortTangents::VizIsA() const { return "QRTVizUV3DStdEdgeWithShortTangents"; }
const char* QRTVizUV3DStdEdgeWithPolarTangents::VizIsA() const { return "QRTVizUV3DStdEdgeWithPolarTangents"; }

// Each derived edge needs its own Duplicate, or the inherited one would make a plain
// QRTVizUV3DEdge and lose the geometry or tangents. These copies, too, come without the second
// list.
QRTVizPrimitive* QRTVizUV3DCanonicalEdge::Duplicate() const { return new QRTVizUV3DCanonicalEdge(*this); }
QRTVizPrimitive* QRTVizUV3DLinearEdge::Duplicate() const { return new QRTVizUV3DLinearEdge(*this); }
QRTVizPrimitive* QRTVizUV3DStdEdge::Duplicate() const { return new QRTVizUV3DStdEdge(*this); }
QRTVizPrimitive* QRTVizUV3DStdEdgeWithShortTangents::Duplicate() const { return new QRTVizUV3DStdEdgeWithShortTangents(*this); }
QRTVizPrimitive* QRTVizUV3DStdEdgeWithPolarTangents::Duplicate() const { return new QRTVizUV3DStdEdgeWithPolarTangents(*this); }
// clang-format on
